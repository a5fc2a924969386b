#include "solver/LinearFixPointU.h"

#include <gtest/gtest.h>

namespace {

// Repeating x ← b + Kx runs away in the first part and swings in the second.
TEST(LinearFixPoint, FindsWhatRepeatingRunsAwayFrom) {
  const std::vector<int> parts{0, 0, 0, 1, 1};
  const auto step = [](const std::vector<double>& x) {
    return std::vector<double>{1 + 3 * x[0] - x[1], 2 + x[0] + 0.5 * x[2], -1 - 2 * x[1] + x[2],
                               1e-6 - 1.01 * x[3], 5e-6 + x[3] - 0.9 * x[4]};
  };
  TLinearFixPoint fixPoint;
  std::vector<double> x(5, 0.0);
  for (int i = 0; i < 8; ++i) {
    std::vector<double> next = step(x);
    fixPoint.Improve(x, next, parts, 2);
    x = next;
  }
  const std::vector<double> next = step(x);
  for (size_t i = 0; i < x.size(); ++i) EXPECT_NEAR(next[i], x[i], 1e-9 * (i < 3 ? 1 : 1e-6)) << i;
}

}  // namespace
