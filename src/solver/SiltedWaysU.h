// Solids settle in one of several ways or in another, and each is a solution. This looks for one in
// which more of them move, and where one leaves less than a vacuum, for a better one with a pipe
// silted up, the widest first.
#pragma once

#include <cstddef>
#include <vector>

class TResistancePipe;
class TSolverNetwork;

class TSiltedWays {
 public:
  explicit TSiltedWays(const TSolverNetwork& network) : FNetwork(network) {}

  // To be called when the network has settled. Once, what the search has left at rest begins with
  // the flow that the pressures could keep moving; false when there is nothing of that kind.
  bool MoveSolids();
  // Whether that has stopped others, or left the network without a solution.
  bool HasMovedInVain(bool hasSolution) const;

  // To be called when the network has settled, with how many users get nothing. The pipe on trial
  // if nothing is better without it, so that it has to open again; or null.
  TResistancePipe* FindFailed(std::ptrdiff_t cutOff);
  // The pipe to be closed on trial next; null when there is no need or none is left.
  TResistancePipe* FindNext();

 private:
  const TSolverNetwork& FNetwork;
  bool FHasMoved = false;
  std::vector<const TResistancePipe*> FMoving;  // before that
  TResistancePipe* FOnTrial = nullptr;
  int FPart = 0;  // where it lies
  // Of the best solution so far: the lowest pressure, and how many get nothing.
  double FPressure = 0;
  std::ptrdiff_t FCutOff = 0;
  std::vector<const TResistancePipe*> FTried;
};
