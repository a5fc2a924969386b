// The heat that a pipe exchanges with its surroundings.

#include <algorithm>
#include <cmath>

#include "platform/FloatGuardU.h"
#include "solver/PhysicalPipeStateU.h"
#include "solver/SolverMixtureU.h"

double TPhysicalPipe::HeatTaken(double flow) const {
  // As in FixedHeat, it does nothing to what stands still and may boil.
  const bool takesNone = FHeatLossModel == hlNone || (PassesNothing() && !CarriesLiquid());
  return takesNone ? 0 : FHeatTransferred / std::abs(flow);
}

THeatResult TPhysicalPipe::ExchangedHeat(double massFlow) const {
  const TFluidState& in = Inlet();
  const TPipeSurroundings& surroundings = FSpecial->Surroundings;
  const TMixtureFluid fluid(*FSupplyNode->FFluid, CoolsByExpansion());
  const TEnthalpyState entering =
      EnteringState(in, in.Temperature > surroundings.AmbientTemperature);
  // Of a slurry, stock or paste the mixture knows only the carrier.
  const bool isPlain = IsLiquidPhase(in.PhaseState) || IsGasPhase(in.PhaseState);
  const bool isDense = CarriesDenseFluid();
  // As without heat, a liquid does not boil below pressures that only the way to the solution has.
  const double end = FOut.StagnationPressure;
  const double outletPressure = in.PhaseState == psLiquid ? FDemandNode->PhasePressure(end) : end;
  const THeatInput input{.InletTemperature = in.Temperature,
                         .MassFlow = massFlow,
                         .Length = FLength,
                         .PhaseState = entering.PhaseState,
                         .InletPressure = in.StagnationPressure,
                         .OutletPressure = outletPressure,
                         .Fall = isDense ? WeightOf(1) : 0,
                         .Fluid = {.Viscosity = in.Viscosity,
                                   .SpecificHeat = in.SpecificHeat,
                                   .ThermalConductivity = in.ThermalConductivity},
                         .Properties = isPlain ? &fluid : nullptr};
  if (isDense) return CalculateHeatByEnthalpy(input, entering.Quality, fluid, surroundings);
  return isPlain || IsTwoPhase(in.PhaseState)
             ? CalculateHeatThroughBoiling(input, entering.Quality, fluid, surroundings)
             : CalculatePipeHeatTransfer(input, surroundings);
}

void TPhysicalPipe::DoFullHeatTransferCalculation() {
  DoPropogateProperties();
  THeatResult heat = ExchangedHeat(std::abs(FMassFlow));
  if (!heat.HasCoefficients)
    heat.OverallHeatTransferCoefficient = FSpecial->Heat.OverallHeatTransferCoefficient;
  FSpecial->Heat = heat;
  FHeatTransferred = heat.Gain();
  if (heat.Outlet) {
    Leave(HeatedFlow(), *heat.Outlet);
  } else {
    SetOutTemperature(heat.OutletTemperature);
  }
}

double TPhysicalPipe::AmbientTemperature() const {
  return FSpecial->Surroundings.AmbientTemperature;
}

TResistancePipe::TOutletSlopes TPhysicalPipe::OutletSlopes() const {
  if (!ExchangesHeat(FHeatLossModel)) return TResistancePipe::OutletSlopes();
  // The difference from the surroundings dies away along the pipe, exponentially.
  const THeatResult& last = FSpecial->Heat;
  const TPipeSurroundings& surroundings = FSpecial->Surroundings;
  const double ambient = surroundings.AmbientTemperature;
  const double entering = Inlet().Temperature - ambient;
  const double left = FOut.Temperature - ambient;
  // Next to none tells nothing of that, and a circuit as warm as its surroundings might then take
  // any temperature. The coefficient of the last difference does. A gas gets warmer or colder by
  // its pressure, too.
  const double leastDifference = IsGasPhase(Inlet().PhaseState) ? 5 : 0.01;
  const double conductance =
      last.OverallHeatTransferCoefficient * surroundings.OutsideAreaPerLength * FLength;
  const double share =
      std::abs(entering) > leastDifference
          ? std::clamp(left / entering, 0.0, 1.0)
          : FiniteOr(std::exp(-conductance / (std::abs(FMassFlow) * Inlet().SpecificHeat)), 1);
  double ofFlow = share > 0 ? -left * std::log(share) : 0;
  if (last.TurnsTurbulent) {
    constexpr double step = SecondFlowRatio - 1;
    const double second = ExchangedHeat(SecondFlowRatio * std::abs(FMassFlow)).OutletTemperature;
    ofFlow = FiniteOr((second - last.OutletTemperature) / step, ofFlow);
  }
  return {share, ofFlow};
}
