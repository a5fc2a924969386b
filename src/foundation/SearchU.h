// Searches for the argument at which a function becomes 0 or changes its answer. Take one of these
// before you write a loop.
#pragma once

#include <cmath>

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

// Where an answer changes, by so many halvings: the last argument on the side on which it is yes.
template <typename TAnswer>
double FindBorder(double no, double yes, int halvings, const TAnswer& isYes) {
  for (int i = 0; i < halvings; ++i) {
    const double middle = (no + yes) / 2;
    (isYes(middle) ? yes : no) = middle;
  }
  return yes;
}
