// The linear equations of an iteration. Each link is replaced by its tangent, flow = known part +
// derivative · change of its pressure difference; the balances of the nodes then give the changes
// of their pressures, and those the new flows. Working with changes keeps the balances exact to the
// last digits, whatever the pressures are.

#include <algorithm>
#include <cmath>
#include <limits>

#include "foundation/UnitIdsU.h"
#include "foundation/UnitServerU.h"
#include "solver/SolveRunU.h"
#include "solver/StopwatchU.h"

namespace {

constexpr int PressureGroup = 33;
// From this iteration on a link that carries next to nothing is closed.
constexpr int CloseIdleIteration = 15;
constexpr int GasRegulatorKind = 1401;
// Of the pressure of a gas in one iteration.
constexpr double LargestFall = 0.7;
constexpr double LargestRise = 3;
constexpr double SmallestStep = 0.01;
// Where gas and liquid or different liquids meet, the flows that still turn round by this
// iteration go only a share of the way from then on.
constexpr int UnsettledIteration = 15;
constexpr double UnsettledShare = 0.3;
// By this iteration the flows of liquids have found their directions. A pipe that goes on turning
// round, since the fluid that it draws from either end drives it back, has none.
constexpr int SettledIteration = 5;
constexpr int MostLateTurns = 4;
constexpr double IdleShare = 1e-5;  // of the largest flow; less may turn as it likes

}  // namespace

void TSolveRun::Rebuild() {
  const TStopwatch watch(Times.Ordering);
  RemoveClosedPipes();
  if (const int element = FindUnsolvablePart(false)) {
    ReportError(ceNotSolvable, element);
    FErrors.push_back(ceNotSolvable);
  }
  RemoveClosedPipes();
  SetTemperatureLevels();
  OrderNodesAndPipes();
  InitializeEquations();
}

void TSolveRun::OrderNodesAndPipes() {
  ReportStage(ssOrder);
  std::vector<TBaseNode*>& nodes = FObjects.Nodes;
  const auto known = std::stable_partition(nodes.begin(), nodes.end(), [](const TBaseNode* node) {
    return node->FKind != bkKnownPressure;
  });
  FUnknownCount = int(known - nodes.begin());
  for (size_t i = 0; i < nodes.size(); ++i) nodes[i]->FInternalNumber = int(i);
  for (size_t i = 0; i < FObjects.Pipes.size(); ++i) FObjects.Pipes[i]->FInternalNumber = -int(i);
  FContext.PipeCount = int(FObjects.Pipes.size());
  FFlowOrderIsValid = FFedByKnownFlowIsValid = false;
}

void TSolveRun::InitializeEquations() {
  ReportStage(ssSizeEquations);
  FPairs.clear();
  FPairs.reserve(FObjects.Pipes.size());
  for (const TResistancePipe* pipe : FObjects.Pipes) {
    const int a = pipe->FSupplyNode->FInternalNumber;
    const int b = pipe->FDemandNode->FInternalNumber;
    // A link to a known pressure enters the diagonal only.
    const bool isInside = a < FUnknownCount && b < FUnknownCount;
    FPairs.push_back(isInside ? TSparseLdlt::TPair{a, b} : TSparseLdlt::TPair{0, 0});
  }
  FMatrix.Analyse(FUnknownCount, FPairs);
  FChange.assign(FUnknownCount, 0.0);
  FUnsettledSince.assign(FSubNetworkCount, std::numeric_limits<int>::max());
  FWarmFlows.Restart(FUnknownCount, FSubNetworkCount);
  FContext.IterationCount = 1;
}

void TSolveRun::UpdateHeadBoundaries() {
  for (size_t i = FUnknownCount; i < FObjects.Nodes.size(); ++i) {
    auto* boundary = dynamic_cast<TBoundaryNode*>(FObjects.Nodes[i]);
    if (!boundary || !boundary->FIsHead || boundary->FKind != bkKnownPressure) continue;
    boundary->FState.StagnationPressure = FContext.Units.CrossConvert(
        PressureGroup, boundary->FHeadUnit, utPascalAbsolute, boundary->FHead,
        boundary->FState.Density, boundary->AtmosphericPressure());
  }
}

bool TSolveRun::AssembleAndSolve() {
  const std::vector<TBaseNode*>& nodes = FObjects.Nodes;
  for (int i = 0; i < FUnknownCount; ++i)
    FChange[i] = nodes[i]->FKind == bkKnownFlow
                     ? -static_cast<TBoundaryNode*>(nodes[i])->GetBoundaryFlow()
                     : 0;

  FMatrix.Clear();
  const std::vector<TResistancePipe*>& pipes = FObjects.Pipes;
  for (size_t i = 0; i < pipes.size(); ++i) {
    TResistancePipe& pipe = *pipes[i];
    pipe.UpdateWeight();
    const int supply = pipe.FSupplyNode->FInternalNumber;
    const int demand = pipe.FDemandNode->FInternalNumber;
    const double excess = pipe.FSupplyNode->FState.StagnationPressure -
                          pipe.FDemandNode->FState.StagnationPressure +
                          pipe.ElevationPressureDifference() - pipe.FPressureLoss;
    pipe.FQwFlow = pipe.FMassFlow + pipe.Tangent() * excess;
    const double derivative = pipe.Tangent();
    if (supply < FUnknownCount) {
      FMatrix.AddDiagonal(supply, derivative);
      FChange[supply] -= pipe.FQwFlow;
    }
    if (demand < FUnknownCount) {
      FMatrix.AddDiagonal(demand, derivative);
      FChange[demand] += pipe.FQwFlow;
    }
    if (supply < FUnknownCount && demand < FUnknownCount) FMatrix.AddPair(int(i), -derivative);
  }
  FMatrix.Factorise();
  if (!FMatrix.Solve(FChange)) return false;
  if (FWarmFlows.IsActive()) FWarmFlows.Solve(FChange);
  LimitSteps();
  for (int i = 0; i < FUnknownCount; ++i) {
    // A part that is solved stays as it is, however long the others take.
    const int part = nodes[i]->FSubnetNumber;
    FChange[i] *= FSubNetworkSolved[part] ? 0 : FStep[part];
    nodes[i]->SetStagnationPressure(nodes[i]->FState.StagnationPressure + FChange[i]);
  }
  return true;
}

void TSolveRun::LimitSteps() {
  // A gas never reaches a vacuum, and far from its pressure the tangents mean nothing. A part of
  // the network in which some pressure would fall or rise too far goes only part of the way.
  std::fill(FStep.begin(), FStep.end(), 1.0);
  double smallest = SmallestStep;
  for (int i = 0; i < FUnknownCount; ++i) {
    const TBaseNode& node = *FObjects.Nodes[i];
    if (!IsGasPhase(node.FState.PhaseState)) continue;
    const double pressure = std::abs(node.FState.StagnationPressure);
    const double largest = FChange[i] < 0 ? LargestFall * pressure : LargestRise * pressure;
    double& step = FStep[node.FSubnetNumber];
    if (std::abs(FChange[i]) * step > largest) step = largest / std::abs(FChange[i]);
    if (step >= smallest) continue;
    smallest = step;
    FBlockedElement = node.ElementId();
  }
  FBlockedCount = smallest < SmallestStep ? FBlockedCount + 1 : 0;
}

double TSolveRun::FlowShare(const TResistancePipe& pipe) const {
  if (FWarmFlows.Holds(pipe.FSubnetNumber)) return 1;
  return FUnsettledSince[pipe.FSubnetNumber] < FContext.IterationCount ? UnsettledShare : 1;
}

void TSolveRun::PipeHasTurned(TResistancePipe& pipe) {
  FFlowOrderIsValid = FFedByKnownFlowIsValid = false;
  if (FWarmFlows.Holds(pipe.FSubnetNumber)) return;
  if (FContext.IterationCount > UnsettledIteration)
    FUnsettledSince[pipe.FSubnetNumber] =
        std::min(FUnsettledSince[pipe.FSubnetNumber], FContext.IterationCount);
  const bool isIdle = pipe.FMassFlow <= IdleShare * FLargestFlow[pipe.FSubnetNumber];
  if (FContext.IterationCount > SettledIteration && !isIdle && pipe.CarriesLiquid() &&
      pipe.FSupplyNode->FFluid != pipe.FDemandNode->FFluid && pipe.MayLackDirection() &&
      ++pipe.FLateTurns > MostLateTurns)
    pipe.FCloseRequest = true;
}

void TSolveRun::UpdateFlows() {
  const auto changeOf = [this](const TBaseNode& node) {
    return node.FInternalNumber < FUnknownCount ? FChange[node.FInternalNumber] : 0.0;
  };
  // Where heat drives the flows, nothing moves before it has begun.
  const auto exchangesHeat = [](const TResistancePipe* pipe) { return pipe->FHeatLossModel != 0; };
  const int iteration = FContext.IterationCount;
  const bool mayClose = iteration > CloseIdleIteration && FObjects.KnockOutPots.empty() &&
                        !FObjects.HasReliefDevice &&
                        (iteration > CloseIdleIteration + FContext.HeatTransferStartIteration() ||
                         std::none_of(FObjects.Pipes.begin(), FObjects.Pipes.end(), exchangesHeat));
  for (TResistancePipe* pipe : FObjects.Pipes) {
    pipe->FOldFlow = pipe->FMassFlow;
    if (FSubNetworkSolved[pipe->FSubnetNumber]) continue;
    pipe->FMassFlow = pipe->FQwFlow + pipe->Tangent() * (changeOf(*pipe->FSupplyNode) -
                                                         changeOf(*pipe->FDemandNode));
    // The old flows are balanced as well as the new ones, and so is what lies between them. Where
    // gas and liquid meet, the tangents do not tell how the loss changes with what arrives.
    pipe->FMassFlow = pipe->FOldFlow + FlowShare(*pipe) * (pipe->FMassFlow - pipe->FOldFlow);
    if (!std::isfinite(pipe->FMassFlow)) {
      // No later iteration makes a number of it.
      ReportError(ceNotSolvable, pipe->ElementId());
      FErrors.push_back(ceNotSolvable);
      return;
    }
    if (pipe->FMassFlow < 0) {
      if (pipe->FHoldsOneFluid && MayCloseTank(*pipe)) pipe->FCloseRequest = true;
      // A pipe is the same from either end; elements wait until the flows have some truth in them.
      pipe->SwapNodes(pipe->IsPhysicalPipe());
      if (pipe->FMassFlow >= 0) PipeHasTurned(*pipe);
    }
  }
  if (mayClose) CloseIdlePipes();
}

void TSolveRun::CloseIdlePipes() {
  const auto isIdle = [this](const TResistancePipe* pipe) {
    return std::abs(pipe->FMassFlow) < FContext.Options.AssumedZeroFlow &&
           pipe->FKind != GasRegulatorKind && !FSubNetworkSolved[pipe->FSubnetNumber];
  };
  const std::vector<TResistancePipe*>& pipes = FObjects.Pipes;
  if (std::none_of(pipes.begin(), pipes.end(), isIdle)) return;

  std::vector<char> hasPressure(FObjects.Nodes.size(), false);
  FQueue.clear();
  const auto add = [&](const TBaseNode& node) {
    if (hasPressure[node.FInternalNumber]) return;
    hasPressure[node.FInternalNumber] = true;
    FQueue.push_back(node.FInternalNumber);
  };
  for (size_t i = FUnknownCount; i < FObjects.Nodes.size(); ++i) add(*FObjects.Nodes[i]);
  for (size_t i = 0; i < FQueue.size(); ++i)
    for (const TResistancePipe* pipe : FObjects.Nodes[FQueue[i]]->FAttachedPipes)
      if (!isIdle(pipe)) {
        add(*pipe->FSupplyNode);
        add(*pipe->FDemandNode);
      }
  std::vector<char> needsIdle(FSubNetworkCount, false);
  for (const TResistancePipe* pipe : pipes)
    if (!isIdle(pipe) && !hasPressure[pipe->FSupplyNode->FInternalNumber])
      needsIdle[pipe->FSubnetNumber] = true;

  bool hasClosed = false;
  for (TResistancePipe* pipe : pipes) {
    if (!isIdle(pipe) || needsIdle[pipe->FSubnetNumber]) continue;
    pipe->FStatus = esClosed;
    hasClosed = true;
  }
  if (hasClosed) Rebuild();
}

void TSolveRun::UpdateBoundaryFlows() {
  for (size_t i = FUnknownCount; i < FObjects.Nodes.size(); ++i) {
    TBaseNode& node = *FObjects.Nodes[i];
    double flow = 0;
    double velocityPressure = 0;
    for (const TResistancePipe* pipe : node.FAttachedPipes) {
      const bool isSupply = pipe->FSupplyNode == &node;
      flow += isSupply ? -pipe->FMassFlow : pipe->FMassFlow;
      velocityPressure = isSupply ? pipe->VelocityPressure() : pipe->OutVelocityPressure();
    }
    node.FMassFlow = flow;
    if (node.FKind != bkKnownPressure) continue;
    auto* boundary = dynamic_cast<TBoundaryNode*>(&node);
    if (boundary && boundary->FIsStaticPressure && !boundary->FIsSonic)
      boundary->FState.StagnationPressure = boundary->FOriginal.Pressure + velocityPressure;
  }
}
