#include "physprops/AirU.h"

#include <algorithm>
#include <cmath>

#include "foundation/PhysicalConstantsU.h"
#include "physprops/EquationsOfStateU.h"
#include "platform/FloatGuardU.h"

namespace {

constexpr double MolarMass = 28.9586;  // g/mol

constexpr TFluidConstants PengRobinsonFluid(double Tc, double Pc, double omega) {
  TFluidConstants fluid;
  fluid.CriticalTemperature = Tc;
  fluid.CriticalPressure = Pc;
  fluid.AcentricFactor = omega;
  return fluid;
}
constexpr TFluidConstants DensityFluid = PengRobinsonFluid(132.5306, 3786000, 0.035);
constexpr TFluidConstants EnthalpyFluid = PengRobinsonFluid(132.5, 3774000, 0.0349);

// cp in kJ/(kg·K) as a cubic in K.
constexpr double CpC[] = {1.0653697, -4.4730851e-4, 9.8719042e-7, -4.6376809e-10};
constexpr double CpLowest = 30, CpHighest = 1400;

double CpAt(double TinK) {
  return (((CpC[3] * TinK + CpC[2]) * TinK + CpC[1]) * TinK + CpC[0]) * 1000;
}
// The integral of cp from 0 K, J/kg; straight beyond the ends of the cubic, where cp stays.
double CpIntegral(double TinK) {
  const double T = std::clamp(TinK, CpLowest, CpHighest);
  const double inside = (((CpC[3] / 4 * T + CpC[2] / 3) * T + CpC[1] / 2) * T + CpC[0]) * T * 1000;
  return inside + CpAt(T) * (TinK - T);
}

}  // namespace

// This and the next two: the CIPM formula for the density of moist air.
double WaterVaporSaturationPressure(double TinK) {
  return std::exp((1.2378847e-5 * TinK - 1.9121316e-2) * TinK + 33.93711047 - 6343.1645 / TinK);
}

double EnhancementFactor(double PinPa, double TinC) {
  return 1.00062 + 3.14e-8 * PinPa + 5.6e-7 * TinC * TinC;
}

double WaterVaporMoleFraction(double humidity, double PinPa, double TinK) {
  if (humidity == 0) return 0;
  const double fraction = humidity / 100 * EnhancementFactor(PinPa, TinK - KelvinAtZeroC) *
                          WaterVaporSaturationPressure(TinK) / PinPa;
  return std::clamp(FiniteOr(fraction, 0), 0.0, 1.0);
}

double AirCompressibility(double PinPa, double TinK) {
  return PengRobinsonZ(DensityFluid, TPhaseSide::Vapor, PinPa, TinK - KelvinAtZeroC).Z;
}

double CalcHumidAirDensity(double humidity, double PinPa, double TinC) {
  const double T = std::max(TinC, -243.15) + KelvinAtZeroC;
  const double P = PinPa > 0 ? PinPa : 1000;  // no density is 0
  const double density = 0.003483112822 * P / (T * AirCompressibility(P, T));
  // Vapour is lighter than air by this part.
  const double vapor = 1 - 0.3780 * WaterVaporMoleFraction(humidity, P, T);
  return density > 0 && std::isfinite(density) ? density * vapor : P * MolarMass / (8314.4 * T);
}

// This and the conductivity: IEC 61094-2.
double CalcHumidAirViscosity(double humidity, double PinPa, double TinC) {
  const double T = TinC + KelvinAtZeroC > 3 ? TinC + KelvinAtZeroC : 20;
  const double x = WaterVaporMoleFraction(humidity, PinPa, T);
  if (x == 0) {
    const double ratio = T / 273.11;
    return 1.716e-5 * ratio * std::sqrt(ratio) * 383.67 / (T + 110.56);
  }
  return (84.986 + 7 * T + (113.157 - T) * x - 0.0037501 * T * T - 100.015 * x * x) * 1e-8;
}

double CalcHumidAirThermalConductivity(double humidity, double PinPa, double TinC) {
  const double T = TinC + KelvinAtZeroC;
  const double x = WaterVaporMoleFraction(humidity, PinPa, T);
  return (60.054 + 1.846 * T + 2.06e-6 * T * T + (40 - 1.775e-4 * T) * x) * 4.1868e-5;
}

double AirCp(double TinC) {
  return CpAt(std::clamp(TinC + KelvinAtZeroC, CpLowest, CpHighest));
}

double AirCv(double TinC) {
  return AirCp(TinC) - 8314 / MolarMass;
}

double AirHeatCapacityRatio(double TinC) {
  return AirCp(TinC) / AirCv(TinC);
}

double AirEnthalpy(double PinPa, double TinC) {
  const double T = TinC + KelvinAtZeroC;
  const double ideal = CpIntegral(T) - CpIntegral(KelvinAtZeroC);
  const TPengRobinsonState s = PengRobinsonZ(EnthalpyFluid, TPhaseSide::Vapor, PinPa, TinC);
  const double departure = PengRobinsonEnthalpyDeparture(s, T / EnthalpyFluid.CriticalTemperature);
  return FiniteOr(ideal - MolarGasConstant * T * departure * 1000 / MolarMass, 0);
}

namespace {

constexpr double HydrogenMolarMass = 2.01588;

// Terms a·(100 K/T)^b·(p/MPa)^c of the compressibility factor. Beyond the range of temperature, and
// in a vacuum, the factor stays.
struct THydrogenTerm {
  double a, b, c;
};
constexpr THydrogenTerm HydrogenTerms[] = {
    {0.0588846, 1.325, 1.0},   {-0.06136111, 1.87, 1.0},   {-0.002650473, 2.5, 2.0},
    {0.002731125, 2.8, 2.0},   {0.001802374, 2.938, 2.42}, {-0.001150707, 3.14, 2.63},
    {9.588528e-05, 3.37, 3.0}, {-1.10904e-07, 3.75, 4.0},  {1.264403e-10, 4.0, 5.0}};

template <class TWeight>
double SumOfHydrogenTerms(double PinMPa, double TinK, TWeight weight) {
  const double logT = std::log(100 / std::clamp(TinK, 200.0, 1000.0));
  const double logP = std::log(std::max(PinMPa, 0.002));
  double sum = 0;
  for (const THydrogenTerm& term : HydrogenTerms)
    sum += weight(term) * term.a * std::exp(term.b * logT + term.c * logP);
  return sum;
}

}  // namespace

THydrogenDensity NistHydrogenDensity(double PinPa, double TinC) {
  const double p = PinPa > 0 ? std::min(PinPa * 1e-6, 200.0) : 0.002;
  const double T = std::max(TinC + KelvinAtZeroC, 20.0);
  const double Z = 1 + SumOfHydrogenTerms(p, T, [](const THydrogenTerm&) { return 1.0; });
  return {p * 1000 * HydrogenMolarMass / (T * Z * MolarGasConstant), Z};
}

double HydrogenEnthalpyDeparture(double PinPa, double TinC) {
  const double T = std::clamp(TinC + KelvinAtZeroC, 200.0, 1000.0);
  const double p = std::clamp(PinPa * 1e-6, 0.002, 200.0);
  return MolarGasConstant * T * 1000 / HydrogenMolarMass *
         SumOfHydrogenTerms(p, T, [](const THydrogenTerm& term) { return term.b / term.c; });
}
