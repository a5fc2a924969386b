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

// Where a function is 0 between two points at which its values have different signs. By regula
// falsi, halving the weight of an end that stays (Illinois).
template <typename TFunction>
double FindZero(const TFunction& valueAt, double a, double b, double ofA, double ofB,
                double precision) {
  constexpr int mostPasses = 50;
  double found = b;
  int lastSide = 0;
  for (int i = 0; i < mostPasses; ++i) {
    found = (a * ofB - b * ofA) / (ofB - ofA);
    const double value = valueAt(found);
    if (!(std::abs(value) > precision)) break;
    const int side = (value < 0) == (ofA < 0) ? -1 : 1;
    (side < 0 ? a : b) = found;
    (side < 0 ? ofA : ofB) = value;
    if (side == lastSide) (side < 0 ? ofB : ofA) /= 2;
    lastSide = side;
  }
  return found;
}
