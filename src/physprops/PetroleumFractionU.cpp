/*
 * Estimates the constants of a petroleum fraction from its distillation curve and specific
 * gravity, and converts curves between D86 and TBP. A curve is converted by sampling its
 * polynomial at the fixed percentages, converting each temperature by itself and fitting a new
 * polynomial. The estimate brings a D86 curve to TBP first, reduces it to one mean boiling point
 * and passes that to the second overload, where later correlations use earlier results.
 */
#include "physprops/PetroleumFractionU.h"

#include <cmath>
#include <numeric>

#include "foundation/PhysicalConstantsU.h"
#include "foundation/RegressionFitU.h"

namespace {

// TBP = a·D86^b in °R (Riazi and Daubert).
struct TConversion {
  double a, b;
};
// Convert pairs these by index with DistillationPercentages, so both must keep their order and
// length. For D86 at 100 °C, or 671.67 °R, the pair for 10 % gives 636.8 °R, about 80.6 °C, and
// that for 50 % about 100.1 °C.
constexpr TConversion Conversions[] = {{0.9167, 1.0019}, {0.5277, 1.0900}, {0.7429, 1.0425},
                                       {0.8920, 1.0176}, {0.8705, 1.0226}, {0.9490, 1.0110},
                                       {0.8008, 1.0355}};

double ToRankine(double TinC) {
  return (TinC + KelvinAtZeroC) * 1.8;
}
double FromRankine(double T) {
  return (T - 491.67) / 1.8;
}

template <class TConvert>
TDistillation Convert(const TDistillation& temperatures, TConvert convert) {
  TDistillation result;
  for (size_t i = 0; i < result.size(); ++i) {
    result[i] = FromRankine(convert(ToRankine(temperatures[i]), Conversions[i]));
  }
  return result;
}

TPolyFitConstants FitCurve(const TDistillation& temperatures) {
  TPtsArray points;
  for (size_t i = 0; i < temperatures.size(); ++i) {
    points.push_back({DistillationPercentages[i], temperatures[i]});
  }
  TRegressionFit fit;
  fit.AssignXYData(std::move(points));
  fit.DoFit(fkPolynomial, 0);
  return fit.GetCurveFitConsts();
}

TDistillation PointsOf(const TPolyFitConstants& curve) {
  TDistillation temperatures;
  for (size_t i = 0; i < temperatures.size(); ++i) {
    temperatures[i] = EvaluateFit(fkPolynomial, 6, curve, DistillationPercentages[i]);
  }
  return temperatures;
}

// K counts only from a reduced boiling point of 0.8 upwards, and Pc, in Pa, only below it, where
// the logarithm compares it with one atmosphere.
double AcentricFactor(double Tbr, double Pc, double K) {
  if (Tbr >= 0.8) {
    return -7.904 + (0.1352 - 0.007465 * K) * K + 8.359 * Tbr + (1.408 - 0.01063 * K) / Tbr;
  }
  const double Tbr6 = std::pow(Tbr, 6);
  const double logTbr = std::log(Tbr);
  return (std::log(101325 / Pc) - 5.92714 + 6.09648 / Tbr + 1.28862 * logTbr - 0.169347 * Tbr6) /
         (15.2518 - 15.6875 / Tbr - 13.4721 * logTbr + 0.43577 * Tbr6);
}

}  // namespace

TDistillation D86ToTbp(const TDistillation& temperatures) {
  return Convert(temperatures, [](double T, TConversion c) { return c.a * std::pow(T, c.b); });
}

// Solves T = a·x^b for x, so it undoes D86ToTbp point by point.
TDistillation TbpToD86(const TDistillation& temperatures) {
  return Convert(temperatures, [](double T, TConversion c) { return std::pow(T / c.a, 1 / c.b); });
}

TPolyFitConstants ConvertD86ToTbp(const TDistillation& temperatures) {
  return FitCurve(D86ToTbp(temperatures));
}
TPolyFitConstants ConvertTbpToD86(const TDistillation& temperatures) {
  return FitCurve(TbpToD86(temperatures));
}
TPolyFitConstants ConvertD86ToTBPCurve(const TPolyFitConstants& curve) {
  return ConvertD86ToTbp(PointsOf(curve));
}
TPolyFitConstants ConvertTBPToD86Curve(const TPolyFitConstants& curve) {
  return ConvertTbpToD86(PointsOf(curve));
}

TPetroleumFraction EstimatePetroleumFractionProperties(bool isD86, const TPolyFitConstants& curve,
                                                       double specificGravity) {
  TPolyFitConstants tbp = curve;
  if (isD86) {
    const TDistillation points = D86ToTbp(PointsOf(curve));
    // A temperature below absolute zero makes std::pow return NaN. The sum carries a NaN or
    // infinity from any point, so one test covers them all before the fit.
    if (!std::isfinite(std::accumulate(points.begin(), points.end(), 0.0))) return {.Status = 1};
    tbp = FitCurve(points);
  }
  const auto fahrenheit = [&tbp](double percent) {
    return EvaluateFit(fkPolynomial, 6, tbp, percent) * 1.8 + 32;
  };
  const double T10 = fahrenheit(10), T90 = fahrenheit(90);
  const double average = (T10 + fahrenheit(30) + fahrenheit(50) + fahrenheit(70) + T90) / 5;
  const double slope = (T90 - T10) / 80;
  // The correlation works in °F. An average of 400 with a slope of 2 is lowered by about 10.9 to
  // 389.1 °F, which is 471.5 K. An average below 32 or a falling curve gives NaN, which the other
  // overload turns into Status 1.
  const double meanAverage =
      average - std::exp(-0.94402 - 0.00865 * std::pow(average - 32, 0.66667) +
                         2.99791 * std::pow(slope, 0.33333));
  return EstimatePetroleumFractionProperties((meanAverage + 459.67) / 1.8, specificGravity);
}

TPetroleumFraction EstimatePetroleumFractionProperties(double Tb, double SG) {
  TPetroleumFraction f;
  // Each value rests on those before it: the first that fails ends the estimate.
  const auto take = [&f](double& member, double value) {
    // NaN fails the comparison with 0 as well. Once Status is 1 nothing more is stored, though the
    // later formulas still run, on the default members.
    if (f.Status == 0 && value > 0 && std::isfinite(value)) {
      member = value;
    } else {
      f.Status = 1;
    }
  };
  take(f.MeanAverageBoilingPoint, Tb);
  // The cube root is taken in °R: 471.5 K and a gravity of 0.8 give about 11.8.
  take(f.WatsonFactor, std::cbrt(Tb * 1.8) / SG);
  // Riazi and Daubert, 1987; the critical constants after Kesler and Lee, 1976.
  take(f.MolecularWeight, 42.965 * std::exp(2.097e-4 * Tb - 7.78712 * SG + 2.08476e-3 * Tb * SG) *
                              std::pow(Tb, 1.26007) * std::pow(SG, 4.98308));
  take(f.CriticalTemperature,
       189.8 + 450.6 * SG + (0.4244 + 0.1174 * SG) * Tb + (14410 - 100688 * SG) / Tb);
  const double SG2 = SG * SG;
  take(f.CriticalPressure,
       1e5 * std::exp(5.689 - 0.0566 / SG - (0.436392 + 4.12164 / SG + 0.213426 / SG2) * 1e-3 * Tb +
                      (4.75794 + 11.819 / SG + 1.53015 / SG2) * 1e-7 * Tb * Tb -
                      (2.45055 + 9.901 / SG2) * 1e-10 * Tb * Tb * Tb));
  // Needs the three members taken before it, so it cannot move up. A result of 0 or less ends the
  // estimate, too.
  take(f.AcentricFactor,
       AcentricFactor(Tb / f.CriticalTemperature, f.CriticalPressure, f.WatsonFactor));
  // An acentric factor of 0.4 gives 1 / 3.922, about 0.255.
  const double Zc = 1 / (3.72 + 0.26 * (5.811 + 4.919 * f.AcentricFactor - 7));
  // Vc = Zc·R·Tc / Pc with R in psi·ft³/(lbmol·°R), hence the factors to °R and psi; the last
  // divisor turns ft³/lbmol into cm³/mol.
  take(f.CriticalVolume, Zc * 10.732 * 1.8 * f.CriticalTemperature /
                             (f.CriticalPressure * 0.000145037738) / 0.01601846);
  return f;
}
