/*
 * Computes single properties of a pure fluid from its record of constants: vapour pressure,
 * boiling point, density, viscosity, thermal conductivity, heat capacity and surface tension. The
 * Calc functions switch on the equation number that the record stores for the property, then
 * evaluate a correlation here or hand over to the water, air, hydrogen or equation-of-state
 * functions. Temperatures arrive in °C and most formulas want K, so the unit of each fitted curve
 * matters when a case is added. Most results leave through Result, which turns a negative or
 * non-finite number into 0 with ppFailed. Nothing is kept between calls, so their order is free.
 */
#include "physprops/PureFluidU.h"

#include <algorithm>
#include <cmath>

#include "foundation/CurveFitsU.h"
#include "foundation/PhysicalConstantsU.h"
#include "physprops/AirU.h"
#include "physprops/EquationsOfStateU.h"
#include "physprops/FluidEquationsU.h"
#include "physprops/WaterU.h"

namespace {

constexpr double Bar = 1e5;
// Stands for a boiling point that is not reached. It must not leave CalcPureBoilingPoint: the
// limit at the critical temperature replaces it, and a record without that temperature ends as
// Failed.
constexpr double Infinite = HUGE_VAL;
// The liquid viscosity and conductivity functions get no pressure, yet the water functions need
// one; this value fills the gap.
constexpr double LiquidPressure = 1e11;  // of water as a mere liquid: beyond every vapour pressure

// These three carry a value of 0 and a status for which HasValue is false. Undefined is for an
// equation number that the switch does not know, MissingData for a constant that the chosen
// equation needs.
constexpr TPropertyValue Undefined = {0, ppUndefined};
constexpr TPropertyValue MissingData = {0, ppMissingData};
constexpr TPropertyValue Failed = {0, ppFailed};

// No property that ends here can be negative: an equation that says so is far outside its range.
TPropertyValue Result(double value, int status = ppOk) {
  // A NaN fails the comparison with 0 and infinity fails the second test. The status passed in
  // survives only with a good value: Result(-3, ppAboveRange) is 0 with ppFailed.
  return value >= 0 && std::isfinite(value) ? TPropertyValue{value, status} : Failed;
}

// exp and 10^x within a guard band; outside it the result cannot mean anything.
double GuardedExp(double exponent, double limit = 100) {
  // The NaN is meant to reach Result, or a test such as P > 0, which rejects it. A caller that
  // returns this value directly would let the NaN out. An exponent that is itself NaN fails the
  // comparison and ends the same way.
  return std::abs(exponent) < limit ? std::exp(exponent) : NAN;
}
double GuardedExp10(double exponent) {
  return std::abs(exponent) < 100 ? std::pow(10.0, exponent) : NAN;
}

// Horner's form with the constant term first: Cubic(2, 1, 0, 3, 0) is 1 + 3·4 = 13. Whether x is
// in K or °C depends on the curve, so look at the call.
double Cubic(double x, double c0, double c1, double c2, double c3) {
  return ((c3 * x + c2) * x + c1) * x + c0;
}

// --- Vapour pressure

double LogPolynomialVaporPressure(const TFluidConstants& f, double TinK) {
  // The temperature must be positive, which the callers check. The clamp keeps the result finite
  // and above zero, so the two-point line can take its logarithm; the factor 1000 turns the kPa of
  // the curve into Pa.
  const double exponent = f.VpA * std::log(TinK) + f.VpB / TinK + f.VpC + f.VpD * TinK * TinK;
  return std::exp(std::clamp(exponent, -60.0, 60.0)) * 1000;
}

// The series is zero at the critical temperature, so the curve ends exactly in the critical
// pressure. Needs a positive temperature and critical constants; outside the guard band the result
// is NaN.
double WagnerVaporPressure(const TFluidConstants& f, double TinK) {
  const double tau = 1 - TinK / f.CriticalTemperature;
  // Above the critical temperature the series is continued with the sign of tau.
  const double tau15 = tau * std::sqrt(std::abs(tau));
  // Multiplying by the absolute value keeps the sign of tau: for tau = -0.04, tau15 is -0.008 and
  // tau25 is -0.00032. A plain power of 2.5 would be NaN there.
  const double tau25 = tau15 * std::abs(tau);
  const double tau5 = tau * tau * tau * tau * tau;
  const double series = f.VpA * tau + f.VpB * tau15 + f.VpC * tau25 + f.VpD * tau5;
  return GuardedExp(std::log(f.CriticalPressure / Bar) + series / (TinK / f.CriticalTemperature)) *
         Bar;
}

// The straight line of log P against 1/T through two points near the normal boiling point.
TPropertyValue TwoPointBoilingPoint(const TFluidConstants& f, double PinPa) {
  // The stored boiling point is in K. For 350 K the line goes through the curve at 300 K and 400
  // K.
  const double T1 = f.BoilingPoint - 50;
  const double T2 = f.BoilingPoint + 50;
  const auto pressure = [&f](double TinK) {
    if (f.VpEquation == vpLeeKesler || f.VpEquation == vpPetroleum)
      return LeeKeslerVaporPressure(f, TinK);
    // The logarithm and the division by temperature in the two curves below need a positive
    // temperature. The 0 returned here leads to the fallback for a missing point;
    // LeeKeslerVaporPressure deals with such temperatures itself.
    if (!(TinK > 0)) return 0.0;
    return f.VpEquation == vpWagner ? WagnerVaporPressure(f, TinK)
                                    : LogPolynomialVaporPressure(f, TinK);
  };
  const double P1 = pressure(T1);
  const double P2 = pressure(T2);
  // No line can be drawn without two positive pressures, and a NaN from the guard band fails this
  // test too. 100 °C is then assumed, and the caller still limits it to the melting and critical
  // temperatures.
  if (!(P1 > 0 && P2 > 0)) return {373.15 - KelvinAtZeroC, ppOk};
  // The line is log10(P in bar) = offset - slope / T. With 0.1 bar at 300 K and 10 bar at 400 K
  // the slope is 2 / (1/300 - 1/400) = 2400 and the offset -1 + 8 = 7, so at 1 bar T = 2400 / 7,
  // about 343 K.
  const double slope = std::log10(P2 / P1) / (1 / T1 - 1 / T2);
  const double offset = std::log10(P1 / Bar) + slope / T1;
  // A pressure of zero or less has no logarithm and is replaced by a tiny one, which gives a very
  // low temperature.
  double T = slope / (offset - std::log10((PinPa > 0 ? PinPa : 1e-6) / Bar));
  // The line levels off at 10^offset bar. For a higher pressure the denominator changes sign and T
  // comes out negative, so the normal boiling point is taken instead.
  if (T < 0) T = f.BoilingPoint;
  return {std::min(T, f.CriticalTemperature) - KelvinAtZeroC, ppOk};
}

// Beyond the highest pressure that a curve can reach the fluid never boils; the caller's limit at
// the critical temperature then holds.
double BoilingPointOrNever(double TinK) {
  return TinK > 0 ? TinK : Infinite;
}

// --- Liquid density

// Yamada and Gunn, 1973.
double RackettZ(const TFluidConstants& f) {
  // An acentric factor of 0.3 gives about 0.264. The result is the base of a fractional power, so
  // it has to stay positive, which it does for factors below about 3.3.
  return 0.29056 - 0.08775 * f.AcentricFactor;
}

// The exponent of the Rackett form; 0 at and above the critical temperature, where the density is
// the critical one.
double RackettPhi(double Tr) {
  // Above the critical temperature the base would be negative and the power NaN.
  return Tr < 1 ? std::pow(1 - Tr, 2.0 / 7) : 0;
}

// Rackett's equation after Spencer and Danner, 1972.
double RackettDensity(double referenceDensity, double Z, double Tr, double referenceTr) {
  // At the reference temperature the exponent is 0 and the reference density comes back unchanged.
  // Z is below 1, so warming lowers the density: with Z = 0.27, going from Tr = 0.6 to 0.8 changes
  // the exponent from 0 to about 0.138 and multiplies the density by about 0.83.
  return referenceDensity * std::pow(Z, RackettPhi(referenceTr) - RackettPhi(Tr));
}

// The reference density belongs to the reference temperature in K; the two must come as a pair.
TPropertyValue RackettReferenceDensity(const TFluidConstants& f, double TinK, double Z,
                                       double referenceTemperature) {
  const double Tc = f.CriticalTemperature;
  if (!(Tc > 0 && f.LiquidReferenceDensity > 0 && Z > 0)) return MissingData;
  // Below 30 K the density of 30 K is used. Above the critical temperature a value is still given,
  // with ppAboveRange, and it no longer changes with temperature.
  const double Tr = std::max(TinK, 30.0) / Tc;
  const int status = Tr > 1 ? ppAboveRange : ppOk;
  return Result(RackettDensity(f.LiquidReferenceDensity, Z, Tr, referenceTemperature / Tc), status);
}

// Solves the gas law P·MW = Z·ρ·R·T for the density; the 1000 is there because MW is in kg/kmol
// and R per mol. For MW = 29, Z = 1, 0 °C and 101325 Pa this is about 1.29 kg/m³. A Z of 0 gives
// no finite density, and the callers turn that into a failure.
double DensityFromZ(const TFluidConstants& f, double Z, double TinC, double PinPa) {
  return PinPa * f.MolecularWeight / (Z * MolarGasConstant * (TinC + KelvinAtZeroC) * 1000);
}

// --- Liquid viscosity

// Przezdziecki and Sridhar, 1985.
TPropertyValue PrzezdzieckiViscosity(const TFluidConstants& f, double TinK) {
  const double Vc = f.CriticalVolume;
  const double Tc = f.CriticalTemperature;
  if (!(Vc > 0)) return MissingData;
  const double Tr = TinK / Tc;
  const double meltingTr = f.MeltingPoint / Tc;
  const double E = -1.12 + Vc / (12.94 + 0.10 * f.MolecularWeight - 2.3e-6 * f.CriticalPressure +
                                 0.0424 * f.MeltingPoint - 11.58 * meltingTr);
  // The molar volume at this temperature, and below at the melting point, is the critical volume
  // shrunk by the Rackett factor. V0 is the volume at which flow would stop, so the viscosity
  // rises without limit as V nears it, and Result rejects the infinite value at equality.
  const double V = Vc * std::pow(RackettZ(f), RackettPhi(Tr));
  const double meltingV = Vc * std::pow(RackettZ(f), RackettPhi(meltingTr));
  const double V0 = 0.0085 * f.AcentricFactor * Tc - 2.02 + meltingV / (0.342 * meltingTr + 0.894);
  int status = ppOk;
  // Besides the limits of the record the method has its own, Tr from 0.7 to 0.95: for a critical
  // temperature of 500 K that is 350 K to 475 K. The value is given outside them too, and when
  // both tests hold the upper one is reported.
  if (TinK < f.LiquidViscosityMinTemperature || Tr < 0.7) status = ppBelowRange;
  if (TinK > f.LiquidViscosityMaxTemperature || Tr > 0.95) status = ppAboveRange;
  return Result(V0 / (E * std::abs(V - V0)) * 1e-3, status);
}

// A petroleum fraction's specific gravity and boiling point are in its record; other fluids that
// choose the method give them as coefficients.
// Moharam, Al-Mehaideb and Fahim, 1995.
TPropertyValue MoharamViscosity(const TFluidConstants& f, double TinK) {
  const bool isPetroleum = f.FluidType == ftPetroleum;
  const double gravity = isPetroleum ? f.LiquidReferenceDensity / 1000 : f.LiquidViscosityCA;
  const double boilingPoint = isPetroleum ? f.BoilingPoint : f.LiquidViscosityCB;
  const double Tc = f.CriticalTemperature;
  const double inner =
      std::exp(std::pow(gravity, boilingPoint / 305.078 - 0.55526) * boilingPoint / TinK);
  // The correlation gives the kinematic viscosity, so the density at the same temperature is
  // needed. It is carried there from 288.65 K, to which the gravity is taken to belong. For 2 cSt
  // and 850 kg/m³ the result is 2 · 850 · 1e-6 = 0.0017 Pa·s.
  const double centistokes = std::exp(1.0185 * inner - 3.2421);
  const double density = RackettDensity(gravity * 1000, RackettZ(f), TinK / Tc, 288.65 / Tc);
  const double viscosity = centistokes * density * 1e-6;
  // The fallback is 1 Pa·s rather than the 0 of Result, so code that divides by the viscosity
  // still gets a number; the status tells that it is no estimate.
  return viscosity > 0 && std::isfinite(viscosity) ? TPropertyValue{viscosity, ppOk}
                                                   : TPropertyValue{1.0, ppFailed};
}

// --- Gas viscosity

TPropertyValue LucasGasViscosity(const TFluidConstants& f, double TinK) {
  const double Tc = f.CriticalTemperature;
  const double Pc = f.CriticalPressure / Bar;
  const double MW = f.MolecularWeight;
  // A negative dipole moment counts as none, which leaves the polar factor at 1.
  const double dipole = std::max(f.DipoleMoment, 0.0);
  const double Tr = TinK / Tc;
  const double xi = 0.176 * std::pow(Tc / (MW * MW * MW * Pc * Pc * Pc * Pc), 1.0 / 6);
  const double reducedDipole = 52.46 * dipole * dipole * Pc / (Tc * Tc);
  double polar = 1;
  // The polar correction has three stages: none below 0.022, one from Zc alone up to 0.075, and
  // beyond that one that also varies with temperature. With Zc = 0.27 the middle stage gives 1 +
  // 30.55 · 0.022^1.72, about 1.04. From Zc = 0.292 on, the max keeps the base from going negative
  // and the factor is 1.
  if (reducedDipole >= 0.022) {
    // Pc is in bar and the critical volume in cm³/mol, and 1 bar·cm³ is 0.1 J; hence the factor
    // 0.1.
    const double Zc = 0.1 * Pc * f.CriticalVolume / (MolarGasConstant * Tc);
    polar = 30.55 * std::pow(std::max(0.292 - Zc, 0.0), 1.72);
    if (reducedDipole >= 0.075) polar *= std::abs(0.96 + 0.1 * (Tr - 0.7));
    polar += 1;
  }
  const double reduced = 0.807 * std::pow(Tr, 0.618) - 0.357 * std::exp(-0.449 * Tr) +
                         0.340 * std::exp(-4.058 * Tr) + 0.018;
  // The correlation is in micropoise; 1e-7 turns it into Pa·s.
  return Result(reduced * polar / xi * 1e-7,
                RangeStatus(TinK, f.GasViscosityMinTemperature, f.GasViscosityMaxTemperature));
}

// Chung, Lee and Starling, 1984.
TPropertyValue ChungGasThermalConductivity(const TFluidConstants& f, double TinC) {
  const double TinK = TinC + KelvinAtZeroC;
  const double Tr = TinK / f.CriticalTemperature;
  const double omega = f.AcentricFactor;
  // This is Cv/R - 3/2, the heat that goes into rotation and vibration. For a monatomic gas Cp is
  // 2.5 R, so alpha is 0 and psi is 1. The heat capacity must therefore be molar here, not per kg.
  const double alpha = (IdealGasCpPolynomial(f, TinK) - MolarGasConstant) / MolarGasConstant - 1.5;
  const double beta = 0.7862 - 0.7109 * omega + 1.3168 * omega * omega;
  const double Z = 2 + 10.5 * Tr * Tr;
  const double psi = 1 + alpha * (0.215 + 0.28288 * alpha - 1.061 * beta + 0.26665 * Z) /
                             (0.6366 + beta * Z + 1.061 * alpha * beta);
  // The limits are those of the conductivity; the status of the viscosity is not passed on. With
  // psi = 1, 2.27e-5 Pa·s and MW = 40 the result is about 0.0177 W/(m·K).
  return Result(
      3.75 * psi * ChungGasViscosity(f, TinC).Value * MolarGasConstant * 1000 / f.MolecularWeight,
      RangeStatus(TinK, f.GasThermalConductivityMinTemperature,
                  f.GasThermalConductivityMaxTemperature));
}

// --- Heat capacity

double BondiLiquidCp(const TFluidConstants& f, double TinK) {
  // Two terms divide by the distance to the critical point and would grow without bound. The cap
  // keeps the distance at 0.025 or more, so 0.49 / distance stays at or below 19.6. The ideal-gas
  // part still follows the real temperature.
  const double Tr = std::min(TinK / f.CriticalTemperature, 0.975);
  const double distance = 1 - Tr;
  return (IdealGasCpPolynomial(f, TinK) +
          MolarGasConstant *
              (1.586 + 0.49 / distance +
               f.AcentricFactor * (4.2775 + 6.3 * std::cbrt(distance) / Tr + 0.4355 / distance))) *
         1000 / f.MolecularWeight;
}

// Kesler and Lee, 1976.
double PetroleumLiquidCp(const TFluidConstants& f, double TinK) {
  // Petroleum records keep the characterisation factor and the specific gravity in the first two
  // ideal-gas coefficients, so these must not be read as a heat capacity curve.
  const double K = f.IGCp0;
  const double gravity = f.IGCp1;
  const double a1 =
      -4.90383 + (0.099319 + 0.104281 * gravity) * K + (4.81407 - 0.194833 * K) / gravity;
  const double a2 = (7.53624 + 6.21461 * K) * (1.12172 - 0.27634 / gravity) * 1e-4;
  const double a3 = -(1.35652 + 1.11863 * K) * (2.9027 - 0.70958 / gravity) * 1e-7;
  return ((a3 * TinK + a2) * TinK + a1) * 1000;
}

// --- Surface tension

// The mean of the estimates of Brock and Bird and of Curl and Pitzer.
double CorrespondingStatesSurfaceTension(const TFluidConstants& f, double TinK) {
  const double Tc = f.CriticalTemperature;
  const double Pc = f.CriticalPressure / Bar;
  const double omega = f.AcentricFactor;
  const double boilingTr = f.BoilingPoint / Tc;
  const double h = std::log(Pc / 1.01325);
  const double brockBird = 0.132 * 0.9076 * (1 + h * boilingTr / (1 - boilingTr)) - 0.279;
  const double curlPitzer = (1.86 + 1.18 * omega) / 19.05 *
                            std::pow((3.75 + 0.91 * omega) / (0.291 - 0.08 * omega), 2.0 / 3);
  // Both estimates share the factor in front of the bracket. It falls to 0 at the critical
  // temperature and is NaN above it, which the caller replaces by a guess. The 1e-3 turns mN/m
  // into N/m.
  return std::pow(Pc, 2.0 / 3) * std::cbrt(Tc) * std::pow(1 - TinK / Tc, 11.0 / 9) *
         (brockBird + curlPitzer) / 2 * 1e-3;
}

// A failed estimate still yields a plausible number for the calculation, but HasValue is false for
// its status, so a caller can tell it from a real one.
TPropertyValue GuessedSurfaceTension(double value, double guess) {
  return std::isfinite(value) ? TPropertyValue{value, ppOk}
                              : TPropertyValue{guess, ppSurfaceTensionGuessed};
}

}  // namespace

// Lee and Kesler, 1975.
double LeeKeslerVaporPressure(const TFluidConstants& f, double TinK) {
  const double Tr = (TinK > 0 ? TinK : 30) / f.CriticalTemperature;
  const double logTr = std::log(Tr);
  const double Tr6 = Tr * Tr * Tr * Tr * Tr * Tr;
  // At Tr = 1 both g0 and g1 add up to nearly 0, so the curve ends in the critical pressure
  // whatever the acentric factor is.
  const double g0 = 5.92714 - 6.09648 / Tr - 1.28862 * logTr + 0.169347 * Tr6;
  const double g1 = 15.2518 - 15.6875 / Tr - 13.472 * logTr + 0.43577 * Tr6;
  const double exponent = g0 + f.AcentricFactor * g1;
  return f.CriticalPressure * (std::abs(exponent) <= 100 ? std::exp(exponent) : 1);
}

// The inverse is CalcPureBoilingPoint, so a new equation needs a case in both. The temperature
// limits of the record are not checked here.
TPropertyValue CalcPureVaporPressure(const TFluidConstants& f, double TinC) {
  const double TinK = TinC + KelvinAtZeroC;
  switch (f.VpEquation) {
    case vpLeeKesler:
      return Result(LeeKeslerVaporPressure(f, TinK));
    case vpAntoine: {
      // Below the pole of the curve the formula would turn and rise without bound.
      if (TinC + f.VpC <= 0) return {0, ppBelowRange};
      // Antoine's curve takes °C and gives bar. With A = 5, B = 1700 and C = 230, at 110 °C the
      // exponent is 5 - 1700 / 340 = 0 and the pressure 1 bar.
      const double exponent = f.VpA - f.VpB / (TinC + f.VpC);
      // Just above the pole the exponent is hugely negative; the pressure has then practically
      // vanished, so 0 goes out with ppOk.
      return {std::abs(exponent) <= 100 ? std::pow(10.0, exponent) * Bar : 0, ppOk};
    }
    case vpLogPolynomial:
      // Written as a negation so that a NaN temperature is caught as well; the upper bound catches
      // infinity.
      if (!(TinK > 0 && TinK < 1e10)) return MissingData;
      return Result(LogPolynomialVaporPressure(f, TinK));
    case vpWagner: {
      if (!(TinK > 0 && TinK < 1e10)) return MissingData;
      const TPropertyValue value = Result(WagnerVaporPressure(f, TinK));
      // A Wagner curve that leaves the guard band is reported as missing data instead of as a
      // failed formula.
      return value.Status == ppFailed ? MissingData : value;
    }
    case vpOfOnePoint:
      // The curve is ln P in Pa against 1/T, with a wider guard band than the default. At or below
      // absolute zero the pressure is 0.
      return Result(TinK > 0 ? GuardedExp(f.VpA / TinK + f.VpB, 150) : 0);
    case vpWater:
    case vpLikeWater:
      return {WaterSaturationPressure(TinC), ppOk};
    case vpPetroleum:
      return Result(LeeKeslerVaporPressure(f, std::max(TinK, 30.0)));
    default:
      return Undefined;
  }
}

TPropertyValue CalcPureBoilingPoint(const TFluidConstants& f, double PinPa) {
  TPropertyValue result;
  switch (f.VpEquation) {
    case vpAntoine: {
      // Antoine's equation solved for temperature: with A = 5, B = 1700 and C = 230, 1 bar gives
      // 1700 / 5 - 230 = 110 °C. The pressure is kept above 0 for the logarithm. The sum is in K
      // for the sign test and the range check, and goes back to °C afterwards.
      const double TinK =
          f.VpB / (f.VpA - std::log10(std::max(PinPa, 1e-6) / Bar)) - f.VpC + KelvinAtZeroC;
      result = {BoilingPointOrNever(TinK) - KelvinAtZeroC,
                RangeStatus(TinK, f.VpMinTemperature, f.VpMaxTemperature)};
      break;
    }
    case vpOfOnePoint:
      result = {
          BoilingPointOrNever(f.VpA / (std::log(std::max(PinPa, 1.0)) - f.VpB)) - KelvinAtZeroC,
          ppOk};
      break;
    case vpWater:
      result = {WaterSaturationTemperature(PinPa), ppOk};
      break;
    case vpLikeWater:
      // As water; a record that has a curve of its own goes by that.
      result = f.VpB == 0 ? TPropertyValue{WaterSaturationTemperature(PinPa), ppOk}
                          : TwoPointBoilingPoint(f, PinPa);
      break;
    case vpLeeKesler:
    case vpLogPolynomial:
    case vpWagner:
    case vpPetroleum:
      result = TwoPointBoilingPoint(f, PinPa);
      break;
    default:
      result = Undefined;
  }
  if (std::isnan(result.Value)) return Failed;
  // The melting point is applied first and the critical temperature second, so the critical one
  // wins if they conflict. A limit stored as 0 counts as unknown and is skipped.
  if (f.MeltingPoint > 0) result.Value = std::max(result.Value, f.MeltingPoint - KelvinAtZeroC);
  if (f.CriticalTemperature > 0) {
    result.Value = std::min(result.Value, f.CriticalTemperature - KelvinAtZeroC);
  }
  return std::isfinite(result.Value) ? result : Failed;
}

TPropertyValue CalcPureLiquidDensity(const TFluidConstants& f, double TinC, double PinPa) {
  const double TinK = TinC + KelvinAtZeroC;
  TPropertyValue result;
  switch (f.LiquidDensityEquation) {
    case ldRackettEstimated: {
      result = RackettReferenceDensity(f, TinK, RackettZ(f), f.LiquidDensityReferenceTemperature);
      // The estimate has a lower limit of its own, at a fifth of the critical temperature. The
      // check after the switch can replace this status but does not clear it.
      if (result.Status == ppOk && TinK < 0.2 * f.CriticalTemperature) result.Status = ppBelowRange;
      break;
    }
    case ldRackett:
      result =
          RackettReferenceDensity(f, TinK, f.LiquidDensityZRA, f.LiquidDensityReferenceTemperature);
      break;
    case ldRackettFromCritical: {
      const double Tc = f.CriticalTemperature;
      if (!(Tc > 0 && f.MolecularWeight > 0)) return MissingData;
      // The molecular weight in g/mol over the volume in cm³/mol, times 1000, is in kg/m³: 18 and
      // 56 give about 321. This density belongs to Tr = 1, hence the reference passed on the next
      // line.
      const double critical = f.MolecularWeight * 1000 / f.CriticalVolume;
      result = Result(RackettDensity(critical, RackettZ(f), TinK / Tc, 1),
                      RangeStatus(TinK, 0.2 * Tc, Tc));
      break;
    }
    case ldPolynomial:
      // The polynomial in °C borrows the Rackett fields: the reference density is its constant
      // term, the reference temperature its linear and ZRA its quadratic coefficient. None of them
      // has its usual meaning in such a record.
      result = Result(Cubic(TinC, f.LiquidReferenceDensity, f.LiquidDensityReferenceTemperature,
                            f.LiquidDensityZRA, f.LiquidDensityDCoefficient));
      break;
    case ldPengRobinson: {
      const TPengRobinsonState s = PengRobinsonZ(f, TPhaseSide::Liquid, PinPa, TinC);
      result = Result(DensityFromZ(f, s.Z, TinC, PinPa), s.Status);
      break;
    }
    case ldBwrs: {
      const TBwrState s = BwrsZ(f, TPhaseSide::Liquid, PinPa, TinC);
      result = Result(DensityFromZ(f, s.Z, TinC, PinPa), s.Status);
      break;
    }
    case ldLeeKesler: {
      const TLeeKeslerState s = LeeKeslerZ(f, TPhaseSide::Liquid, PinPa, TinC);
      result = Result(DensityFromZ(f, s.Z, TinC, PinPa), s.Status);
      break;
    }
    case ldWater:
      result = {LiquidWaterState(PinPa, TinC).Density, ppOk};
      break;
    case ldConstant:
      result = Result(f.LiquidReferenceDensity);
      break;
    case ldPetroleum:
      // Petroleum densities are taken at 288.65 K, whatever reference temperature the record
      // holds.
      result = RackettReferenceDensity(f, TinK, RackettZ(f), 288.65);
      break;
    default:
      return Undefined;
  }
  // The limits of the record may replace ppOk or another range status, but not a more serious one
  // such as ppNotConverged or ppFailed, which would otherwise be hidden.
  if (result.Status == ppOk || result.Status == ppBelowRange || result.Status == ppAboveRange) {
    const int range =
        RangeStatus(TinK, f.LiquidDensityMinTemperature, f.LiquidDensityMaxTemperature);
    if (range != ppOk) result.Status = range;
  }
  return result;
}

// Z is filled in by the equations of state and by hydrogen; the other cases leave it at 1.
TDensityValue CalcPureGasDensity(const TFluidConstants& f, double TinC, double PinPa) {
  TDensityValue result;
  switch (f.GasDensityEquation) {
    case gdPengRobinson: {
      const TPengRobinsonState s = PengRobinsonZ(f, TPhaseSide::Vapor, PinPa, TinC);
      result = {DensityFromZ(f, s.Z, TinC, PinPa), s.Status, s.Z};
      break;
    }
    case gdLeeKesler: {
      const TLeeKeslerState s = LeeKeslerPhaseZ(f, TPhaseSide::Vapor, PinPa, TinC);
      result = {DensityFromZ(f, s.Z, TinC, PinPa), s.Status, s.Z};
      break;
    }
    case gdBwrs: {
      const TBwrState s = BwrsZ(f, TPhaseSide::Vapor, PinPa, TinC);
      result = {DensityFromZ(f, s.Z, TinC, PinPa), s.Status, s.Z};
      break;
    }
    case gdSteam:
      result.Value = SteamState(PinPa, TinC).Density;
      break;
    case gdAir:
      result.Value = CalcHumidAirDensity(0, PinPa, TinC);
      break;
    case gdIdealGas:
      // The gas constant is per kmol here, so the factor 1000 of DensityFromZ is not needed.
      result.Value = PinPa * f.MolecularWeight / (8314.5 * (TinC + KelvinAtZeroC));
      break;
    case gdConstant:
      result.Value = f.AcentricFactor;  // where records with a fixed gas density keep it
      break;
    case gdHydrogen: {
      const THydrogenDensity hydrogen = NistHydrogenDensity(PinPa, TinC);
      result = {hydrogen.Density, ppOk, hydrogen.Z};
      break;
    }
    default:
      return {0, ppUndefined, 1};
  }
  // A failure also resets Z to 1, so that a caller who divides by it does not meet a NaN. A result
  // with ppNotConverged passes if its density is finite.
  if (!(result.Value >= 0 && std::isfinite(result.Value))) return {0, ppFailed, 1};
  return result;
}

TPropertyValue CalcPureLiquidViscosity(const TFluidConstants& f, double TinC) {
  const double TinK = TinC + KelvinAtZeroC;
  const double A = f.LiquidViscosityCA, B = f.LiquidViscosityCB;
  const double C = f.LiquidViscosityCC, D = f.LiquidViscosityCD;
  const int range =
      RangeStatus(TinK, f.LiquidViscosityMinTemperature, f.LiquidViscosityMaxTemperature);
  // The curves with the factor 1e-3 are fitted in mPa·s; the polynomial one gives Pa·s directly.
  // The constant and water cases ignore the temperature limits of the record.
  switch (f.LiquidViscosityEquation) {
    case lvTwoConstants:
      return Result(GuardedExp(A + B / TinK) * 1e-3, range);
    case lvFourConstants:
      return Result(GuardedExp(A + B / TinK + (C + D * TinK) * TinK) * 1e-3, range);
    case lvPrzezdziecki:
      return PrzezdzieckiViscosity(f, TinK);
    case lvPower:
      // Large exponents could overflow, and a negative temperature with a fractional exponent is
      // NaN.
      if (!(std::abs(B) < 30 && TinK > 0)) return Failed;
      return Result(A * std::pow(TinK, B) * 1e-3, range);
    case lvPolynomial:
      // Divided by the temperature, the cubic is the exponent A/T + B + C·T + D·T².
      return Result(GuardedExp(Cubic(TinK, A, B, C, D) / TinK, 150), range);
    case lvWater:
      return {WaterViscosity(LiquidPressure, TinC), ppOk};
    case lvConstant:
      return Result(A * 1e-3);
    case lvFourConstants10:
      return Result(GuardedExp10(A + B / TinK + (C + D * TinK) * TinK) * 1e-3, range);
    case lvMoharam:
      return MoharamViscosity(f, TinK);
    default:
      return Undefined;
  }
}

TPropertyValue CalcNonNewtonianViscosity(const TFluidConstants& f, double TinC, double shearRate) {
  const double yieldStress = f.LiquidViscosityCB;
  const double coefficient = f.LiquidViscosityCC;
  // The apparent viscosity is stress over shear rate, so the power of the rate is one lower than
  // in the stress law. Herschel-Bulkley with yield stress 5, coefficient 2 and exponent 0.5 at 100
  // 1/s: 2 · 100^-0.5 + 5 / 100 = 0.25 Pa·s, which is the stress of 25 Pa over 100.
  const double exponent = f.LiquidViscosityCD - 1;
  const double rate = std::abs(shearRate);
  int status = RangeStatus(TinC + KelvinAtZeroC, f.LiquidViscosityMinTemperature,
                           f.LiquidViscosityMaxTemperature);
  // A shear rate outside the data outranks a temperature outside its range. The viscosity is
  // worked out all the same, though HasValue is false for these two codes.
  if (shearRate < f.MinShearRate()) status = ppShearRateLow;
  if (shearRate > f.MaxShearRate()) status = ppShearRateHigh;

  switch (f.LiquidViscosityEquation) {
    case rlCasson: {
      // At rest the division by the rate has no result, so the yield stress itself serves as the
      // number. Moving: yield stress 4, coefficient 0.5 and rate 16 give a root of 2 + 0.5 · 4 =
      // 4, and 16 / 16 = 1 Pa·s.
      if (!(shearRate > 0)) return Result(yieldStress, status);
      const double root = std::sqrt(yieldStress) + coefficient * std::sqrt(rate);
      return Result(root * root / rate, status);
    }
    case rlPowerLaw:
      if (!(std::abs(exponent) < 30)) return Failed;
      // At rest a shear-thinning fluid would have an infinite viscosity; 0 is returned instead.
      return Result(rate > 0 ? coefficient * std::pow(rate, exponent) : 0, status);
    case rlHerschelBulkley:
      if (!(std::abs(exponent) < 30)) return Failed;
      return Result(
          rate > 0 ? coefficient * std::pow(rate, exponent) + yieldStress / rate : yieldStress,
          status);
    case rlBinghamPlastic:
      return Result(std::abs(coefficient) + (rate > 0 ? yieldStress / rate : 0), status);
    default:
      return Failed;
  }
}

// Chung and others, 1984 and 1988, without their association factor.
TPropertyValue ChungGasViscosity(const TFluidConstants& f, double TinC) {
  const double TinK = TinC + KelvinAtZeroC;
  const double Tc = f.CriticalTemperature;
  const double Vc = f.CriticalVolume;
  // The reduced temperature of the collision integral. The integral falls as the gas gets hotter,
  // which adds to the growth of the viscosity with the root of the temperature.
  const double T = 1.2593 * TinK / Tc;
  const double collision = 1.16145 * std::pow(T, -0.14874) + 0.52487 * std::exp(-0.7732 * T) +
                           2.16178 * std::exp(-2.43787 * T);
  const double reducedDipole = 131.3 * f.DipoleMoment / std::sqrt(Vc * Tc);
  const double dipole2 = reducedDipole * reducedDipole;
  // The dipole enters in the fourth power, so its sign does not matter, and for a nonpolar fluid
  // only the acentric factor corrects the shape.
  const double shape = 1 - 0.2756 * f.AcentricFactor + 0.059035 * dipole2 * dipole2;
  const double volume = std::cbrt(Vc);
  return Result(
      40.785 * shape * std::sqrt(f.MolecularWeight * TinK) / (volume * volume * collision) * 1e-7,
      RangeStatus(TinK, f.GasViscosityMinTemperature, f.GasViscosityMaxTemperature));
}

// The switch for a pressure correction has no formula behind it.
TPropertyValue CalcPureGasViscosity(const TFluidConstants& f, double TinC, double PinPa) {
  // The pressure counts for steam and air alone; the other equations give the same viscosity at
  // every pressure.
  const double TinK = TinC + KelvinAtZeroC;
  const double A = f.GasViscosityA, B = f.GasViscosityB, C = f.GasViscosityC, D = f.GasViscosityD;
  const int range = RangeStatus(TinK, f.GasViscosityMinTemperature, f.GasViscosityMaxTemperature);
  switch (f.GasViscosityEquation) {
    case gvPolynomial:
      // The polynomial in K is fitted in micropoise, the one in °C further down in Pa·s.
      // Coefficients cannot be moved from one to the other.
      return Result(Cubic(TinK, A, B, C, D) * 1e-7, range);
    case gvLucas:
      return LucasGasViscosity(f, TinK);
    case gvChung:
    case gvPetroleum:
      return ChungGasViscosity(f, TinC);
    case gvPolynomialC:
      return Result(Cubic(TinC, A, B, C, D), range);
    case gvSteam:
      return {WaterViscosityAt(SteamState(PinPa, TinC).Density, TinC), ppOk};
    case gvAir:
      return Result(CalcHumidAirViscosity(0, PinPa, TinC));
    case gvConstant:
      return Result(A * 1e-3);
    default:
      return Undefined;
  }
}

TPropertyValue CalcPureGasThermalConductivity(const TFluidConstants& f, double TinC, double PinPa) {
  const double TinK = TinC + KelvinAtZeroC;
  const double A = f.GasThermalConductivityA, B = f.GasThermalConductivityB;
  const double C = f.GasThermalConductivityC, D = f.GasThermalConductivityD;
  const int range = RangeStatus(TinK, f.GasThermalConductivityMinTemperature,
                                f.GasThermalConductivityMaxTemperature);
  switch (f.GasThermalConductivityEquation) {
    case gcPolynomial:
      return Result(Cubic(TinK, A, B, C, D), range);
    case gcChung:
    case gcPetroleum:
      return ChungGasThermalConductivity(f, TinC);
    case gcPolynomialC:
      return Result(Cubic(TinC, A, B, C, D), range);
    case gcSteam:
      // Steam conductivity follows the density, so the state at this pressure is found first.
      return Result(WaterThermalConductivityAt(SteamState(PinPa, TinC).Density, TinC));
    case gcAir:
      return Result(CalcHumidAirThermalConductivity(0, PinPa, TinC));
    case gcConstant:
      return Result(A);
    default:
      return Undefined;
  }
}

TPropertyValue CalcPureLiquidThermalConductivity(const TFluidConstants& f, double TinC) {
  const double TinK = TinC + KelvinAtZeroC;
  const double Tc = f.CriticalTemperature;
  const double MW = f.MolecularWeight;
  const double A = f.LiquidThermalConductivityA, B = f.LiquidThermalConductivityB;
  const double C = f.LiquidThermalConductivityC, D = f.LiquidThermalConductivityD;
  const int range = RangeStatus(TinK, f.LiquidThermalConductivityMinTemperature,
                                f.LiquidThermalConductivityMaxTemperature);
  switch (f.LiquidThermalConductivityEquation) {
    case lcPolynomial:
      return Result(Cubic(TinK, A, B, C, D), range);
    case lcLatini: {
      if (!(MW > 0)) return MissingData;
      // At the critical temperature and above, the power of 1 - Tr would be 0 or NaN; Tr = 0.99
      // gives a small conductivity instead.
      const double Tr = TinK < Tc ? TinK / Tc : 0.99;
      // Here the four coefficients are no polynomial: A is the factor, and B, C and D are the
      // exponents of boiling point, molecular weight and critical temperature.
      return Result(A * std::pow(f.BoilingPoint, B) / (std::pow(MW, C) * std::pow(Tc, D)) *
                        std::pow(1 - Tr, 0.38) / std::pow(Tr, 1.0 / 6),
                    range);
    }
    case lcSatoRiedel:
    case lcPetroleum: {
      // The ratio of the brackets carries the value at the boiling point to this temperature. At
      // the boiling point it is 1, leaving 1.105 / √MW, or about 0.11 W/(m·K) for MW = 100. Above
      // the critical temperature the max keeps the power from becoming NaN and the bracket stays
      // at 3.
      const auto bracket = [Tc](double T) {
        return 3 + 20 * std::pow(std::max(1 - T / Tc, 0.0), 2.0 / 3);
      };
      return Result(0.0264 / std::sqrt(MW) * bracket(TinK) / bracket(f.BoilingPoint) * 41.87,
                    range);
    }
    case lcPolynomialC:
      return Result(Cubic(TinC, A, B, C, D), range);
    case lcWater:
      return Result(WaterThermalConductivity(LiquidPressure, TinC));
    case lcConstant:
      return Result(A);
    case lcExponential: {
      // C is the temperature in K at which the curve ends. From there on a small fixed distance
      // replaces the power, which would be NaN beyond C.
      const double distance = TinK < C ? std::pow(1 - TinK / C, 0.285714) : 0.00518;
      return Result(GuardedExp10(A + B * distance), range);
    }
    default:
      return Undefined;
  }
}

TPropertyValue CalcPureLiquidCp(const TFluidConstants& f, double TinC, double PinPa) {
  const double TinK = TinC + KelvinAtZeroC;
  const double C0 = f.LiquidCpC0, C1 = f.LiquidCpC1, C2 = f.LiquidCpC2, C3 = f.LiquidCpC3;
  const int range = RangeStatus(TinK, f.LiquidCpMinTemperature, f.LiquidCpMaxTemperature);
  switch (f.LiquidCpEquation) {
    case lhPolynomial:
      if (!(f.MolecularWeight > 0)) return MissingData;
      // This curve is molar and needs the molecular weight: 75.3 J/(mol·K) at MW = 18 is about
      // 4183 J/(kg·K). The polynomial in °C below is per kg already.
      return Result(Cubic(TinK, C0, C1, C2, C3) * 1000 / f.MolecularWeight, range);
    case lhBondi:
      if (!(f.MolecularWeight > 0 && f.CriticalTemperature > 0)) return MissingData;
      return Result(BondiLiquidCp(f, TinK), range);
    case lhLeeKesler: {
      const TPropertyValue cp = LeeKeslerCp(f, TPhaseSide::Liquid, PinPa, TinC);
      // The status of the equation of state goes along, so a root that was not found stays
      // visible; the limits of the record are not applied.
      return Result(cp.Value, cp.Status);
    }
    case lhPolynomialC:
      return Result(Cubic(TinC, C0, C1, C2, C3), range);
    case lhWater:
      return Result(LiquidWaterState(PinPa, TinC).Cp);
    case lhConstant:
      return Result(C0);
    case lhPetroleum:
      if (!(f.MolecularWeight > 0)) return MissingData;
      return Result(PetroleumLiquidCp(f, TinK));
    default:
      return Undefined;
  }
}

TPropertyValue CalcIdealGasCp(const TFluidConstants& f, double TinC) {
  const double TinK = TinC + KelvinAtZeroC;
  const double molar = IdealGasCpPolynomial(f, TinK);
  // Without a molecular weight the value of the curve goes out unconverted.
  return Result(f.MolecularWeight > 0 ? molar * 1000 / f.MolecularWeight : molar,
                RangeStatus(TinK, f.IdealGasCpMinTemperature, f.IdealGasCpMaxTemperature));
}

TPropertyValue CalcPureGasCp(const TFluidConstants& f, double TinC, double PinPa) {
  // Only Lee-Kesler and steam depend on the pressure; the other cases give the heat capacity of
  // the gas at low pressure or a fixed one.
  switch (f.GasCpEquation) {
    case ghIdealGas:
      return CalcIdealGasCp(f, TinC);
    case ghLeeKesler: {
      const TPropertyValue cp = LeeKeslerCp(f, TPhaseSide::Vapor, PinPa, TinC);
      return Result(cp.Value, cp.Status);
    }
    case ghSteam:
      return Result(SteamState(PinPa, TinC).Cp);
    case ghAir:
      return Result(AirCp(TinC));
    case ghConstant:
      // The first ideal-gas coefficient doubles as the fixed heat capacity per kg, so no molecular
      // weight is applied.
      return Result(f.IGCp0);
    case ghPetroleum:
      return Result(PetroleumIdealGasCp(f)(TinC + KelvinAtZeroC));
    default:
      return Undefined;
  }
}

TPropertyValue CalcPureSurfaceTension(const TFluidConstants& f, double TinC) {
  const double TinK = TinC + KelvinAtZeroC;
  const double Tr = TinK / f.CriticalTemperature;
  const double A = f.LiquidSurfaceTensionA;
  switch (f.LiquidSurfaceTensionEquation) {
    case stEstimated:
      if (!(f.CriticalPressure > 0 && f.CriticalTemperature > 0)) {
        return {0.072, ppSurfaceTensionGuessed};
      }
      return GuessedSurfaceTension(CorrespondingStatesSurfaceTension(f, TinK), 0.072);
    case stPower: {
      // Above the critical temperature the distance is held at 0.01, so a small tension remains
      // instead of a power of a negative number.
      const double distance = Tr > 1 ? 0.01 : 1 - Tr;
      return GuessedSurfaceTension(A * SafePower(distance, f.LiquidSurfaceTensionB) * 1e-3, 0.072);
    }
    case stConstant:
      return Result(A * 1e-3);
    case stPetroleum:
      // For petroleum IGCp0 is the characterisation factor. With Tr = 0.6 and a factor of 12 this
      // is 673.7 · 0.4^1.232 / 12 · 1e-3, about 0.018 N/m. Above the critical temperature the
      // power is NaN and the guess of 0.03 is used.
      return GuessedSurfaceTension(673.7 * std::pow(1 - Tr, 1.232) / f.IGCp0 * 1e-3, 0.03);
    default:
      return Undefined;
  }
}
