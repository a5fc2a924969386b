// What has no flow takes no part in the equations: dead ends, what lies behind a closed valve or a
// pump that stands still, and what closed on the way to the solution. Its fluid stands, and so has
// the pressure of the point where it joins the rest, with the weight of its column.

#include <algorithm>
#include <queue>
#include <unordered_map>
#include <unordered_set>

#include "foundation/PropertyIdsU.h"
#include "network/NetworkIntf.h"
#include "solver/ControllerLinkU.h"
#include "solver/SolveRunU.h"

namespace {

// One that stands for a flow which could not be had is not.
bool IsKnownPressure(const TBaseNode& node) {
  return node.FKind == ekKnownPressure && node.FOriginalKind != ekKnownFlow;
}
bool GivesPressure(const TBaseNode& node) {
  return IsKnownPressure(node) && node.FStatus != esClosed;
}

}  // namespace

bool TSolveRun::HasIdlePressure() const {
  return std::ranges::any_of(FIdleLinks, [](const TResistancePipe* link) {
    return GivesPressure(*link->FSupplyNode) || GivesPressure(*link->FDemandNode);
  });
}

void TSolveRun::SettleIdleParts() {
  for (TBaseNode* node : FObjects.Nodes) node->FRestsOn = node;
  std::unordered_map<const TBaseNode*, std::vector<TResistancePipe*>> ways;
  std::vector<TBaseNode*> reached;
  for (TResistancePipe* link : FIdleLinks) {
    link->FMassFlow = 0;
    for (TBaseNode* end : {link->FSupplyNode, link->FDemandNode}) {
      if (GivesPressure(*end) && !end->HasPressure()) {
        static_cast<TBoundaryNode*>(end)->RestoreOriginalFluid();
        int error = 0;
        end->UpdatePhysicalProperties(error, 0);
        end->FRestsOn = end;
      }
      std::vector<TResistancePipe*>& links = ways[end];
      if (links.empty() && end->HasPressure()) reached.push_back(end);
      links.push_back(link);
    }
  }

  // Where a user gets nothing, nobody can tell the pressure.
  std::unordered_set<const TBaseNode*> isCutOff;
  std::vector<const TBaseNode*> cutOff;
  const auto cut = [&](const TBaseNode& node) {
    if (!node.HasPressure() && isCutOff.insert(&node).second) cutOff.push_back(&node);
  };
  for (const TBoundaryNode* user : FKnownFlows)
    if (user->FAttachedPipes.empty()) cut(*user);
  for (size_t i = 0; i < cutOff.size(); ++i)
    for (const TResistancePipe* link : ways[cutOff[i]])
      if (!ControllerOf(*link)) {
        cut(*link->FSupplyNode);
        cut(*link->FDemandNode);
      }

  // What is joined by pipes has one pressure. Behind valves and pumps stands the highest that any
  // of them leaves there; a pump may raise what had a pressure from elsewhere.
  const auto headOf = [&](const TBaseNode& node) {  // Pa at the height 0
    return node.FState.StagnationPressure +
           node.FState.Density * FContext.Options.Gravity * node.FTrueElevation;
  };
  std::unordered_set<const TBaseNode*> isRaised;
  const auto take = [&](TBaseNode& node, const TBaseNode& from, double drop, bool mayRaise) {
    constexpr double least = 1e-6;  // of the pressure
    if (IsKnownPressure(node) || node.FRestsOn == &node || isCutOff.contains(&node)) return;
    if (node.HasPressure()) {
      const double head = headOf(from) - drop;
      if (!mayRaise || headOf(node) >= head - least * std::abs(head)) return;
      isRaised.insert(&node);
    }
    node.RestBeside(from);
    node.FState.StagnationPressure -= drop;
    reached.push_back(&node);
  };
  struct TOffer {
    double Head = 0;
    TControllerLink* Link = nullptr;
    const TBaseNode* From = nullptr;
    bool operator<(const TOffer& other) const { return Head < other.Head; }
  };
  std::priority_queue<TOffer> offers;
  const auto offer = [&](TControllerLink& link, const TBaseNode& from) {
    if (!link.HasDirection() && link.FSupplyNode != &from) link.SwapNodes(true);
    if (link.FSupplyNode == &from && link.PassesRest())
      offers.push({headOf(from) - link.DropAtRest(), &link, &from});
  };
  const auto spread = [&] {
    for (size_t i = 0; i < reached.size(); ++i) {
      TBaseNode& from = *reached[i];
      for (TResistancePipe* link : ways[&from]) {
        TBaseNode& to = link->FSupplyNode == &from ? *link->FDemandNode : *link->FSupplyNode;
        if (link->FOrigStatus == esClosed) continue;
        if (to.FOrigStatus == esClosed) {
          if (to.HasPressure() || IsKnownPressure(to) || isCutOff.contains(&to)) continue;
          // The pipe is full up to what is shut there.
          TBaseNode& end = FObjects.New<TBaseNode>();
          end.InitVirtual(to, FObjects.NextNodeNumber());
          end.FStatus = end.FOrigStatus = esOpen;
          end.RestBeside(from);
          link->MoveEnd(to, end);
          continue;
        }
        if (TControllerLink* controller = ControllerOf(*link)) {
          offer(*controller, from);
        } else {
          take(to, from, 0, isRaised.contains(&from));
        }
      }
    }
    reached.clear();
  };
  // A pump that could raise its own inlet would not stand still.
  size_t trials = 10 * FIdleLinks.size();
  for (spread(); !offers.empty() && trials > 0; spread(), --trials) {
    const TOffer best = offers.top();
    offers.pop();
    TControllerLink& link = *best.Link;
    if (link.FSupplyNode != best.From) link.SwapNodes(true);
    take(*link.FDemandNode, *best.From, link.DropAtRest(), true);
  }
}

void TSolveRun::AssignIdleLinks() {
  for (TResistancePipe* link : FIdleLinks)
    if (link->FSupplyNode->HasPressure() || link->FDemandNode->HasPressure())
      link->AssignDefaultResults(RowOf(*link));
}

void TSolveRun::AssignIdleNodes() {
  for (const TResistancePipe* link : FIdleLinks)
    for (const TBaseNode* node : {link->FSupplyNode, link->FDemandNode})
      if (node->HasPressure() && node->FAttachedPipes.empty() && node->HasOwnResults())
        node->AssignRestResults(RowOf(*node));
}
