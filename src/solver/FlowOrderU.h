// What follows from the directions of the flows: the order in which the fluid reaches the links, so
// that each finds its inlet as it is, and who is fed by whom. All of it holds until a flow turns or
// the network changes.
//
// What runs in circles has no first link, and any will do, since the next iteration goes on from
// there. Not so where gas has joined a liquid: all that leaves a node has to weigh the same, or
// valves shut that never open again. So a circle begins at the node that most has reached from
// outside, with what came round last time.
#pragma once

#include <vector>

#include "solver/SolverLinkU.h"

class TSolverNetwork;

class TFlowOrder {
 public:
  explicit TFlowOrder(const TSolverNetwork& network) : FNetwork(network) {}

  void Forget() { FIsKnown = FIsFedKnown = false; }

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

  bool IsFedByKnownFlow(const TBaseNode& node);

 private:
  const TSolverNetwork& FNetwork;
  std::vector<TStep> FSteps;
  std::vector<TBaseNode*> FStarts;
  bool FIsKnown = false;
  std::vector<char> FIsFedByKnownFlow;
  bool FIsFedKnown = false;

  // While it is worked out
  std::vector<int> FArrivals;  // that are still to come, at each node
  std::vector<int> FQueue;
};
