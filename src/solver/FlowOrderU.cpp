#include "solver/FlowOrderU.h"

#include <algorithm>
#include <cmath>

#include "solver/NetworkWalksU.h"
#include "solver/SolverNetworkU.h"

bool TFlowOrder::BeginCircle() {
  if (FSteps.size() == FNetwork.Pipes.size()) return false;
  FArrivedFlow.assign(FNetwork.Nodes.size(), 0.0);
  for (const TStep& step : FSteps)
    FArrivedFlow[step.Pipe->FDemandNode->FInternalNumber] += std::abs(step.Pipe->FMassFlow);
  int first = -1;
  double largest = 0;
  for (size_t i = 0; i < FArrivals.size(); ++i) {
    if (FArrivals[i] <= 0 || FArrivedFlow[i] <= largest) continue;
    first = int(i);
    largest = FArrivedFlow[i];
  }
  if (first < 0) return false;
  const auto last = std::find_if(FSteps.rbegin(), FSteps.rend(), [&](const TStep& step) {
    return step.Pipe->FDemandNode->FInternalNumber == first;
  });
  last->CompletesNode = true;
  FArrivals[first] = 0;
  FQueue.push_back(first);
  return true;
}

void TFlowOrder::Update(bool takesGasIn, bool isHeated) {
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
  for (TResistancePipe* pipe : pipes) pipe->FHasChecked = pipe->FOnlyReturns = false;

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
  std::vector<int> circles;
  while (takesGasIn && BeginCircle()) {
    circles.push_back(FQueue.back());
    follow();
  }
  // What is left runs in circles.
  for (TResistancePipe* pipe : pipes) {
    if (pipe->FHasChecked) continue;
    add(*pipe);
    follow();
  }
  // Heat changes what comes round on its way.
  if (!isHeated)
    for (const int start : circles) FindReturns(*nodes[start]);
  FIsKnown = true;
}

void TFlowOrder::FindReturns(TBaseNode& start) {
  const auto feeds = [](const TBaseNode& node) {
    return node.FKind == ekKnownPressure || (node.FKind == ekKnownFlow && node.FMassFlow < 0);
  };
  const std::vector<char> isFedBeside = SpreadFrom(
      FNetwork, [&](const TBaseNode& node) { return &node != &start && feeds(node); },
      [&](const TResistancePipe& pipe, const TBaseNode& from) {
        return pipe.FSupplyNode == &from && &from != &start;
      });
  for (TResistancePipe* pipe : start.FAttachedPipes)
    if (pipe->FDemandNode == &start)
      pipe->FOnlyReturns = !isFedBeside[pipe->FSupplyNode->FInternalNumber];
}

bool TFlowOrder::IsFedByKnownFlow(const TBaseNode& node) {
  if (!FIsFedKnown)
    FIsFedByKnownFlow = SpreadFrom(
        FNetwork,
        [](const TBaseNode& start) { return start.FKind == ekKnownFlow && start.FMassFlow < 0; },
        [](const TResistancePipe& pipe, const TBaseNode& from) {
          return pipe.FSupplyNode == &from;
        });
  FIsFedKnown = true;
  return FIsFedByKnownFlow[node.FInternalNumber];
}
