#include "foundation/CurveFitsU.h"

#include <cmath>

#include "foundation/PhysicalConstantsU.h"
#include "platform/FloatGuardU.h"

namespace {

constexpr double LargestExponent = 150;

// exp of an exponent strictly within the range, else 0.
double GuardedExp(double exponent) {
  return std::abs(exponent) < LargestExponent ? std::exp(exponent) : 0;
}

// The temperature fits include the ends of the range.
double GuardedExpInclusive(double exponent) {
  return std::abs(exponent) <= LargestExponent ? std::exp(exponent) : 0;
}

double RawValue(int eqnType, int polyOrder, const TPolyFitConstants& c, double x, double offset) {
  switch (eqnType) {
    case fkLinear:
    case fkBinghamPlastic:
      return c[0] + c[1] * x;
    case fkLinearExponential: {
      const double exponent = -c[1] * x;
      if (!(std::abs(exponent) < LargestExponent)) return 0;
      return c[0] * (1 - std::exp(exponent)) + c[2] * x;
    }
    case fkPolynomial:
      return EvaluatePolynomial(polyOrder, c, x);
    case fkLogLinear:
      return x > 0 ? c[0] + c[1] * std::log(x) : 0;
    case fkLinearLog:
      return GuardedExp(c[0] + c[1] * x);
    case fkLogLog:
    case fkPowerLaw:
      return x > 0 ? GuardedExp(c[0] + c[1] * std::log(x)) : 0;
    case fkReciprocal:
      return x == 0 ? c[0] : c[0] + c[1] / x;
    case fkLogPolynomial:
      return x > 0 ? EvaluatePolynomial(polyOrder, c, std::log(x)) : 0;
    case fkViscosity: {
      const double t = x + KelvinAtZeroC;
      return GuardedExpInclusive((c[0] + t * (c[1] + t * (c[2] + t * c[3]))) / t);
    }
    case fkVaporPressure: {
      const double t = x + KelvinAtZeroC;
      return GuardedExpInclusive((c[0] + c[1] * t) / t);
    }
    case fkHerschelBulkley:
      return x == 0 ? 0 : offset + c[0] * SafePower(x, c[1]);
    case fkCasson: {
      if (x < 0 || c[0] <= 0) return 0;
      const double root = c[0] + c[1] * std::sqrt(x);
      return root * root;
    }
    default:
      return 0;
  }
}

// Halves the range until the curve lies within the tolerance of y.
TCurveSolution SearchForX(const TCurveFitRecord& fit, double y, const TCurveSolveRange& range) {
  constexpr int mostHalvings = 41;
  const double lowest = range.Low == 0 ? fit.MinLimit : range.Low;
  const double highest = range.High == 0 ? fit.MaxLimit : range.High;
  double low = lowest;
  double high = highest;
  for (int i = 0; i < mostHalvings; ++i) {
    const double middle = (low + high) / 2;
    const double value = CurveFitRecordValueAt(fit, middle);
    if (std::abs(value - y) < range.Tolerance) return {middle, cssFound};
    if ((value > y) != range.Decreasing) {
      high = middle;
    } else {
      low = middle;
    }
  }
  const double x = (low + high) / 2;
  if (std::abs(x - lowest) < range.Tolerance) return {x, cssAtLowerLimit};
  if (std::abs(x - highest) < range.Tolerance) return {x, cssAtUpperLimit};
  return {x, cssNotFound};
}

}  // namespace

double SafePower(double base, double exponent) {
  constexpr double nothing = 1e-30;
  if (std::abs(exponent) < nothing) exponent = 0;
  if (std::abs(base) < nothing) return exponent == 0 ? 1 : 0;
  if (base > 0) return FiniteOr(std::pow(base, exponent), 0);
  const double power = FiniteOr(std::pow(-base, exponent), 0);
  const double half = exponent / 2;
  return half == std::floor(half) ? power : -power;
}

double EvaluatePolynomial(int polyOrder, const TPolyFitConstants& c, double x) {
  const int order = polyOrder >= 1 && polyOrder <= 5 ? polyOrder : 6;
  double value = c[order];
  for (int i = order - 1; i >= 0; --i) value = value * x + c[i];
  return value;
}

double EvaluateFit(int eqnType, int polyOrder, const TPolyFitConstants& c, double x,
                   double offset) {
  return FiniteOr(RawValue(eqnType, polyOrder, c, x, offset), 0);
}

double CurveFitRecordValueAt(const TCurveFitRecord& fit, double x) {
  return EvaluateFit(fit.EqnType, fit.PolyOrder, fit.C, x);
}

TCurveSolution SolveCurveFitForX(const TCurveFitRecord& fit, double y,
                                 const TCurveSolveRange& range) {
  const auto& c = fit.C;
  switch (fit.EqnType) {
    case fkLinear:
      return {FiniteOr((y - c[0]) / c[1], 0)};
    case fkLinearExponential:
    case fkPolynomial:
      return SearchForX(fit, y, range);
    case fkLogLinear:
      return {FiniteOr(std::exp((y - c[0]) / c[1]), 0)};
    case fkLinearLog:
      return {FiniteOr((std::log(y) - c[0]) / c[1], 0)};
    case fkLogLog:
      return {FiniteOr(std::exp((std::log(y) - c[0]) / c[1]), 0)};
    default:
      return {};
  }
}

double FindPolynomialXForY(int polyOrder, const TPolyFitConstants& c, bool above, double y,
                           double tolerance, double xMin, double xMax) {
  constexpr int steps = 2000;
  const double step = (xMax - xMin) / steps;
  for (int i = 0; i <= steps; ++i) {
    const double x = i * step;
    const double value = EvaluatePolynomial(polyOrder, c, x);
    if (value > 0 && (std::abs(value - y) < tolerance || (above ? value > y : value < y))) return x;
  }
  return 0;
}

double MaxFitValueBelow100(const TCurveFitRecord& fit, double x) {
  constexpr int points = 40;
  double largest = 0;
  for (int i = points; i >= 1; --i) {
    const double value = CurveFitRecordValueAt(fit, x * i / points);
    if (value < 100 && value > largest) largest = value;
  }
  return largest;
}

double InterpolateLinear(double x1, double y1, double x2, double y2, double x) {
  if (x1 == x2) return 0;
  const double slope = (y2 - y1) / (x2 - x1);
  return slope * x + (y1 - x1 * slope);
}
