// What an iteration makes of its linear equations (NodalEquationsU.h): which nodes and links they
// are for, and how far the pressures and flows go towards what they ask for.

#include <algorithm>
#include <cmath>
#include <limits>
#include <span>

#include "foundation/UnitIdsU.h"
#include "foundation/UnitServerU.h"
#include "solver/SolveRunU.h"
#include "solver/SolverMixtureU.h"
#include "solver/StopwatchU.h"
#include "solver/TemperatureLevelsU.h"
#include "solver/TimetableU.h"

namespace {

// Of the pressure of a gas in one iteration.
constexpr double LargestFall = 0.7;
constexpr double LargestRise = 3;
constexpr double SmallestStep = 0.01;
// Of a flow where tees decide, in one iteration and by the largest one.
constexpr double LargestFlowChange = 10;
// Of their way that flows go which have not settled by UnsettledIteration.
constexpr double UnsettledShare = 0.3;
// By how much an iteration in which the flows go on makes up for one in which they turned back.
constexpr double CalmingShare = 0.25;
// Of a pipe, after DirectionIteration.
constexpr int MostLateTurns = 4;

}  // namespace

void TSolveRun::Rebuild() {
  const TStopwatch watch(Times.Ordering);
  const bool hasClosed = RemoveClosedPipes();
  // Pairs of boundaries cut a part in two, too, and separators in three.
  if (hasClosed || !FObjects.Pairs.empty() || FSeparators.Exist()) RemoveCutOffParts();
  FIsHeated = std::ranges::any_of(
      FObjects.Pipes, [](const TResistancePipe* pipe) { return pipe->FHeatLossModel != hlNone; });
  SetTemperatureLevels(FObjects, FIsHeated);
  OrderNodesAndPipes();
  InitializeEquations();
}

void TSolveRun::RemoveCutOffParts() {
  if (const int element = CloseCutOffParts(FindPlaces(FObjects), false)) {
    ReportError(ceNotSolvable, element);
    FErrors.push_back(ceNotSolvable);
  }
  RemoveClosedPipes();
}

void TSolveRun::OrderNodesAndPipes() {
  ReportStage(ssOrder);
  std::vector<TBaseNode*>& nodes = FObjects.Nodes;
  const auto known = std::stable_partition(nodes.begin(), nodes.end(), [](const TBaseNode* node) {
    return node->FKind != ekKnownPressure;
  });
  FBalancedCount = int(known - nodes.begin());
  const auto given = std::stable_partition(
      known, nodes.end(), [](const TBaseNode* node) { return node->FindsPressure(); });
  FUnknownCount = int(given - nodes.begin());
  for (size_t i = 0; i < nodes.size(); ++i) nodes[i]->FInternalNumber = int(i);
  for (size_t i = 0; i < FObjects.Pipes.size(); ++i) FObjects.Pipes[i]->FInternalNumber = -int(i);
  const auto hasFixedHeat = [](const TSolverAbstractBase* object) {
    return object->FHeatLossModel == hlFixedHeat;
  };
  FHasFixedHeat =
      std::ranges::any_of(nodes, hasFixedHeat) || std::ranges::any_of(FObjects.Pipes, hasFixedHeat);
  FFlowOrder.Forget();
}

void TSolveRun::InitializeEquations() {
  ReportStage(ssSizeEquations);
  if (FHasReliefDevice) FAllotment.LetUsersWait();
  FSeparators.Restart(FUnknownCount);
  FEquations.Restart(FUnknownCount);
  FSwings.Restart();
  for (TNetworkPart& part : FParts) part.Restart();
  for (TBaseNode* node : FObjects.Nodes) node->FBoilCount = 0;
  FWarmFlows.Restart(FBalancedCount);
  FControllers.Restart(FUnknownCount);
  FContext.IterationCount = 1;
  FContext.AwaitFlows(int(FObjects.Pipes.size()));
  FBlockedCount = 0;
  FindOneLiquid();
}

void TSolveRun::UpdateHeadBoundaries() {
  for (size_t i = FUnknownCount; i < FObjects.Nodes.size(); ++i) {
    auto* boundary = dynamic_cast<TBoundaryNode*>(FObjects.Nodes[i]);
    if (!boundary || !boundary->FIsHead || boundary->FKind != ekKnownPressure) continue;
    boundary->FState.StagnationPressure = FContext.Units.CrossConvert(
        ugPressureHead, boundary->FHeadUnit, utPascalAbsolute, boundary->FHead,
        boundary->FState.Density, boundary->AtmosphericPressure());
  }
}

bool TSolveRun::FindPressures() {
  FindGasParts();
  if (FContext.IterationCount == UnsettledIteration) SlowDownBoilingParts();
  if (FContext.IterationCount == SwingingIteration)
    for (TNetworkPart& part : FParts)
      if (part.IsGas) SlowDown(part);
  if (FContext.IterationCount == LastVacuumIteration)
    for (TBaseNode* node : FObjects.Nodes)
      if (!PartOf(*node).IsSolved) node->FBoilsInVacuum = false;
  if (FHasFixedHeat && FContext.IterationCount > UnsettledIteration)
    for (TResistancePipe* pipe : FObjects.Pipes)
      if (!FSwings.Holds(pipe->FSubnetNumber)) pipe->UpdateHeatStiffness();
  if (!FCarriesOneLiquid)
    for (size_t i = 0; i < FObjects.Pipes.size(); ++i) FEquations.Linearise(int(i));
  if (!FEquations.Solve()) return false;
  if (FWarmFlows.IsActive()) FWarmFlows.Solve(FEquations.Changes(), FEquations.Slopes());
  if (!FControllers.Solve()) {
    FNoConvergeCount = std::max(FNoConvergeCount, 1);
    if (FIsHeated) SetTemperatureLevels(FObjects, FIsHeated);
  }
  ChangePressures();
  return true;
}

void TSolveRun::ChangePressures() {
  const std::vector<TBaseNode*>& nodes = FObjects.Nodes;
  const std::span<double> changes = FEquations.Changes();
  const bool isLopsided = FEquations.IsLopsided();
  const bool hasSeparators = FSeparators.ArePartingFlows();
  bool isBlocked = LimitSteps();
  FindSettlingShares();
  FSeparators.LimitSteps(changes);
  FollowSwings();
  for (int i = 0; i < FUnknownCount; ++i) {
    TNetworkPart& part = PartOf(*nodes[i]);
    const double pressure = nodes[i]->FState.StagnationPressure;
    // A part that is solved stays as it is, however long the others take.
    if (part.IsSolved) {
      changes[i] = 0;
    } else if (part.IsGas) {
      // The flows are balanced all the same.
      const double largest = LargestChange(i);
      const double change = part.SettlingShare * std::clamp(changes[i], -largest, largest);
      const double next = FromHalfSquare(HalfSquare(pressure) + change);
      if (next < EvacuatedPressure) {
        // No solution yet.
        part.Step = SmallestStep;
        part.LimitedBy = nodes[i];
        FBlockedElement = nodes[i]->ElementId();
        isBlocked = true;
      }
      nodes[i]->SetStagnationPressure(std::max(next, EvacuatedPressure));
    } else {
      const double largest = LargestChange(i);
      double next = pressure + std::clamp(PressureShare(part) * changes[i], -largest, largest);
      // The tangents of what boils mean nothing once the pressure keeps it from that.
      if (isLopsided && next > pressure && !hasSeparators)
        next = std::min(next, std::max(nodes[i]->HighestBoilingPressure(), pressure));
      if (next < pressure && !hasSeparators) next = nodes[i]->FallToBoiling(next);
      if (isLopsided && IsTwoPhase(nodes[i]->FState.PhaseState) && pressure > EvacuatedPressure)
        next = std::max(next, (1 - LargestFall) * pressure);
      nodes[i]->SetStagnationPressure(next);
    }
  }
  FBlockedCount = isBlocked ? FBlockedCount + 1 : 0;
}

void TSolveRun::FollowSwings() {
  const auto isLimited = [](const TNetworkPart& part) { return part.Step < 1; };
  if (!FMayFollowSwings || FContext.IterationCount <= FollowSwingsIteration || FCarriesOneLiquid ||
      std::ranges::any_of(FParts, isLimited)) {
    FSwings.Restart();
    return;
  }
  using TPart = TSwingingFlows::TPart;
  std::vector<TPart> parts;
  for (int i = 0; i < int(FParts.size()); ++i)
    parts.push_back(FParts[i].IsSolved || FWarmFlows.Holds(i) ? TPart::Left
                    : FParts[i].IsGas                         ? TPart::InSquares
                                                              : TPart::InPressures);
  FSwings.Improve(FEquations.Changes(), parts);
  for (size_t i = 0; i < FParts.size(); ++i)
    if (parts[i] != TPart::Left) FParts[i].SettlingShare = 1;
}

void TSolveRun::FindGasParts() {
  for (TNetworkPart& part : FParts) part.IsGas = !FCarriesOneLiquid;
  if (FCarriesOneLiquid) return;
  for (const TBaseNode* node : FObjects.Nodes)
    if (!IsGasPhase(node->FState.PhaseState)) PartOf(*node).IsGas = false;
}

void TSolveRun::SlowDownBoilingParts() {
  // What boils loses more the lower its pressure, so that its flows may swing.
  for (const TBaseNode* node : FObjects.Nodes)
    if (IsTwoPhase(node->FState.PhaseState)) SlowDown(PartOf(*node));
}

void TSolveRun::SlowDown(TNetworkPart& part) const {
  part.UnsettledSince = std::min(part.UnsettledSince, FContext.IterationCount);
}

double TSolveRun::LargestChange(int node) const {
  const TFluidState& state = FObjects.Nodes[node]->FState;
  if (!FObjects.Nodes[node]->IsMostlyGas()) return std::numeric_limits<double>::max();
  const double pressure = std::abs(state.StagnationPressure);
  const double share = FEquations.Changes()[node] < 0 ? -LargestFall : LargestRise;
  if (!PartOf(*FObjects.Nodes[node]).IsGas) return std::abs(share) * pressure;
  return std::abs(HalfSquare((1 + share) * pressure) - HalfSquare(pressure));
}

void TSolveRun::FindSettlingShares() {
  constexpr int patience = 50;
  constexpr int most = 4;
  for (TNetworkPart& part : FParts) {
    const bool isUnsettled = part.UnsettledSince < FContext.IterationCount;
    // What goes on swinging takes less and less.
    const int times = (isUnsettled ? 1 : 0) + int(part.Swings / patience);
    part.SettlingShare = std::pow(UnsettledShare, std::min(times, most));
  }
}

double TSolveRun::PressureShare(const TNetworkPart& part) const {
  if (part.IsGas) return part.SettlingShare;
  // Where a node boils by turns, its pressure has to slow down with the flows.
  const double share = FEquations.IsLopsided() ? part.SettlingShare : 1;
  return share * part.PressureShare * part.Step;
}

bool TSolveRun::StandsStill(const TBaseNode& node) const {
  return node.FKind != ekKnownFlow &&
         std::ranges::all_of(node.FAttachedPipes,
                             [this](const TResistancePipe* pipe) { return pipe->PassesNothing(); });
}

// The nodes of branches that lead to known flows alone. These flow whatever the pressures are, so
// that each pressure follows from the one before it, and holds up none but those behind it.
std::vector<char> TSolveRun::FindFollowers() const {
  std::vector<char> follows(FObjects.Nodes.size(), false);
  std::vector<const TBaseNode*> ends;
  const auto isEnd = [&](const TBaseNode& node) {
    if (node.FInternalNumber >= FUnknownCount || IsOfSeparator(node)) return false;
    return std::ranges::count_if(node.FAttachedPipes, [&](const TResistancePipe* pipe) {
             return !follows[pipe->OtherEnd(node).FInternalNumber];
           }) <= 1;
  };
  for (const TBaseNode* node : FObjects.Nodes)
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

bool TSolveRun::FollowsSettled(const TBaseNode& node) const {
  constexpr double settled = 0.01;  // of the pressure
  return std::ranges::any_of(node.FAttachedPipes, [&](const TResistancePipe* pipe) {
    const TBaseNode& next = pipe->OtherEnd(node);
    return next.FInternalNumber >= FUnknownCount ||
           std::abs(FEquations.Changes()[next.FInternalNumber]) <
               settled * std::abs(next.FState.StagnationPressure);
  });
}

bool TSolveRun::LimitSteps() {
  // A gas never reaches a vacuum, and far from its pressure the tangents mean nothing. A part of
  // the network in which some pressure would fall or rise too far goes only part of the way.
  for (TNetworkPart& part : FParts) part.Step = 1;
  if (FCarriesOneLiquid) return false;
  const std::span<const double> changes = FEquations.Changes();
  double smallest = SmallestStep;
  bool isBlocked = false;
  std::vector<char> follows;
  for (int i = 0; i < FUnknownCount; ++i) {
    const double largest = LargestChange(i);
    TNetworkPart& part = PartOf(*FObjects.Nodes[i]);
    if (std::abs(changes[i]) * part.Step > largest) {
      // Between shut valves any pressure will do, and it holds up nobody else.
      if (StandsStill(*FObjects.Nodes[i])) continue;
      if (follows.empty()) follows = FindFollowers();
      if (follows[i]) {
        if (SmallestStep * std::abs(changes[i]) > largest && FollowsSettled(*FObjects.Nodes[i])) {
          FBlockedElement = FObjects.Nodes[i]->ElementId();
          isBlocked = true;
        }
        continue;
      }
      part.Step = largest / std::abs(changes[i]);
      part.LimitedBy = FObjects.Nodes[i];
    }
    if (part.Step >= smallest) continue;
    smallest = part.Step;
    FBlockedElement = FObjects.Nodes[i]->ElementId();
  }
  return isBlocked || smallest < SmallestStep;
}

double TSolveRun::FlowShare(const TResistancePipe& pipe) const {
  if (FWarmFlows.Holds(pipe.FSubnetNumber)) return 1;
  const TNetworkPart& part = PartOf(pipe);
  return part.FlowStep * part.SettlingShare;
}

// Nothing but rounding moves it. Where all stands still, that is true of the largest flow, too.
bool TSolveRun::IsIdle(const TResistancePipe& pipe) const {
  constexpr double share = 1e-5;
  return pipe.FMassFlow <=
         std::max(share * PartOf(pipe).LargestFlow, FContext.Options.AssumedZeroFlow);
}

void TSolveRun::PipeHasTurned(TResistancePipe& pipe) {
  FFlowOrder.Forget();
  if (FWarmFlows.Holds(pipe.FSubnetNumber)) return;
  if (FContext.IterationCount > UnsettledIteration) SlowDown(PartOf(pipe));
  if (FContext.IterationCount > DirectionIteration && !IsIdle(pipe) && pipe.CarriesLiquid() &&
      pipe.FSupplyNode->FFluid != pipe.FDemandNode->FFluid && pipe.MayLackDirection() &&
      ++pipe.FLateTurns > MostLateTurns)
    pipe.FCloseRequest = true;
}

void TSolveRun::LimitFlowChanges() {
  // The tangents of a tee mean little once its flows divide in another way.
  for (TNetworkPart& part : FParts) part.FlowStep = 1;
  if (FContext.CoupledJunctions == 0) return;
  for (size_t i = 0; i < FObjects.Pipes.size(); ++i) {
    const TResistancePipe& pipe = *FObjects.Pipes[i];
    TNetworkPart& part = PartOf(pipe);
    const double largest = LargestFlowChange * part.LargestFlow;
    const double change = std::abs(FEquations.FlowOf(int(i)) - pipe.FMassFlow);
    if (largest > 0 && change * part.FlowStep > largest) part.FlowStep = largest / change;
  }
}

void TSolveRun::UpdateFlows() {
  LimitFlowChanges();
  // Where heat drives the flows, nothing moves before it has begun.
  const auto exchangesHeat = [](const TResistancePipe* pipe) {
    return pipe->FHeatLossModel != hlNone;
  };
  const int iteration = FContext.IterationCount;
  const auto mayRest = [&] {
    return iteration > CloseIdleIteration + FContext.HeatTransferStartIteration() ||
           std::ranges::none_of(FObjects.Pipes, exchangesHeat);
  };
  const bool hasSeparators = FSeparators.ArePartingFlows();
  const auto hasLifted = [](const TResistancePipe* pipe) {
    return pipe->IsReliefDevice() && std::isinf(pipe->MissingToLift());
  };
  const bool isLater =
      hasSeparators || (FHasReliefDevice && std::ranges::any_of(FObjects.Pipes, hasLifted));
  // A link that is shut now may open again before all have found their range.
  const bool mayClose = iteration > (isLater ? CloseLaterIteration : CloseIdleIteration) &&
                        FNoConvergeCount == 0 && !FContext.KeepsGasOut && mayRest();
  // Rounding would bring warm liquid from one end and cold from the other in turn.
  const bool dropsRounding = FWarmFlows.IsActive() && mayRest();
  // What still goes round in a ring where nothing else moves would have gaps.
  const auto isRing = [&](const TResistancePipe& pipe) {
    constexpr double little = 1e-6;  // kg/s
    return iteration > SwingingIteration && PartOf(pipe).LargestFlow < little;
  };
  for (TNetworkPart& part : FParts) part.Turn = 0;
  for (size_t i = 0; i < FObjects.Pipes.size(); ++i) {
    TResistancePipe* pipe = FObjects.Pipes[i];
    const double lastChange = pipe->FMassFlow - pipe->FOldFlow;
    pipe->FOldFlow = pipe->FMassFlow;
    if (PartOf(*pipe).IsSolved) continue;
    pipe->FMassFlow =
        FSwings.Holds(pipe->FSubnetNumber) ? FSwings.FlowOf(*pipe) : FEquations.FlowOf(int(i));
    // The old flows are balanced as well as the new ones, and so is what lies between them. Where
    // gas and liquid meet, the tangents do not tell how the loss changes with what arrives.
    // What is shut lets no gas pass, or the rest of a flow would open it again before it ends.
    // Beside a separator all go on together.
    const bool stopsAtOnce = PartOf(*pipe).IsGas && !hasSeparators && pipe->PassesNothing();
    if (!stopsAtOnce)
      pipe->FMassFlow = pipe->FOldFlow + FlowShare(*pipe) * (pipe->FMassFlow - pipe->FOldFlow);
    PartOf(*pipe).Turn += lastChange * (pipe->FMassFlow - pipe->FOldFlow);
    if (!std::isfinite(pipe->FMassFlow)) {
      // No later iteration makes a number of it.
      ReportError(ceNotSolvable, pipe->ElementId());
      FErrors.push_back(ceNotSolvable);
      return;
    }
    if (dropsRounding && FWarmFlows.Holds(pipe->FSubnetNumber) &&
        std::abs(pipe->FMassFlow) <= pipe->RoundingFlow() && !isRing(*pipe))
      pipe->FMassFlow = 0;
    if (pipe->FMassFlow < 0) {
      // Rounding turns a line on which a circuit only has its pressure.
      if (pipe->FHoldsOneFluid && pipe->FMassFlow < -FContext.Options.AssumedZeroFlow &&
          MayCloseTank(*pipe))
        pipe->FCloseRequest = true;
      // A pipe is the same from either end; elements wait until the flows have some truth in them.
      pipe->SwapNodes(pipe->IsPhysicalPipe());
      if (pipe->FMassFlow >= 0) PipeHasTurned(*pipe);
    }
  }
  for (TNetworkPart& part : FParts)
    part.Swings = std::max(part.Swings + (part.Turn < 0 ? 1 : -CalmingShare), 0.0);
  if (mayClose) CloseIdlePipes();
}

void TSolveRun::CloseIdlePipes() {
  const auto isIdle = [this](const TResistancePipe* pipe) {
    return pipe->PassesNothing() && pipe->FKind != ekGasRegulator && !PartOf(*pipe).IsSolved;
  };
  const std::vector<TResistancePipe*>& pipes = FObjects.Pipes;
  if (std::none_of(pipes.begin(), pipes.end(), isIdle)) return;
  // What is shut, since it cannot do its task, is about to open without it.
  if (std::ranges::any_of(pipes, [&](const TResistancePipe* pipe) {
        return isIdle(pipe) && pipe->MayGiveUpTask();
      }))
    return;

  const std::vector<char> hasPressure = SpreadFrom(
      FObjects, [this](const TBaseNode& node) { return node.FInternalNumber >= FBalancedCount; },
      [&](const TResistancePipe& pipe, const TBaseNode&) { return !isIdle(&pipe); });
  // Warm and cold fluid that only drive each other come to rest.
  const auto isDriven = [](const TResistancePipe* pipe) {
    return pipe->IsBooster() || pipe->FHeatLossModel != hlNone ||
           pipe->FSupplyNode->FKind == ekKnownFlow || pipe->FDemandNode->FKind == ekKnownFlow;
  };
  std::vector<char> needsIdle(FParts.size(), false);
  for (const TResistancePipe* pipe : pipes)
    if (!pipe->PassesNothing() && !hasPressure[pipe->FSupplyNode->FInternalNumber] &&
        isDriven(pipe))
      needsIdle[pipe->FSubnetNumber] = true;

  const std::vector<char> maySeparate = FSeparators.FindWays(isIdle);
  bool hasClosed = false;
  for (TResistancePipe* pipe : pipes) {
    if (maySeparate[pipe->FSupplyNode->FInternalNumber] ||
        maySeparate[pipe->FDemandNode->FInternalNumber])
      continue;
    if ((!isIdle(pipe) && hasPressure[pipe->FSupplyNode->FInternalNumber]) ||
        needsIdle[pipe->FSubnetNumber])
      continue;
    pipe->FStatus = esClosed;
    hasClosed = true;
  }
  if (hasClosed) Rebuild();
}

void TSolveRun::UpdateBoundaryFlows() {
  for (size_t i = FBalancedCount; i < FObjects.Nodes.size(); ++i) {
    TBaseNode& node = *FObjects.Nodes[i];
    double flow = 0;
    for (const TResistancePipe* pipe : node.FAttachedPipes)
      flow += pipe->FSupplyNode == &node ? -pipe->FMassFlow : pipe->FMassFlow;
    node.FMassFlow = flow;
    if (node.FKind != ekKnownPressure) continue;
    auto* boundary = dynamic_cast<TBoundaryNode*>(&node);
    if (boundary && boundary->FIsStaticPressure && !boundary->FIsSonic &&
        !node.FAttachedPipes.empty())
      boundary->FollowVelocity(*node.FAttachedPipes.back());
  }
}
