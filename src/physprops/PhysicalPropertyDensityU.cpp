// Density, and the gas pressure that gives a density.
#include <algorithm>
#include <cmath>

#include "foundation/PhysicalConstantsU.h"
#include "physprops/EquationsOfStateU.h"
#include "physprops/FluidEquationsU.h"
#include "physprops/MeansU.h"
#include "physprops/PPMixtureU.h"
#include "physprops/PhaseSplitU.h"
#include "physprops/PhysicalPropertyU.h"
#include "physprops/RoutedFluidU.h"
#include "physprops/WaterU.h"
#include "platform/FloatGuardU.h"

namespace {

// Of a component in a liquid, also where it would be a gas alone: as dense as it boils.
TPropertyValue DissolvedDensity(const TPPMixture& mixture, const TFluidConstants& fluid,
                                double TinC, double PinPa) {
  const double T = TemperatureInLiquid(mixture, fluid, TinC);
  return DoPureLiquidDensity(fluid, T, std::max(PinPa, DoPureVaporPressure(fluid, T).Value));
}

// By the mixture's equation of state, as one fluid.
TDensityValue DensityAsOneFluid(const TMixtureConstants& constants, TPhaseSide side, double TinC,
                                double PinPa) {
  const TFluidConstants& pseudo =
      side == TPhaseSide::Liquid ? constants.PseudoLiquid : constants.PseudoFluid;
  TDensityValue result;
  const auto take = [&result](const auto& state) {
    result.Z = state.Z;
    result.Status = state.Status;
  };
  switch (constants.EquationOfState) {
    case gdLeeKesler:
      take(LeeKeslerZ(pseudo, side, PinPa, TinC));
      break;
    case gdBwrs:
      take(BwrsZ(pseudo, side, PinPa, TinC));
      break;
    default:
      take(PengRobinsonZ(pseudo, side, PinPa, TinC));
  }
  result.Value = PinPa * pseudo.MolecularWeight /
                 (result.Z * MolarGasConstant * (TinC + KelvinAtZeroC) * 1000);
  if (result.Value >= 0 && std::isfinite(result.Value)) return result;
  return {0, ppFailed, 1};
}

// Of a liquid near its critical point, with the water that does not mix with it.
TPropertyValue DenseLiquidDensity(const TPPMixture& mixture, double TinC, double PinPa) {
  const TMixtureConstants& constants = mixture.Constants();
  const TDensityValue mixed = DensityAsOneFluid(constants, TPhaseSide::Liquid, TinC, PinPa);
  if (!(constants.FreeWater > 0 && mixed.Value > 0)) return {mixed.Value, mixed.Status};
  const double water = LiquidWaterState(PinPa, TinC).Density;
  return {1 / (constants.FreeWater / water + (1 - constants.FreeWater) / mixed.Value),
          mixed.Status};
}

TDensityValue GasDensity(const TPPMixture& mixture, double TinC, double PinPa) {
  if (mixture.Count() == 1) return DoPureGasDensity(*mixture.GetItem(0).Fluid, TinC, PinPa);
  if (mixture.Constants().HasPseudoCritical)
    return DensityAsOneFluid(mixture.Constants(), TPhaseSide::Vapor, TinC, PinPa);

  // Components that have no gas density count with that of their liquid.
  double Z = 0, weight = 0;
  size_t index = 0;
  const TPropertyValue density = MeanDensity(mixture, [&](const TFluidConstants& fluid) {
    const double fraction = mixture.Items()[index++].MassFraction;
    const TDensityValue gas = DoPureGasDensity(fluid, TinC, PinPa);
    Z += fraction * gas.Z;
    weight += fraction;
    return gas.Value > 0 ? TPropertyValue{gas.Value, gas.Status}
                         : DoPureLiquidDensity(fluid, TinC, PinPa);
  });
  return {density.Value, density.Status, weight > 0 ? Z / weight : 1};
}

// Moist or rich gas is measured by its gas volume also where some of it condenses. What nearly all
// condenses counts as the liquid that its main component is.
bool CountsAsGas(const TPPMixture& mixture, double TinC, double PinPa) {
  constexpr double leastGas = 0.1;  // of the mass
  return mixture.Count() > 1 && SplitPhases(mixture, TinC, PinPa).Quality > leastGas;
}

}  // namespace

TDensityValue TPhysicalProperty::Density(int phase, double TinC, double PinPa) const {
  const bool isSingle = FMixture->Count() == 1;
  switch (phase) {
    case psFixedLiquid:
      if (!isSingle) return {0, ppUndefined, 1};
      [[fallthrough]];
    case psLiquid:
    case psSupercriticalLiquid: {
      // That of a single fluid turns into that of its gas by itself.
      if (isSingle) {
        const TPropertyValue density =
            DoPureLiquidDensity(*FMixture->GetItem(0).Fluid, TinC, PinPa);
        return {density.Value, density.Status, 1};
      }
      const TPropertyValue density =
          TowardsGas(MeanDensity(*FMixture,
                                 [&](const TFluidConstants& fluid) {
                                   return DissolvedDensity(*FMixture, fluid, TinC, PinPa);
                                 }),
                     TinC, [&] { return DenseLiquidDensity(*FMixture, TinC, PinPa); });
      return {density.Value, density.Status, 1};
    }
    case psGas:
    case psFixedGas:
    case psSupercriticalGas:
      return GasDensity(*FMixture, TinC, PinPa);
    default:
      return {0, ppUndefined, 1};
  }
}

TReferenceDensityValue TPhysicalProperty::ReferenceDensity(TKeptDensity& kept, double TinC) const {
  if (!kept.Known) {
    kept.Value.PhaseState = CountsAsGas(*FMixture, TinC, StandardAtmosphericPressure)
                                ? psGas
                                : Phase(TinC, StandardAtmosphericPressure);
    const TDensityValue density = Density(kept.Value.PhaseState, TinC, StandardAtmosphericPressure);
    kept.Value.Value = density.Value;
    kept.Value.Status = density.Status;
    kept.Known = true;
  }
  return kept.Value;
}

TReferenceDensityValue TPhysicalProperty::NTPDensity() const {
  return ReferenceDensity(FMixture->FNTPDensity, 0);
}

TReferenceDensityValue TPhysicalProperty::STPDensity() const {
  return ReferenceDensity(FMixture->FSTPDensity, 15);
}

TPropertyValue TPhysicalProperty::SpecificVolume(int phase, double TinC, double PinPa) const {
  const TDensityValue density = Density(phase, TinC, PinPa);
  return {1 / density.Value, density.Status};
}

std::vector<double> TPhysicalProperty::ComponentDensities(double TinC, double PinPa) const {
  // What is dissolved in a liquid takes up the room of a liquid, whatever it would be alone.
  const int phase = Phase(TinC, PinPa);
  std::vector<double> densities;
  for (const auto& item : FMixture->Items()) {
    const int state = IsTwoPhase(phase) ? GetPurePhaseState(*item.Fluid, TinC, PinPa) : phase;
    densities.push_back(IsGasPhase(state)
                            ? DoPureGasDensity(*item.Fluid, TinC, PinPa).Value
                            : DissolvedDensity(*FMixture, *item.Fluid, TinC, PinPa).Value);
  }
  return densities;
}

double TPhysicalProperty::GetGasPressureFromDensity(double relativeTolerance, double TinC,
                                                    double rho) const {
  const double ideal = rho * 8314.5 * (TinC + KelvinAtZeroC) / MWt();
  if (!(ideal > 0) || !std::isfinite(ideal)) return std::isfinite(ideal) ? ideal : 0;

  // The density rises with the pressure and a gas is never far from ideal, so that scaling the
  // pressure by the density gets close at once, and the last two tell with which power one follows
  // the other. Whatever leaves the bracket is halved.
  constexpr double highestPressure = 1e17;
  constexpr double leastPower = 0.3, mostPower = 3;
  double low = 0, high = highestPressure;
  double p = ideal, last = 0, lastDensity = 0;
  for (int step = 0; step < 100; ++step) {
    const double density = Density(psGas, TinC, p).Value;
    if (!(density > 0)) return ideal;
    (density > rho ? high : low) = p;
    const double power =
        last > 0 ? FiniteOr(std::log(p / last) / std::log(density / lastDensity), 1) : 1;
    last = p;
    lastDensity = density;
    double next = p * std::pow(rho / density, std::clamp(power, leastPower, mostPower));
    if (!(next > low && next < high)) next = high < highestPressure ? (low + high) / 2 : 10 * p;
    if (next > highestPressure) return ideal;
    // The scaling closes in from one side, by less than the whole distance a step.
    if (std::abs(next - p) < 0.1 * relativeTolerance * p) return next;
    p = next;
  }
  return ideal;
}
