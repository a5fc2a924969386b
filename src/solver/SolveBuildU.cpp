// From the elements of a network to the nodes and links of the equations.

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <unordered_map>

#include "foundation/ElementKindsU.h"
#include "foundation/SolverWarningIdsU.h"
#include "network/NetworkIntf.h"
#include "solver/LargestFlowU.h"
#include "solver/SolveRunU.h"

namespace {

constexpr bool IsBoundaryKind(int kind) {
  return ElementGroup(kind) == egBoundaries;
}
constexpr bool IsBoosterKind(int kind) {
  return ElementGroup(kind) == egBoosters;
}
constexpr bool IsTeeKind(int kind) {
  return kind == ekTee || kind == ekWye;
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
  return ElementGroup(kind) == egValves && kind != ekThreeWayValve &&
         !element.IsNull(fmManualValveOpening) && element.Float(fmManualValveOpening) == 0;
}

// Relief devices are about to lift or closed by themselves.
bool IsShut(const TResistancePipe& pipe) {
  const TControllerLink* link = ControllerOf(pipe);
  return link && link->Range() == TControllerLink::TRange::Shut && !link->IsReliefDevice();
}

// Also one that nobody knows, which has to be told.
bool BringsFluid(const TBaseNode& node) {
  const auto* boundary = dynamic_cast<const TBoundaryNode*>(&node);
  return boundary && (boundary->FFluid || boundary->FHasUnknownFluid);
}

bool HasBooster(const TBaseNode& node) {
  return IsBoosterKind(node.FKind) ||
         std::any_of(node.FAttachedPipes.begin(), node.FAttachedPipes.end(),
                     [](const TResistancePipe* pipe) { return IsBoosterKind(pipe->FKind); });
}

void ClearResults(const TElementRow& element) {
  element.SetInteger(fmInternalStatus, 0);
  element.SetFloats({fmInternalFlow, fmInFlow, fmOutFlow}, 0);
}

// Of a relief device that has yet to lift.
bool StaysShut(const TControllerLink& link) {
  return link.IsReliefDevice() && link.Range() == TControllerLink::TRange::Shut &&
         !link.PassesRest();
}

// What flows freely is one place.
bool LimitsFlow(const TResistancePipe& pipe) {
  const TControllerLink* link = ControllerOf(pipe);
  return link && (link->IsReliefDevice() || link->HasDirection() || IsShut(pipe) ||
                  std::isfinite(link->LargestFlow()));
}

constexpr double FlowRounding = 1e-6;  // of a set flow

// Of these the ones with most of such a flow. Whether there were any.
bool YieldLargest(const std::vector<TControllerLink*>& links,
                  double (TControllerLink::*flow)() const) {
  double most = 0;
  for (const TControllerLink* link : links) most = std::max(most, (link->*flow)());
  for (TControllerLink* link : links)
    if ((link->*flow)() >= (1 - FlowRounding) * most) link->Yield();
  return !links.empty();
}

}  // namespace

bool TSolveRun::BuildNetwork() {
  RemoveUnconnectedNodes();
  CloseDeadEnds();
  DecomposeNodes();
  RemoveClosedPipes();

  FindParts();
  CloseWrongWays();
  if (RemoveClosedPipes()) FindParts();
  if (const int element = CloseCutOffParts(true)) {
    ReportError(ceMultipleSolutions, element);
    return false;
  }
  if (RemoveClosedPipes()) FindParts();

  CreateSubNetworks();
  if (!PropagateFluids()) return false;
  DecomposeBoundaryPairs();
  // What a separator parts, flows on by itself: gas is solved for in another way than liquid.
  if (!FObjects.Separators.empty()) {
    FindParts();
    NumberSubNetworks();
  }
  YieldToUsers();
  Rebuild();
  while (LetSeparatorsStandAside()) {
  }
  // What closes from now on may open again.
  FIdleWhenBuilt = FIdleLinks.size();
  CutOffGreediest();
  StopMachines();
  return FErrors.empty();
}

const TElementModel* TSolveRun::ModelOf(int kind) {
  // Nodes of one kind often stand together.
  if (kind != FLastKind) FLastModel = FindElementModel(FModels, kind);
  FLastKind = kind;
  return FLastModel;
}

TBaseNode* TSolveRun::CreateNode(const TElementRow& element) {
  const int kind = element.Kind();
  const TElementModel* model = ModelOf(kind);
  if (model)
    for (const int property : model->Results) element.SetFloat(property, 0);
  if (model && model->CreateNode) return model->CreateNode(FObjects, element);
  const bool isBoundary = kind == ekKnownPressure || kind == ekKnownFlow || kind == ekAccumulator ||
                          kind == ekCircuitConnector;
  TBaseNode& node = isBoundary ? FObjects.New<TBoundaryNode>() : FObjects.New<TBaseNode>();
  node.Init(element);
  return &node;
}

bool TSolveRun::CreateNodes() {
  ReportStage(ssBuild);
  ReportStage(ssCreateNodes);
  for (const int id : FOrder.Nodes) {
    const TElementRow element = FNetwork.Row(id);
    ClearResults(element);
    FObjects.ReserveNumber(id);
    TBaseNode* node = nullptr;
    try {
      node = CreateNode(element);
    } catch (const std::exception& error) {
      ReportError(ceCannotDecompose, id, error);
      return false;
    }
    if (FContext.Options.SelectedNodesOnly && !element.Boolean(fmSelected)) {
      node->AssignDefaultResults(element);
      continue;
    }
    if (IsShutValve(element)) node->FStatus = node->FOrigStatus = esClosed;
    if (node->FStatus == esClosed) node->AssignDefaultResults(element);
    if (node->FDataEntryError > 0) {
      ReportError(node->FDataEntryError, id);
      return false;
    }
    FHasTee = FHasTee || IsTeeKind(node->FKind);
    if (node->IsSeparator()) FObjects.Separators.push_back(node);
    if (IsBoundaryKind(node->FKind) && node->FKind != ekKnownFlow) Supply.HasPressure = true;
    if (node->FStatus != esClosed && BringsFluid(*node)) Supply.HasFluid = true;
    if (node->FKind == ekKnownFlow && node->FStatus != esClosed) {
      auto* boundary = dynamic_cast<TBoundaryNode*>(node);
      if (boundary && boundary->EnteredFlow() > 0) FKnownFlows.push_back(boundary);
    }
    FObjects.Nodes.push_back(node);
  }
  return true;
}

bool TSolveRun::CreatePipes() {
  ReportStage(ssCreatePipes);
  constexpr size_t usualPipes = 4;  // of a node
  std::unordered_map<int, TBaseNode*> nodeOfId(FObjects.Nodes.size());
  for (TBaseNode* node : FObjects.Nodes) nodeOfId[node->FUserNumber] = node;
  const auto find = [&](int id) {
    const auto node = nodeOfId.find(id);
    return node == nodeOfId.end() ? nullptr : node->second;
  };

  std::vector<TPhysicalPipe*> pipes;
  for (const int id : FOrder.Pipes) {
    FObjects.ReserveNumber(id);
    pipes.push_back(&FObjects.New<TPhysicalPipe>());
  }
  std::vector<char> isRead(pipes.size(), false);
  const auto read = [&](int number) {
    const TElementRow element = FNetwork.Row(FOrder.Pipes[number]);
    ClearResults(element);
    try {
      pipes[number]->Init(element);
      isRead[number] = true;
    } catch (const std::exception&) {
      // Reported in the order of the pipes.
    }
  };
  // Pipes that exchange heat ask the databases, too, and cannot do so at the same time.
  const auto exchangesHeat = [&](int number) {
    return FNetwork.Row(FOrder.Pipes[number]).Integer(fmHeatLossModel) != hlNone;
  };
  ForAllRows(int(pipes.size()), [&](int first, int end) {
    for (int i = first; i < end; ++i)
      if (!exchangesHeat(i)) read(i);
  });

  for (int i = 0; i < int(pipes.size()); ++i) {
    TPhysicalPipe& pipe = *pipes[i];
    if (!isRead[i]) read(i);
    if (!isRead[i]) {
      ReportError(ceCannotDecompose, FOrder.Pipes[i]);
      return false;
    }
    pipe.FSupplyNode = find(pipe.FSupplyNumber);
    pipe.FDemandNode = find(pipe.FDemandNumber);
    // A pipe to an element that takes no part carries nothing.
    if (!pipe.FSupplyNode || !pipe.FDemandNode || pipe.FSupplyNode == pipe.FDemandNode) continue;
    if (!(pipe.FDiameter > 0)) {
      ReportError(ceCannotDecompose, FOrder.Pipes[i]);
      return false;
    }
    pipe.FSupplyNode->FConnected = pipe.FDemandNode->FConnected = true;
    for (TBaseNode* node : {pipe.FSupplyNode, pipe.FDemandNode}) {
      if (node->FAttachedPipes.empty()) node->FAttachedPipes.reserve(usualPipes);
      node->FAttachedPipes.push_back(&pipe);
    }
    FObjects.Pipes.push_back(&pipe);
    const bool isFedFromDemand =
        pipe.FDemandNode->FKind == ekKnownFlow &&
        static_cast<TBoundaryNode*>(pipe.FDemandNode)->FFlowDirection == -1;
    if (isFedFromDemand) pipe.SwapNodes(true);
  }
  return true;
}

void TSolveRun::RemoveUnconnectedNodes() {
  ReportStage(ssRemoveUnconnected);
  std::erase_if(FObjects.Nodes, [this](TBaseNode* node) {
    if (node->FConnected) return false;
    // A sprinkler without a pipe is easily overlooked in a large drawing. Of a known flow it is
    // told that it cannot be had.
    const TElementRow element = RowOf(*node);
    if (node->FStatus != esClosed && ElementGroup(element.Kind()) == egBoundaries &&
        element.Kind() != ekKnownFlow)
      node->AddWarning(swElementIgnored);
    node->AssignDefaultResults(element);
    return true;
  });
}

void TSolveRun::CloseDeadEnds() {
  for (TBaseNode* node : FObjects.Nodes) {
    // Where nothing is drawn along a line, the line still goes on.
    const bool isIdleBoundary = node->FKind == ekKnownFlow && !node->FVirtual &&
                                node->FAttachedPipes.size() < 2 &&
                                static_cast<TBoundaryNode*>(node)->GetBoundaryFlow() == 0 &&
                                !static_cast<TBoundaryNode*>(node)->IsWaiting();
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
    const TElementModel* model = ModelOf(node->FKind);
    if (!model || !model->Decompose || node->FStatus == esClosed) continue;
    try {
      model->Decompose(FObjects, *node, RowOf(*node));
    } catch (const std::exception& error) {
      ReportError(ceCannotDecompose, node->ElementId(), error);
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
    const TElementModel* model = ModelOf(node->FKind);
    if (!model || !model->DecomposePair) continue;
    try {
      model->DecomposePair(FObjects, *node, RowOf(*node));
    } catch (const std::exception& error) {
      ReportError(ceCannotDecompose, node->ElementId(), error);
    }
  }
}

bool TSolveRun::RemoveClosedPipes() {
  std::vector<TResistancePipe*> closed;
  for (TResistancePipe* pipe : FObjects.Pipes)
    if (pipe->FStatus == esClosed) closed.push_back(pipe);
  ReportStage(ssRemoveClosed);
  if (closed.empty()) return false;

  // Closing a link may leave its neighbour without a way on, so that closes too.
  for (size_t i = 0; i < closed.size(); ++i) {
    TResistancePipe& pipe = *closed[i];
    pipe.FMassFlow = 0;
    if (pipe.FSubnetNumber >= 0 && !FParts.empty()) PartOf(pipe).IsSolved = false;
    pipe.AssignDefaultResults(RowOf(pipe));
    WarnOfIdleHeat(pipe);
    for (TBaseNode* node : {pipe.FSupplyNode, pipe.FDemandNode}) {
      std::erase(node->FAttachedPipes, &pipe);
      if (node->FAttachedPipes.size() != 1) continue;
      TResistancePipe& last = *node->FAttachedPipes[0];
      const bool endsNetwork = node->FKind == ekKnownPressure || node->FKind == ekKnownFlow;
      if (endsNetwork || last.FStatus == esClosed) continue;
      last.FStatus = esClosed;
      // Whoever closed the way by hand knows of it; a check valve that shuts may come as a
      // surprise.
      const bool isSolving = !FParts.empty();
      if (isSolving && last.IsBooster()) last.AddWarning(swDutyFlowBelowMinimum);
      closed.push_back(&last);
    }
    if (i + 1 == closed.size()) CloseCutPairs(closed);
  }
  FIdleLinks.insert(FIdleLinks.end(), closed.begin(), closed.end());
  std::erase_if(FObjects.Pipes,
                [](const TResistancePipe* pipe) { return pipe->FStatus == esClosed; });
  std::erase_if(FObjects.Nodes, [this](TBaseNode* node) {
    if (!node->FAttachedPipes.empty()) return false;
    if (!node->HasOwnResults()) return true;
    const TClosedElement element{node->ElementId(), 0, node->FDecomposedKind};
    const bool isTee = IsTeeKind(node->FOriginalKind);
    // The last iteration may have left it at any temperature.
    if (!isTee && !dynamic_cast<TBoundaryNode*>(node))
      node->FState.Temperature = FContext.Options.InitializationTemperature;
    node->AssignDefaultResults(RowOf(*node));
    if (isTee)
      FClosedTees.push_back(element);
    else if (IsBoundaryKind(node->FKind))
      FClosedBoundaries.push_back(element);
    return true;
  });
  return true;
}

void TSolveRun::WarnOfIdleHeat(const TResistancePipe& pipe) {
  if (pipe.PassesNothing() && pipe.FHeatLossModel == hlFixedHeat && pipe.IsPhysicalPipe() &&
      pipe.FOrigStatus != esClosed)
    FClosedPipes.push_back({pipe.ElementId(), swPipeClosedInternally});
}

void TSolveRun::TSources::Add(const TBoundaryNode& boundary) {
  if (boundary.FKind == ekKnownFlow)
    (boundary.FMassFlow < 0 ? Entering : Leaving) += std::abs(boundary.FMassFlow);
  if (!boundary.FFluid) return;
  const bool isGas = IsGasPhase(boundary.FState.PhaseState);
  if (boundary.FKind == ekKnownFlow) {
    const TBoundaryNode*& inflow = isGas ? GasInflow : Inflow;
    if (boundary.FFlowDirection == -1 && !inflow) inflow = &boundary;
    return;
  }
  const double difference =
      Pressure ? boundary.FState.StagnationPressure - Pressure->FState.StagnationPressure : 1;
  if (difference > 0 || (difference == 0 && !isGas)) Pressure = &boundary;
}

bool TSolveRun::TSources::FeedGasIntoLiquid() const {
  const TBoundaryNode* other = Inflow ? Inflow : Pressure;
  return GasInflow && other && IsLiquidPhase(other->FState.PhaseState) &&
         GasInflow->FFluid != other->FFluid;
}

// An inflow, else the highest pressure, and of equal ones a liquid. Water that only cools the steam
// on its way to the users does not fill their pipes.
const TBoundaryNode* TSolveRun::TSources::Best() const {
  const bool isInjected =
      Pressure && IsGasPhase(Pressure->FState.PhaseState) && Entering < Leaving / 2;
  if (Inflow && !isInjected) return Inflow;
  return GasInflow && !FeedGasIntoLiquid() ? GasInflow : Pressure;
}

void TSolveRun::FillFrom(const TBoundaryNode& source, TBaseNode& node) {
  node.AssignFluidFrom(source);
  node.FState.PhaseState = source.FState.PhaseState;
  node.FState.Quality = source.FState.Quality;
  // Another temperature would have to be washed out of every loop first.
  node.FState.Temperature = source.FState.Temperature;
  // A first column as heavy as water would drive a gas beyond recall.
  if (IsGasPhase(source.FState.PhaseState)) node.FState.Density = source.FState.Density;
}

void TSolveRun::FillBesideReliefDevices(const std::vector<TSources>& ofParts) {
  const auto mayPass = [](const TResistancePipe& pipe, const TBaseNode&) {
    return !pipe.IsReliefDevice();
  };
  for (const TResistancePipe* device : FObjects.Pipes) {
    if (!device->IsReliefDevice()) continue;
    for (const TBaseNode* end : {device->FSupplyNode, device->FDemandNode}) {
      if (end->FFluid) continue;
      const std::vector<char> isBeside =
          SpreadFrom([end](const TBaseNode& node) { return &node == end; }, mayPass);
      TSources sources;
      for (const TBaseNode* node : FObjects.Nodes)
        if (isBeside[node->FInternalNumber] && IsBoundaryKind(node->FOriginalKind))
          if (const auto* boundary = dynamic_cast<const TBoundaryNode*>(node))
            sources.Add(*boundary);
      const TBoundaryNode* source = sources.Best();
      const TBoundaryNode* ofPart = ofParts[end->FSubnetNumber].Best();
      if (!source || !ofPart || source->FFluid == ofPart->FFluid) continue;
      for (TBaseNode* node : FObjects.Nodes)
        if (isBeside[node->FInternalNumber] && !node->FFluid) FillFrom(*source, *node);
    }
  }
}

void TSolveRun::TellFeedPressures() {
  for (TBaseNode* separator : FObjects.Separators) {
    const std::vector<char> isJoined = SpreadFrom(
        [separator](const TBaseNode& node) { return &node == separator; },
        [](const TResistancePipe& pipe, const TBaseNode&) { return !ControllerOf(pipe); });
    double highest = 0;
    for (const TBaseNode* node : FObjects.Nodes)
      if (isJoined[node->FInternalNumber] && node != separator && node->FKind == ekKnownPressure) {
        const double weight = node->FState.Density * FContext.Options.Gravity;  // of a metre
        highest = std::max(highest, node->FState.StagnationPressure +
                                        weight * (node->FElevation - separator->FElevation));
      }
    separator->TakeFeedPressure(highest);
  }
}

bool TSolveRun::PropagateFluids() {
  std::vector<TSources> sources(FParts.size());
  std::vector<double> pressures(FParts.size(), 0.0);
  for (const TBaseNode* node : FObjects.Nodes) {
    if (!IsBoundaryKind(node->FOriginalKind)) continue;
    const auto* boundary = dynamic_cast<const TBoundaryNode*>(node);
    if (!boundary) continue;
    sources[node->FSubnetNumber].Add(*boundary);
    if (boundary->FHasUnknownFluid || boundary->FLacksComponent) FUnknownFluids.push_back(boundary);
    if (node->FKind == ekKnownPressure) {
      double& pressure = pressures[node->FSubnetNumber];
      pressure = std::max(pressure, node->FState.StagnationPressure);
    }
  }
  CarriesNothing = FParts.empty() && !HasIdlePressure();
  if (FHasReliefDevice) FillBesideReliefDevices(sources);
  TellFeedPressures();
  for (TBaseNode* node : FObjects.Nodes) {
    const TBoundaryNode* source = sources[node->FSubnetNumber].Best();
    if (!source) {
      ReportError(ceNoFluid, node->ElementId());
      return false;
    }
    if (!node->FFluid) FillFrom(*source, *node);
    if (node->FKind != ekKnownPressure && pressures[node->FSubnetNumber] > 0)
      node->SetStagnationPressure(pressures[node->FSubnetNumber]);
    if (node->FKind == ekKnownFlow && node->FMassFlow < 0 && !node->FVirtual)
      static_cast<TBoundaryNode*>(node)->TakeEnteredState();
  }
  for (TResistancePipe* pipe : FObjects.Pipes) {
    pipe->FFlowPerLoss = pipe->FPrevFlowPerLoss =
        InitialDerivative(*pipe, sources[pipe->FSubnetNumber].Best()->FState);
    if (pipe->IsPhysicalPipe()) static_cast<TPhysicalPipe*>(pipe)->TellWhetherItLies();
    // An open end can only give back what the network carries.
    if (pipe->FVirtualBoundary) pipe->FVirtualBoundary->KeepOriginal();
  }
  FTakesGasIn = std::ranges::any_of(sources, &TSources::FeedGasIntoLiquid);
  FContext.KeepsGasOut = FTakesGasIn;
  return true;
}

void TSolveRun::CheckSupplyFluids() {
  // Where the network flows out, the name does not matter.
  for (const TBoundaryNode* boundary : FUnknownFluids) {
    if (!(boundary->FMassFlow < 0)) continue;
    ReportError(ceNoFluid, boundary->ElementId());
    if (boundary->FHasUnknownFluid) FErrors.push_back(ceNoFluid);
  }
}

void TSolveRun::FindParts(const std::function<bool(const TResistancePipe&)>& isLeftOut) {
  const std::vector<TBaseNode*>& nodes = FObjects.Nodes;
  for (size_t i = 0; i < nodes.size(); ++i) nodes[i]->FInternalNumber = int(i);
  FPartOf.assign(nodes.size(), -1);
  FPartCount = 0;
  for (size_t start = 0; start < nodes.size(); ++start) {
    if (FPartOf[start] >= 0) continue;
    FPartOf[start] = FPartCount;
    FQueue.assign(1, int(start));
    for (size_t i = 0; i < FQueue.size(); ++i)
      for (const TResistancePipe* pipe : nodes[FQueue[i]]->FAttachedPipes) {
        if (isLeftOut && isLeftOut(*pipe)) continue;
        for (const TBaseNode* next : {pipe->FSupplyNode, pipe->FDemandNode}) {
          int& part = FPartOf[next->FInternalNumber];
          if (part >= 0) continue;
          part = FPartCount;
          FQueue.push_back(next->FInternalNumber);
        }
      }
    ++FPartCount;
  }
}

void TSolveRun::CreateSubNetworks() {
  std::vector<double> lowest(FPartCount, std::numeric_limits<double>::max());
  for (size_t i = 0; i < FObjects.Nodes.size(); ++i) {
    double& elevation = lowest[FPartOf[i]];
    elevation = std::min(elevation, FObjects.Nodes[i]->FTrueElevation);
  }
  for (size_t i = 0; i < FObjects.Nodes.size(); ++i) {
    TBaseNode& node = *FObjects.Nodes[i];
    node.FElevation = node.FTrueElevation - lowest[FPartOf[i]];
  }
  NumberSubNetworks();
}

void TSolveRun::NumberSubNetworks() {
  for (size_t i = 0; i < FObjects.Nodes.size(); ++i) FObjects.Nodes[i]->FSubnetNumber = FPartOf[i];
  for (TResistancePipe* pipe : FObjects.Pipes)
    pipe->FSubnetNumber = FPartOf[pipe->FSupplyNode->FInternalNumber];
  FParts.assign(FPartCount, {});
}

std::vector<char> TSolveRun::SpreadFrom(
    const std::function<bool(const TBaseNode&)>& startsAt,
    const std::function<bool(const TResistancePipe&, const TBaseNode&)>& mayPass) {
  std::vector<char> isReached(FObjects.Nodes.size(), false);
  FQueue.clear();
  const auto reach = [&](const TBaseNode& node) {
    if (isReached[node.FInternalNumber]) return;
    isReached[node.FInternalNumber] = true;
    FQueue.push_back(node.FInternalNumber);
  };
  for (const TBaseNode* node : FObjects.Nodes)
    if (startsAt(*node)) reach(*node);
  for (size_t i = 0; i < FQueue.size(); ++i) {
    const TBaseNode& from = *FObjects.Nodes[FQueue[i]];
    for (const TResistancePipe* pipe : from.FAttachedPipes)
      if (mayPass(*pipe, from))
        reach(pipe->FSupplyNode == &from ? *pipe->FDemandNode : *pipe->FSupplyNode);
  }
  return isReached;
}

bool TSolveRun::FollowsPressures(const TResistancePipe& pipe, const TBaseNode& from) {
  const TControllerLink* link = ControllerOf(pipe);
  if (!link) return true;
  const bool isPushed = link->FSupplyNode == &from && link->PushesFlow();
  return !isPushed && !link->FixesFlow();
}

bool TSolveRun::FollowsDirections(const TResistancePipe& pipe, const TBaseNode& from) {
  const TControllerLink* link = ControllerOf(pipe);
  return !link || !link->HasDirection() || link->FSupplyNode == &from;
}

bool TSolveRun::MayFeed(const TResistancePipe& pipe, const TBaseNode& from) {
  const TControllerLink* link = ControllerOf(pipe);
  return !(link && StaysShut(*link)) && FollowsDirections(pipe, from);
}

void TSolveRun::CloseWrongWays() {
  const auto hasDirection = [](const TResistancePipe* pipe) {
    const TControllerLink* link = ControllerOf(*pipe);
    return link && link->HasDirection();
  };
  if (std::ranges::none_of(FObjects.Pipes, hasDirection)) return;
  // First along the flow from all that feeds the network, then against it from all that it feeds.
  for (const bool isFed : {true, false}) {
    const auto flowInto = [&](const TBaseNode& node) {
      if (node.FKind != ekKnownFlow) return 0.0;
      return isFed ? -node.FMassFlow : node.FMassFlow;
    };
    const std::vector<char> isReached = SpreadFrom(
        [&](const TBaseNode& node) { return node.FKind == ekKnownPressure || flowInto(node) > 0; },
        [&](const TResistancePipe& pipe, const TBaseNode& from) {
          return (pipe.FSupplyNode == &from) == isFed || !hasDirection(&pipe);
        });
    const auto isOutOfReach = [&](const TBaseNode& node) {
      return !isReached[node.FInternalNumber];
    };
    const std::vector<char> isCutOff =
        SpreadFrom([&](const TBaseNode& node) { return flowInto(node) < 0 && isOutOfReach(node); },
                   [&](const TResistancePipe& pipe, const TBaseNode&) {
                     return isOutOfReach(*pipe.FSupplyNode) && isOutOfReach(*pipe.FDemandNode);
                   });
    for (TResistancePipe* pipe : FObjects.Pipes) {
      const TBaseNode& supply = *pipe->FSupplyNode;
      const TBaseNode& demand = *pipe->FDemandNode;
      const bool leadsOut = isCutOff[supply.FInternalNumber] || isCutOff[demand.FInternalNumber];
      if (!leadsOut || isOutOfReach(supply) == isOutOfReach(demand)) continue;
      static_cast<TControllerLink*>(pipe)->Enter(TControllerLink::TRange::Shut);
      pipe->FStatus = esClosed;
    }
  }
}

void TSolveRun::LetUsersWait() {
  const std::vector<char> isFed = SpreadFrom(
      [](const TBaseNode& node) {
        return node.FKind == ekKnownPressure || (node.FKind == ekKnownFlow && node.FMassFlow < 0);
      },
      MayFeed);
  for (TBoundaryNode* user : FKnownFlows)
    if (user->FKind == ekKnownFlow && user->FFlowDirection > 0 && !user->FAttachedPipes.empty())
      user->Wait(!isFed[user->FInternalNumber]);
}

bool TSolveRun::YieldToUsers() {
  const auto yields = [](const TResistancePipe* pipe) {
    const TControllerLink* link = ControllerOf(*pipe);
    return link && link->YieldsToUsers();
  };
  if (std::ranges::none_of(FObjects.Pipes, yields)) return false;
  FindParts(LimitsFlow);
  // First what users take has to come from somewhere, then what others send has to go there.
  bool hasYielded = false;
  for (const bool isFed : {true, false})
    while (YieldToUsers(isFed)) hasYielded = true;
  return hasYielded;
}

double TSolveRun::MissingShare(TLargestFlow& largest, bool isFed, TMachines machines) const {
  constexpr double anything = std::numeric_limits<double>::infinity();
  const int vessels = FPartCount;
  const int users = vessels + 1;
  std::vector<double> taken(FPartCount, 0.0);
  std::vector<double> given(FPartCount, 0.0);
  const auto take = [&](int place, double flow) {
    if (!isFed) flow = -flow;
    (flow > 0 ? taken : given)[place] += std::abs(flow);
  };
  for (const TBaseNode* node : FObjects.Nodes) {
    if (node->FKind == ekKnownPressure || (node->FKind == ekKnownFlow && node->FVirtual)) {
      given[PlaceOf(*node)] = anything;
    } else if (node->FKind == ekKnownFlow) {
      take(PlaceOf(*node), node->FMassFlow);
    }
  }
  for (const TResistancePipe* pipe : FObjects.Pipes) {
    const TControllerLink* link = ControllerOf(*pipe);
    const int supply = PlaceOf(*pipe->FSupplyNode);
    const int demand = PlaceOf(*pipe->FDemandNode);
    // Nobody relies on a relief device before it has lifted, or on what the pressures have shut.
    if (!link || supply == demand) continue;
    const bool mayGiveWay = machines == TMachines::GiveWay;
    if (!mayGiveWay && (StaysShut(*link) || IsShut(*pipe))) continue;
    double flow = link->LargestFlow();
    if (link->IsBooster() && std::isfinite(flow) && !mayGiveWay) {
      const double set = machines == TMachines::PassLeast ? link->LeastFlow() : flow;
      take(supply, set);
      take(demand, -set);
      if (set == flow) continue;
    }
    if (link->IsBooster() || link->IsReliefDevice()) flow = anything;
    if (isFed || !link->HasDirection()) largest.Join(demand, supply, flow);
    if (!isFed || !link->HasDirection()) largest.Join(supply, demand, flow);
  }
  double missing = 0;
  for (int place = 0; place < FPartCount; ++place) {
    if (given[place] > 0) largest.Join(place, vessels, given[place]);
    if (taken[place] > 0) largest.Join(users, place, taken[place]);
    missing += taken[place];
  }
  missing -= largest.Find(users, vessels);
  double wanted = 0;
  for (int place = 0; place < FPartCount; ++place)
    if (largest.IsReached(place)) wanted += taken[place];
  return wanted > 0 ? missing / wanted : 0;
}

bool TSolveRun::YieldToUsers(bool isFed) {
  TLargestFlow largest(FPartCount + 2);
  if (MissingShare(largest, isFed, TMachines::PassAll) <= FlowRounding) return false;
  std::vector<TControllerLink*> tooSmall;
  for (TResistancePipe* pipe : FObjects.Pipes) {
    TControllerLink* link = ControllerOf(*pipe);
    const bool isBottleneck = link && link->YieldsToUsers() && !link->IsBooster() &&
                              largest.IsReached(PlaceOf(*pipe->FSupplyNode)) !=
                                  largest.IsReached(PlaceOf(*pipe->FDemandNode));
    if (isBottleneck) tooSmall.push_back(link);
  }
  return YieldLargest(tooSmall, &TControllerLink::LargestFlow);
}

void TSolveRun::StopMachines() {
  const auto mayStop = [](const TResistancePipe* pipe) {
    const TControllerLink* link = ControllerOf(*pipe);
    return link && link->IsBooster() && link->YieldsToUsers();
  };
  if (std::ranges::none_of(FObjects.Pipes, mayStop)) return;
  do {
    FindParts(LimitsFlow);
  } while (StopMachines(true) || StopMachines(false));
}

bool TSolveRun::StopMachines(bool isFed) {
  TLargestFlow largest(FPartCount + 2);
  if (MissingShare(largest, isFed, TMachines::PassLeast) <= FlowRounding) return false;
  std::vector<TControllerLink*> found;
  for (TResistancePipe* pipe : FObjects.Pipes) {
    TControllerLink* link = ControllerOf(*pipe);
    const bool asksBefore = largest.IsReached(PlaceOf(*pipe->FSupplyNode));
    if (!link || asksBefore == largest.IsReached(PlaceOf(*pipe->FDemandNode))) continue;
    // There may be a way once a relief device has lifted.
    if (StaysShut(*link)) return false;
    if (link->IsBooster() && link->YieldsToUsers() && asksBefore == isFed) found.push_back(link);
  }
  return YieldLargest(found, &TControllerLink::LeastFlow);
}

void TSolveRun::CutOff(TBaseNode& user) {
  user.FKind = ekConnector;
  user.FMassFlow = 0;
  if (user.FAttachedPipes.size() == 1) user.FAttachedPipes[0]->FStatus = esClosed;
}

bool TSolveRun::CutOffGreediest(bool isFed) {
  constexpr double tolerance = 0.05;  // a volume may weigh a little more or less in the end
  const auto isNarrow = [](const TResistancePipe* pipe) {
    const TControllerLink* link = ControllerOf(*pipe);
    return link && !link->IsBooster() && std::isfinite(link->LargestFlow());
  };
  if (std::ranges::none_of(FObjects.Pipes, isNarrow)) return false;
  FindParts(LimitsFlow);
  TLargestFlow largest(FPartCount + 2);
  if (MissingShare(largest, isFed, TMachines::GiveWay) <= tolerance) return false;

  TBaseNode* greediest = nullptr;
  const auto wanted = [isFed](const TBaseNode& user) {
    return isFed ? user.FMassFlow : -user.FMassFlow;
  };
  for (TBaseNode* node : FObjects.Nodes) {
    const bool isUser = node->FKind == ekKnownFlow && !node->FVirtual && wanted(*node) > 0;
    if (!isUser || !largest.IsReached(PlaceOf(*node))) continue;
    if (!greediest || wanted(*node) > wanted(*greediest)) greediest = node;
  }
  if (!greediest) return false;
  std::vector<TResistancePipe*> tooSmall;
  std::ranges::copy_if(FObjects.Pipes, std::back_inserter(tooSmall), isNarrow);
  std::erase_if(tooSmall, [&](const TResistancePipe* pipe) {
    return largest.IsReached(PlaceOf(*pipe->FSupplyNode)) == isFed ||
           largest.IsReached(PlaceOf(*pipe->FDemandNode)) != isFed;
  });
  CutOff(*greediest);
  RemoveClosedPipes();
  RemoveCutOffParts();
  // What led to nobody else was asked for more than it lets through, and tells so.
  for (TResistancePipe* pipe : tooSmall) {
    if (pipe->FStatus != esClosed) continue;
    auto* link = static_cast<TControllerLink*>(pipe);
    link->Enter(TControllerLink::TRange::Shut);
    link->FOldFlow = link->LargestFlow();
  }
  return true;
}

void TSolveRun::CutOffGreediest() {
  bool hasCut = false;
  for (const bool isFed : {true, false})
    while (CutOffGreediest(isFed)) hasCut = true;
  if (hasCut) Rebuild();
}

void TSolveRun::AskAgainBehind(const TResistancePipe& device) {
  const std::vector<char> isBehind =
      SpreadFrom([&](const TBaseNode& node) { return &node == device.FDemandNode; }, MayFeed);
  for (TBoundaryNode* user : FKnownFlows)
    if (user->FKind == ekConnector && !user->FAttachedPipes.empty() &&
        isBehind[user->FInternalNumber])
      user->TakeEnteredFlow();
  CutOffGreediest();
}

bool TSolveRun::CutOffUsers() {
  bool isWaiting = false;
  for (TBoundaryNode* user : FKnownFlows) {
    if (!user->IsWaiting() || user->IsCutOff()) continue;
    CutOff(*user);
    isWaiting = true;
  }
  if (isWaiting) {
    Rebuild();
    return true;
  }
  // What a user asks for has to come from somewhere, be it through a link that is shut or passes
  // less.
  const auto isForced = [&](const TResistancePipe* pipe) {
    const TControllerLink* link = ControllerOf(*pipe);
    if (!link) return false;
    if (link->Range() == TControllerLink::TRange::Shut)
      return std::abs(pipe->FMassFlow) > NegligibleFlowShare * PartOf(*pipe).LargestFlow;
    constexpr double tolerance = 0.01;  // of the flow
    TControllerLink::TPoint point = link->Point();
    point.Flow *= 1 - tolerance;
    return link->IsOvertaxed(point);
  };
  if (std::ranges::none_of(FObjects.Pipes, isForced)) return false;
  if (YieldToUsers()) {
    ResetSolvedSubNetworks();
    return true;
  }
  const std::vector<char> isFed = SpreadFrom(
      [](const TBaseNode& node) {
        return node.FKind == ekKnownPressure || (node.FKind == ekKnownFlow && node.FVirtual);
      },
      [&](const TResistancePipe& pipe, const TBaseNode& from) {
        return FollowsPressures(pipe, from) && !isForced(&pipe);
      });
  // The others may have enough without the one who takes most.
  TBaseNode* greediest = nullptr;
  for (TBaseNode* node : FObjects.Nodes) {
    if (isFed[node->FInternalNumber] || node->FKind != ekKnownFlow) continue;
    if (!greediest || std::abs(node->FMassFlow) > std::abs(greediest->FMassFlow)) greediest = node;
  }
  if (!greediest || greediest->FMassFlow == 0) return false;
  CutOff(*greediest);
  PartOf(*greediest).IsSolved = false;
  Rebuild();
  return true;
}

int TSolveRun::CloseCutOffParts(bool isBuilding) {
  ReportStage(ssCheckSolvability);
  struct TPart {
    bool HasPressure = false;
    bool HasFlow = false;
    bool IsFed = false;     // by an element
    bool HasFluid = false;  // of its own, known or not
    int FirstElement = 0;
    int Booster = 0;
  };
  std::vector<TPart> parts(FPartCount);
  for (size_t i = 0; i < FObjects.Nodes.size(); ++i) {
    const TBaseNode& node = *FObjects.Nodes[i];
    TPart& part = parts[FPartOf[i]];
    // How much a separator delivers shows only later.
    const bool isSeparated = node.FDecomposedKind == TDecomposedKind::dkKnockOut;
    const bool hasFlow = node.FKind == ekKnownFlow && (node.FMassFlow != 0 || isSeparated);
    part.HasPressure = part.HasPressure || node.FKind == ekKnownPressure;
    part.HasFlow = part.HasFlow || hasFlow;
    part.IsFed = part.IsFed || (hasFlow && node.FVirtual);
    part.HasFluid = part.HasFluid || BringsFluid(node);
    // It is the separator that wants to know a pressure behind it.
    if (part.FirstElement == 0 || isSeparated) part.FirstElement = node.ElementId();
    // A circuit with a pump that was drawn without a pressure is a mistake; one that closing
    // something has cut off is not.
    if (isBuilding && part.Booster == 0 && HasBooster(node)) part.Booster = node.ElementId();
  }
  // Sprinklers and open ends behind a shut valve have nothing to spray, which is no mistake while
  // the rest has a fluid.
  const bool hasFluid = SupplyOfOthers.HasFluid || std::ranges::any_of(parts, &TPart::HasFluid);
  if (isBuilding && hasFluid) {
    const auto isDry = [](const TPart& part) { return !part.HasFluid && !part.IsFed; };
    for (size_t i = 0; i < FObjects.Nodes.size(); ++i)
      if (const TBaseNode& node = *FObjects.Nodes[i];
          node.FKind == ekKnownPressure && isDry(parts[FPartOf[i]]))
        FDryEnds.push_back(node.ElementId());
    for (TPart& part : parts) part.HasPressure = part.HasPressure && !isDry(part);
  }
  if (std::ranges::all_of(parts, &TPart::HasPressure)) return 0;
  for (const TPart& part : parts) {
    if (part.HasPressure) continue;
    const bool isDrawnWithout = isBuilding && !Supply.HasPressure && !SupplyOfOthers.HasPressure &&
                                (part.Booster != 0 || part.HasFlow);
    if (part.IsFed || isDrawnWithout) return part.FirstElement;
    if (part.Booster != 0) FStrandedBoosters.push_back(part.Booster);
  }
  for (TResistancePipe* pipe : FObjects.Pipes)
    if (!parts[FPartOf[pipe->FSupplyNode->FInternalNumber]].HasPressure) pipe->FStatus = esClosed;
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
}

void TSolveRun::SetTemperatureLevels() {
  // A valve that fills a circuit leaves it to itself once it is shut. Without heat the water keeps
  // the temperature that it came with.
  if (FIsHeated) {
    FindParts(IsShut);
  } else {
    FindParts();
  }
  const auto partOf = [this](const TBaseNode* node) { return FPartOf[node->FInternalNumber]; };
  std::vector<TBaseNode*> levels(FPartCount, nullptr);
  std::vector<char> isClosed(FPartCount, true);
  // A gas cools as it loses pressure and gets warm in its fan, so that it needs a level also where
  // it passes a fan that is sized for a flow.
  std::vector<char> mayBeGasCircuit(FPartCount, FObjects.Separators.empty());
  const auto checkPair = [&](const TBoundaryPair& pair) {
    const int from = partOf(pair.FSupplyNode);
    const int to = partOf(pair.FDemandNode);
    if (from == to) return;
    isClosed[from] = isClosed[to] = false;
    mayBeGasCircuit[from] = mayBeGasCircuit[to] = false;
  };
  for (const TVirtualLinkBoundary* pair : FObjects.Pairs) checkPair(*pair);
  for (TBaseNode* node : FObjects.Nodes) {
    node->FSetsLevel = node->FSetsGasLevel = false;
    const int part = partOf(node);
    if (node->FKind == ekKnownPressure) {
      if (levels[part]) isClosed[part] = mayBeGasCircuit[part] = false;
      levels[part] = node;
    } else if (node->FKind == ekKnownFlow &&
               (node->FVirtual ? !FObjects.Separators.empty()
                               : static_cast<TBoundaryNode*>(node)->GetBoundaryFlow() != 0)) {
      isClosed[part] = false;
      if (!node->FVirtual) mayBeGasCircuit[part] = false;
    }
    if (!IsGasPhase(node->FState.PhaseState)) mayBeGasCircuit[part] = false;
  }
  for (const TResistancePipe* pipe : FObjects.Pipes) {
    const int part = partOf(pipe->FSupplyNode);
    if (ExchangesHeat(pipe->FHeatLossModel)) isClosed[part] = false;
    if (pipe->FHeatLossModel != hlNone) mayBeGasCircuit[part] = false;
  }
  for (int part = 0; part < FPartCount; ++part) {
    TBaseNode* node = levels[part];
    if (!node || !(isClosed[part] || mayBeGasCircuit[part])) continue;
    // A vessel may stand at the end of a line that carries nothing.
    const auto* vessel = dynamic_cast<const TBoundaryNode*>(node);
    const double temperature = vessel ? vessel->FOriginal.Temperature : node->FState.Temperature;
    const TResistancePipe* line = nullptr;
    while (node->FAttachedPipes.size() == (line ? 2 : 1)) {
      const TResistancePipe* next = node->FAttachedPipes[node->FAttachedPipes[0] == line ? 1 : 0];
      if (IsShut(*next)) break;
      line = next;
      node = line->FSupplyNode == node ? line->FDemandNode : line->FSupplyNode;
    }
    node->FState.Temperature = temperature;
    node->FSetsGasLevel = mayBeGasCircuit[part];
    node->FSetsLevel = !node->FSetsGasLevel;
  }
}
