// What cannot be settled inside an iteration: elements that close, open, choke or change their part
// once the flows are known. Each pass looks at the elements that asked for it and says whether it
// changed the network, which then has to converge again.

#include <algorithm>
#include <cmath>

#include "solver/SolveRunU.h"

namespace {

constexpr int FullyClosedWarning = 52;
// Regulators in series lie at most this many nodes apart.
constexpr int RegulatorSearchNodes = 21;

template <class T>
using TList = std::vector<T*>;

// Closes and takes out of the list what `isToClose` says.
template <class T, class TCondition>
bool CloseWhere(TList<T>& list, const TCondition& isToClose) {
  const size_t count = list.size();
  std::erase_if(list, [&](T* link) {
    if (!isToClose(*link)) return false;
    link->FStatus = esClosed;
    return true;
  });
  return list.size() != count;
}

bool IsRegulator(const TResistancePipe& pipe) {
  return pipe.FDecomposedKind == TDecomposedKind::dkFullyOpenGasReducer ||
         pipe.FDecomposedKind == TDecomposedKind::dkMaxFlowRegulator;
}

// The link through which a node with two links passes on what came by one of them.
TResistancePipe* NextPipe(const TResistancePipe& pipe) {
  const std::vector<TResistancePipe*>& pipes = pipe.FDemandNode->FAttachedPipes;
  if (pipes.size() != 2) return nullptr;
  return pipes[0] == &pipe ? pipes[1] : pipes[0];
}

bool IsAtTank(const TResistancePipe& pipe) {
  return pipe.FSupplyNode->Stock() || pipe.FDemandNode->Stock();
}

bool HasDownstreamGasRegulator(const TResistancePipe& regulator) {
  const TResistancePipe* pipe = &regulator;
  for (int i = 0; i < RegulatorSearchNodes; ++i) {
    pipe = NextPipe(*pipe);
    if (!pipe) return false;
    if (IsRegulator(*pipe)) return true;
  }
  return false;
}

bool MayChoke(TDecomposedKind kind) {
  switch (kind) {
    case TDecomposedKind::dkOrifice:
    case TDecomposedKind::dkNozzle:
    case TDecomposedKind::dkAbruptSizeChange:
    case TDecomposedKind::dkVenturi:
    case TDecomposedKind::dkReducer:
    case TDecomposedKind::dkPressureReliefValve:
    case TDecomposedKind::dkBurstingDisk:
    case TDecomposedKind::dkAutoSizePressureLoss:
      return true;
    default:
      return false;
  }
}

}  // namespace

void TSolveRun::ChangeDone() {
  CloseDeadEnds();
  Rebuild();
}

bool TSolveRun::CloseBackFlowElements() {
  const bool closesOnBackFlow = FContext.Options.AutoCloseOnBackFlow;
  const auto flowsIn = [&](const TResistancePipe& link) {
    return closesOnBackFlow && link.FVirtualBoundary == link.FSupplyNode;
  };
  const auto hasTurned = [](const TResistancePipe& valve) {
    const std::vector<TResistancePipe*>& pipes = valve.FDemandNode->FAttachedPipes;
    return pipes.size() == 2 && pipes[0]->FUserNumber != valve.FExitPipeNumber &&
           pipes[1]->FUserNumber != valve.FExitPipeNumber;
  };
  if (!CloseWhere(FObjects.ResistanceBoundaries, flowsIn) &&
      !CloseWhere(FObjects.Sprinklers, flowsIn) && !CloseWhere(FObjects.CheckValves, hasTurned))
    return false;
  Rebuild();
  return true;
}

bool TSolveRun::CloseReversedBoosters() {
  const bool hasChanged = CloseWhere(FObjects.CentrifugalBoosters, [](const TResistancePipe& pump) {
    return pump.FHasReversed && pump.FMassFlow < 0;
  });
  if (hasChanged) Rebuild();
  ResetSolvedSubNetworks();
  return hasChanged;
}

bool TSolveRun::MayCloseTank(const TResistancePipe& pipe) const {
  if (!IsAtTank(pipe)) return false;
  // The last one gives the others their pressure.
  return std::any_of(FObjects.Nodes.begin() + FUnknownCount, FObjects.Nodes.end(),
                     [&pipe](const TBaseNode* node) {
                       return node->FSubnetNumber == pipe.FSubnetNumber &&
                              node != pipe.FSupplyNode && node != pipe.FDemandNode;
                     });
}

bool TSolveRun::SeparateFluidsAtTanks() {
  // One at a time, since the others may flow then.
  const auto found = std::ranges::find_if(FObjects.Pipes, [](const TResistancePipe* pipe) {
    return pipe->IsDrivenByMixing() && IsAtTank(*pipe);
  });
  if (found == FObjects.Pipes.end()) return false;
  (*found)->FHoldsOneFluid = true;
  FSubNetworkSolved[(*found)->FSubnetNumber] = false;
  return true;
}

bool TSolveRun::HeatTransferIterationsDone() const {
  return FContext.IterationCount > FContext.HeatTransferStartIteration() + 2 || !HasFixedHeat();
}

bool TSolveRun::HasFixedHeat() const {
  const auto hasFixedHeat = [](const TSolverAbstractBase* object) {
    return object->FHeatLossModel == 2;
  };
  return std::any_of(FObjects.Nodes.begin(), FObjects.Nodes.end(), hasFixedHeat) ||
         std::any_of(FObjects.Pipes.begin(), FObjects.Pipes.end(), hasFixedHeat);
}

bool TSolveRun::IncludeTeeJunctionLosses() {
  if (FContext.IncludeTeeJunctionLoss) return false;
  FContext.IncludeTeeJunctionLoss = true;
  ResetSolvedSubNetworks();
  ReportStage(ssTeeLosses);
  return true;
}

bool TSolveRun::RunReplacementPasses() {
  return OpenSaturatedFlowControlValves() || CloseFailedPressureControllers() ||
         UpdateReliefDevices() || ChokeSizeChanges() || CloseReversedBoosters() ||
         ChokeGasRegulators() || CloseReversedControlValves();
}

bool TSolveRun::OpenSaturatedFlowControlValves() {
  // One at a time, since opening one may bring the others back into their range: the one that lacks
  // most pressure, or the first when all have some.
  TVirtualLinkBoundary* candidate = nullptr;
  TControllerStatus status = TControllerStatus::csControlling;
  double lowest = 1.0;
  for (TVirtualLinkBoundary* valve : FObjects.FlowControllers) {
    const TControllerStatus now = valve->ConfirmFlowAt100();
    const double pressure = valve->GetStaticDifferentialPressure();
    if (now == TControllerStatus::csControlling && pressure >= 0) continue;
    if (candidate && pressure >= lowest) continue;
    candidate = valve;
    status = now;
    lowest = std::min(lowest, pressure);
  }
  ResetSolvedSubNetworks();
  if (!candidate || status != TControllerStatus::csFullyOpen) return false;
  TResistancePipe* open = candidate->ReplaceWithOpenValve(FObjects);
  if (!open) return false;
  FObjects.FullyOpenControlValves.push_back(open);
  std::erase(FObjects.FlowControllers, candidate);
  ChangeDone();
  return true;
}

bool TSolveRun::CloseFailedPressureControllers() {
  const bool hasChanged =
      CloseWhere(FObjects.PressureControllers, [this](TResistancePipe& controller) {
        if (controller.ControlState() != TControlState::csControlFailedClosed) return false;
        controller.FMassFlow = 0;
        FClosedControllers.push_back(
            {controller.ElementId(), FullyClosedWarning, controller.FDecomposedKind});
        return true;
      });
  if (hasChanged) Rebuild();
  ResetSolvedSubNetworks();
  return hasChanged;
}

bool TSolveRun::UpdateReliefDevices() {
  if (!FObjects.HasReliefDevice) return false;
  for (TResistancePipe* device : FObjects.Pipes) {
    if (device->FDecomposedKind != TDecomposedKind::dkPressureReliefValve &&
        device->FDecomposedKind != TDecomposedKind::dkBurstingDisk)
      continue;
    switch (device->UpdateRelief(FObjects)) {
      case TReliefAction::None:
        continue;
      case TReliefAction::Lifted:
        FNoConvergeCount = 2;
        return true;
      case TReliefAction::Close:
        device->FStatus = esClosed;
        break;
      case TReliefAction::Replaced:
        break;
    }
    FNoConvergeCount = 2;
    ResetSolvedSubNetworks();
    Rebuild();
    return true;
  }
  return false;
}

bool TSolveRun::ChokeSizeChanges() {
  bool hasChanged = false;
  const std::vector<TResistancePipe*> pipes = FObjects.Pipes;
  for (TResistancePipe* pipe : pipes) {
    if (!MayChoke(pipe->FDecomposedKind)) continue;
    if (pipe->CheckForSonicChoking() == TSonicState::ssBelowSonic) continue;
    pipe->SetSonicConditions();
    hasChanged = pipe->ReplaceWhenChoked(FObjects) || hasChanged;
  }
  ResetSolvedSubNetworks();
  if (hasChanged) ChangeDone();
  return hasChanged;
}

bool TSolveRun::ChokeGasRegulators() {
  if (!FObjects.ChokedSizeChanges.empty()) return false;
  bool hasChanged = false;
  const std::vector<TResistancePipe*> pipes = FObjects.Pipes;
  for (TResistancePipe* pipe : pipes) {
    if (!IsRegulator(*pipe) || HasDownstreamGasRegulator(*pipe) ||
        pipe->FSonicState == TSonicState::ssBelowSonic)
      continue;
    pipe->SetSonicConditions();
    hasChanged = pipe->ReplaceWhenChoked(FObjects) || hasChanged;
  }
  ResetSolvedSubNetworks();
  if (hasChanged) ChangeDone();
  return hasChanged;
}

bool TSolveRun::CloseReversedControlValves() {
  const bool hasChanged =
      CloseWhere(FObjects.FullyOpenControlValves,
                 [](const TResistancePipe& valve) { return valve.FHasReversed; });
  if (hasChanged) ChangeDone();
  ResetSolvedSubNetworks();
  return hasChanged;
}

bool TSolveRun::ReplaceFailedAutoSizeFlowElements() {
  bool hasSwapped = false;
  const size_t count = FObjects.AutoSizeFlows.size();
  std::erase_if(FObjects.AutoSizeFlows, [&](TVirtualAutoSizeFlow* pair) {
    const TBoundaryNode& supply = *pair->FSupplyNode;
    const TBoundaryNode& demand = *pair->FDemandNode;
    const bool hasVacuum = !(supply.TotalPressure() > 0) || !(demand.TotalPressure() > 0);
    if (!hasVacuum && supply.FState.StagnationPressure >= demand.FState.StagnationPressure)
      return false;
    if (!hasVacuum && pair->FSwapCount == 0) {
      // The pressure may only fall the other way.
      pair->SwapBoundaries();
      hasSwapped = true;
      return false;
    }
    return pair->ReplaceWithConnectingPipe(FObjects) != nullptr;
  });
  if (FObjects.AutoSizeFlows.size() == count && !hasSwapped) return false;
  ResetSolvedSubNetworks();
  Rebuild();
  return true;
}
