// Floating-point failures are silent: a division by zero gives an infinity, the logarithm of a
// negative number a NaN. Formulas that have a fallback test their result here.
#pragma once

#include <cmath>

inline double FiniteOr(double value, double fallback) {
  return std::isfinite(value) ? value : fallback;
}

// True when every value is finite.
template <class... T>
bool AllFinite(T... values) {
  return (std::isfinite(values) && ...);
}
