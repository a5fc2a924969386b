#include "foundation/SearchU.h"

#include <gtest/gtest.h>

#include <functional>
#include <limits>

namespace {

TEST(FindZero, FindsItWhateverTheFunctionDoesThere) {
  constexpr double none = std::numeric_limits<double>::infinity();
  struct TCase {
    const char* Name;
    std::function<double(double)> At;
    double From, To, Zero;
    int MostPasses;
  };
  const TCase cases[] = {
      {"smooth", [](double x) { return x * x - 2; }, 0, 2, std::sqrt(2.0), 8},
      {"all but flat on one side", [](double x) { return std::pow(x, 9) - 1e-3; }, 0, 1,
       std::pow(1e-3, 1.0 / 9), 30},
      {"a leap", [](double x) { return x < 0.3 ? -1e-3 : 50; }, 0, 1, 0.3, 60},
      {"a leap the other way round", [](double x) { return x < 0.3 ? 50 : -1e-3; }, 1, 0, 0.3, 60},
      {"no value on one side", [](double x) { return x < 0.7 ? -none : x - 0.6; }, 0, 1, 0.7, 60},
      {"beyond the ends", [](double x) { return x * x - 2; }, 0.5, 1, std::sqrt(2.0), 10},
  };
  for (const TCase& test : cases) {
    int passes = 0;
    const auto counted = [&](double x) {
      ++passes;
      return test.At(x);
    };
    const double found =
        FindZero(counted, test.From, test.To, test.At(test.From), test.At(test.To), 1e-12, 1e-7);
    EXPECT_NEAR(found, test.Zero, 1e-7) << test.Name;
    EXPECT_LE(passes, test.MostPasses) << test.Name;
  }
}

TEST(FindBorder, EndsWhereTheAnswerIsYes) {
  const auto isAbove = [](double x) { return x >= 0.3; };
  EXPECT_NEAR(FindBorder(0, 1, 30, isAbove), 0.3, 1e-9);
  EXPECT_TRUE(isAbove(FindBorder(0, 1, 30, isAbove)));
  EXPECT_FALSE(isAbove(FindBorder(1, 0, 30, std::not_fn(isAbove))));
}

}  // namespace
