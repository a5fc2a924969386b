// What cannot be settled inside an iteration: elements that close, open, choke or change their part
// once the flows are known. Each pass looks at the elements that asked for it and says whether it
// changed the network, which then has to converge again.

#include <algorithm>
#include <cmath>
#include <functional>
#include <limits>

#include "foundation/SolverWarningIdsU.h"
#include "solver/SolveRunU.h"
#include "solver/TemperatureLevelsU.h"
#include "solver/TimetableU.h"

namespace {

using TOneWay = TResistancePipe::TOneWay;

bool IsAtTank(const TResistancePipe& pipe) {
  return pipe.FSupplyNode->Stock() || pipe.FDemandNode->Stock();
}

}  // namespace

void TSolveRun::ChangeDone() {
  CloseDeadEnds();
  Rebuild();
}

bool TSolveRun::CutOffUsers() {
  if (!FAllotment.CutOffWaiting()) {
    if (!FAllotment.ForceLinks()) return false;
    if (FAllotment.YieldToUsers()) {
      ResetSolvedSubNetworks();
      return true;
    }
    const TBaseNode* user = FAllotment.CutOffForcing();
    if (!user) return false;
    PartOf(*user).IsSolved = false;
  }
  Rebuild();
  return true;
}

bool TSolveRun::CloseTurned(TOneWay kind) {
  bool hasChanged = false;
  for (TResistancePipe* pipe : FObjects.Pipes) {
    if (pipe->OneWay() != kind || !pipe->HasTurned()) continue;
    if (pipe->GivesUpTask()) {
      ForgetTurns(pipe->FSubnetNumber);  // of rounding, as long as it was shut
    } else {
      pipe->FStatus = esClosed;
    }
    PartOf(*pipe).IsSolved = false;
    hasChanged = true;
  }
  return hasChanged;
}

bool TSolveRun::CloseBackFlowElements() {
  const bool hasChanged = CloseTurned(TOneWay::AtOnce);
  if (hasChanged) Rebuild();
  return hasChanged;
}

bool TSolveRun::CloseReversedBoosters() {
  const bool hasChanged = CloseTurned(TOneWay::Booster);
  if (hasChanged) Rebuild();
  ResetSolvedSubNetworks();
  return hasChanged;
}

bool TSolveRun::MayCloseTank(const TResistancePipe& pipe) const {
  if (!IsAtTank(pipe)) return false;
  // The last one gives the others their pressure.
  return std::any_of(FObjects.Nodes.begin() + FBalancedCount, FObjects.Nodes.end(),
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
  PartOf(**found).IsSolved = false;
  return true;
}

bool TSolveRun::HeatTransferIterationsDone() const {
  return !FHasFixedHeat ||
         FContext.IterationCount > FContext.HeatTransferStartIteration() + HeatSettlingIterations;
}

// Where gas joins a liquid in a ring, it may fill one way or another, and the weight of the columns
// then holds it there. It goes where it would go if the network had been full of liquid before,
// however that is drawn.
bool TSolveRun::LetGasIn() {
  if (!FContext.KeepsGasOut) return false;
  FContext.KeepsGasOut = false;
  for (int part = 0; part < int(FParts.size()); ++part) ForgetTurns(part);
  ResetSolvedSubNetworks();
  InitializeEquations();
  FNoConvergeCount = 2;
  return true;
}

bool TSolveRun::IncludeTeeJunctionLosses() {
  if (FContext.IncludeTeeJunctionLoss) return false;
  FContext.IncludeTeeJunctionLoss = true;
  ResetSolvedSubNetworks();
  ReportStage(ssTeeLosses);
  return true;
}

bool TSolveRun::RunReplacementPasses() {
  return Changes("a separator stands aside", LetSeparatorsStandAside()) ||
         Changes("failed controllers shut", CloseFailedPressureControllers()) ||
         Changes("relief devices lift", UpdateReliefDevices()) ||
         (FHasReliefDevice && (Changes("users are cut off", CutOffUsers()) ||
                               Changes("one-ways shut", CloseBackFlowElements()))) ||
         Changes("elements give up their tasks", GiveUpTasks()) ||
         Changes("boosters shut", CloseReversedBoosters()) ||
         Changes("control valves shut", CloseReversedControlValves());
}

bool TSolveRun::CloseFailedPressureControllers() {
  bool hasChanged = false;
  for (TResistancePipe* controller : FObjects.Pipes) {
    if (!controller->IsPressureController() ||
        controller->ControlState() != TControlState::csControlFailedClosed)
      continue;
    controller->FStatus = esClosed;
    controller->FMassFlow = 0;
    FClosedControllers.push_back(
        {controller->ElementId(), swControlValveFullyClosed, controller->FDecomposedKind});
    hasChanged = true;
  }
  if (hasChanged) Rebuild();
  ResetSolvedSubNetworks();
  return hasChanged;
}

bool TSolveRun::LetSeparatorsStandAside(bool isSettled) {
  const bool hasChanged = FSeparators.StandAside(isSettled);
  if (hasChanged) SeparatorsHaveChanged();
  return hasChanged;
}

bool TSolveRun::JoinSeparators(bool isDone) {
  const bool hasWarmed =
      !FHasFixedHeat ||
      FContext.IterationCount > FContext.HeatTransferStartIteration() + HeatSpreadingIterations;
  if (!isDone && !(FWarmFlows.IsActive() && hasWarmed)) return false;
  const bool hasChanged = FSeparators.JoinOrPart(isDone);
  if (hasChanged) SeparatorsHaveChanged();
  return hasChanged;
}

void TSolveRun::SeparatorsHaveChanged() {
  NumberSubNetworks(FindPlaces(FObjects));
  ChangeDone();
}

bool TSolveRun::IsShutIn(const TBaseNode& node) const {
  if (node.FAttachedPipes.empty()) return false;
  const std::vector<char> isBeside = SpreadFrom(
      FObjects, node,
      [](const TResistancePipe& pipe, const TBaseNode&) { return !pipe.IsReliefDevice(); });
  return std::ranges::none_of(FObjects.Nodes, [&](const TBaseNode* other) {
    return isBeside[other->FInternalNumber] &&
           (other->FKind == ekKnownPressure || other->FKind == ekKnownFlow);
  });
}

std::vector<TResistancePipe*> TSolveRun::FindDevicesToLift() {
  // What lies between shut valves has any pressure, and lifts none of them. A machine that sends a
  // set flow finds the pressure for it.
  const std::vector<char> isFed = FindFedNodes(FObjects);
  SettleIdleParts();
  const auto pressureAt = [&](const TBaseNode& node) {
    const bool isIdle = node.FAttachedPipes.empty();
    const bool hasPressure = isIdle ? node.HasPressure() : isFed[node.FInternalNumber];
    return hasPressure ? node.FState.StagnationPressure : 0;
  };
  std::vector<TResistancePipe*> devices = FObjects.Pipes;
  devices.insert(devices.end(), FIdleLinks.begin() + std::ptrdiff_t(FIdleWhenBuilt),
                 FIdleLinks.end());
  std::erase_if(devices, [](const TResistancePipe* link) {
    return !link->IsReliefDevice() || link->FOrigStatus == esClosed;
  });
  std::vector<TResistancePipe*> urged, undecided;
  const TBaseNode* closedSpace = nullptr;
  const auto ask = [&urged](TResistancePipe& device) {
    device.KeepInlet();
    if (device.UrgeToLift() > 0) urged.push_back(&device);
  };
  for (TResistancePipe* device : devices) {
    const double flow = device->FMassFlow;
    const bool isIdle = std::abs(flow) < FContext.Options.AssumedZeroFlow;
    const double before = pressureAt(*device->FSupplyNode);
    const double behind = pressureAt(*device->FDemandNode);
    // What others force through it tells where its vessel is if the pressures do not.
    const bool isTurned = isIdle || (before > 0 && behind > 0) ? before < behind : flow < 0;
    if (isTurned && device->OneWay() == TOneWay::No) device->SwapNodes(true);
    if (!(pressureAt(*device->FSupplyNode) > 0)) {
      if (!isIdle && device->FMassFlow > 0) closedSpace = device->FSupplyNode;
      continue;
    }
    const bool hasPressures = behind > 0 && before > 0;
    const bool isUndecided = !hasPressures && device->OneWay() == TOneWay::No;
    if (isUndecided && !(device->UrgeToLift() > 0) && IsShutIn(*device->FDemandNode)) continue;
    // What is sent to the other side may yet raise its pressure to any.
    const bool mayRise = !hasPressures && FControllers.IsPushed(*device->FDemandNode);
    if (mayRise && device->OneWay() == TOneWay::No) {
      undecided.push_back(device);
      continue;
    }
    // Between equal pressures nothing tells yet where its vessel is, nor is there anything to
    // relieve.
    constexpr double leastDrop = 1e-5;  // of the pressure
    const double drop = pressureAt(*device->FSupplyNode) - pressureAt(*device->FDemandNode);
    if (device->OneWay() == TOneWay::No && drop <= leastDrop * pressureAt(*device->FSupplyNode))
      continue;
    ask(*device);
  }
  // What stands above its set pressure on the side that is known lifts, whatever becomes of the
  // other one.
  for (TResistancePipe* device : undecided)
    if (urged.empty() && device->UrgeToLift() > 0) ask(*device);
  if (urged.empty()) {
    const std::vector<char> isFull = closedSpace
                                         ? SpreadFrom(FObjects, *closedSpace, FollowsPressures)
                                         : FAllotment.FindOverfilled();
    if (TResistancePipe* device = FindReliefOf(isFull, devices)) return {device};
    if (closedSpace) return {};
    for (TResistancePipe* device : undecided) ask(*device);
  }
  return KeepOneOfEachSpace(urged);
}

TResistancePipe* TSolveRun::FindReliefOf(const std::vector<char>& isFull,
                                         const std::vector<TResistancePipe*>& devices) {
  const auto standsInside = [&](const TBaseNode& node) {
    const TBaseNode* on = node.FRestsOn;
    return on && !on->FAttachedPipes.empty() && isFull[on->FInternalNumber];
  };
  double least = std::numeric_limits<double>::infinity();
  TResistancePipe* found = nullptr;
  for (TResistancePipe* device : devices) {
    const bool leadsIn = !standsInside(*device->FSupplyNode) && standsInside(*device->FDemandNode);
    if (leadsIn && device->OneWay() == TOneWay::No) device->SwapNodes(true);
    if (!standsInside(*device->FSupplyNode) || device->MissingToLift() >= least) continue;
    least = device->MissingToLift();
    found = device;
  }
  if (found) found->KeepInlet();
  return found;
}

std::vector<TResistancePipe*> TSolveRun::KeepOneOfEachSpace(std::vector<TResistancePipe*> devices) {
  std::ranges::stable_sort(devices, std::ranges::greater(), &TResistancePipe::UrgeToLift);
  const auto joins = [](const TResistancePipe& link, const TBaseNode& from) {
    const TControllerLink* device = link.IsReliefDevice() ? ControllerOf(link) : nullptr;
    return from.FKind != ekKnownPressure &&
           !(device && device->Range() == TControllerLink::TRange::Shut);
  };
  std::vector<char> isRelieved(FObjects.Nodes.size(), false);
  std::vector<TResistancePipe*> kept;
  for (TResistancePipe* device : devices) {
    // Where a closed one leads to is known once it is open again.
    const bool isClosed = device->FStatus == esClosed;
    if (!kept.empty() && (isClosed || isRelieved[device->FSupplyNode->FInternalNumber])) continue;
    kept.push_back(device);
    if (isClosed) break;
    const std::vector<char> space = SpreadFrom(FObjects, *device->FSupplyNode, joins);
    std::ranges::transform(isRelieved, space, isRelieved.begin(), std::logical_or());
  }
  return kept;
}

void TSolveRun::LevelUnfedNodes(const TResistancePipe& device) {
  const std::vector<char> isFed = FindFedNodes(FObjects);
  const TBaseNode& vessel = *device.FSupplyNode;
  double pressure = vessel.FState.StagnationPressure;
  // Its own may be any, too, and rises no further than it takes to lift the device.
  const bool isKnown = vessel.FAttachedPipes.empty() || isFed[vessel.FInternalNumber];
  if (!isKnown) pressure += std::min(device.MissingToLift(), 0.0);
  for (TBaseNode* node : FObjects.Nodes)
    if (!isFed[node->FInternalNumber])
      node->SetStagnationPressure(std::max(pressure, node->AtmosphericPressure()));
}

bool TSolveRun::UpdateReliefDevices() {
  if (!FHasReliefDevice) return false;
  const std::vector<TResistancePipe*> lifted = FindDevicesToLift();
  if (lifted.empty()) return false;
  LevelUnfedNodes(*lifted.front());
  for (TResistancePipe* device : lifted) {
    const TBaseNode* vessel = device->FSupplyNode->FRestsOn;
    device->Lift(vessel && FControllers.IsPushed(*vessel));
  }
  FFlowOrder.Forget();
  if (lifted.front()->FStatus == esClosed) Reopen({lifted.front()});
  for (const TResistancePipe* device : lifted) {
    FAllotment.AskAgainBehind(*device);
    CutOffGreediest();
    ForgetTurns(device->FSubnetNumber);
  }
  for (TResistancePipe* pipe : FObjects.Pipes) pipe->FHoldsOneFluid = false;  // as it flows now
  InitializeEquations();
  FTolerances = FFirstTolerances;
  FContext.JunctionSettling.BeginAnew();
  // Nothing but rounding may have shut what stood idle behind it.
  for (const TResistancePipe* device : lifted) FControllers.OpenShut(device->FSubnetNumber);
  FAllotment.YieldToUsers();  // those behind it have waited so far
  FAllotment.StopMachines();
  if (FIsHeated) SetTemperatureLevels(FObjects, FIsHeated);
  FNoConvergeCount = 2;
  return true;
}

bool TSolveRun::GiveUpTasks() {
  bool hasChanged = false;
  for (TResistancePipe* pipe : FObjects.Pipes) {
    if (!pipe->GivesUpWhenSettled()) continue;
    PartOf(*pipe).IsSolved = false;
    hasChanged = true;
  }
  return hasChanged;
}

bool TSolveRun::TrySiltedWays() {
  if (FCarriesOneLiquid) return false;
  constexpr size_t mostTrials = 20;
  double pressure = std::numeric_limits<double>::max();
  for (const TBaseNode* node : FObjects.Nodes) {
    if (node->FState.PhaseState != psSlurry || node->FState.StagnationPressure >= pressure)
      continue;
    pressure = node->FState.StagnationPressure;
    if (!FSilted.Pipe) FSilted.Part = node->FSubnetNumber;
  }
  const auto cutOff = std::ranges::count_if(FKnownFlows, &TBoundaryNode::IsCutOff);
  const bool hasFailed =
      FSilted.Pipe && (pressure <= FSilted.Pressure / 2 || cutOff > FSilted.CutOff);
  if (hasFailed) {
    // Whoever got nothing for it asks again.
    for (TBoundaryNode* user : FKnownFlows)
      if (user->FKind == ekConnector) user->TakeEnteredFlow();
    Reopen({FSilted.Pipe});
  } else {
    FSilted.Pressure = pressure;
    FSilted.CutOff = cutOff;
  }
  FSilted.Pipe = nullptr;
  if (FSilted.Pressure > 0) return false;

  if (FSilted.Tried.size() < mostTrials)
    for (TResistancePipe* link : FObjects.Pipes) {
      const bool isWider = !FSilted.Pipe || link->FDiameter > FSilted.Pipe->FDiameter;
      if (isWider && link->IsPhysicalPipe() && link->FSubnetNumber == FSilted.Part &&
          std::ranges::find(FSilted.Tried, link) == FSilted.Tried.end() &&
          static_cast<TPhysicalPipe*>(link)->IsSilted() && !CutsOffFlow(*link))
        FSilted.Pipe = link;
    }
  if (!FSilted.Pipe) return hasFailed;
  FSilted.Tried.push_back(FSilted.Pipe);
  FSilted.Pipe->FStatus = esClosed;
  FClosedPipes.push_back({FSilted.Pipe->ElementId(), swSaltationOrBlockage});
  ResetSolvedSubNetworks();
  Rebuild();
  return true;
}

bool TSolveRun::CloseReversedControlValves() {
  const bool hasChanged = CloseTurned(TOneWay::OpenControlValve);
  if (hasChanged) ChangeDone();
  ResetSolvedSubNetworks();
  return hasChanged;
}
