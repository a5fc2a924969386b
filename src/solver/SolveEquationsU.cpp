// The linear equations of an iteration. Each link is replaced by its tangent, flow = known part +
// derivative · change of its pressure difference; the balances of the nodes then give the changes
// of their pressures, and those the new flows. Working with changes keeps the balances exact to the
// last digits, whatever the pressures are.

#include <algorithm>
#include <cmath>
#include <limits>
#include <utility>

#include "foundation/UnitIdsU.h"
#include "foundation/UnitServerU.h"
#include "solver/SolveRunU.h"
#include "solver/StopwatchU.h"

namespace {

// From this iteration on a link that carries next to nothing is closed.
constexpr int CloseIdleIteration = 15;
// Of the pressure of a gas in one iteration.
constexpr double LargestFall = 0.7;
constexpr double LargestRise = 3;
constexpr double SmallestStep = 0.01;
// Of a flow where tees decide, in one iteration and by the largest one.
constexpr double LargestFlowChange = 10;
// Where gas and liquid or different liquids meet, the flows that still turn round by this
// iteration go only a share of the way from then on.
constexpr int UnsettledIteration = 15;
constexpr double UnsettledShare = 0.3;
// A gas that has not settled by this one swings: warm and cold gas drive each other round.
constexpr int SwingingIteration = 50;
// By this iteration the flows of liquids have found their directions. A pipe that goes on turning
// round, since the fluid that it draws from either end drives it back, has none.
constexpr int SettledIteration = 5;
constexpr int MostLateTurns = 4;

// The loss of a gas falls as its pressure rises: a flow decides the difference not of two pressures
// but of their squares. Parts of a network that carry only gas are solved for in these.
double HalfSquare(double pressure) {
  return pressure * std::abs(pressure) / 2;
}
double FromHalfSquare(double square) {
  return std::copysign(std::sqrt(2 * std::abs(square)), square);
}

}  // namespace

void TSolveRun::Rebuild() {
  const TStopwatch watch(Times.Ordering);
  const bool hasClosed = RemoveClosedPipes();
  // Pairs of boundaries cut a part in two, too, and separators in three.
  if (hasClosed || !FObjects.Pairs.empty() || !FObjects.AutoSizeFlows.empty() ||
      !FObjects.Separators.empty()) {
    FindParts();
    if (const int element = CloseCutOffParts(false)) {
      ReportError(ceNotSolvable, element);
      FErrors.push_back(ceNotSolvable);
    }
    RemoveClosedPipes();
  }
  SetTemperatureLevels();
  OrderNodesAndPipes();
  InitializeEquations();
}

void TSolveRun::OrderNodesAndPipes() {
  ReportStage(ssOrder);
  std::vector<TBaseNode*>& nodes = FObjects.Nodes;
  const auto known = std::stable_partition(nodes.begin(), nodes.end(), [](const TBaseNode* node) {
    return node->FKind != ekKnownPressure;
  });
  FUnknownCount = int(known - nodes.begin());
  for (size_t i = 0; i < nodes.size(); ++i) nodes[i]->FInternalNumber = int(i);
  for (size_t i = 0; i < FObjects.Pipes.size(); ++i) FObjects.Pipes[i]->FInternalNumber = -int(i);
  FContext.PipeCount = int(FObjects.Pipes.size());
  const auto hasFixedHeat = [](const TSolverAbstractBase* object) {
    return object->FHeatLossModel == hlFixedHeat;
  };
  FHasFixedHeat =
      std::ranges::any_of(nodes, hasFixedHeat) || std::ranges::any_of(FObjects.Pipes, hasFixedHeat);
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
  FIsLopsided = false;
  FChange.assign(FUnknownCount, 0.0);
  FLinks.assign(FObjects.Pipes.size(), {});
  FSlope.assign(FObjects.Pipes.size(), 0.0);
  for (TNetworkPart& part : FParts) part.Restart();
  FLastChange.assign(FUnknownCount, 0.0);
  FWarmFlows.Restart(FUnknownCount);
  FControllers.Restart(FUnknownCount);
  FContext.IterationCount = 1;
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

void TSolveRun::Linearise(int number) {
  TResistancePipe& pipe = *FObjects.Pipes[number];
  pipe.UpdateWeight();
  const double end = pipe.FDemandNode->FState.StagnationPressure;
  const double arriving = pipe.FSupplyNode->FState.StagnationPressure +
                          pipe.ElevationPressureDifference() - pipe.FPressureLoss;
  double derivative = pipe.Tangent();
  double excess = arriving - end;
  if (PartOf(pipe).IsGas) {
    derivative /= pipe.ExpandedPressure();
    excess = HalfSquare(arriving) - HalfSquare(end);
  }
  pipe.FQwFlow = (pipe.FLimitedFlow > 0 ? pipe.FLimitedFlow : pipe.FMassFlow) +
                 pipe.FEndInfluence * derivative * excess;
  // Separators find their own way through what boils (FindPressureShares), and both together swing.
  const TResistancePipe::TEndShares alike;
  FLinks[number] = {.Supply = pipe.FSupplyNode->FInternalNumber,
                    .Demand = pipe.FDemandNode->FInternalNumber,
                    .Flow = pipe.FQwFlow,
                    .Shares = FObjects.Separators.empty() ? pipe.FEndShares : alike};
  FSlope[number] = derivative;
}

bool TSolveRun::AssembleAndSolve() {
  const std::vector<TBaseNode*>& nodes = FObjects.Nodes;
  for (int i = 0; i < FUnknownCount; ++i)
    FChange[i] = nodes[i]->FKind == ekKnownFlow
                     ? -static_cast<TBoundaryNode*>(nodes[i])->GetBoundaryFlow()
                     : 0;

  FindGasParts();
  if (FContext.IterationCount == UnsettledIteration) SlowDownBoilingParts();
  if (FContext.IterationCount == SwingingIteration)
    for (TNetworkPart& part : FParts)
      if (part.IsGas) SlowDown(part);
  if (!FCarriesOneLiquid)
    for (size_t i = 0; i < FLinks.size(); ++i) Linearise(int(i));
  for (size_t i = 0; i < FLinks.size(); ++i) {
    const TLinearLink& link = FLinks[i];
    if (link.Supply < FUnknownCount) FChange[link.Supply] -= link.Flow;
    if (link.Demand < FUnknownCount) FChange[link.Demand] += link.Flow;
  }
  Factorise();
  if (!SolveFor(FChange)) return false;
  if (FWarmFlows.IsActive()) FWarmFlows.Solve(FChange);
  const bool isSettled =
      FControllers.Solve({.Solve = [this](std::span<double> values) { return SolveFor(values); },
                          .Changes = FChange,
                          .Slopes = FSlope,
                          .Parts = FParts});
  if (!isSettled) FNoConvergeCount = std::max(FNoConvergeCount, 1);
  bool isBlocked = LimitSteps();
  FindPressureShares();
  for (int i = 0; i < FUnknownCount; ++i) {
    TNetworkPart& part = PartOf(*nodes[i]);
    const double pressure = nodes[i]->FState.StagnationPressure;
    // A part that is solved stays as it is, however long the others take.
    if (part.IsSolved) {
      FChange[i] = 0;
    } else if (part.IsGas) {
      // The flows are balanced all the same.
      const double largest = LargestChange(i);
      const double change = std::clamp(FChange[i], -largest, largest);
      const double next = FromHalfSquare(HalfSquare(pressure) + change);
      if (next < EvacuatedPressure) {
        // No solution yet.
        part.Step = SmallestStep;
        FBlockedElement = nodes[i]->ElementId();
        isBlocked = true;
      }
      nodes[i]->SetStagnationPressure(std::max(next, EvacuatedPressure));
    } else {
      // Where a node boils by turns, its pressure has to slow down with the flows.
      const bool isSlow = FIsLopsided && part.UnsettledSince < FContext.IterationCount;
      const double share = (isSlow ? UnsettledShare : 1) * part.PressureShare * part.Step;
      const double largest = LargestChange(i);
      double next = pressure + std::clamp(share * FChange[i], -largest, largest);
      // The tangents of what boils mean nothing once the pressure keeps it from that.
      if (FIsLopsided && next > pressure)
        next = std::min(next, std::max(nodes[i]->HighestBoilingPressure(), pressure));
      if (FIsLopsided && IsTwoPhase(nodes[i]->FState.PhaseState) && pressure > 0)
        next = std::max(next, (1 - LargestFall) * pressure);
      nodes[i]->SetStagnationPressure(next);
    }
  }
  FBlockedCount = isBlocked ? FBlockedCount + 1 : 0;
  return true;
}

void TSolveRun::Factorise() {
  const auto isAlike = [](const TLinearLink& link) { return link.Shares.AreAlike(); };
  const bool isLopsided = !FCarriesOneLiquid && !std::ranges::all_of(FLinks, isAlike);
  if (!isLopsided) {
    FIsLopsided = false;
    FMatrix.Clear();
    for (size_t i = 0; i < FLinks.size(); ++i) {
      const auto [supply, demand] = std::pair(FLinks[i].Supply, FLinks[i].Demand);
      if (supply < FUnknownCount) FMatrix.AddDiagonal(supply, FSlope[i]);
      if (demand < FUnknownCount) FMatrix.AddDiagonal(demand, FSlope[i]);
      if (supply < FUnknownCount && demand < FUnknownCount) FMatrix.AddPair(int(i), -FSlope[i]);
    }
    FMatrix.Factorise();
    return;
  }
  if (!FIsLopsided) FLopsidedMatrix.Analyse(FUnknownCount, FPairs);
  FIsLopsided = true;
  FLopsidedMatrix.Clear();
  // It solves for two values at each node, of which the second stays 0.
  for (int i = 0; i < FUnknownCount; ++i) FLopsidedMatrix.AddDiagonal(i, {.D = 1});
  for (size_t i = 0; i < FLinks.size(); ++i) {
    const TLinearLink& link = FLinks[i];
    const double ofSupply = link.Shares.Inlet * FSlope[i];
    const double ofDemand = link.Shares.Outlet * FSlope[i];
    if (link.Supply < FUnknownCount) FLopsidedMatrix.AddDiagonal(link.Supply, {.A = ofSupply});
    if (link.Demand < FUnknownCount) FLopsidedMatrix.AddDiagonal(link.Demand, {.A = ofDemand});
    if (link.Supply < FUnknownCount && link.Demand < FUnknownCount)
      FLopsidedMatrix.AddPair(int(i), link.Supply, link.Demand, {.A = -ofDemand}, {.A = -ofSupply});
  }
  FLopsidedMatrix.Factorise();
}

bool TSolveRun::SolveFor(std::span<double> values) {
  if (!FIsLopsided) return FMatrix.Solve(values);
  FPairWork.assign(values.size(), {});
  for (size_t i = 0; i < values.size(); ++i) FPairWork[i].First = values[i];
  const bool isFinite = FLopsidedMatrix.Solve(FPairWork);
  for (size_t i = 0; i < values.size(); ++i) values[i] = FPairWork[i].First;
  return isFinite;
}

void TSolveRun::FindGasParts() {
  for (TNetworkPart& part : FParts) part.IsGas = !FCarriesOneLiquid;
  if (FCarriesOneLiquid) return;
  for (const TBaseNode* node : FObjects.Nodes)
    if (!IsGasPhase(node->FState.PhaseState)) PartOf(*node).IsGas = false;
}

void TSolveRun::FindPressureShares() {
  if (FObjects.Separators.empty()) return;
  constexpr int firstIteration = 4;
  constexpr double leastShare = 0.1;
  struct TSwing {
    bool Boils = false;
    double Gain = 0;  // Aitken's rule, for all pressures at once
    double Square = 0;
  };
  std::vector<TSwing> swings(FParts.size());
  for (const TBaseNode* node : FObjects.Nodes)
    if (IsTwoPhase(node->FState.PhaseState)) swings[node->FSubnetNumber].Boils = true;
  for (int i = 0; i < FUnknownCount; ++i) {
    TSwing& swing = swings[FObjects.Nodes[i]->FSubnetNumber];
    const double gain = FLastChange[i] - FChange[i];
    swing.Gain += FLastChange[i] * gain;
    swing.Square += gain * gain;
    FLastChange[i] = FChange[i];
  }
  for (size_t i = 0; i < FParts.size(); ++i) {
    const TSwing& swing = swings[i];
    const bool isKnown =
        swing.Boils && swing.Square > 0 && FContext.IterationCount >= firstIteration;
    double& share = FParts[i].PressureShare;
    share = isKnown ? std::clamp(share * swing.Gain / swing.Square, leastShare, 1.0) : 1;
  }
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
  const double share = FChange[node] < 0 ? -LargestFall : LargestRise;
  if (!PartOf(*FObjects.Nodes[node]).IsGas) return std::abs(share) * pressure;
  return std::abs(HalfSquare((1 + share) * pressure) - HalfSquare(pressure));
}

bool TSolveRun::StandsStill(const TBaseNode& node) const {
  return node.FKind != ekKnownFlow &&
         std::ranges::all_of(node.FAttachedPipes, [this](const TResistancePipe* pipe) {
           return std::abs(pipe->FMassFlow) < FContext.Options.AssumedZeroFlow;
         });
}

bool TSolveRun::LimitSteps() {
  // A gas never reaches a vacuum, and far from its pressure the tangents mean nothing. A part of
  // the network in which some pressure would fall or rise too far goes only part of the way.
  for (TNetworkPart& part : FParts) part.Step = 1;
  if (FCarriesOneLiquid) return false;
  double smallest = SmallestStep;
  for (int i = 0; i < FUnknownCount; ++i) {
    const double largest = LargestChange(i);
    double& step = PartOf(*FObjects.Nodes[i]).Step;
    if (std::abs(FChange[i]) * step > largest) {
      // Between shut valves any pressure will do, and it holds up nobody else.
      if (StandsStill(*FObjects.Nodes[i])) continue;
      step = largest / std::abs(FChange[i]);
    }
    if (step >= smallest) continue;
    smallest = step;
    FBlockedElement = FObjects.Nodes[i]->ElementId();
  }
  return smallest < SmallestStep;
}

double TSolveRun::FlowShare(const TResistancePipe& pipe) const {
  if (FWarmFlows.Holds(pipe.FSubnetNumber)) return 1;
  const TNetworkPart& part = PartOf(pipe);
  return part.FlowStep * (part.UnsettledSince < FContext.IterationCount ? UnsettledShare : 1);
}

// Nothing but rounding moves it. Where all stands still, that is true of the largest flow, too.
bool TSolveRun::IsIdle(const TResistancePipe& pipe) const {
  constexpr double share = 1e-5;
  return pipe.FMassFlow <=
         std::max(share * PartOf(pipe).LargestFlow, FContext.Options.AssumedZeroFlow);
}

void TSolveRun::PipeHasTurned(TResistancePipe& pipe) {
  FFlowOrderIsValid = FFedByKnownFlowIsValid = false;
  if (FWarmFlows.Holds(pipe.FSubnetNumber)) return;
  if (FContext.IterationCount > UnsettledIteration) SlowDown(PartOf(pipe));
  if (FContext.IterationCount > SettledIteration && !IsIdle(pipe) && pipe.CarriesLiquid() &&
      pipe.FSupplyNode->FFluid != pipe.FDemandNode->FFluid && pipe.MayLackDirection() &&
      ++pipe.FLateTurns > MostLateTurns)
    pipe.FCloseRequest = true;
}

double TSolveRun::NewFlow(int number) const {
  const auto changeOf = [this](int node) { return node < FUnknownCount ? FChange[node] : 0.0; };
  // Warm flows may have changed the tangent since the equations were set up.
  const TResistancePipe& pipe = *FObjects.Pipes[number];
  const TLinearLink& link = FLinks[number];
  const double slope = PartOf(pipe).IsGas ? FSlope[number] : pipe.Tangent();
  return pipe.FQwFlow + slope * (link.Shares.Inlet * changeOf(link.Supply) -
                                 link.Shares.Outlet * changeOf(link.Demand));
}

void TSolveRun::LimitFlowChanges() {
  // The tangents of a tee mean little once its flows divide in another way.
  for (TNetworkPart& part : FParts) part.FlowStep = 1;
  if (FContext.CoupledJunctions == 0) return;
  for (size_t i = 0; i < FObjects.Pipes.size(); ++i) {
    const TResistancePipe& pipe = *FObjects.Pipes[i];
    TNetworkPart& part = PartOf(pipe);
    const double largest = LargestFlowChange * part.LargestFlow;
    const double change = std::abs(NewFlow(int(i)) - pipe.FMassFlow);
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
  // A link that is shut now may open again before all have found their range.
  const bool mayClose = iteration > CloseIdleIteration && FNoConvergeCount == 0 &&
                        CanDoWithoutIdlePipes() &&
                        (iteration > CloseIdleIteration + FContext.HeatTransferStartIteration() ||
                         std::none_of(FObjects.Pipes.begin(), FObjects.Pipes.end(), exchangesHeat));
  for (size_t i = 0; i < FObjects.Pipes.size(); ++i) {
    TResistancePipe* pipe = FObjects.Pipes[i];
    pipe->FOldFlow = pipe->FMassFlow;
    if (PartOf(*pipe).IsSolved) continue;
    pipe->FMassFlow = NewFlow(int(i));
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
           pipe->FKind != ekGasRegulator && !PartOf(*pipe).IsSolved;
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
  std::vector<char> needsIdle(FParts.size(), false);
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

double TSolveRun::ResponseAt(const TBaseNode& node) {
  const auto solveFor = [this](int unknown) {
    FResponse.assign(FUnknownCount, 0.0);
    FResponse[unknown] = 1;
    SolveFor(FResponse);
    return FResponse[unknown];
  };
  // In a part with only gas the equations know half the square of the pressure.
  const double scale = PartOf(node).IsGas ? std::abs(node.FState.StagnationPressure) : 1;
  if (node.FInternalNumber < FUnknownCount) return solveFor(node.FInternalNumber) / scale;
  double response = 0;
  for (const TResistancePipe* pipe : node.FAttachedPipes) {
    const double slope = FSlope[-pipe->FInternalNumber];
    const TBaseNode& other = pipe->FSupplyNode == &node ? *pipe->FDemandNode : *pipe->FSupplyNode;
    const bool gives = other.FInternalNumber < FUnknownCount;
    response += slope - (gives ? slope * slope * solveFor(other.FInternalNumber) : 0);
  }
  return response * scale;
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
    if (node.FKind != ekKnownPressure) continue;
    auto* boundary = dynamic_cast<TBoundaryNode*>(&node);
    if (boundary && boundary->FIsStaticPressure && !boundary->FIsSonic)
      boundary->FState.StagnationPressure = boundary->FOriginal.Pressure + velocityPressure;
  }
}
