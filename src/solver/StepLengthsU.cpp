#include "solver/StepLengthsU.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <span>

#include "losses/GasPipeLossU.h"
#include "solver/NodalEquationsU.h"
#include "solver/SeparatorsU.h"
#include "solver/SolverNetworkU.h"
#include "solver/TimetableU.h"
#include "solver/WarmFlowsU.h"

namespace {

// Of the pressure of a gas in one iteration.
constexpr double LargestFall = 0.7;
constexpr double LargestRise = 3;
constexpr double SmallestStep = 0.01;
// Of a flow where tees decide, in one iteration and by the largest one.
constexpr double LargestFlowChange = 10;
// Of their way that flows go which have not settled by UnsettledIteration.
constexpr double UnsettledShare = 0.3;

}  // namespace

void TStepLengths::SlowDown(TNetworkPart& part) const {
  part.UnsettledSince = std::min(part.UnsettledSince, FContext.IterationCount);
}

void TStepLengths::SlowDownUnsettled() {
  // What boils loses more the lower its pressure, so that its flows may swing.
  if (FContext.IterationCount == UnsettledIteration)
    for (const TBaseNode* node : FNetwork.Nodes)
      if (IsTwoPhase(node->FState.PhaseState)) SlowDown(FParts[node->FSubnetNumber]);
}

double TStepLengths::LargestChange(int node) const {
  const TFluidState& state = FNetwork.Nodes[node]->FState;
  if (!FNetwork.Nodes[node]->IsMostlyGas()) return std::numeric_limits<double>::max();
  const double pressure = std::abs(state.StagnationPressure);
  const double share = FEquations.Changes()[node] < 0 ? -LargestFall : LargestRise;
  if (!FParts[FNetwork.Nodes[node]->FSubnetNumber].IsGas) return std::abs(share) * pressure;
  return std::abs(HalfSquare((1 + share) * pressure) - HalfSquare(pressure));
}

bool TStepLengths::StandsStill(const TBaseNode& node) {
  return node.FKind != ekKnownFlow &&
         std::ranges::all_of(node.FAttachedPipes,
                             [](const TResistancePipe* pipe) { return pipe->PassesNothing(); });
}

// The nodes of branches that lead to known flows alone. These flow whatever the pressures are, so
// that each pressure follows from the one before it, and holds up none but those behind it.
std::vector<char> TStepLengths::FindFollowers() const {
  std::vector<char> follows(FNetwork.Nodes.size(), false);
  std::vector<const TBaseNode*> ends;
  const auto isEnd = [&](const TBaseNode& node) {
    if (!FEquations.IsUnknown(node) || IsOfSeparator(node)) return false;
    return std::ranges::count_if(node.FAttachedPipes, [&](const TResistancePipe* pipe) {
             return !follows[pipe->OtherEnd(node).FInternalNumber];
           }) <= 1;
  };
  for (const TBaseNode* node : FNetwork.Nodes)
    if (isEnd(*node)) ends.push_back(node);
  while (!ends.empty()) {
    const TBaseNode* node = ends.back();
    ends.pop_back();
    if (follows[node->FInternalNumber]) continue;
    follows[node->FInternalNumber] = true;
    for (const TResistancePipe* pipe : node->FAttachedPipes) {
      const TBaseNode& next = pipe->OtherEnd(*node);
      if (!follows[next.FInternalNumber] && isEnd(next)) ends.push_back(&next);
    }
  }
  return follows;
}

bool TStepLengths::FollowsSettled(const TBaseNode& node) const {
  constexpr double settled = 0.01;  // of the pressure
  return std::ranges::any_of(node.FAttachedPipes, [&](const TResistancePipe* pipe) {
    const TBaseNode& next = pipe->OtherEnd(node);
    return !FEquations.IsUnknown(next) || std::abs(FEquations.Changes()[next.FInternalNumber]) <
                                              settled * std::abs(next.FState.StagnationPressure);
  });
}

const TBaseNode* TStepLengths::LimitPressures() {
  for (TNetworkPart& part : FParts) part.Step = 1;
  const std::span<const double> changes = FEquations.Changes();
  double smallest = SmallestStep;
  const TBaseNode* blocked = nullptr;
  std::vector<char> follows;
  for (int i = 0; i < int(changes.size()); ++i) {
    const TBaseNode& node = *FNetwork.Nodes[i];
    TNetworkPart& part = FParts[node.FSubnetNumber];
    const double largest = LargestChange(i);
    if (std::abs(changes[i]) * part.Step > largest) {
      // Between shut valves any pressure will do, and it holds up nobody else.
      if (StandsStill(node)) continue;
      if (follows.empty()) follows = FindFollowers();
      if (follows[i]) {
        if (SmallestStep * std::abs(changes[i]) > largest && FollowsSettled(node)) blocked = &node;
        continue;
      }
      part.Step = largest / std::abs(changes[i]);
      part.LimitedBy = &node;
    }
    if (part.Step >= smallest) continue;
    smallest = part.Step;
    blocked = &node;
  }
  return blocked;
}

void TStepLengths::FindSettlingShares() {
  constexpr int patience = 50;
  constexpr int most = 4;
  for (TNetworkPart& part : FParts) {
    const bool isUnsettled = part.UnsettledSince < FContext.IterationCount;
    // What goes on swinging takes less and less.
    const int times = (isUnsettled ? 1 : 0) + int(part.Swings / patience);
    part.SettlingShare = std::pow(UnsettledShare, std::min(times, most));
  }
}

double TStepLengths::ShareOf(const TNetworkPart& part) const {
  if (part.IsGas) return part.SettlingShare;
  // Where a node boils by turns, its pressure has to slow down with the flows.
  const double share = FEquations.IsLopsided() ? part.SettlingShare : 1;
  return share * part.Step;
}

double TStepLengths::NextPressure(int number) const {
  const TBaseNode& node = *FNetwork.Nodes[number];
  const TNetworkPart& part = FParts[node.FSubnetNumber];
  const double pressure = node.FState.StagnationPressure;
  const double asked = FEquations.Changes()[number];
  const double largest = LargestChange(number);
  if (part.IsGas) {
    // The flows are balanced all the same.
    const double change = part.SettlingShare * std::clamp(asked, -largest, largest);
    return FromHalfSquare(HalfSquare(pressure) + change);
  }
  const bool isLopsided = FEquations.IsLopsided();
  const bool hasSeparators = FSeparators.ArePartingFlows();
  double next = pressure + std::clamp(ShareOf(part) * asked, -largest, largest);
  // The tangents of what boils mean nothing once the pressure keeps it from that.
  if (isLopsided && next > pressure && !hasSeparators)
    next = std::min(next, std::max(node.HighestBoilingPressure(), pressure));
  if (next < pressure && !hasSeparators) next = node.FallToBoiling(next);
  if (isLopsided && IsTwoPhase(node.FState.PhaseState) && pressure > EvacuatedPressure)
    next = std::max(next, (1 - LargestFall) * pressure);
  return next;
}

void TStepLengths::Block(const TBaseNode& node) {
  TNetworkPart& part = FParts[node.FSubnetNumber];
  part.Step = SmallestStep;
  part.LimitedBy = &node;
}

void TStepLengths::LimitFlows() {
  // The tangents of a tee mean little once its flows divide in another way.
  for (TNetworkPart& part : FParts) part.FlowStep = 1;
  if (FContext.CoupledJunctions == 0) return;
  for (size_t i = 0; i < FNetwork.Pipes.size(); ++i) {
    const TResistancePipe& pipe = *FNetwork.Pipes[i];
    TNetworkPart& part = FParts[pipe.FSubnetNumber];
    const double largest = LargestFlowChange * part.LargestFlow;
    const double change = std::abs(FEquations.FlowOf(int(i)) - pipe.FMassFlow);
    if (largest > 0 && change * part.FlowStep > largest) part.FlowStep = largest / change;
  }
}

double TStepLengths::ShareOf(const TResistancePipe& pipe) const {
  if (FWarmFlows.Holds(pipe.FSubnetNumber)) return 1;
  const TNetworkPart& part = FParts[pipe.FSubnetNumber];
  return part.FlowStep * part.SettlingShare;
}
