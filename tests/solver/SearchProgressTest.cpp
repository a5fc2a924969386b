#include "solver/SearchProgressU.h"

#include <gtest/gtest.h>

#include <cmath>
#include <functional>

#include "solver/TimetableU.h"

namespace {

constexpr int MostIterations = 1000;

// The iteration in which a search ends whose flows miss so many times what the first tolerances
// allow.
int EndOf(const std::function<double(int iteration)>& excess) {
  TSearchProgress progress;
  double allowed = 1;
  for (int iteration = 1; iteration <= MostIterations; ++iteration) {
    for (const int widened : WidenedToleranceIterations)
      if (iteration == widened) allowed *= ToleranceGrowth;
    const double missed = excess(iteration);
    progress.Add(iteration,
                 missed > allowed ? TMiss{&Expected::FlowStays, missed, allowed} : TMiss());
    if (progress.HasStopped()) return iteration;
  }
  return MostIterations;
}

TEST(SearchProgress, EndsWhatGoesRound) {
  const double widest = std::pow(ToleranceGrowth, std::size(WidenedToleranceIterations));
  const auto swing = [](int iteration) { return 1 + 0.5 * std::sin(iteration); };
  EXPECT_LE(EndOf([&](int iteration) { return 10 * widest * swing(iteration); }), 400);
  // Wider tolerances may yet let it pass.
  EXPECT_EQ(EndOf([&](int iteration) { return 0.1 * widest * swing(iteration); }), MostIterations);
  EXPECT_EQ(EndOf([&](int iteration) { return 1e8 * std::pow(0.99, iteration); }), MostIterations);
}

}  // namespace
