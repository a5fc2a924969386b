// Whether an iteration has come to an end: what no longer changes, and where the flows are
// balanced. Each part of the network settles by itself.

#include <algorithm>
#include <cmath>

#include "solver/FetchAheadU.h"
#include "solver/SolutionCheckU.h"
#include "solver/SolveRunU.h"
#include "solver/TimetableU.h"

namespace {

constexpr double NegligiblePressure = 1e-5;  // of the pressure in the link
constexpr double LargestImbalance = 5e-7;    // of a node, as a share of the largest flow

}  // namespace

void TSolveRun::ResetSolvedSubNetworks() {
  for (TNetworkPart& part : FParts) part.IsSolved = false;
}

void TSolveRun::RelaxTolerances() {
  if (!std::ranges::binary_search(WidenedToleranceIterations, FContext.IterationCount)) return;
  FTolerances = {.Flow = std::min(ToleranceGrowth * FTolerances.Flow, 1.0),
                 .Pressure = std::min(ToleranceGrowth * FTolerances.Pressure, 2.0),
                 .Temperature = std::min(ToleranceGrowth * FTolerances.Temperature, 2.0)};
}

void TSolveRun::AddNonConverged(const TSolverAbstractBase* object, const TMiss& miss) {
  if (!object) return;
  const TSolver::TNonConverged element{object->ElementId(), miss};
  if (FResult.NonConverged.empty() || FResult.NonConverged.back().ElementId != element.ElementId) {
    FResult.NonConverged.push_back(element);
  } else if (miss.Excess() > FResult.NonConverged.back().Miss.Excess()) {
    FResult.NonConverged.back() = element;
  }
}

TMiss TSolveRun::LossMissOf(const TResistancePipe& pipe) const {
  const auto missBetween = [&](double supply, double demand, double share) -> TMiss {
    const double error =
        std::abs(supply + pipe.ElevationPressureDifference() - pipe.FPressureLoss - demand);
    const double allowed = share * AllowedPressureError(pipe, FContext.Options);
    return error > allowed ? TMiss{&Expected::EndsDifferByLoss, error, allowed} : TMiss{};
  };
  // The nearer a gas comes to the speed of sound, the more its loss follows its pressure. A tee
  // finds its losses late, and set flows do not change with them.
  const bool isLeg = pipe.FDecomposedKind == TDecomposedKind::dkTeeResistancePipe;
  if (isLeg || IsGasPhase(pipe.Inlet().PhaseState)) {
    // The losses are calculated once more in the end, which must not bring a leg over the limit.
    const double share = isLeg ? 0.5 : 1;
    if (const TMiss miss = missBetween(pipe.Inlet().StagnationPressure,
                                       pipe.FDemandNode->FState.StagnationPressure, share))
      return miss;
  }
  // That of what boils does so all the time, so that it belongs to the pressures before this step.
  // With heat in it, it makes small steps however far it has to go.
  if (pipe.FEndShares.AreAlike() && !(pipe.FHeatStiffness > 1)) return {};
  return missBetween(pipe.FSupplyNode->FOldStagnationPressure,
                     pipe.FDemandNode->FOldStagnationPressure, 1);
}

TMiss TSolveRun::MissOf(const TResistancePipe& pipe, double largestFlow,
                        const TTolerances& tolerances) {
  if (pipe.FMassFlow == 0) return {};
  // Heat that goes into a standing liquid makes no steady state; such a pipe is about to be closed.
  if (pipe.FHeatLossModel == hlFixedHeat && pipe.CarriesLiquid() && pipe.PassesNothing() &&
      !FSeparators.ArePartingFlows())
    return {&Expected::HeatFlowsOn};
  const double asked = FSwings.Holds(pipe.FSubnetNumber)
                           ? FSwings.AskedChange(pipe)
                           : std::abs(pipe.FOldFlow - pipe.FMassFlow) / FSteps.ShareOf(pipe);
  const double change = asked * std::max(1.0, pipe.FStiffness);
  const double zero = FContext.Options.AssumedZeroFlow;
  const double rounding = std::max(NegligibleFlowShare * largestFlow, zero);
  // In a narrow pipe even such a change may stand for some pressure.
  const bool isWithoutPressure =
      change <= NegligiblePressure * std::abs(pipe.Inlet().StagnationPressure) * pipe.FFlowPerLoss;
  const bool isNegligible = change <= rounding && isWithoutPressure;
  if (const TMiss miss = LossMissOf(pipe)) return miss;
  // Whatever the temperatures are at the ends of a pipe through which nothing flows.
  if (std::abs(pipe.FMassFlow) < zero && change < zero) return {};
  if (std::max(std::abs(pipe.FMassFlow), std::abs(pipe.FOldFlow)) <= rounding && isWithoutPressure)
    return {};
  // Not a number fails both.
  const double allowedChange = tolerances.Flow * std::abs(pipe.FMassFlow);
  if (!(change <= allowedChange) && !isNegligible)
    return {&Expected::FlowStays, change, allowedChange};
  const double warming = std::abs(pipe.FOut.Temperature - pipe.FOldTemperature);
  if (warming <= tolerances.Temperature) return {};
  return {&Expected::TemperatureStays, warming, tolerances.Temperature};
}

TMiss TSolveRun::MissOf(const TBaseNode& node, const TTolerances& tolerances) const {
  const double pressure = node.FState.StagnationPressure;
  const double old = node.FOldStagnationPressure;
  const double change = FSwings.Holds(node.FSubnetNumber) && node.FInternalNumber < FUnknownCount
                            ? FSwings.AskedChange(node)
                            : std::abs(pressure - old);
  const bool hasBoth = pressure > 0 && old > 0;
  const double allowed = hasBoth ? FSteps.ShareOf(PartOf(node)) * tolerances.Pressure * pressure
                                 : std::max(100 * tolerances.Pressure, 1e-7 * std::abs(pressure));
  // Where nothing flows the pressure is found in the end. A column that stands near its boiling
  // point may be a liquid and a gas by turns until then.
  const auto standsStill = [&] {
    return node.FKind != ekKnownPressure &&
           std::ranges::all_of(node.FAttachedPipes,
                               [](const TResistancePipe* pipe) { return pipe->FMassFlow == 0; });
  };
  if (!(change < allowed))
    return standsStill() ? TMiss{} : TMiss{&Expected::PressureStays, change, allowed};
  if (!hasBoth) return {};
  // Where nothing flows, what there is of rounding brings fluid from one side or the other.
  const auto isMoving = [&] {
    const double rounding = NegligibleFlowShare * PartOf(node).LargestFlow;
    return std::ranges::any_of(node.FAttachedPipes, [&](const TResistancePipe* pipe) {
      return std::abs(pipe->FMassFlow) > rounding;
    });
  };
  const double warming = std::abs(node.FState.Temperature - node.FOldTemperature);
  if (!(warming < tolerances.Temperature) && isMoving())
    return {&Expected::TemperatureStays, warming, tolerances.Temperature};
  return node.FFluidChanged ? TMiss{&Expected::FluidStays} : TMiss{};
}

bool TSolveRun::FlowsAreBalanced() {
  FImbalance.assign(FObjects.Nodes.size(), 0.0);
  for (const TResistancePipe* pipe : FObjects.Pipes) {
    FImbalance[pipe->FSupplyNode->FInternalNumber] -= pipe->FMassFlow;
    FImbalance[pipe->FDemandNode->FInternalNumber] += pipe->FMassFlow;
  }
  bool isBalanced = true;
  for (int i = 0; i < FBalancedCount; ++i) {
    TBaseNode& node = *FObjects.Nodes[i];
    // What separators deliver has just been set anew.
    if (node.FKind == ekKnownFlow && node.FVirtual) continue;
    if (node.FKind == ekKnownFlow)
      FImbalance[i] -= static_cast<TBoundaryNode&>(node).GetBoundaryFlow();
    TNetworkPart& part = PartOf(node);
    const double allowed = LargestImbalance * part.LargestFlow;
    if (std::abs(FImbalance[i]) <= allowed) continue;
    isBalanced = false;
    AddNonConverged(&node, {&Expected::InIsOut, std::abs(FImbalance[i]), allowed});
    part.IsSolved = false;
    // Whole steps balance the flows.
    part.UnsettledSince = TNetworkPart::Never;
    part.Swings = 0;
  }
  return isBalanced;
}

// Where every way is shut, the pressures' last digits make flows of no size and no direction.
void TSolveRun::StopIdleParts() {
  std::vector<char> isMoving(FParts.size(), false);
  size_t idleParts = FParts.size();
  for (const TResistancePipe* pipe : FObjects.Pipes) {
    if (isMoving[pipe->FSubnetNumber] || std::abs(pipe->FMassFlow) <= pipe->RoundingFlow())
      continue;
    isMoving[pipe->FSubnetNumber] = true;
    if (--idleParts == 0) return;
  }
  for (TResistancePipe* pipe : FObjects.Pipes)
    if (!isMoving[pipe->FSubnetNumber]) pipe->FMassFlow = pipe->FPressureLoss = 0;
}

void TSolveRun::BeginCheck() {
  for (TNetworkPart& part : FParts) {
    part.HasFailed = false;
    part.LargestFlow = 0;
  }
  for (const TResistancePipe* pipe : FObjects.Pipes) {
    double& largest = PartOf(*pipe).LargestFlow;
    largest = std::max(largest, std::abs(pipe->FMassFlow));
  }
  for (int number = 0; number < int(FParts.size()); ++number) {
    TNetworkPart& part = FParts[number];
    if (part.IsSolved) continue;
    part.IsRough = false;
    const bool isWarming =
        FWarmFlows.Holds(number) && !FWarmFlows.IsExact(number, FTolerances.Temperature);
    part.HasFailed = part.Step < 1 || isWarming;
    if (part.Step < 1) AddNonConverged(part.LimitedBy, {&Expected::WholeSteps, 1 / part.Step, 1});
    if (isWarming) AddNonConverged(FWarmFlows.LeastSettled(number), {&Expected::TemperatureStays});
  }
}

int TSolveRun::CheckObjects() {
  const bool isRelaxed = FTolerances.Flow > FFirstTolerances.Flow;
  int unsettled = 0;
  const auto check = [&](const TSolverAbstractBase& object, const auto& missBy) {
    TNetworkPart& part = PartOf(object);
    if (const TMiss miss = missBy(FTolerances)) {
      part.HasFailed = true;
      ++unsettled;
      AddNonConverged(&object, miss);
    } else if (isRelaxed && missBy(FFirstTolerances)) {
      part.IsRough = true;
    }
  };
  for (TResistancePipe* pipe : FetchAhead(FObjects.Pipes)) {
    const TNetworkPart& part = PartOf(*pipe);
    if (part.IsSolved) continue;
    check(*pipe, [&](const TTolerances& by) { return MissOf(*pipe, part.LargestFlow, by); });
    if (pipe->FMassFlow != 0) pipe->FOldTemperature = pipe->FOut.Temperature;
  }
  // Nodes are worth a look once the flows have settled.
  for (TBaseNode* node : FetchAhead(FObjects.Nodes)) {
    const TNetworkPart& part = PartOf(*node);
    if (part.IsSolved) continue;
    if (!part.HasFailed) check(*node, [&](const TTolerances& by) { return MissOf(*node, by); });
    node->FOldStagnationPressure = node->FState.StagnationPressure;
    node->FOldTemperature = node->FState.Temperature;
  }
  return unsettled;
}

bool TSolveRun::CheckConvergence() {
  FResult.NonConverged.clear();
  if (FContext.CanConverge()) StopIdleParts();
  RelaxTolerances();
  const bool hasToFail = FNoConvergeCount > 0;
  if (hasToFail) {
    --FNoConvergeCount;
    ResetSolvedSubNetworks();
  }
  const bool mayEnd = FContext.CanConverge() && !hasToFail;
  bool isDone = mayEnd;
  if (mayEnd)
    for (const TSeparator* separator : FSeparators.FindUnsettled(FFirstTolerances.Flow)) {
      isDone = false;
      AddNonConverged(separator, {&Expected::SeparatorsPassOn});
    }

  BeginCheck();
  const int unsettled = CheckObjects();
  // Each side of a separator changes the others, so that none settles before them.
  const bool maySettle = mayEnd && HeatTransferIterationsDone() && !FSeparators.Exist();
  for (TNetworkPart& part : FParts) {
    if (part.HasFailed) {
      isDone = false;
    } else if (maySettle) {
      part.IsSolved = true;
    }
  }
  isDone = isDone && FlowsAreBalanced();
  const int objects = int(FObjects.Pipes.size() + FObjects.Nodes.size());
  const int settled = objects > 0 ? int(std::lround(100.0 * (objects - unsettled) / objects)) : 0;
  ReportStage(ssPercentConverged, isDone ? settled : std::min(settled, 99));
  return isDone;
}
