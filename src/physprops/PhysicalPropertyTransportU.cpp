// Viscosity, thermal conductivity, surface tension, the speed of sound and the Joule-Thomson
// coefficient.
#include <algorithm>
#include <array>
#include <cmath>

#include "foundation/PhysicalConstantsU.h"
#include "physprops/DenseFluidU.h"
#include "physprops/EquationsOfStateU.h"
#include "physprops/MeansU.h"
#include "physprops/PPMixtureU.h"
#include "physprops/PhaseSplitU.h"
#include "physprops/PhysicalPropertyU.h"
#include "physprops/PureFluidU.h"
#include "physprops/RoutedFluidU.h"
#include "physprops/WaterU.h"
#include "platform/FloatGuardU.h"

namespace {

TPropertyValue TwoPhaseConductivity(const TPPMixture& mixture, double TinC, double PinPa) {
  if (mixture.Count() == 1) {
    const TPPFluid& fluid = *mixture.GetItem(0).Fluid;
    const TPropertyValue gas = CalcPureGasThermalConductivity(fluid, TinC, PinPa);
    const TPropertyValue liquid = CalcPureLiquidThermalConductivity(fluid, TinC);
    // The status of the liquid goes before that of the gas; the gas is heard only when the liquid
    // is in order.
    return {(gas.Value + liquid.Value) / 2, liquid.Status != ppOk ? liquid.Status : gas.Status};
  }
  const TMixtureSides sides = SidesOf(mixture, TinC, PinPa);
  // Each side is asked for a single phase, so this does not come back to the two-phase branch of
  // ThermalConductivity.
  const double liquid = sides.Liquid.PP().ThermalConductivity(psLiquid, TinC, PinPa).Value;
  const double gas = sides.Vapor.PP().ThermalConductivity(psGas, TinC, PinPa).Value;
  // A side without members stays out of the mean.
  if (liquid == 0 && gas == 0) return {0, ppMissingData};
  // One of them is 0 here, so the sum is simply the other one.
  if (liquid == 0 || gas == 0) return {liquid + gas, ppOk};
  return {(liquid + gas) / 2, ppOk};
}

// Wassiljewa's mean with the factors of Mason and Saxena, 1958: light molecules carry more than
// their share.
TPropertyValue ThinGasMixtureConductivity(const TPPMixture& mixture, double TinC, double PinPa) {
  const auto rootOf = [&](const TPPMixture::TItem& item) {
    // The ratio of two such roots is the square root of the viscosity ratio times the fourth root
    // of the inverse ratio of molecular weights, which is the term in Mason and Saxena's factor.
    return std::sqrt(DoPureGasViscosity(*item.Fluid, TinC, PinPa).Value /
                     std::sqrt(item.MolecularWeight));
  };
  // Each pair needs them, and hardly a mixture has more components.
  std::array<double, 24> roots;
  const std::vector<TPPMixture::TItem>& items = mixture.Items();
  // Only the places of existing components are filled. The rest stay uninitialised, and root is
  // asked for indices below items.size() only.
  for (size_t i = 0; i < std::min(items.size(), roots.size()); ++i) roots[i] = rootOf(items[i]);
  // Components past the 24th are worked out anew at each use: slower, but with the same result.
  const auto root = [&](size_t i) { return i < roots.size() ? roots[i] : rootOf(items[i]); };

  double sum = 0;
  int status = ppMissingData;
  for (size_t i = 0; i < items.size(); ++i) {
    const TPPMixture::TItem& item = items[i];
    TPropertyValue conductivity = DoPureGasThermalConductivity(*item.Fluid, TinC, PinPa);
    // A component without a gas value, such as one that would be liquid by itself, lends its
    // liquid value. Written with a negation, the test catches NaN as well.
    if (!(conductivity.Value > 0))
      conductivity = DoPureLiquidThermalConductivity(*item.Fluid, TinC, PinPa);
    // A component that is passed over here still hinders the others in the inner loop. The
    // positive fraction also keeps the hindrance above zero for the division below.
    if (!(conductivity.Value > 0 && item.Fraction > 0)) continue;
    double hindrance = 0;
    for (size_t j = 0; j < items.size(); ++j) {
      const double speeds = 1 + root(i) / root(j);
      const double masses = 1 + item.MolecularWeight / items[j].MolecularWeight;
      // For a component with itself both speeds and masses are 2, and the factor is 4 / sqrt(16) =
      // 1. A pair whose viscosities are missing gives NaN and counts as such an equal pair.
      hindrance += items[j].Fraction * FiniteOr(speeds * speeds / std::sqrt(8 * masses), 1);
    }
    sum += item.Fraction * conductivity.Value / hindrance;
    // The first component that counts replaces the initial ppMissingData; after that only a status
    // that is not in order replaces what is there. When none counts, the result is 0 with
    // ppMissingData.
    status = status == ppMissingData || conductivity.Status != ppOk ? conductivity.Status : status;
  }
  return {sum, status};
}

// A fluid that freezes stays as thick as it was then. Its equation would soon tell of pressures
// without end, and nobody would learn that too much heat is taken from it.
TPropertyValue ViscosityOfOne(const TPPFluid& fluid, double TinC, double PinPa) {
  // A melting point of 273.15 K holds a request for -10 °C at 0 °C. An unknown one, stored as 0 K,
  // sets a floor at absolute zero and so changes nothing.
  return DoPureLiquidViscosity(fluid, std::max(TinC, fluid.MeltingPoint - KelvinAtZeroC), PinPa);
}

}  // namespace

// Adds a correction for density to the viscosity of the thin gas. The density comes from the
// caller, so that one who has it already, like GetVaporPhysicalProperties, need not find it twice.
TPropertyValue TPhysicalProperty::GasViscosity(double TinC, double PinPa, double density) const {
  TPropertyValue thin;
  if (FMixture->Count() == 1) {
    const TPPFluid& fluid = *FMixture->GetItem(0).Fluid;
    thin = DoPureGasViscosity(fluid, TinC, PinPa);
    // Water and air leave before the dense-gas term, so the density given has no effect on them.
    if (IsWater(fluid) || IsAir(fluid)) return thin;
  } else if (FMixture->Constants().HasPseudoCritical) {
    thin = ChungGasViscosity(OneFluid(), TinC);
  } else {
    // The dense-gas term needs the constants of one fluid. Without pseudo-critical ones the mean
    // over the components is returned without it.
    return MeanViscosity(*FMixture, [&](const TFluidConstants& fluid) {
      const TPropertyValue gas = DoPureGasViscosity(fluid, TinC, PinPa);
      return gas.Value > 0 ? gas : DoPureLiquidViscosity(fluid, TinC, PinPa);
    });
  }
  // A missing value stays missing; otherwise the correction alone would pass for a viscosity.
  if (thin.Value > 0) thin.Value += DenseGasViscosity(OneFluid(), density);
  return thin;
}

TPropertyValue TPhysicalProperty::Viscosity(int phase, double TinC, double PinPa) const {
  if (FMixture->Count() == 0) return {0, ppMissingData};
  switch (phase) {
    case psLiquid:
    case psSupercriticalLiquid: {
      const TPropertyValue liquid =
          FMixture->Count() == 1 ? ViscosityOfOne(*FMixture->GetItem(0).Fluid, TinC, PinPa)
                                 : MeanViscosity(*FMixture, [&](const TFluidConstants& fluid) {
                                     // Each component is taken at the temperature that
                                     // TemperatureInLiquid gives for it, which need not be that of
                                     // the mixture.
                                     return DoPureLiquidViscosity(
                                         fluid, TemperatureInLiquid(*FMixture, fluid, TinC), PinPa);
                                   });
      // The gas value goes along as a function, and it works with the density of the liquid phase,
      // not that of a gas.
      return TowardsGas(liquid, TinC, [&] {
        return GasViscosity(TinC, PinPa, Density(psLiquid, TinC, PinPa).Value);
      });
    }
    case psGas:
    case psFixedGas:
    case psSupercriticalGas:
      return GasViscosity(TinC, PinPa, Density(phase, TinC, PinPa).Value);
    // Two-phase states end here as well: unlike the conductivity, the viscosity has no mean of
    // both phases.
    default:
      return {0, ppUndefined};
  }
}

TPropertyValue TPhysicalProperty::GasThermalConductivity(double TinC, double PinPa,
                                                         double density) const {
  TPropertyValue thin;
  if (FMixture->Count() == 1) {
    const TPPFluid& fluid = *FMixture->GetItem(0).Fluid;
    thin = DoPureGasThermalConductivity(fluid, TinC, PinPa);
    if (IsWater(fluid) || IsAir(fluid)) return thin;
  } else {
    thin = ThinGasMixtureConductivity(*FMixture, TinC, PinPa);
  }
  // As with the viscosity, the correction for density is added only to a value that exists.
  if (thin.Value > 0) thin.Value += DenseGasThermalConductivity(OneFluid(), density);
  return thin;
}

TPropertyValue TPhysicalProperty::ThermalConductivity(int phase, double TinC, double PinPa) const {
  if (FMixture->Count() == 0) return {0, ppMissingData};
  switch (phase) {
    case psLiquid:
    case psSupercriticalLiquid: {
      const TPropertyValue liquid =
          FMixture->Count() == 1
              ? DoPureLiquidThermalConductivity(*FMixture->GetItem(0).Fluid, TinC, PinPa)
              : MeanThermalConductivity(*FMixture, [&](const TFluidConstants& fluid) {
                  return DoPureLiquidThermalConductivity(
                      fluid, TemperatureInLiquid(*FMixture, fluid, TinC), PinPa);
                });
      return TowardsGas(liquid, TinC, [&] {
        return GasThermalConductivity(TinC, PinPa, Density(psLiquid, TinC, PinPa).Value);
      });
    }
    case psGas:
    case psFixedGas:
    case psSupercriticalGas:
      return GasThermalConductivity(TinC, PinPa, Density(phase, TinC, PinPa).Value);
    // The only two states that are answered with a mean of both phases.
    case psTwoPhase:
    case psTwoPhasePure:
      return TwoPhaseConductivity(*FMixture, TinC, PinPa);
    default:
      return {0, ppUndefined};
  }
}

double TPhysicalProperty::SurfaceTension(double TinC) const {
  double sum = 0;
  for (const auto& item : FMixture->Items()) {
    // The status is dropped. Callers such as FillGaps judge the result by whether it is above 0.
    sum += item.Fraction * CalcPureSurfaceTension(*item.Fluid, TinC).Value;
  }
  return sum;
}

// Takes the speed from the slope of pressure over density between PinPa and a second pressure,
// both at TinC. From 200000 to 170000 Pa with densities of 2.4 and 2.04, it is sqrt(30000 / 0.36)
// = 289 m/s.
TSonicVelocity TPhysicalProperty::SonicVelocity(int phase, double TinC, double PinPa,
                                                double p2) const {
  TSonicVelocity result;
  // Two equal pressures would give 0 / 0, so the second one moves 15 % down. The pressure and
  // density used go back to the caller in the result.
  result.P2 = p2 == PinPa ? 0.85 * PinPa : p2;
  const double rho1 = Density(phase, TinC, PinPa).Value;
  result.Rho2 = Density(phase, TinC, result.P2).Value;
  const double value = std::sqrt(std::abs((PinPa - result.P2) / (rho1 - result.Rho2)));
  // Only a density that falls towards P2 is accepted. Equal densities, or a P2 above PinPa where
  // the density rises, lead to the ideal gas.
  result.Value =
      rho1 > result.Rho2 && std::isfinite(value) ? value : IdealSonicVelocity(phase, TinC, PinPa);
  return result;
}

double TPhysicalProperty::IdealSonicVelocity(int phase, double TinC, double PinPa) const {
  // Negated so that NaN ends here too. The root below needs a temperature above absolute zero.
  if (!(TinC > -KelvinAtZeroC && PinPa > 0)) return 850;
  double k = Cp(phase, TinC, PinPa).Value / Cv(phase, TinC, PinPa).Value;
  // Keeps the ratio between 1.05 and 2. When both heat capacities are missing, 0 / 0 gives NaN and
  // so 1.05; a Cv of 0 alone gives infinity and so 2.
  if (!(k > 1)) k = 1.05;
  if (k > 2) k = 2;
  const double MW = MWt() > 0 ? MWt() : 29;
  // The 1000 is there because the molecular weight is in g/mol. With k = 1.4, 20 °C and 29 g/mol
  // the result is about 343 m/s.
  return std::sqrt(MolarGasConstant * 1000 * k * (TinC + KelvinAtZeroC) / MW);
}

double TPhysicalProperty::GasSonicVelocity(double TinC, double PinPa) const {
  const double density = Density(psGas, TinC, PinPa).Value;
  // N, not K, belongs here: it carries the correction for how much more easily a real gas is
  // pressed together.
  const double exponent = GasExponents(TinC, PinPa, density, GasHeatCapacities(TinC, PinPa)).N;
  const double value = std::sqrt(exponent * PinPa / density);
  // A density of 0 makes the root infinite, and the ideal gas takes over.
  return density > 0 && value > 0 && std::isfinite(value) ? value
                                                          : IdealSonicVelocity(psGas, TinC, PinPa);
}

double TPhysicalProperty::JouleThomson(double TinC, double PinPa, double Z, double Cp) const {
  // Without pseudo-critical constants the routine gives 0.
  const TFluidConstants& fluid = OneFluid();
  const double value = PengRobinsonJouleThomson(fluid, Z, PinPa, TinC);
  // The routine divides by the heat capacity of the ideal gas. A gas near condensing has several
  // times that, and cools so much less.
  const double idealCp =
      IdealGasCpPolynomial(fluid, TinC + KelvinAtZeroC) * 1000 / fluid.MolecularWeight;
  // With an ideal heat capacity of 1000 and a real one of 3000 J/(kg K), a third of the value
  // remains. If either is missing, the value goes out uncorrected. The parameter Cp hides the
  // method of that name here.
  return idealCp > 0 && Cp > 0 ? FiniteOr(value * idealCp / Cp, 0) : value;
}

TPropertyValue TPhysicalProperty::JTCoefficient(int phase, double TinC, double PinPa,
                                                double Z) const {
  if (FMixture->Count() == 0 ||
      !(phase == psGas || phase == psFixedGas || phase == psSupercriticalGas)) {
    return {};
  }
  // Water takes its coefficient straight from the steam formulation, and the Z of the caller is
  // not used.
  if (FMixture->Count() == 1 && IsWater(*FMixture->GetItem(0).Fluid)) {
    return {SteamState(PinPa, TinC).JT, ppOk};
  }
  return {JouleThomson(TinC, PinPa, Z, Cp(phase, TinC, PinPa).Value), ppOk};
}
