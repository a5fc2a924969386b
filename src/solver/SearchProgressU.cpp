/*
 * Judges a search by stretches of iterations. Add gathers how near the present stretch has come
 * and, at its end, compares that with the best of all before; HasStopped tells when enough
 * stretches in a row brought nothing.
 */
#include "solver/SearchProgressU.h"

#include <algorithm>
#include <cmath>
#include <iterator>

#include "solver/TimetableU.h"

void TSearchProgress::Add(int iteration, const TMiss& worst) {
  constexpr double nearer = 0.9;
  if (iteration <= FollowSwingsIteration) return;
  const auto next = std::ranges::upper_bound(WidenedToleranceIterations, iteration);
  const bool widens = worst.Expectation == &Expected::FlowStays ||
                      worst.Expectation == &Expected::PressureStays ||
                      worst.Expectation == &Expected::TemperatureStays;
  const auto widenedBy = [&](auto from, auto to) {
    return widens ? std::pow(ToleranceGrowth, std::distance(from, to)) : 1;
  };
  const double excess = worst ? worst.Excess() : 0;
  FMayPass = FMayPass || excess <= widenedBy(next, std::end(WidenedToleranceIterations));
  // An excess counts in the tolerances of its own iteration, so the widening so far is multiplied
  // back in to compare all by the first ones.
  FNearest = std::min(FNearest, excess * widenedBy(std::begin(WidenedToleranceIterations), next));

  if ((iteration - FollowSwingsIteration) % StretchOfProgress != 0) return;
  // The first stretch is measured against infinity and is never idle. After 10, a stretch that
  // reaches 9.5 is idle, one that reaches 8.9 is not.
  const bool isIdle = !FMayPass && FNearest > nearer * FNearestBefore;
  FIdleStretches = isIdle ? FIdleStretches + 1 : 0;
  FNearestBefore = std::min(FNearestBefore, FNearest);
  FNearest = Far;
  FMayPass = false;
}

bool TSearchProgress::HasStopped() const {
  return FIdleStretches >= MostIdleStretches;
}
