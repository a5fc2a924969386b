/*
 * Works out the enthalpy of a fluid as a gas and as a liquid, J/kg. For a boiling fluid other than
 * water both phases count from the ideal gas at 0 °C. Its gas is the ideal gas plus a departure
 * and, for some, a dipole term; its liquid starts from the vapour less the latent heat, follows
 * the heat capacity of the record and near the critical point goes over to the equation of state.
 * The values that join these pieces are worked out at the first need and stay in the fluid, so its
 * record has to be complete by then.
 */
#include "physprops/FluidEnthalpyU.h"

#include <algorithm>
#include <cmath>

#include "foundation/PhysicalConstantsU.h"
#include "physprops/AirU.h"
#include "physprops/DenseFluidU.h"
#include "physprops/EquationsOfStateU.h"
#include "physprops/FluidEquationsU.h"
#include "physprops/PhysicalPropertyU.h"
#include "physprops/PureFluidU.h"
#include "physprops/RoutedFluidU.h"
#include "physprops/WaterU.h"
#include "platform/FloatGuardU.h"

namespace {

constexpr double NearVacuum = 100;  // Pa

bool HasCriticalPoint(const TFluidConstants& f) {
  return f.CriticalTemperature > 0 && f.CriticalPressure > 0 && f.MolecularWeight > 0;
}

bool IsIdealGas(const TFluidConstants& f) {
  return f.GasDensityEquation == gdIdealGas || f.GasDensityEquation == gdConstant ||
         !HasCriticalPoint(f);
}

// Beyond the ends of its equations an enthalpy goes on in a straight line.
template <class TFunction>
double WithinRange(double TinC, double coldest, double hottest, TFunction enthalpy) {
  // Keeps the enthalpy rising beyond the ends even where the curve is flat or falls there, so that
  // a search for the temperature of a given heat still finds one.
  constexpr double leastSlope = 10;  // J/(kg·K)
  const double inside = std::clamp(TinC, coldest, hottest);
  const double value = enthalpy(inside);
  if (inside == TinC) return value;
  // The slope is taken 1 K into the range, so the equation is not asked outside it. With 500000
  // J/kg at a hottest of 1000 °C and 498000 at 999 °C the slope is 2000, which gives 520000 at
  // 1010 °C.
  const double step = TinC < coldest ? 1 : -1;
  const double slope = (enthalpy(inside + step) - value) / step;
  return value + std::max(slope, leastSlope) * (TinC - inside);
}

// Colder than that the equations answer nonsense.
double ColdestOf(const TFluidConstants& f) {
  // With a critical temperature of 500 K and a melting point of 200 K this is the larger of 150
  // and 100 K, so 150 K.
  return std::max(0.3 * f.CriticalTemperature, f.MeltingPoint / 2) - KelvinAtZeroC;
}

double HottestOfGas(const TFluidConstants& f) {
  constexpr double usual = 1000, beyond = 500;  // K
  // A record that ends at 800 K, or gives no end, is used up to 1500 K; one that ends at 1500 K up
  // to 2000 K.
  return std::max(f.IdealGasCpMaxTemperature, usual) + beyond - KelvinAtZeroC;
}

double IdealEnthalpy(const TFluidConstants& f, double TinC) {
  // Both ways are zero at 0 °C. The polynomial gives J/mol, and 1000 over the molecular weight in
  // g/mol turns that into J/kg.
  if (f.GasCpEquation == ghConstant) return f.IGCp0 * TinC;  // J/(kg·K) there
  return IdealGasEnthalpy(f, TinC + KelvinAtZeroC) * 1000 /
         (f.MolecularWeight > 0 ? f.MolecularWeight : 1);
}

// The heat capacity of the record between two temperatures, J/kg, by Gauss and Legendre: exact for
// its polynomials.
double LiquidHeat(const TFluidConstants& f, double fromK, double toK) {
  constexpr double places[] = {-0.7745966692414834, 0, 0.7745966692414834};
  constexpr double weights[] = {5.0 / 18, 8.0 / 18, 5.0 / 18};
  double mean = 0;
  for (int i = 0; i < 3; ++i) {
    // Moves the places from -1…1 into the interval: from 300 to 400 K they are about 311.3, 350
    // and 388.7 K. The weights add up to 1, so the sum is the mean heat capacity.
    const double K = (fromK + toK + places[i] * (toK - fromK)) / 2;
    mean += weights[i] * CalcPureLiquidCp(f, K - KelvinAtZeroC, StandardAtmosphericPressure).Value;
  }
  // Negative when toK lies below fromK, which callers rely on for temperatures below their
  // starting point.
  return mean * (toK - fromK);
}

// Tsonopoulos, 1974: what the dipole adds to the second virial coefficient is a/Tr^6 times R·Tc/Pc,
// which counts 7 times in the enthalpy. Alcohols, acids and glycols bind in other ways; their
// formulas, and those of ethers and ketones, have oxygen.
double PolarConstant(const TFluidConstants& f, const QString& formula) {
  if (!(f.DipoleMoment > 0) || formula.contains(u'O')) return 0;
  // The reduced dipole moment, in the units its constants were fitted for: pressure in
  // atmospheres, temperature in K.
  const double m = 1e5 * f.DipoleMoment * f.DipoleMoment *
                   (f.CriticalPressure / StandardAtmosphericPressure) /
                   (f.CriticalTemperature * f.CriticalTemperature);
  const double m4 = m * m * m * m;
  const bool isHalogenated = formula.contains(u'F') || formula.contains(QLatin1String("Cl")) ||
                             formula.contains(QLatin1String("Br"));
  const double a =
      isHalogenated ? -2.188e-11 * m4 - 7.831e-21 * m4 * m4 : -2.112e-4 * m - 3.877e-21 * m4 * m4;
  // The 7 comes from B - T·dB/dT: with B going as 1/T^6 the second part is -6·B. The division by
  // Pc and the factor 1/Tr^6 follow in PolarEnthalpy. The result is not above zero, so dipoles
  // lower the enthalpy.
  return 7 * a * MolarGasConstant * f.CriticalTemperature * 1000 / f.MolecularWeight;
}

// By the equation of Lee and Kesler alone. It has a boiling pressure of its own, below which it
// knows no liquid.
double LiquidDeparture(const TFluidConstants& f, double TinC, double PinPa, double boiling) {
  const double TinK = TinC + KelvinAtZeroC;
  // Shifts the pressure so that the boiling pressure of the record falls on that of the equation.
  // If the record boils at 100 kPa and the equation at 104, a liquid at 500 kPa is worked out at
  // 504.
  const double pressure =
      TinK <= f.CriticalTemperature ? PinPa + LeeKeslerVaporPressure(f, TinK) - boiling : PinPa;
  return DepartureOf(f, true, TinC, pressure);
}

double BoilingPressure(const TFluidConstants& f, double TinC) {
  return TinC + KelvinAtZeroC <= f.CriticalTemperature ? DoPureVaporPressure(f, TinC).Value
                                                       : f.CriticalPressure;
}

double PolarEnthalpy(const TPPFluid& f, const TEnthalpyConstants& constants, double TinC,
                     double PinPa) {
  if (constants.Polar == 0) return 0;
  const double Tr = (TinC + KelvinAtZeroC) / f.CriticalTemperature;
  const double Tr2 = Tr * Tr;
  // The pressure counts only up to boiling, so a compressed liquid has the term of its saturated
  // vapour; from the critical temperature on the limit is the critical pressure. At Tr = 0.8 and a
  // tenth of the critical pressure the term is 0.1 / 0.262, about 0.38 of the constant.
  return constants.Polar / (Tr2 * Tr2 * Tr2) * std::min(PinPa, BoilingPressure(f, TinC)) /
         f.CriticalPressure;
}

double RealGasEnthalpy(const TPPFluid& f, const TEnthalpyConstants& constants, double TinC,
                       double PinPa) {
  return IdealEnthalpy(f, TinC) + constants.Scale * DepartureOf(f, false, TinC, PinPa) +
         PolarEnthalpy(f, constants, TinC, PinPa);
}

TEnthalpyConstants MakeConstants(const TPPFluid& f) {
  TEnthalpyConstants constants;
  if (!HasCriticalPoint(f)) return constants;
  // Carbon dioxide departs by this much less than other fluids with its constants.
  if (f.Formula == QLatin1String("CO2")) constants.Scale = 0.97;
  // Scale and Polar have to be set before StartEnthalpy, as RealGasEnthalpy reads them.
  constants.Polar = PolarConstant(f, f.Formula);
  const double Tc = f.CriticalTemperature;
  const bool isMeasured = f.HeatOfVaporizationType == hvMeasured && f.HeatOfVaporization > 0;
  const double start = isMeasured ? f.HeatOfVaporizationTemperatureReference : f.BoilingPoint;
  constexpr double lastStart = 0.9, usualEnd = 0.86;  // of the critical temperature
  // Without a usable starting point only Scale and Polar are set. The bound on the start also
  // keeps the limits of the clamp further down in order.
  if (!HasBothPhases(f) || f.LiquidCpEquation == NoEquation ||
      !(start > 0 && start < lastStart * Tc))
    return constants;
  const double TinC = start - KelvinAtZeroC;
  const double latent = TPhysicalProperty::GetPureVaporizationEnthalpy(f, TinC).Value;
  constants.StartTemperature = start;
  // The boiling liquid lies below its vapour, at the same temperature and pressure, by the heat of
  // vaporisation.
  constants.StartEnthalpy =
      RealGasEnthalpy(f, constants, TinC, DoPureVaporPressure(f, TinC).Value) - latent;
  const double end = f.LiquidCpMaxTemperature > 0 ? f.LiquidCpMaxTemperature : usualEnd * Tc;
  // With a critical temperature of 500 K a record without an end gives 430 K, and one that ends at
  // 480 K gives 450 K. An end below the start gives the start.
  constants.LastTemperature = std::clamp(end, start, lastStart * Tc);
  const double lastInC = constants.LastTemperature - KelvinAtZeroC;
  const double boiling = DoPureVaporPressure(f, lastInC).Value;
  // What the liquid by the record has more than the one by the equation of state, both boiling at
  // LastTemperature. BoilingFluidLiquidEnthalpy adds it again above that temperature to avoid a
  // jump.
  constants.LastExcess = constants.StartEnthalpy + LiquidHeat(f, start, constants.LastTemperature) -
                         IdealEnthalpy(f, lastInC) -
                         constants.Scale * LiquidDeparture(f, lastInC, boiling, boiling) -
                         PolarEnthalpy(f, constants, lastInC, boiling);
  if (!AllFinite(constants.StartEnthalpy, constants.LastExcess))
    return {.Scale = constants.Scale, .Polar = constants.Polar};
  return constants;
}

const TEnthalpyConstants& ConstantsOf(const TPPFluid& f) {
  // The first call writes into the fluid although it is const; later calls return the stored
  // values without looking at the record again.
  if (!f.EnthalpyConstants) f.EnthalpyConstants = MakeConstants(f);
  return *f.EnthalpyConstants;
}

double BoilingFluidLiquidEnthalpy(const TPPFluid& f, double TinC, double PinPa) {
  const TEnthalpyConstants& constants = ConstantsOf(f);
  const double TinK = TinC + KelvinAtZeroC;
  const double boiling = BoilingPressure(f, TinC);
  // Below its boiling pressure a liquid counts as boiling.
  const double pressure = std::max(PinPa, boiling);
  const auto departureAt = [&](double P) {
    return constants.Scale * LiquidDeparture(f, TinC, P, boiling);
  };
  if (TinK <= constants.LastTemperature) {
    // Only the change of the departure from boiling to the given pressure counts here. The dipole
    // term would cancel, as it is the same at both pressures.
    const double pressed = pressure > boiling ? departureAt(pressure) - departureAt(boiling) : 0;
    return constants.StartEnthalpy + LiquidHeat(f, constants.StartTemperature, TinK) + pressed;
  }
  // The record and the equation of state become one at the critical point.
  const double own = 1 - GasShareOfLiquid(TinC, f.CriticalTemperature);
  // While `own` is 1 this gives the same at LastTemperature as the branch above. The rest of the
  // excess fades as the share of the gas grows.
  return IdealEnthalpy(f, TinC) + departureAt(pressure) +
         PolarEnthalpy(f, constants, TinC, pressure) + own * constants.LastExcess;
}

}  // namespace

bool HasBothPhases(const TFluidConstants& f) {
  // Water passes whatever its record holds, having its own formulation; the last condition shuts
  // out NoEquation.
  return IsWater(f) || (CanBecomeGas(f) && HasCriticalPoint(f) && f.GasDensityEquation >= 0);
}

bool IsOnlyGas(const TFluidConstants& f) {
  return !IsWater(f) && (IsAir(f) || f.FluidType == ftGas || f.FluidType == ftGasOnly);
}

bool IsOnlyLiquid(const TFluidConstants& f) {
  return !HasBothPhases(f) && !IsOnlyGas(f);
}

double DepartureOf(const TFluidConstants& f, bool isLiquid, double TinC, double PinPa) {
  const TPhaseSide side = isLiquid ? TPhaseSide::Liquid : TPhaseSide::Vapor;
  // LeeKeslerPhaseZ holds a phase at its end where LeeKeslerZ would turn to the other one, which
  // would make the enthalpy jump. The molecular weight must not be zero.
  return LeeKeslerEnthalpyDeparture(f, LeeKeslerPhaseZ(f, side, PinPa, TinC), TinC) * 1000 /
         f.MolecularWeight;
}

double PolarEnthalpy(const TPPFluid& f, double TinC, double PinPa) {
  return HasCriticalPoint(f) && !IsWater(f) ? PolarEnthalpy(f, ConstantsOf(f), TinC, PinPa) : 0;
}

double ThinGasEnthalpy(const TPPFluid& f, double TinC) {
  if (IsWater(f)) return GasEnthalpy(f, TinC, NearVacuum);
  return WithinRange(TinC, ColdestOf(f), HottestOfGas(f),
                     [&](double T) { return IdealEnthalpy(f, T); });
}

double GasEnthalpy(const TPPFluid& f, double TinC, double PinPa) {
  // Zero or negative pressures are lifted to this floor before an equation sees them.
  const double pressure = std::max(PinPa, NearVacuum);
  if (IsWater(f)) {
    constexpr double coldest = 0.01, hottest = 2000;
    return WithinRange(TinC, coldest, hottest,
                       [&](double T) { return SteamState(pressure, T).Enthalpy; });
  }
  return WithinRange(TinC, ColdestOf(f), HottestOfGas(f), [&](double T) {
    // Constants are asked for only in the last case, which also serves records whose density comes
    // from Peng-Robinson or another equation.
    if (IsIdealGas(f)) return IdealEnthalpy(f, T);
    if (f.GasDensityEquation == gdHydrogen)
      return IdealEnthalpy(f, T) + HydrogenEnthalpyDeparture(pressure, T);
    return RealGasEnthalpy(f, ConstantsOf(f), T, pressure);
  });
}

double LiquidEnthalpy(const TPPFluid& f, double TinC, double PinPa) {
  if (IsWater(f)) {
    constexpr double coldest = 0.01, hottest = 373.9;
    return WithinRange(TinC, coldest, hottest,
                       [&](double T) { return LiquidWaterState(PinPa, T).Enthalpy; });
  }
  // Asked before HasBothPhases, so a fluid marked as a gas gets the enthalpy of the thin gas even
  // if its record has a critical point.
  if (IsOnlyGas(f)) return ThinGasEnthalpy(f, TinC);
  if (HasBothPhases(f))
    return WithinRange(TinC, ColdestOf(f), f.CriticalTemperature - KelvinAtZeroC,
                       [&](double T) { return BoilingFluidLiquidEnthalpy(f, T, PinPa); });
  // Some way beyond the range of its heat capacity, too.
  constexpr double below = 100, above = 300, usual = KelvinAtZeroC;  // K
  // A record valid from 250 to 400 K is used from 150 to 700 K; one without limits from 100 to
  // 573.15 K. Pressure has no part in this case, and the zero is the liquid at 0 °C.
  const double coldest = std::max(f.LiquidCpMinTemperature - below, below);
  const double hottest = std::max(f.LiquidCpMaxTemperature, usual) + above;
  return WithinRange(TinC, coldest - KelvinAtZeroC, hottest - KelvinAtZeroC,
                     [&](double T) { return LiquidHeat(f, KelvinAtZeroC, T + KelvinAtZeroC); });
}
