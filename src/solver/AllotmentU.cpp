#include "solver/AllotmentU.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <limits>

#include "solver/LargestFlowU.h"
#include "solver/SolverNetworkU.h"

namespace {

// Of a relief device that has yet to lift.
bool StaysShut(const TControllerLink& link) {
  return link.IsReliefDevice() && link.Range() == TControllerLink::TRange::Shut &&
         !link.PassesRest();
}

// Through what leads on, but no relief device that has yet to lift.
bool MayFeed(const TResistancePipe& pipe, const TBaseNode& from) {
  const TControllerLink* link = ControllerOf(pipe);
  return !(link && StaysShut(*link)) && FollowsDirections(pipe, from);
}

// What flows freely is one place.
bool LimitsFlow(const TResistancePipe& pipe) {
  const TControllerLink* link = ControllerOf(pipe);
  return link && (link->IsReliefDevice() || link->HasDirection() || link->IsPressureController() ||
                  IsShut(pipe) || std::isfinite(link->LargestFlow()));
}

bool IsSizedForFlow(const TResistancePipe* machine) {
  return machine->FDecomposedKind == TDecomposedKind::dkAutoFlowBooster &&
         machine->FStatus == esOpen;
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

// That get all of its flow, and nothing else.
std::vector<TControllerLink*> FindFlowValvesBeside(const TResistancePipe& machine) {
  std::vector<TControllerLink*> found;
  const auto leadsOn = [](const TBaseNode& node) {
    return node.FAttachedPipes.size() == 2 && !node.EndsNetwork();
  };
  for (const bool isBehind : {false, true}) {
    const TBaseNode* node = isBehind ? machine.FDemandNode : machine.FSupplyNode;
    for (const TResistancePipe* last = &machine; leadsOn(*node); node = &last->OtherEnd(*node)) {
      TResistancePipe* next = node->PipeBeside(last);
      if (next == &machine) break;
      const bool isAlong = node == (isBehind ? next->FSupplyNode : next->FDemandNode);
      if (isAlong && next->OneWay() == TResistancePipe::TOneWay::OpenControlValve)
        found.push_back(ControllerOf(*next));
      last = next;
    }
  }
  return found;
}

}  // namespace

void TAllotment::CloseWrongWays() {
  const auto hasDirection = [](const TResistancePipe* pipe) {
    const TControllerLink* link = ControllerOf(*pipe);
    return link && link->HasDirection();
  };
  if (std::ranges::none_of(FNetwork.Pipes, hasDirection)) return;
  // First along the flow from all that feeds the network, then against it from all that it feeds.
  for (const bool isFed : {true, false}) {
    const auto flowInto = [&](const TBaseNode& node) {
      if (node.FKind != ekKnownFlow) return 0.0;
      return isFed ? -node.FMassFlow : node.FMassFlow;
    };
    const std::vector<char> isReached = SpreadFrom(
        FNetwork,
        [&](const TBaseNode& node) { return node.FKind == ekKnownPressure || flowInto(node) > 0; },
        [&](const TResistancePipe& pipe, const TBaseNode& from) {
          return (pipe.FSupplyNode == &from) == isFed || !hasDirection(&pipe);
        });
    const auto isOutOfReach = [&](const TBaseNode& node) {
      return !isReached[node.FInternalNumber];
    };
    const std::vector<char> isCutOff = SpreadFrom(
        FNetwork, [&](const TBaseNode& node) { return flowInto(node) < 0 && isOutOfReach(node); },
        [&](const TResistancePipe& pipe, const TBaseNode&) {
          return isOutOfReach(*pipe.FSupplyNode) && isOutOfReach(*pipe.FDemandNode);
        });
    for (TResistancePipe* pipe : FNetwork.Pipes) {
      const TBaseNode& supply = *pipe->FSupplyNode;
      const TBaseNode& demand = *pipe->FDemandNode;
      const bool leadsOut = isCutOff[supply.FInternalNumber] || isCutOff[demand.FInternalNumber];
      if (!leadsOut || isOutOfReach(supply) == isOutOfReach(demand)) continue;
      static_cast<TControllerLink*>(pipe)->Enter(TControllerLink::TRange::Shut);
      pipe->FStatus = esClosed;
    }
  }
}

std::vector<char> TAllotment::FindFed() const {
  return SpreadFrom(
      FNetwork,
      [](const TBaseNode& node) {
        return node.FKind == ekKnownPressure || (node.FKind == ekKnownFlow && node.FMassFlow < 0);
      },
      MayFeed);
}

void TAllotment::LetUsersWait() {
  const std::vector<char> isFed = FindFed();
  for (TBoundaryNode* user : FUsers)
    if (user->FKind == ekKnownFlow && user->FFlowDirection > 0 && !user->FAttachedPipes.empty())
      user->Wait(!isFed[user->FInternalNumber]);
}

bool TAllotment::YieldToUsers() {
  const auto yields = [](const TResistancePipe* pipe) {
    const TControllerLink* link = ControllerOf(*pipe);
    return link && link->YieldsToUsers();
  };
  if (std::ranges::none_of(FNetwork.Pipes, yields)) return false;
  FPlaces = FindPlaces(FNetwork, LimitsFlow);
  // First what users take has to come from somewhere, then what others send has to go there.
  bool hasYielded = false;
  for (const bool isFed : {true, false})
    while (YieldToUsers(isFed)) hasYielded = true;
  return hasYielded;
}

double TAllotment::MissingShare(TLargestFlow& largest, bool isFed, TMachines machines) const {
  constexpr double anything = std::numeric_limits<double>::infinity();
  const int vessels = FPlaces.Count;
  const int users = vessels + 1;
  std::vector<double> taken(FPlaces.Count, 0.0);
  std::vector<double> given(FPlaces.Count, 0.0);
  const auto take = [&](int place, double flow) {
    if (!isFed) flow = -flow;
    (flow > 0 ? taken : given)[place] += std::abs(flow);
  };
  for (const TBaseNode* node : FNetwork.Nodes) {
    if (node->FKind == ekKnownPressure || (node->FKind == ekKnownFlow && node->FVirtual)) {
      given[FPlaces.Of(*node)] = anything;
    } else if (node->FKind == ekKnownFlow) {
      take(FPlaces.Of(*node), node->FMassFlow);
    }
  }
  const std::vector<char> mayBegin =
      machines == TMachines::BeginAgain ? FindFed() : std::vector<char>();
  for (const TResistancePipe* pipe : FNetwork.Pipes) {
    const TControllerLink* link = ControllerOf(*pipe);
    const int supply = FPlaces.Of(*pipe->FSupplyNode);
    const int demand = FPlaces.Of(*pipe->FDemandNode);
    // Nobody relies on a relief device before it has lifted, or on what the pressures have shut.
    if (!link || supply == demand) continue;
    const bool mayGiveWay = machines == TMachines::GiveWay;
    const bool beginsAgain = machines == TMachines::BeginAgain && link->IsBooster() &&
                             mayBegin[pipe->FSupplyNode->FInternalNumber];
    if (!mayGiveWay && (StaysShut(*link) || (IsShut(*pipe) && !beginsAgain))) continue;
    double flow = link->LargestFlow();
    if (link->IsBooster() && std::isfinite(flow) && !mayGiveWay) {
      const double set = machines == TMachines::PassLeast ? link->LeastFlow() : flow;
      take(supply, set);
      take(demand, -set);
      if (set == flow) continue;
    }
    if (link->IsBooster() || link->IsReliefDevice()) flow = anything;
    // One that fills what a machine has left would shut as soon as that begins again.
    const bool holdsBack = machines == TMachines::BeginAgain && link->IsPressureController() &&
                           link->Range() == TControllerLink::TRange::Holding;
    const bool isOneWay = link->HasDirection() || holdsBack;
    if (isFed || !isOneWay) largest.Join(demand, supply, flow);
    if (!isFed || !isOneWay) largest.Join(supply, demand, flow);
  }
  double missing = 0;
  for (int place = 0; place < FPlaces.Count; ++place) {
    if (given[place] > 0) largest.Join(place, vessels, given[place]);
    if (taken[place] > 0) largest.Join(users, place, taken[place]);
    missing += taken[place];
  }
  missing -= largest.Find(users, vessels);
  double wanted = 0;
  for (int place = 0; place < FPlaces.Count; ++place)
    if (largest.IsReached(place)) wanted += taken[place];
  return wanted > 0 ? missing / wanted : 0;
}

bool TAllotment::YieldToUsers(bool isFed) {
  TLargestFlow largest(FPlaces.Count + 2);
  if (MissingShare(largest, isFed, TMachines::PassAll) <= FlowRounding) return false;
  std::vector<TControllerLink*> tooSmall;
  for (TResistancePipe* pipe : FNetwork.Pipes) {
    TControllerLink* link = ControllerOf(*pipe);
    const bool isBottleneck = link && link->YieldsToUsers() && !link->IsBooster() &&
                              largest.IsReached(FPlaces.Of(*pipe->FSupplyNode)) !=
                                  largest.IsReached(FPlaces.Of(*pipe->FDemandNode));
    if (isBottleneck) tooSmall.push_back(link);
  }
  return YieldLargest(tooSmall, &TControllerLink::LargestFlow);
}

std::vector<int> TAllotment::FindMachinesWithoutPressure() const {
  std::vector<int> found;
  if (std::ranges::none_of(FNetwork.Pipes, IsSizedForFlow)) return found;
  const TPlaces places =
      FindPlaces(FNetwork, [](const TResistancePipe& pipe) { return IsSizedForFlow(&pipe); });
  std::vector<char> hasPressure(places.Count);
  for (const TBaseNode* node : FNetwork.Nodes)
    if (node->FKind == ekKnownPressure) hasPressure[places.Of(*node)] = 1;
  for (const TResistancePipe* pipe : FNetwork.Pipes)
    if (IsSizedForFlow(pipe) &&
        !(hasPressure[places.Of(*pipe->FSupplyNode)] && hasPressure[places.Of(*pipe->FDemandNode)]))
      found.push_back(pipe->ElementId());
  return found;
}

std::vector<TAllotment::TNarrowed> TAllotment::LetMachinesSetFlows() {
  constexpr double tolerance = 0.01;  // they are entered by hand, maybe in different units
  std::vector<TNarrowed> narrowed;
  for (TResistancePipe* pipe : FNetwork.Pipes) {
    if (!IsSizedForFlow(pipe)) continue;
    TControllerLink& machine = *ControllerOf(*pipe);
    for (TControllerLink* valve : FindFlowValvesBeside(machine)) {
      if (valve->LargestFlow() < (1 - tolerance) * machine.LargestFlow()) {
        narrowed.push_back({machine.ElementId(), valve->ElementId()});
        machine.Yield();
      }
      valve->Yield();
    }
  }
  return narrowed;
}

bool TAllotment::StopMachines(bool mayLift) {
  const auto mayStop = [](const TResistancePipe* pipe) {
    const TControllerLink* link = ControllerOf(*pipe);
    return link && link->IsBooster() && link->YieldsToUsers();
  };
  if (std::ranges::none_of(FNetwork.Pipes, mayStop)) return false;
  FPlaces = FindPlaces(FNetwork, LimitsFlow);
  bool hasStopped = false;
  while (StopLargestMachines(true, mayLift) || StopLargestMachines(false, mayLift)) {
    hasStopped = true;
    FPlaces = FindPlaces(FNetwork, LimitsFlow);
  }
  return hasStopped;
}

bool TAllotment::StopLargestMachines(bool isFed, bool mayLift) {
  TLargestFlow largest(FPlaces.Count + 2);
  if (MissingShare(largest, isFed, TMachines::PassLeast) <= FlowRounding) return false;
  std::vector<TControllerLink*> found;
  for (TResistancePipe* pipe : FNetwork.Pipes) {
    TControllerLink* link = ControllerOf(*pipe);
    const bool asksBefore = largest.IsReached(FPlaces.Of(*pipe->FSupplyNode));
    if (!link || asksBefore == largest.IsReached(FPlaces.Of(*pipe->FDemandNode))) continue;
    // There may be a way once it has lifted.
    if (mayLift && StaysShut(*link)) return false;
    if (link->IsBooster() && link->YieldsToUsers() && asksBefore == isFed) found.push_back(link);
  }
  return YieldLargest(found, &TControllerLink::LeastFlow);
}

void TAllotment::CutOff(TBaseNode& user) {
  user.FKind = ekConnector;
  user.FMassFlow = 0;
  if (user.FAttachedPipes.size() == 1) user.FAttachedPipes[0]->FStatus = esClosed;
}

bool TAllotment::CutOffGreediest(bool isFed, const std::function<void()>& removeClosed) {
  constexpr double tolerance = 0.05;  // a volume may weigh a little more or less in the end
  const auto isNarrow = [](const TResistancePipe* pipe) {
    const TControllerLink* link = ControllerOf(*pipe);
    return link && !link->IsBooster() && std::isfinite(link->LargestFlow());
  };
  if (std::ranges::none_of(FNetwork.Pipes, isNarrow)) return false;
  FPlaces = FindPlaces(FNetwork, LimitsFlow);
  TLargestFlow largest(FPlaces.Count + 2);
  if (MissingShare(largest, isFed, TMachines::GiveWay) <= tolerance) return false;

  TBaseNode* greediest = nullptr;
  const auto wanted = [isFed](const TBaseNode& user) {
    return isFed ? user.FMassFlow : -user.FMassFlow;
  };
  for (TBaseNode* node : FNetwork.Nodes) {
    const bool isUser = node->FKind == ekKnownFlow && !node->FVirtual && wanted(*node) > 0;
    if (!isUser || !largest.IsReached(FPlaces.Of(*node))) continue;
    if (!greediest || wanted(*node) > wanted(*greediest)) greediest = node;
  }
  if (!greediest) return false;
  std::vector<TResistancePipe*> tooSmall;
  std::ranges::copy_if(FNetwork.Pipes, std::back_inserter(tooSmall), isNarrow);
  std::erase_if(tooSmall, [&](const TResistancePipe* pipe) {
    return largest.IsReached(FPlaces.Of(*pipe->FSupplyNode)) == isFed ||
           largest.IsReached(FPlaces.Of(*pipe->FDemandNode)) != isFed;
  });
  CutOff(*greediest);
  removeClosed();
  // What led to nobody else was asked for more than it lets through, and tells so.
  for (TResistancePipe* pipe : tooSmall) {
    if (pipe->FStatus != esClosed) continue;
    auto* link = static_cast<TControllerLink*>(pipe);
    link->Enter(TControllerLink::TRange::Shut);
    link->FOldFlow = link->LargestFlow();
  }
  return true;
}

bool TAllotment::CutOffGreediest(const std::function<void()>& removeClosed) {
  bool hasCut = false;
  for (const bool isFed : {true, false})
    while (CutOffGreediest(isFed, removeClosed)) hasCut = true;
  return hasCut;
}

void TAllotment::AskAgainBehind(const TResistancePipe& device) {
  const std::vector<char> isBehind = SpreadFrom(FNetwork, *device.FDemandNode, MayFeed);
  for (TBoundaryNode* user : FUsers)
    if (user->FKind == ekConnector && !user->FAttachedPipes.empty() &&
        isBehind[user->FInternalNumber])
      user->TakeEnteredFlow();
}

std::vector<char> TAllotment::FindOverfilled() {
  std::vector<char> isOverfilled(FNetwork.Nodes.size(), false);
  FPlaces = FindPlaces(FNetwork, LimitsFlow);
  TLargestFlow largest(FPlaces.Count + 2);
  if (MissingShare(largest, false, TMachines::BeginAgain) > FlowRounding)
    for (const TBaseNode* node : FNetwork.Nodes)
      isOverfilled[node->FInternalNumber] = largest.IsReached(FPlaces.Of(*node));
  return isOverfilled;
}

bool TAllotment::CutOffWaiting() {
  bool isWaiting = false;
  for (TBoundaryNode* user : FUsers) {
    if (!user->IsWaiting() || user->IsCutOff()) continue;
    CutOff(*user);
    isWaiting = true;
  }
  return isWaiting;
}

bool TAllotment::IsForced(const TResistancePipe& pipe) const {
  const TControllerLink* link = ControllerOf(pipe);
  if (!link) return false;
  if (link->Range() == TControllerLink::TRange::Shut)
    return std::abs(pipe.FMassFlow) > NegligibleFlowShare * FParts[pipe.FSubnetNumber].LargestFlow;
  constexpr double tolerance = 0.01;  // of the flow
  TControllerLink::TPoint point = link->Point();
  point.Flow *= 1 - tolerance;
  return link->IsOvertaxed(point);
}

bool TAllotment::ForceLinks() const {
  return std::ranges::any_of(FNetwork.Pipes,
                             [this](const TResistancePipe* pipe) { return IsForced(*pipe); });
}

const TBaseNode* TAllotment::CutOffForcing() {
  const std::vector<char> isFed = SpreadFrom(
      FNetwork,
      [](const TBaseNode& node) {
        return node.FKind == ekKnownPressure || (node.FKind == ekKnownFlow && node.FVirtual);
      },
      [this](const TResistancePipe& pipe, const TBaseNode& from) {
        return FollowsPressures(pipe, from) && !IsForced(pipe);
      });
  // The others may have enough without the one who takes most.
  TBaseNode* greediest = nullptr;
  for (TBaseNode* node : FNetwork.Nodes) {
    if (isFed[node->FInternalNumber] || node->FKind != ekKnownFlow) continue;
    if (!greediest || std::abs(node->FMassFlow) > std::abs(greediest->FMassFlow)) greediest = node;
  }
  if (!greediest || greediest->FMassFlow == 0) return nullptr;
  CutOff(*greediest);
  return greediest;
}
