#include "solver/FlowOrderU.h"

#include <algorithm>

#include "solver/SolverNetworkU.h"

void TFlowOrder::Update() {
  if (FIsKnown) return;
  const std::vector<TBaseNode*>& nodes = FNetwork.Nodes;
  const std::vector<TResistancePipe*>& pipes = FNetwork.Pipes;
  FArrivals.assign(nodes.size(), 0);
  for (const TResistancePipe* pipe : pipes) ++FArrivals[pipe->FDemandNode->FInternalNumber];
  FSteps.clear();
  FSteps.reserve(pipes.size());
  FQueue.clear();
  for (size_t i = 0; i < nodes.size(); ++i)
    if (FArrivals[i] == 0) FQueue.push_back(int(i));
  for (TResistancePipe* pipe : pipes) pipe->FHasChecked = false;

  size_t next = 0;
  const auto add = [&](TResistancePipe& pipe) {
    if (pipe.FHasChecked) return;
    pipe.FHasChecked = true;
    const int node = pipe.FDemandNode->FInternalNumber;
    const bool completes = --FArrivals[node] == 0;
    FSteps.push_back({&pipe, completes});
    if (completes) FQueue.push_back(node);
  };
  const auto follow = [&] {
    for (; next < FQueue.size(); ++next)
      for (TResistancePipe* pipe : nodes[FQueue[next]]->FAttachedPipes)
        if (pipe->FSupplyNode == nodes[FQueue[next]]) add(*pipe);
  };
  follow();
  FStarts.clear();
  // What is left runs in circles.
  for (TResistancePipe* pipe : pipes) {
    if (pipe->FHasChecked) continue;
    TBaseNode* start = pipe->FSupplyNode;
    if (std::ranges::find(FStarts, start) == FStarts.end()) FStarts.push_back(start);
    add(*pipe);
    follow();
  }
  FIsKnown = true;
}
