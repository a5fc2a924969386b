// The small formulas that the correlations and the models of elements share.
#pragma once

#include <cmath>
#include <numbers>

inline constexpr double QuarterPi = std::numbers::pi / 4;
inline constexpr double DegreesToRadians = std::numbers::pi / 180;
// 8/π²: f·L/D·ρ·v²/2 equals this times f·L·m²/(ρ·D⁵).
inline constexpr double EightOverPiSquared = 0.8105694691387022;

constexpr double Square(double x) {
  return x * x;
}
constexpr double Power4(double x) {
  return x * x * x * x;
}

constexpr double CircleArea(double diameter) {
  return QuarterPi * diameter * diameter;
}

// Of the round pipe that is as wide as a duct.
inline double DiameterOfArea(double area) {
  return std::sqrt(area / QuarterPi);
}

inline double VelocityOf(double massFlow, double area, double density) {
  return area > 0 && density > 0 ? std::abs(massFlow) / (area * density) : 0;
}

// Of a flow in a full round pipe.
inline double PipeReynoldsNo(double massFlow, double diameter, double viscosity) {
  return std::abs(massFlow / (QuarterPi * viscosity * diameter));
}

inline double SineOf(double degrees) {
  return std::sin(degrees * std::numbers::pi / 180);
}
inline double CosineOf(double degrees) {
  return std::cos(degrees * std::numbers::pi / 180);
}

// The pressure in a throat where a liquid that boils there chokes (IEC 60534-2-1). That is less
// than the one at which it boils, as there is no time to.
inline double ThroatBoilingPressure(double vaporPressure, double criticalPressure) {
  constexpr double ofWater = 22.12e6;
  const double critical = criticalPressure > 0 ? criticalPressure : ofWater;
  return (0.96 - 0.28 * std::sqrt(vaporPressure / critical)) * vaporPressure;
}

// Where a function is 0: exactly enough by its value, or, where it may leap over 0, at the end on
// the side of b of an interval this narrow. The values at a and b should have different signs;
// where they have not, it is looked for beyond them.
//
// By regula falsi, halving the weight of an end that stays (Illinois). What takes longer than a
// smooth function does is a leap or a sharp bend, and every other pass halves the interval.
template <typename TFunction>
double FindZero(const TFunction& valueAt, double a, double b, double ofA, double ofB,
                double precision, double narrow = 0) {
  const bool mayLeap = narrow > 0;
  const int mostPasses = mayLeap ? 100 : 50;
  constexpr int smoothPasses = 8;
  int lastSide = 0;
  for (int pass = 1; pass <= mostPasses && std::abs(b - a) > narrow; ++pass) {
    double next = (a * ofB - b * ofA) / (ofB - ofA);
    if (mayLeap && ((pass > smoothPasses && pass % 2 == 0) || !std::isfinite(next)))
      next = (a + b) / 2;
    const double value = valueAt(next);
    if (!(std::abs(value) > precision)) return next;
    const int side = (value < 0) == (ofA < 0) ? -1 : 1;
    (side < 0 ? a : b) = next;
    (side < 0 ? ofA : ofB) = value;
    if (side == lastSide) (side < 0 ? ofB : ofA) /= 2;
    lastSide = side;
  }
  return b;
}
// The same for a loss or flow that grows or falls with about a power of what it depends on.
template <typename TFunction>
double FindPowerZero(const TFunction& ratioAt, double low, double high, double precision) {
  const auto valueAt = [&](double logarithm) { return std::log(ratioAt(std::exp(logarithm))); };
  const double a = std::log(low);
  const double b = std::log(high);
  return std::exp(FindZero(valueAt, a, b, valueAt(a), valueAt(b), precision, precision));
}
