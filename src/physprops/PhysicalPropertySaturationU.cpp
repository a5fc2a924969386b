// Vapour pressure, boiling point, heat of vaporisation, and the melting and critical temperatures.
#include <algorithm>
#include <cmath>

#include "foundation/CurveFitsU.h"
#include "foundation/PhysicalConstantsU.h"
#include "physprops/EquationsOfStateU.h"
#include "physprops/FluidEquationsU.h"
#include "physprops/PPMixtureU.h"
#include "physprops/PhaseSplitU.h"
#include "physprops/PhysicalPropertyU.h"
#include "physprops/PureFluidU.h"
#include "physprops/RoutedFluidU.h"
#include "physprops/WaterU.h"

namespace {

// In °C, as TinC is. GetPureVaporizationEnthalpy uses the formulation of water below this point
// only, and WaterVaporizationEnthalpy lets the heat fall to zero here.
constexpr double WaterCriticalPoint = 373.946;  // °C

// The sum of a property over the components by their fractions, with the status of the last one
// that was not in order.
template <class TProperty>
TPropertyValue SumOfFractions(const TPPMixture& mixture, TProperty property) {
  TPropertyValue sum;
  for (const auto& item : mixture.Items()) {
    const TPropertyValue value = property(*item.Fluid);
    sum.Value += item.Fraction * value.Value;
    // A component that is not in order still adds its value to the sum; only the status tells of
    // it, and a later one replaces an earlier one.
    if (value.Status != ppOk) sum.Status = value.Status;
  }
  return sum;
}

// Where the equation of its vapour pressure ends; some explode there.
bool HasNoVaporPressure(const TFluidConstants& fluid, double TinC) {
  // A critical temperature of 0 counts as unknown, and such a fluid stays with its own equation.
  // With 304 K the curve ends at about 31 °C, so at 40 °C the answer is true.
  return fluid.CriticalTemperature > 0 && TinC + KelvinAtZeroC > fluid.CriticalTemperature;
}

// beyondCurve(fluid): of those that have none of their own.
template <class TBeyond>
TPropertyValue SumOfVaporPressures(const TPPMixture& mixture, double TinC, TBeyond beyondCurve) {
  // What beyondCurve gives counts as in order, so a component above its critical temperature does
  // not spoil the status of the sum.
  return SumOfFractions(mixture, [&](const TPPFluid& fluid) {
    return HasNoVaporPressure(fluid, TinC) ? TPropertyValue{beyondCurve(fluid), ppOk}
                                           : DoPureVaporPressure(fluid, TinC);
  });
}

// Of water, J/kg. Its formulation ends short of the critical point.
double WaterVaporizationEnthalpy(double TinC) {
  constexpr double last = 340;
  const double T = std::clamp(TinC, 0.01, last);
  const double pressure = WaterSaturationPressure(T);
  // Both states lie on the saturation line at the same temperature, so their difference in
  // enthalpy is the heat of vaporisation.
  const double heat = SteamState(pressure, T).Enthalpy - LiquidWaterState(pressure, T).Enthalpy;
  // Watson's rule with differences in °C, which is the same because the critical temperature
  // cancels out of the ratio. At 360 °C it is 13.946 / 33.946 = 0.411, and to the power 0.38 this
  // leaves 0.71 of the heat at 340 °C.
  return TinC > last
             ? heat * SafePower((WaterCriticalPoint - TinC) / (WaterCriticalPoint - last), 0.38)
             : heat;
}

// Watson's rule, from a temperature where the heat of vaporisation is known.
double Watson(double heat, double Tr, double referenceTr) {
  // A critical temperature of 0 makes Tr infinite, and a measured heat then comes back as it was
  // given.
  return Tr < 1 ? heat * SafePower((1 - Tr) / (1 - referenceTr), 0.38) : heat;
}

}  // namespace

TPropertyValue TPhysicalProperty::VaporPressure(double TinC) const {
  // A single fluid stays with its own equation even above its critical temperature; the
  // replacement below is for components of a mixture.
  if (FMixture->Count() == 1) return DoPureVaporPressure(*FMixture->GetItem(0).Fluid, TinC);
  return SumOfVaporPressures(*FMixture, TinC, [&](const TPPFluid& fluid) {
    return DissolvedPressure(*FMixture, fluid, TinC);
  });
}

TPropertyValue TPhysicalProperty::CavitationPressure(double TinC, bool isBesideGas) const {
  if (FMixture->Count() == 1) return VaporPressure(TinC);
  // The share of the mixture that can still be liquid. With a fraction of 0.2 above its critical
  // temperature it is 0.8, and the division at the end gives the pressure of that remainder alone.
  double liquid = 1;
  if (isBesideGas)
    for (const TPPMixture::TItem& item : FMixture->Items())
      if (HasNoVaporPressure(*item.Fluid, TinC)) liquid -= item.Fraction;
  // Beside gas the components without a vapour pressure add nothing, as they were taken out of the
  // liquid share too. Otherwise they add an extended vapour pressure, which is asked for in
  // kelvin, and the share stays 1.
  TPropertyValue sum = SumOfVaporPressures(*FMixture, TinC, [&](const TPPFluid& fluid) {
    return isBesideGas ? 0 : ExtendedVaporPressure(fluid, TinC + KelvinAtZeroC);
  });
  if (liquid > 0) sum.Value /= liquid;
  return sum;
}

TPropertyValue TPhysicalProperty::GetPureFluidBoilingPoint(const TFluidConstants& fluid,
                                                           double PinPa) {
  return DoPureBoilingPoint(fluid, PinPa);
}

TPropertyValue TPhysicalProperty::BPtInC(double PinPa) const {
  if (FMixture->Count() == 1) return GetPureFluidBoilingPoint(*FMixture->GetItem(0).Fluid, PinPa);
  // The mean of the pure boiling points by fraction, not the temperature at which the mixture
  // begins to boil.
  return SumOfFractions(*FMixture, [PinPa](const TFluidConstants& fluid) {
    return GetPureFluidBoilingPoint(fluid, PinPa);
  });
}

TPropertyValue TPhysicalProperty::GetPureVaporizationEnthalpy(const TFluidConstants& f,
                                                              double TinC) {
  if (IsWater(f) && TinC < WaterCriticalPoint) return {WaterVaporizationEnthalpy(TinC), ppOk};
  const double Tc = f.CriticalTemperature;
  const double Tr = (TinC + KelvinAtZeroC) / Tc;
  // From J/mol to J/kg, for a molecular weight in g/mol.
  const double perMass = 1000 / f.MolecularWeight;
  double heat = 0;
  // A measured type without a positive heat falls through to Pitzer's estimate below.
  if (f.HeatOfVaporizationType == hvMeasured && f.HeatOfVaporization > 0) {
    heat = Watson(1000 * f.HeatOfVaporization, Tr, f.HeatOfVaporizationTemperatureReference / Tc);
  } else if (f.HeatOfVaporizationType == hvRiedel) {
    // Of 1954, at the normal boiling point.
    const double boilingTr = f.BoilingPoint / Tc;
    // The equation wants the critical pressure in bar, hence the division by 1e5.
    const double atBoiling = 1.093 * MolarGasConstant * Tc * boilingTr *
                             (std::log(f.CriticalPressure / 1e5) - 1.013) / (0.93 - boilingTr) *
                             perMass;
    heat = Tr < 1 ? Watson(atBoiling, Tr, boilingTr) : 0;
  } else if (Tc > 0 && f.MolecularWeight > 0) {
    // Pitzer, at a reduced temperature of 0.5.
    const double atHalf =
        (7.08 * std::pow(0.5, 0.354) + 10.95 * f.AcentricFactor * std::pow(0.5, 0.456)) *
        MolarGasConstant * Tc * perMass;
    // At a reduced temperature of 0.8, for instance, (0.2 / 0.5) to the power 0.38 leaves 0.71 of
    // the heat at 0.5.
    heat = Watson(atHalf, Tr, 0.5);
  }
  // Divisions by missing constants end as infinity or NaN and are turned into a status here. A
  // heat of exactly 0, as Riedel's branch gives from the critical temperature on, counts as in
  // order.
  if (heat >= 0 && std::isfinite(heat)) return {heat, ppOk};
  return {0, ppNoVaporization};
}

TPropertyValue TPhysicalProperty::VaporizationEnthalpy(double TinC) const {
  // Per kilogram, so by mass.
  TPropertyValue sum;
  double mass = 0;
  for (const auto& item : FMixture->Items()) {
    const TPropertyValue heat = GetPureVaporizationEnthalpy(*item.Fluid, TinC);
    sum.Value += item.MassFraction * heat.Value;
    mass += item.MassFraction;
    if (heat.Status != ppOk) sum.Status = heat.Status;
  }
  // Keeps the result per kilogram where the mass fractions do not add up to 1, and spares an empty
  // mixture the division by zero.
  if (mass > 0) sum.Value /= mass;
  return sum;
}

TPropertyValue TPhysicalProperty::MPtInC() const {
  if (FMixture->Count() == 1)
    return {FMixture->GetItem(0).Fluid->MeltingPoint - KelvinAtZeroC, ppOk};
  TPropertyValue sum = SumOfFractions(*FMixture, [](const TFluidConstants& fluid) {
    return TPropertyValue{fluid.MeltingPoint, fluid.MeltingPoint == 0 ? ppBelowRange : ppOk};
  });
  // The sum is made in kelvin and shifted once. Halves of 200 K and 300 K give 250 K, which is
  // -23.15 °C.
  sum.Value -= KelvinAtZeroC;
  return sum;
}

TPropertyValue TPhysicalProperty::TcInC() const {
  if (FMixture->Count() == 1) {
    return {FMixture->GetItem(0).Fluid->CriticalTemperature - KelvinAtZeroC, ppOk};
  }
  const TMixtureConstants& constants = FMixture->Constants();
  // The value is handed out even without pseudo-critical constants, so a caller has to look at the
  // status.
  return {constants.PseudoFluid.CriticalTemperature - KelvinAtZeroC,
          constants.HasPseudoCritical ? ppOk : ppBelowRange};
}
