#include "elements/SurgeCurveU.h"

#include <cmath>

QString SurgeCurve(const std::function<double(double)>& coefficientAt) {
  constexpr int points = 10;
  constexpr double shut = 0.0001;
  QString text;
  for (int i = 0; i <= points; ++i) {
    const double value = i > 0 ? coefficientAt(100.0 * i / points) : 0;
    const double coefficient = std::isfinite(value) && value > 0 ? value : shut;
    text += QString::number(double(i) / points, 'f', 4) + ' ' +
            QString::number(coefficient, 'f', 4) + ' ';
  }
  return text;
}
