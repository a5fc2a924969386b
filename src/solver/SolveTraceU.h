// What a solve does, for who wants to know why a network does not settle: a line for each
// iteration, each change of the network and each flaw of the outcome, on the error channel.
#pragma once

#include <QString>
#include <set>
#include <span>

#include "solver/NetworkOrderU.h"
#include "solver/SolverServerU.h"

class TResistancePipe;

// Null when there is none.
const TSolver::TNonConverged* FindLeastSettled(std::span<const TSolver::TNonConverged> elements);

// Says nothing, and takes no time, unless the environment variable RIVULET_TRACE is set.
class TSolveTrace {
 public:
  void BeginTrial(int trial, const TNetworkOrder& part);
  void EndIteration(int iteration, bool isDone,
                    std::span<const TSolver::TNonConverged> nonConverged);
  // idleLinks: those that take no part any more.
  void ChangeNetwork(const char* change, std::span<TResistancePipe* const> idleLinks);
  void AddFlaw(const TSolver::TFlaw& flaw);
  void AddError(const TSolveError& error);
  // See TSolveRun::Feeders.
  void AddFeeder(int elementId);

 private:
  const bool FIsAskedFor = qEnvironmentVariableIsSet("RIVULET_TRACE");
  std::set<int> FIdle;  // elements, when the network changed last
};
