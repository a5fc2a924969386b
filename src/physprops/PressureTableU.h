// Values that take long to find and follow the pressure smoothly, such as those of a boiling fluid.
// They are found at a few pressures and interpolated in between, which is exact to six digits.
#pragma once

#include <array>
#include <cmath>
#include <map>
#include <mutex>

// The numbers of four neighbouring pressures, and the share of each for the cubic through them.
struct TPressurePlace {
  static constexpr double Step = 0.02;  // of the logarithm
  static constexpr int PointCount = 4;

  static double PressureOf(int number) { return std::exp(number * Step); }
  // Of the points 0 to 3.
  static std::array<double, PointCount> SharesAt(double t) {
    return {-(t - 1) * (t - 2) * (t - 3) / 6, t * (t - 2) * (t - 3) / 2, -t * (t - 1) * (t - 3) / 2,
            t * (t - 1) * (t - 2) / 6};
  }
};

template <size_t Count>
class TPressureTable {
 public:
  using TValues = std::array<double, Count>;

  TPressureTable() = default;
  // A copy finds its own.
  TPressureTable(const TPressureTable&) {}
  TPressureTable& operator=(const TPressureTable&) {
    FKnown.clear();
    return *this;
  }

  // find(pressure): the values there.
  template <class TFind>
  TValues At(double pressure, const TFind& find) {
    const double place = std::log(pressure) / TPressurePlace::Step;
    const int first = int(std::floor(place)) - 1;
    std::array<const TValues*, TPressurePlace::PointCount> points;
    const std::lock_guard lock(FMutex);
    auto known = FKnown.lower_bound(first);
    for (int i = 0; i < TPressurePlace::PointCount; ++i, ++known) {
      const int number = first + i;
      if (known == FKnown.end() || known->first != number)
        known = FKnown.emplace_hint(known, number, find(TPressurePlace::PressureOf(number)));
      points[i] = &known->second;
    }
    const auto shares = TPressurePlace::SharesAt(place - first);
    TValues values{};
    for (size_t i = 0; i < Count; ++i) {
      const double a = (*points[0])[i], b = (*points[1])[i];
      const double c = (*points[2])[i], d = (*points[3])[i];
      if (HasBend(a, b, c, d)) return find(pressure);
      values[i] = shares[0] * a + shares[1] * b + shares[2] * c + shares[3] * d;
    }
    return values;
  }

 private:
  // Where one formula ends and another one begins, or a value is missing.
  static bool HasBend(double a, double b, double c, double d) {
    constexpr double most = 0.001, rounding = 1e-10;
    return !(std::abs(d - 3 * (c - b) - a) <= most * std::abs(d - a) + rounding * std::abs(a));
  }

  std::mutex FMutex;  // results are written on all cores
  std::map<int, TValues> FKnown;
};
