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
