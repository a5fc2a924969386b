// From the elements of a network to the nodes and links of the equations.

#include <algorithm>
#include <array>
#include <limits>

#include "foundation/ElementKindsU.h"
#include "network/NetworkIntf.h"
#include "solver/SolveRunU.h"

namespace {

constexpr bool IsBoundaryKind(int kind) {
  return kind >= 301 && kind <= 398;
}
constexpr bool IsBoosterKind(int kind) {
  return kind >= 501 && kind <= 598;
}
constexpr bool IsTeeKind(int kind) {
  return kind == 405 || kind == 407;
}

// How much more flow a pascal brings, to start from, kg/(s·Pa): for a pipe at a usual velocity, so
// that the first flows have the right size.
double InitialDerivative(const TResistancePipe& pipe, const TFluidState& fluid) {
  const bool isGas = IsGasPhase(fluid.PhaseState);
  if (!pipe.IsPhysicalPipe()) return isGas ? 5e-5 : 0.05;
  constexpr double frictionFactor = 0.02;
  const double velocity = isGas ? 10 : 1;
  const double length = static_cast<const TPhysicalPipe&>(pipe).FLength;
  return 2 * pipe.FCSA * pipe.FDiameter / (frictionFactor * length * velocity);
}

// A manual valve set to 0 % is shut for this solve; its switch stays as the user left it.
bool IsShutValve(const TElementRow& element) {
  const int kind = element.Kind();
  return kind > 600 && kind < 700 && kind != ThreeWayValveKind &&
         !element.IsNull(fmManualValveOpening) && element.Float(fmManualValveOpening) == 0;
}

bool HasBooster(const TBaseNode& node) {
  return IsBoosterKind(node.FKind) ||
         std::any_of(node.FAttachedPipes.begin(), node.FAttachedPipes.end(),
                     [](const TResistancePipe* pipe) { return IsBoosterKind(pipe->FKind); });
}

void ClearResults(const TElementRow& element) {
  element.SetFloat(fmInternalFlow, 0);
  element.SetInteger(fmInternalStatus, 0);
  element.SetFloat(fmInFlow, 0);
  element.SetFloat(fmOutFlow, 0);
}

}  // namespace

bool TSolveRun::BuildNetwork() {
  ReportStage(ssBuild);
  if (!CreateNodes() || !CreatePipes()) return false;
  RemoveUnconnectedNodes();
  CloseDeadEnds();
  DecomposeNodes();
  RemoveClosedPipes();

  if (const int element = CloseCutOffParts(true)) {
    ReportError(ceMultipleSolutions, element);
    return false;
  }
  RemoveClosedPipes();

  CreateSubNetworks();
  if (!PropagateFluids()) return false;
  DecomposeBoundaryPairs();
  Rebuild();
  return FErrors.empty();
}

TBaseNode* TSolveRun::CreateNode(const TElementRow& element) {
  const int kind = element.Kind();
  const TElementModel* model = FindElementModel(FModels, kind);
  if (model && model->CreateNode) return model->CreateNode(FObjects, element);
  const bool isBoundary =
      kind == bkKnownPressure || kind == bkKnownFlow || kind == bkReservoir || kind == bkCirculator;
  TBaseNode& node = isBoundary ? FObjects.New<TBoundaryNode>() : FObjects.New<TBaseNode>();
  node.Init(element);
  return &node;
}

bool TSolveRun::CreateNodes() {
  ReportStage(ssCreateNodes);
  for (const int id : FNetwork.GetNodeNumbers()) {
    const TElementRow element = FNetwork.Row(id);
    ClearResults(element);
    FObjects.ReserveNumber(id);
    TBaseNode* node = nullptr;
    try {
      node = CreateNode(element);
    } catch (const std::exception&) {
      ReportError(ceCannotDecompose, id);
      return false;
    }
    if (FContext.Options.SelectedNodesOnly && !element.Boolean(fmSelected)) {
      node->AssignDefaultResults(element);
      continue;
    }
    if (IsShutValve(element)) node->FStatus = esClosed;
    if (node->FStatus == esClosed) node->AssignDefaultResults(element);
    if (node->FDataEntryError > 0) {
      ReportError(node->FDataEntryError, id);
      return false;
    }
    FHasTee = FHasTee || IsTeeKind(node->FKind);
    if (node->IsSeparator()) FObjects.Separators.push_back(node);
    if (IsBoundaryKind(node->FKind) && node->FKind != bkKnownFlow) FHasKnownPressure = true;
    if (node->FKind == bkKnownFlow && node->FStatus != esClosed) {
      auto* boundary = dynamic_cast<TBoundaryNode*>(node);
      if (boundary && boundary->EnteredFlow() > 0) FKnownFlows.push_back(boundary);
    }
    FObjects.Nodes.push_back(node);
  }
  return true;
}

bool TSolveRun::CreatePipes() {
  ReportStage(ssCreatePipes);
  std::vector<TBaseNode*> nodeOfId(MaxNodeId + 1, nullptr);
  for (TBaseNode* node : FObjects.Nodes) nodeOfId[node->FUserNumber] = node;
  const auto find = [&](int id) { return id > 0 && id <= MaxNodeId ? nodeOfId[id] : nullptr; };

  for (const int id : FNetwork.GetPipeNumbers()) {
    const TElementRow element = FNetwork.Row(id);
    ClearResults(element);
    FObjects.ReserveNumber(id);
    TPhysicalPipe& pipe = FObjects.New<TPhysicalPipe>();
    try {
      pipe.Init(element);
    } catch (const std::exception&) {
      ReportError(ceCannotDecompose, id);
      return false;
    }
    pipe.FSupplyNode = find(pipe.FSupplyNumber);
    pipe.FDemandNode = find(pipe.FDemandNumber);
    // A pipe to an element that takes no part carries nothing.
    if (!pipe.FSupplyNode || !pipe.FDemandNode || pipe.FSupplyNode == pipe.FDemandNode) continue;
    if (!(pipe.FDiameter > 0)) {
      ReportError(ceCannotDecompose, id);
      return false;
    }
    pipe.FSupplyNode->FConnected = pipe.FDemandNode->FConnected = true;
    pipe.FSupplyNode->FAttachedPipes.push_back(&pipe);
    pipe.FDemandNode->FAttachedPipes.push_back(&pipe);
    FObjects.Pipes.push_back(&pipe);
    const bool isFedFromDemand =
        pipe.FDemandNode->FKind == bkKnownFlow &&
        static_cast<TBoundaryNode*>(pipe.FDemandNode)->FFlowDirection == -1;
    if (isFedFromDemand) pipe.SwapNodes(true);
  }
  return true;
}

void TSolveRun::RemoveUnconnectedNodes() {
  ReportStage(ssRemoveUnconnected);
  std::erase_if(FObjects.Nodes, [this](TBaseNode* node) {
    if (!node->FConnected) node->AssignDefaultResults(RowOf(*node));
    return !node->FConnected;
  });
}

void TSolveRun::CloseDeadEnds() {
  for (TBaseNode* node : FObjects.Nodes) {
    // Where nothing is drawn along a line, the line still goes on.
    const bool isIdleBoundary = node->FKind == bkKnownFlow && !node->FVirtual &&
                                node->FAttachedPipes.size() < 2 &&
                                static_cast<TBoundaryNode*>(node)->GetBoundaryFlow() == 0;
    const bool isDeadEnd = node->FAttachedPipes.size() == 1 && !IsBoundaryKind(node->FKind);
    if (isIdleBoundary || isDeadEnd) {
      node->FStatus = esClosed;
      node->AssignDefaultResults(RowOf(*node));
    }
    if (node->FStatus == esClosed)
      for (TResistancePipe* pipe : node->FAttachedPipes) pipe->FStatus = esClosed;
  }
}

void TSolveRun::DecomposeNodes() {
  ReportStage(ssDecompose);
  const std::vector<TBaseNode*> nodes = FObjects.Nodes;
  const size_t firstLink = FObjects.Pipes.size();
  for (TBaseNode* node : nodes) {
    const TElementModel* model = FindElementModel(FModels, node->FKind);
    if (!model || !model->Decompose || node->FStatus == esClosed) continue;
    try {
      model->Decompose(FObjects, *node, RowOf(*node));
    } catch (const std::exception&) {
      ReportError(ceCannotDecompose, node->ElementId());
    }
  }
  for (size_t i = firstLink; i < FObjects.Pipes.size(); ++i) {
    TResistancePipe& link = *FObjects.Pipes[i];
    FHasReliefDevice = FHasReliefDevice || link.IsReliefDevice();
    if (std::find(FScriptElements.begin(), FScriptElements.end(), link.ElementId()) !=
        FScriptElements.end())
      link.FOnGetPressureLoss = FSolver.OnGetPressureLoss;
  }
}

void TSolveRun::DecomposeBoundaryPairs() {
  ReportStage(ssDecomposePairs);
  const std::vector<TBaseNode*> nodes = FObjects.Nodes;
  for (TBaseNode* node : nodes) {
    const TElementModel* model = FindElementModel(FModels, node->FKind);
    if (!model || !model->DecomposePair) continue;
    try {
      model->DecomposePair(FObjects, *node, RowOf(*node));
    } catch (const std::exception&) {
      ReportError(ceCannotDecompose, node->ElementId());
    }
  }
}

bool TSolveRun::DecomposeLate() {
  FLateDecompositionDone = true;
  bool hasChanged = false;
  const std::vector<TBaseNode*> nodes = FObjects.Nodes;
  for (TBaseNode* node : nodes) {
    const TElementModel* model = FindElementModel(FModels, node->FKind);
    if (!model || !model->DecomposeLate || node->FAttachedPipes.size() != 2) continue;
    const size_t count = FObjects.AutoSizeFlows.size();
    try {
      model->DecomposeLate(FObjects, *node, RowOf(*node));
    } catch (const std::exception&) {
      ReportError(ceCannotDecompose, node->ElementId());
    }
    hasChanged = hasChanged || FObjects.AutoSizeFlows.size() != count;
  }
  if (hasChanged) ResetSolvedSubNetworks();
  return hasChanged;
}

void TSolveRun::RemoveClosedPipes() {
  std::vector<TResistancePipe*> closed;
  for (TResistancePipe* pipe : FObjects.Pipes)
    if (pipe->FStatus == esClosed) closed.push_back(pipe);
  ReportStage(ssRemoveClosed);

  // Closing a link may leave its neighbour without a way on, so that closes too.
  for (size_t i = 0; i < closed.size(); ++i) {
    TResistancePipe& pipe = *closed[i];
    pipe.FMassFlow = 0;
    if (pipe.FSubnetNumber >= 0 && !FSubNetworkSolved.empty())
      FSubNetworkSolved[pipe.FSubnetNumber] = false;
    pipe.AssignDefaultResults(RowOf(pipe));
    WarnOfIdleHeat(pipe);
    for (TBaseNode* node : {pipe.FSupplyNode, pipe.FDemandNode}) {
      std::erase(node->FAttachedPipes, &pipe);
      if (node->FAttachedPipes.size() != 1) continue;
      TResistancePipe& last = *node->FAttachedPipes[0];
      const bool endsNetwork = node->FKind == bkKnownPressure || node->FKind == bkKnownFlow;
      if (endsNetwork || last.FStatus == esClosed) continue;
      last.FStatus = esClosed;
      closed.push_back(&last);
    }
    if (i + 1 == closed.size()) CloseCutPairs(closed);
  }
  std::erase_if(FObjects.Pipes,
                [](const TResistancePipe* pipe) { return pipe->FStatus == esClosed; });
  std::erase_if(FObjects.Nodes, [this](TBaseNode* node) {
    if (!node->FAttachedPipes.empty() ||
        (node->FDecomposedKind == TDecomposedKind::dkAutoSizeFlowSizeChange &&
         node->FStatus != esClosed))
      return false;
    const TClosedElement element{node->ElementId(), 0, node->FDecomposedKind};
    if (IsTeeKind(node->FOriginalKind) && node->HasOwnResults()) {
      FClosedTees.push_back(element);
    } else if (!node->FVirtual) {
      // The last iteration may have left it at any temperature.
      if (!dynamic_cast<TBoundaryNode*>(node))
        node->FState.Temperature = FContext.Options.InitializationTemperature;
      node->AssignDefaultResults(RowOf(*node));
      if (IsBoundaryKind(node->FKind)) FClosedBoundaries.push_back(element);
    }
    return true;
  });
}

void TSolveRun::WarnOfIdleHeat(const TResistancePipe& pipe) {
  const bool isIdle = std::abs(pipe.FMassFlow) < FContext.Options.AssumedZeroFlow;
  if (isIdle && pipe.FHeatLossModel == hlFixedHeat && pipe.IsPhysicalPipe() &&
      pipe.FOrigStatus != esClosed)
    FClosedPipes.push_back(pipe.ElementId());
}

// Which boundary tells what flows in its part of the network: an inflow, else the highest pressure,
// and of equal ones a liquid.
bool TSolveRun::IsBetterSource(const TBoundaryNode& candidate, const TBoundaryNode* best) {
  if (!candidate.FFluid) return false;
  const bool isInflow = candidate.FKind == bkKnownFlow && candidate.FFlowDirection == -1;
  if (candidate.FKind == bkKnownFlow && !isInflow) return false;
  if (!best) return true;
  if (best->FKind == bkKnownFlow) return false;
  const double difference = candidate.FState.StagnationPressure - best->FState.StagnationPressure;
  return isInflow || difference > 0 ||
         (difference == 0 && !IsGasPhase(candidate.FState.PhaseState));
}

bool TSolveRun::PropagateFluids() {
  std::vector<const TBoundaryNode*> sources(FSubNetworkCount, nullptr);
  std::vector<double> pressures(FSubNetworkCount, 0.0);
  for (const TBaseNode* node : FObjects.Nodes) {
    if (!IsBoundaryKind(node->FOriginalKind)) continue;
    const auto* boundary = dynamic_cast<const TBoundaryNode*>(node);
    if (!boundary) continue;
    const TBoundaryNode*& source = sources[node->FSubnetNumber];
    if (IsBetterSource(*boundary, source)) source = boundary;
    if (boundary->FHasUnknownFluid || boundary->FLacksComponent) FUnknownFluids.push_back(boundary);
    if (node->FKind == bkKnownPressure) {
      double& pressure = pressures[node->FSubnetNumber];
      pressure = std::max(pressure, node->FState.StagnationPressure);
    }
  }
  // Nothing is connected or everything is closed.
  if (FSubNetworkCount == 0) {
    ReportUnmetFlows();
    if (FResult.Error == ceNone) ReportError(ceNoKnownPressure);
  }
  for (TBaseNode* node : FObjects.Nodes) {
    const TBoundaryNode* source = sources[node->FSubnetNumber];
    if (!source) {
      ReportError(ceNoFluid, node->ElementId());
      return false;
    }
    if (!node->FFluid) {
      node->AssignFluidFrom(*source);
      node->FState.PhaseState = source->FState.PhaseState;
      node->FState.Quality = source->FState.Quality;
      // Another temperature would have to be washed out of every loop first.
      node->FState.Temperature = source->FState.Temperature;
      // A first column as heavy as water would drive a gas beyond recall.
      if (IsGasPhase(source->FState.PhaseState)) node->FState.Density = source->FState.Density;
    }
    if (node->FKind != bkKnownPressure && pressures[node->FSubnetNumber] > 0)
      node->SetStagnationPressure(pressures[node->FSubnetNumber]);
    if (node->FKind == bkKnownFlow && node->FMassFlow < 0 && !node->FVirtual)
      static_cast<TBoundaryNode*>(node)->TakeEnteredState();
  }
  for (TResistancePipe* pipe : FObjects.Pipes) {
    pipe->FDhfDq = pipe->FPrevDhfDq =
        InitialDerivative(*pipe, sources[pipe->FSubnetNumber]->FState);
    // An open end can only give back what the network carries.
    if (pipe->FVirtualBoundary) pipe->FVirtualBoundary->KeepOriginal();
  }
  return FSubNetworkCount > 0;
}

void TSolveRun::CheckSupplyFluids() {
  // Where the network flows out, the name does not matter.
  for (const TBoundaryNode* boundary : FUnknownFluids) {
    if (!(boundary->FMassFlow < 0)) continue;
    ReportError(ceNoFluid, boundary->ElementId());
    if (boundary->FHasUnknownFluid) FErrors.push_back(ceNoFluid);
  }
}

void TSolveRun::CreateSubNetworks() {
  FSubNetworkCount = 0;
  for (TBaseNode* node : FObjects.Nodes) node->FSubnetNumber = -1;
  std::vector<TBaseNode*> part;
  for (TBaseNode* start : FObjects.Nodes) {
    if (start->FSubnetNumber >= 0) continue;
    part.assign(1, start);
    start->FSubnetNumber = FSubNetworkCount;
    double lowest = std::numeric_limits<double>::max();
    for (size_t i = 0; i < part.size(); ++i) {
      lowest = std::min(lowest, part[i]->FTrueElevation);
      for (TResistancePipe* pipe : part[i]->FAttachedPipes) {
        pipe->FSubnetNumber = FSubNetworkCount;
        for (TBaseNode* next : {pipe->FSupplyNode, pipe->FDemandNode}) {
          if (next->FSubnetNumber >= 0) continue;
          next->FSubnetNumber = FSubNetworkCount;
          part.push_back(next);
        }
      }
    }
    for (TBaseNode* node : part) node->FElevation = node->FTrueElevation - lowest;
    ++FSubNetworkCount;
  }
  FSubNetworkSolved.assign(FSubNetworkCount, false);
  FSubNetworkFailed.assign(FSubNetworkCount, false);
  FLargestFlow.assign(FSubNetworkCount, 0.0);
  FStep.assign(FSubNetworkCount, 1.0);
}

int TSolveRun::CloseCutOffParts(bool isBuilding) {
  ReportStage(ssCheckSolvability);
  // Pairs of boundaries cut a part in two, so the parts are found afresh.
  std::vector<char> seen(FObjects.Nodes.size(), false);
  for (size_t i = 0; i < FObjects.Nodes.size(); ++i) FObjects.Nodes[i]->FInternalNumber = int(i);
  std::vector<const TBaseNode*> part;
  const auto hasFlow = [](const TBaseNode* node) {
    return node->FKind == bkKnownFlow && node->FMassFlow != 0;
  };
  for (const TBaseNode* start : FObjects.Nodes) {
    if (seen[start->FInternalNumber] || start->FAttachedPipes.empty()) continue;
    seen[start->FInternalNumber] = true;
    part.assign(1, start);
    bool hasPressure = false;
    for (size_t i = 0; i < part.size(); ++i) {
      hasPressure = hasPressure || part[i]->FKind == bkKnownPressure;
      for (const TResistancePipe* pipe : part[i]->FAttachedPipes)
        for (const TBaseNode* next : {pipe->FSupplyNode, pipe->FDemandNode}) {
          if (seen[next->FInternalNumber]) continue;
          seen[next->FInternalNumber] = true;
          part.push_back(next);
        }
    }
    if (hasPressure) continue;
    const bool isFed = std::ranges::any_of(
        part, [&](const TBaseNode* node) { return hasFlow(node) && node->FVirtual; });
    // A circuit with a pump that was drawn without a pressure is a mistake; one that closing
    // something has cut off is not.
    const auto booster =
        isBuilding
            ? std::ranges::find_if(part, [](const TBaseNode* node) { return HasBooster(*node); })
            : part.end();
    const bool isDrawnWithout = isBuilding && !FHasKnownPressure &&
                                (booster != part.end() || std::ranges::any_of(part, hasFlow));
    if (isFed || isDrawnWithout) return start->ElementId();
    if (booster != part.end()) FStrandedBoosters.push_back((*booster)->ElementId());
    for (const TBaseNode* node : part)
      for (TResistancePipe* pipe : node->FAttachedPipes) pipe->FStatus = esClosed;
  }
  return 0;
}

void TSolveRun::CloseCutPairs(std::vector<TResistancePipe*>& closed) {
  const auto closeIfCut = [&](const TBoundaryPair& pair, TBaseNode& element) {
    const std::array<TBoundaryNode*, 2> ends = {pair.FSupplyNode, pair.FDemandNode};
    if (std::ranges::none_of(ends,
                             [](const TBaseNode* node) { return node->FAttachedPipes.empty(); }))
      return false;
    element.FStatus = esClosed;
    for (TBoundaryNode* node : ends) {
      node->FStatus = esClosed;
      for (TResistancePipe* pipe : node->FAttachedPipes) {
        if (pipe->FStatus != esClosed) closed.push_back(pipe);
        pipe->FStatus = esClosed;
      }
    }
    element.AssignDefaultResults(RowOf(element));
    return true;
  };
  std::erase_if(FObjects.Pairs,
                [&](TVirtualLinkBoundary* pair) { return closeIfCut(*pair, *pair); });
  std::erase_if(FObjects.AutoSizeFlows,
                [&](TVirtualAutoSizeFlow* pair) { return closeIfCut(*pair, *pair); });
}

void TSolveRun::SetTemperatureLevels() {
  std::vector<TBaseNode*> levels(FSubNetworkCount, nullptr);
  std::vector<char> isClosed(FSubNetworkCount, true);
  for (TBaseNode* node : FObjects.Nodes) {
    node->FSetsLevel = false;
    const int part = node->FSubnetNumber;
    if (node->FKind == bkKnownPressure) {
      if (levels[part]) isClosed[part] = false;
      levels[part] = node;
    } else if (node->FKind == bkKnownFlow &&
               (node->FVirtual || static_cast<TBoundaryNode*>(node)->GetBoundaryFlow() != 0)) {
      isClosed[part] = false;
    }
  }
  for (const TResistancePipe* pipe : FObjects.Pipes)
    if (ExchangesHeat(pipe->FHeatLossModel)) isClosed[pipe->FSubnetNumber] = false;
  for (int part = 0; part < FSubNetworkCount; ++part) {
    TBaseNode* node = levels[part];
    if (!node || !isClosed[part]) continue;
    // A vessel may stand at the end of a line that carries nothing.
    const TResistancePipe* line = nullptr;
    while (node->FAttachedPipes.size() == (line ? 2 : 1)) {
      line = node->FAttachedPipes[node->FAttachedPipes[0] == line ? 1 : 0];
      node = line->FSupplyNode == node ? line->FDemandNode : line->FSupplyNode;
    }
    node->FSetsLevel = true;
  }
}
