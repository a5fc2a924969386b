// The order in which the fluid reaches the links, so that each finds its inlet as it is. It holds
// until a flow turns or the network changes. What runs in circles has no first link, and any will
// do: CirclesU tells what it gets in the end.
#pragma once

#include <vector>

#include "solver/SolverLinkU.h"

class TSolverNetwork;

class TFlowOrder {
 public:
  explicit TFlowOrder(const TSolverNetwork& network) : FNetwork(network) {}

  void Forget() { FIsKnown = false; }

  void Update();
  // Each link is followed by the balance of its demand node when it is the last to arrive there.
  struct TStep {
    TResistancePipe* Pipe = nullptr;
    bool CompletesNode = false;
  };
  const std::vector<TStep>& Steps() const { return FSteps; }
  // Where circles begin: something leaves them before all has arrived.
  const std::vector<TBaseNode*>& Starts() const { return FStarts; }

  size_t NodeCount() const { return FArrivals.size(); }

 private:
  const TSolverNetwork& FNetwork;
  std::vector<TStep> FSteps;
  std::vector<TBaseNode*> FStarts;
  bool FIsKnown = false;

  // While it is worked out
  std::vector<int> FArrivals;  // that are still to come, at each node
  std::vector<int> FQueue;
};
