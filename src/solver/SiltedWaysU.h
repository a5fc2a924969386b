// Solids settle in one of several ways or in another, and each is a solution. Where one leaves less
// than a vacuum, this looks for a better one with a pipe silted up, the widest first.
#pragma once

#include <cstddef>
#include <vector>

class TResistancePipe;
class TSolverNetwork;

class TSiltedWays {
 public:
  explicit TSiltedWays(const TSolverNetwork& network) : FNetwork(network) {}

  // To be called when the network has settled, with how many users get nothing. The pipe on trial
  // if nothing is better without it, so that it has to open again; or null.
  TResistancePipe* FindFailed(std::ptrdiff_t cutOff);
  // The pipe to be closed on trial next; null when there is no need or none is left.
  TResistancePipe* FindNext();

 private:
  const TSolverNetwork& FNetwork;
  TResistancePipe* FOnTrial = nullptr;
  int FPart = 0;  // where it lies
  // Of the best solution so far: the lowest pressure, and how many get nothing.
  double FPressure = 0;
  std::ptrdiff_t FCutOff = 0;
  std::vector<const TResistancePipe*> FTried;
};
