#include "solver/OutletHeatU.h"

#include <algorithm>
#include <cmath>

#include "foundation/PhysicalConstantsU.h"
#include "losses/TwoPhaseU.h"
#include "physprops/EnthalpyStateU.h"
#include "physprops/PhaseSplitU.h"
#include "platform/FloatGuardU.h"
#include "solver/PassageResultsU.h"
#include "solver/SolverMixtureU.h"

namespace {

// What an outlet colder than that is shown as.
constexpr double ColdestOutlet = -243.15;

void SetTemperature(TFluidState& fluid, double temperature) {
  fluid.IsBelowAbsoluteZero = !(temperature > AbsoluteZero);
  fluid.Temperature = fluid.IsBelowAbsoluteZero ? ColdestOutlet : temperature;
}

TStateChange ChangeOf(const THeatedFlow& flow, double heat) {
  return {.Inlet = EnteringState(flow.Inlet, heat < 0),
          .InletPressure = flow.Inlet.StagnationPressure,
          .OutletPressure = flow.Outlet.StagnationPressure,
          .Heat = heat,
          .Fall = flow.Fall,
          .CoolsByExpansion = flow.CoolsByExpansion};
}

// J/kg to a temperature on the other side of boiling or condensing. A fluid that does so takes up
// heat and keeps its temperature: only many degrees beyond its boiling point tell that it has left
// that behind.
double HeatThroughBoiling(const THeatedFlow& flow, double change) {
  const TFluidState& in = flow.Inlet;
  const TPPMixture& mixture = flow.Mixture.Mixture();
  const double pressure = flow.Outlet.StagnationPressure;
  const bool isHeated = change > 0;
  const bool isWet = IsTwoPhase(in.PhaseState);
  const bool isGas = IsGasPhase(in.PhaseState);
  const double boiling = flow.Mixture.PP().BPtInC(pressure).Value;
  const double asked = in.Temperature + change;
  // What boils because its pressure falls gets colder by that alone, and gives off no heat for it.
  const bool boilsByPressure =
      boiling < in.Temperature && (IsLiquidPhase(in.PhaseState) || (isWet && isHeated));
  if (boilsByPressure && !isHeated) return in.SpecificHeat * change;

  TStateChange none = ChangeOf(flow, 0);
  none.Inlet = EnteringState(in, !isHeated);
  const double entering = OutletEnthalpy(mixture, none);
  const auto heatTo = [&](double temperature, bool asGas) {
    return EnthalpyOf(mixture, {temperature, asGas ? 1.0 : 0.0, asGas ? psGas : psLiquid},
                      pressure) -
           entering;
  };
  const double whole = heatTo(asked, isHeated);
  const double start = boilsByPressure ? in.Temperature : boiling;
  const double beyond = std::max(std::copysign(1, change) * (asked - start), 0.0);
  const double first = boilsByPressure || isWet ? 0 : heatTo(boiling, isGas);
  const double part = first + std::copysign(in.SpecificHeat * beyond, change);

  // Steam has to be dry before it gets any warmer, while hot water boils on.
  constexpr double ofWater = 0.3, ofSteam = 0.7;  // mass fractions of vapour
  const double steam = isWet && isHeated ? (in.Quality - ofWater) / (ofSteam - ofWater) : 0;
  const double few = flow.IsExchanger ? 1 : 10;  // K
  const double share = std::clamp(std::max(beyond / few - 1, steam), 0.0, 1.0);
  const double heat = part + share * (whole - part);
  if (!isWet || isHeated || boiling >= in.Temperature) return heat;
  // With a trace of vapour in it, hot water that boils on its way gives off as much as without.
  return std::lerp(in.SpecificHeat * change, heat, std::min(in.Quality / ofWater, 1.0));
}

}  // namespace

double VaporShare(const TFluidState& fluid) {
  if (IsTwoPhase(fluid.PhaseState)) return fluid.Quality;
  if (!IsGasPhase(fluid.PhaseState)) return 0;
  return fluid.Quality > 0 ? fluid.Quality : 1;
}

TEnthalpyState EnteringState(const TFluidState& inlet, bool isCooled) {
  const double vapor = VaporShare(inlet);
  const bool isTrapped = isCooled && inlet.PhaseState == psGas && vapor < 1;
  return {inlet.Temperature, vapor, isTrapped ? int(psTwoPhasePure) : inlet.PhaseState};
}

void Leave(const THeatedFlow& flow, const TEnthalpyState& state) {
  TFluidState& out = flow.Outlet;
  const bool staysGas = IsGasPhase(flow.Inlet.PhaseState) && IsGasPhase(state.PhaseState);
  SetTemperature(out, state.Temperature);
  out.PhaseState = state.PhaseState;
  out.Quality = staysGas ? VaporShare(flow.Inlet) : state.Quality;
}

TCarrierRange CarrierRangeOf(const THeatedFlow& flow) {
  const TPhysicalProperty property = flow.Mixture.PP();
  // Pressures on the way to the solution may be lower than any that it has.
  const TPropertyValue boiling =
      property.BPtInC(std::max(flow.Outlet.StagnationPressure, StandardAtmosphericPressure));
  const TPropertyValue freezing = property.MPtInC();
  const double inlet = flow.Inlet.Temperature;
  TCarrierRange range;
  if (boiling.Status == ppOk) range.Boiling = std::max(boiling.Value, inlet);
  if (freezing.Status == ppOk) range.Freezing = std::min(freezing.Value, inlet);
  return range;
}

bool RunsDry(const THeatedFlow& flow, double heat) {
  const TFluidState &in = flow.Inlet, &out = flow.Outlet;
  const bool mayBoil = IsTwoPhase(in.PhaseState) || in.PhaseState == psLiquid;
  if (!mayBoil || out.PhaseState != psGas) return false;
  // Boilers that make hot steam in one go need nearly as much.
  constexpr double most = 0.35;
  const TPPMixture& mixture = flow.Mixture.Mixture();
  const double pressure = out.StagnationPressure;
  const auto enthalpyAt = [&](double temperature) {
    return EnthalpyOf(mixture, {temperature, 1, psGas}, pressure);
  };
  const double dry = mixture.Count() > 1 ? TemperatureAtQuality(mixture, 1, pressure)
                                         : flow.Mixture.PP().BPtInC(pressure).Value;
  return enthalpyAt(out.Temperature) - enthalpyAt(dry) > most * heat;
}

double CompressionWork(const TNodeMixture& mixture, const TFluidState& inlet,
                       double outletPressure) {
  const double pressure = inlet.StagnationPressure;
  if (!IsTwoPhase(inlet.PhaseState))
    return mixture.PP()
        .CompressedTo(outletPressure, inlet.PhaseState, inlet.Temperature, pressure)
        .Work;
  // Little vapour condenses as the pressure rises, and takes up no room from there on; few droplets
  // boil as the gas around them gets warm.
  constexpr int steps = 16;
  const TMixtureFluid fluid(mixture);
  const TEnthalpyState entering{inlet.Temperature, inlet.Quality, inlet.PhaseState};
  const double growth = std::log(outletPressure / pressure) / steps;
  double work = 0;
  for (int i = 0; i < steps; ++i) {
    const double halfway = pressure * std::exp((i + 0.5) * growth);
    const TEnthalpyState state = fluid.Flash(entering, pressure, halfway, work);
    const TGasLiquid both = fluid.TwoPhaseProperties(state.Temperature, halfway);
    work += halfway * growth / CalculateHomogeneousDensity(both, state.Quality);
  }
  return FiniteOr(work, 0);
}

void Throttle(const THeatedFlow& flow) {
  Leave(flow, OutletState(flow.Mixture.Mixture(), ChangeOf(flow, 0)));
}

double ApplyTemperatureChange(const THeatedFlow& flow, double change) {
  const TFluidState& in = flow.Inlet;
  TFluidState& out = flow.Outlet;
  const TPPMixture& mixture = flow.Mixture.Mixture();
  const double pressure = out.StagnationPressure;
  const double asked = in.Temperature + change;
  if (IsSuspension(in.PhaseState)) {
    SetTemperature(out, asked);
    out.PhaseState = in.PhaseState;
    return flow.MassFlow * in.SpecificHeat * (out.Temperature - in.Temperature);
  }
  TEnthalpyState state{asked, VaporShare(in), in.PhaseState};
  if (!KeepsPhase(in.PhaseState)) {
    state = StateAt(mixture, asked, pressure);
    const bool isAlike = IsGasPhase(in.PhaseState)
                             ? IsGasPhase(state.PhaseState)
                             : IsLiquidPhase(in.PhaseState) &&
                                   (IsLiquidPhase(state.PhaseState) || state.PhaseState == psSolid);
    if (flow.Mixture.Count() == 1 && !IsSupercriticalPhase(state.PhaseState) && !isAlike)
      return ApplyHeat(flow, flow.MassFlow * HeatThroughBoiling(flow, change));
  }
  const double entering = OutletEnthalpy(mixture, ChangeOf(flow, 0));
  Leave(flow, state);
  return flow.MassFlow * (EnthalpyOf(mixture, state, pressure) - entering);
}

double ApplyHeat(const THeatedFlow& flow, double heat) {
  const TFluidState& in = flow.Inlet;
  TFluidState& out = flow.Outlet;
  const double m = flow.MassFlow;
  if (!(m * in.SpecificHeat > 0)) return 0;
  if (IsSuspension(in.PhaseState)) {
    // The rest of the heat goes into what boils or freezes.
    const TCarrierRange range = CarrierRangeOf(flow);
    SetTemperature(out, std::clamp(in.Temperature + heat / (m * in.SpecificHeat), range.Freezing,
                                   range.Boiling));
    out.PhaseState = in.PhaseState;
    return heat;
  }
  Leave(flow, OutletState(flow.Mixture.Mixture(), ChangeOf(flow, heat / m)));
  return heat;
}

double ApplyAdiabaticExpansion(const THeatedFlow& flow) {
  const TFluidState& in = flow.Inlet;
  const double outlet = flow.Outlet.StagnationPressure;
  const bool mayWork = IsTwoPhase(in.PhaseState)
                           ? outlet > in.StagnationPressure
                           : IsGasPhase(in.PhaseState) || IsSupercriticalPhase(in.PhaseState);
  const double work = mayWork ? CompressionWork(flow.Mixture, in, outlet) : 0;  // J/kg
  THeatedFlow throttled = flow;
  throttled.CoolsByExpansion = true;
  Leave(flow, OutletState(flow.Mixture.Mixture(), ChangeOf(throttled, work)));
  return flow.MassFlow * work;
}
