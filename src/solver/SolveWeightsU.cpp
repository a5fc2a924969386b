// Where warm and cold liquid meet, the flows decide the temperatures, these the weight of the
// liquid in every riser, and that drives the flows in turn. The tangents of the links know nothing
// of it, and flows that follow them alone creep or swing towards their values for a long time. Here
// the changes that the equations gave are corrected for what the temperatures will do.

#include <algorithm>
#include <cmath>

#include "solver/SolveRunU.h"

namespace {

constexpr double LeastTemperatureDifference = 1e-3;
constexpr int MostRounds = 10;
constexpr int MostSweeps = 50;
// What is left of a change when it counts as known, of the whole.
constexpr double RoundTolerance = 1e-3;
constexpr double SweepTolerance = 1e-4;
// The tangents hold for changes of this share of the largest flow at least.
constexpr double TrustedFlowShare = 0.1;

}  // namespace

bool TSolveRun::PrepareNodeHeat() {
  const auto hasDifference = [this](const TStep& step) {
    const TBaseNode& node = *step.Pipe->FDemandNode;
    return !FWarmFlows.Holds(node.FSubnetNumber) &&
           std::abs(step.Pipe->FOut.Temperature - node.FState.Temperature) >
               LeastTemperatureDifference &&
           node.IsLiquid();
  };
  if (std::none_of(FFlowOrder.begin(), FFlowOrder.end(), hasDifference)) return false;
  const std::vector<TBaseNode*>& nodes = FObjects.Nodes;
  FNodeHeat.assign(nodes.size(), {});
  for (const TStep& step : FFlowOrder)
    FNodeHeat[step.Pipe->FDemandNode->FInternalNumber].Capacity +=
        step.Pipe->FMassFlow * step.Pipe->FOut.SpecificHeat;
  for (size_t i = 0; i < nodes.size(); ++i) {
    TBaseNode& node = *nodes[i];
    FNodeHeat[i].Capacity += node.ExternalHeat().Capacity;
    if (node.IsLiquid() && node.FFluid && FNodeHeat[i].Capacity > 0 &&
        !FWarmFlows.Holds(node.FSubnetNumber))
      FNodeHeat[i].DensitySlope = node.DensitySlope();
  }
  return true;
}

void TSolveRun::FindTemperatureChanges(std::span<const double> flowChanges) {
  const int mostSweeps = FFlowRunsInCircles ? MostSweeps : 1;
  for (int sweep = 0; sweep < mostSweeps; ++sweep) {
    double largest = 0;
    double moved = 0;
    for (TNodeHeat& node : FNodeHeat) node.NextChange = 0;
    for (const TStep& step : FFlowOrder) {
      const TResistancePipe& pipe = *step.Pipe;
      const TBaseNode& supply = *pipe.FSupplyNode;
      const TBaseNode& demand = *pipe.FDemandNode;
      TNodeHeat& node = FNodeHeat[demand.FInternalNumber];
      if (!(node.Capacity > 0)) continue;
      // In a circle the supply node may have been balanced after the pipe.
      const double lag =
          pipe.FHeatLossModel == 0 ? supply.FState.Temperature - pipe.FOut.Temperature : 0;
      const double excess = pipe.FOut.Temperature + lag - demand.FState.Temperature;
      node.NextChange +=
          pipe.FOut.SpecificHeat / node.Capacity *
          (pipe.FMassFlow * (FNodeHeat[supply.FInternalNumber].TemperatureChange + lag) +
           excess * flowChanges[-pipe.FInternalNumber]);
      if (!step.CompletesNode) continue;
      moved = std::max(moved, std::abs(node.NextChange - node.TemperatureChange));
      node.TemperatureChange = node.NextChange;
      largest = std::max(largest, std::abs(node.TemperatureChange));
    }
    if (!(moved > SweepTolerance * largest)) return;
  }
}

void TSolveRun::FollowTemperatures() {
  if (!PrepareNodeHeat()) return;
  const std::vector<TResistancePipe*>& pipes = FObjects.Pipes;
  const auto pressureChange = [this](const TResistancePipe& pipe) {
    const auto of = [this](int node) { return node < FUnknownCount ? FChange[node] : 0.0; };
    return of(pipe.FSupplyNode->FInternalNumber) - of(pipe.FDemandNode->FInternalNumber);
  };
  FFlowChange.resize(pipes.size());
  FNextFlowChange.resize(pipes.size());
  FPlainFlowChange.resize(pipes.size());
  FFlowPart.resize(pipes.size());
  for (size_t i = 0; i < pipes.size(); ++i) {
    const TResistancePipe& pipe = *pipes[i];
    FPlainFlowChange[i] = pipe.FQwFlow - pipe.FMassFlow + pipe.FDhfDq * pressureChange(pipe);
    FFlowPart[i] = pipe.FSubnetNumber;
  }
  FPlainChange = FChange;
  FNextFlowChange = FPlainFlowChange;

  FFixPoint.Restart();
  for (int round = 0; round < MostRounds; ++round) {
    if (round > 0) FFixPoint.Improve(FFlowChange, FNextFlowChange, FFlowPart, FSubNetworkCount);
    FFlowChange = FNextFlowChange;
    FindTemperatureChanges(FFlowChange);
    std::fill(FChange.begin(), FChange.end(), 0.0);
    for (size_t i = 0; i < pipes.size(); ++i) {
      const TResistancePipe& pipe = *pipes[i];
      const int supply = pipe.FSupplyNode->FInternalNumber;
      const int demand = pipe.FDemandNode->FInternalNumber;
      const double densityChange =
          (FNodeHeat[supply].DensityChange() + FNodeHeat[demand].DensityChange()) / 2;
      const double flow = pipe.FDhfDq * densityChange * FContext.Options.Gravity *
                          (pipe.FSupplyNode->FElevation - pipe.FDemandNode->FElevation);
      FNextFlowChange[i] = flow;
      if (supply < FUnknownCount) FChange[supply] -= flow;
      if (demand < FUnknownCount) FChange[demand] += flow;
    }
    if (!FMatrix.Solve(FChange)) {
      FChange = FPlainChange;
      return;
    }
    double largest = 0;
    double moved = 0;
    for (size_t i = 0; i < pipes.size(); ++i) {
      FNextFlowChange[i] += FPlainFlowChange[i] + pipes[i]->FDhfDq * pressureChange(*pipes[i]);
      largest = std::max(largest, std::abs(FNextFlowChange[i]));
      moved = std::max(moved, std::abs(FNextFlowChange[i] - FFlowChange[i]));
    }
    if (!(moved > RoundTolerance * largest)) break;
  }
  TakeTemperatureChanges();
}

void TSolveRun::TakeTemperatureChanges() {
  // Far from the solution the correction may be out of all proportion. What is added to balanced
  // flows is balanced too, and so is a share of it.
  std::vector<TCorrectedPart>& parts = FCorrectedParts;
  parts.assign(FSubNetworkCount, {});
  const std::vector<TResistancePipe*>& pipes = FObjects.Pipes;
  for (size_t i = 0; i < pipes.size(); ++i) {
    TCorrectedPart& part = parts[FFlowPart[i]];
    part.LargestFlow = std::max(part.LargestFlow, std::abs(pipes[i]->FMassFlow));
    part.PlainChange = std::max(part.PlainChange, std::abs(FPlainFlowChange[i]));
    part.Correction = std::max(part.Correction, std::abs(FNextFlowChange[i] - FPlainFlowChange[i]));
  }
  for (TCorrectedPart& part : parts) {
    const double most = part.PlainChange + TrustedFlowShare * part.LargestFlow;
    if (part.Correction > most) part.Share = most / part.Correction;
  }
  const std::vector<TBaseNode*>& nodes = FObjects.Nodes;
  for (const TBaseNode* node : nodes) {
    TCorrectedPart& part = parts[node->FSubnetNumber];
    part.Coldest = std::min(part.Coldest, node->FState.Temperature);
    part.Warmest = std::max(part.Warmest, node->FState.Temperature);
  }
  for (int i = 0; i < FUnknownCount; ++i)
    FChange[i] = FPlainChange[i] + parts[nodes[i]->FSubnetNumber].Share * FChange[i];
  // The new flows are worked out from the pressures; what these do not tell is added here.
  for (size_t i = 0; i < pipes.size(); ++i) {
    TResistancePipe& pipe = *pipes[i];
    const auto changeOf = [this](const TBaseNode& node) {
      const int number = node.FInternalNumber;
      return number < FUnknownCount ? FChange[number] : 0.0;
    };
    const double flowChange = FPlainFlowChange[i] + parts[FFlowPart[i]].Share *
                                                        (FNextFlowChange[i] - FPlainFlowChange[i]);
    pipe.FQwFlow = pipe.FMassFlow + flowChange -
                   pipe.FDhfDq * (changeOf(*pipe.FSupplyNode) - changeOf(*pipe.FDemandNode));
  }
  // In a circle the next iteration begins with these.
  if (!FFlowRunsInCircles) return;
  for (size_t i = 0; i < nodes.size(); ++i) {
    if (FNodeHeat[i].DensitySlope == 0) continue;
    const TCorrectedPart& part = parts[nodes[i]->FSubnetNumber];
    double& temperature = nodes[i]->FState.Temperature;
    temperature =
        std::clamp(temperature + FNodeHeat[i].TemperatureChange, part.Coldest, part.Warmest);
  }
}
