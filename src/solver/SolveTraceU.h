// What a solve does, line by line, for who wants to know why a network does not settle.
#pragma once

#include <QString>
#include <set>
#include <span>

#include "solver/NetworkOrderU.h"
#include "solver/SolverServerU.h"

class TResistancePipe;

// Null when there is none.
const TSolver::TNonConverged* FindLeastSettled(std::span<const TSolver::TNonConverged> elements);

// Says nothing, and takes no time, unless the observer wants it.
class TSolveTrace {
 public:
  explicit TSolveTrace(TSolveObserver* observer)
      : FObserver(observer && observer->WantsTrace() ? observer : nullptr) {}

  void BeginTrial(int trial, const TNetworkOrder& part);
  void EndIteration(int iteration, bool isDone,
                    std::span<const TSolver::TNonConverged> nonConverged);
  // idleLinks: those that take no part any more.
  void ChangeNetwork(const char* change, std::span<TResistancePipe* const> idleLinks);
  void AddFlaw(const TSolver::TFlaw& flaw);
  void AddError(const TSolveError& error);

 private:
  TSolveObserver* FObserver;
  std::set<int> FIdle;  // elements, when the network changed last
};

// Writes the trace to the error channel where the environment variable RIVULET_TRACE is set.
class TTracingObserver : public TSolveObserver {
 public:
  bool WantsTrace() const override { return FIsAskedFor; }
  void OnTrace(const QString& line) override;

 private:
  const bool FIsAskedFor = qEnvironmentVariableIsSet("RIVULET_TRACE");
};
