// What has no flow takes no part in the equations: dead ends, what lies behind a closed valve or a
// pump that stands still, and what closed on the way to the solution. Its fluid stands, and so has
// the pressure of the point where it joins the rest, with the weight of its column.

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

}  // namespace

void TSolveRun::SettleIdleParts() {
  for (TBaseNode* node : FObjects.Nodes) node->FRestsOn = node;
  std::unordered_map<const TBaseNode*, std::vector<TResistancePipe*>> ways;
  std::vector<TBaseNode*> reached;
  for (TResistancePipe* link : FIdleLinks) {
    link->FMassFlow = 0;
    for (TBaseNode* end : {link->FSupplyNode, link->FDemandNode}) {
      if (IsKnownPressure(*end) && end->FStatus != esClosed && !end->HasPressure()) {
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
      if (!dynamic_cast<const TControllerLink*>(link)) {
        cut(*link->FSupplyNode);
        cut(*link->FDemandNode);
      }

  // What is joined by pipes has one pressure. Behind valves and pumps stands the highest that any
  // of them leaves there.
  struct TOffer {
    double Head = 0;  // Pa at the height 0
    TControllerLink* Link = nullptr;
    bool operator<(const TOffer& other) const { return Head < other.Head; }
  };
  std::priority_queue<TOffer> offers;
  const auto offer = [&](TControllerLink& link, const TBaseNode& from) {
    if (!link.HasDirection() && link.FSupplyNode != &from) link.SwapNodes(true);
    if (link.FSupplyNode != &from || !link.PassesRest()) return;
    const TFluidState& state = from.FState;
    offers.push({state.StagnationPressure - link.DropAtRest() +
                     state.Density * FContext.Options.Gravity * from.FTrueElevation,
                 &link});
  };
  const auto spread = [&] {
    for (size_t i = 0; i < reached.size(); ++i) {
      TBaseNode& from = *reached[i];
      for (TResistancePipe* link : ways[&from]) {
        TBaseNode& to = link->FSupplyNode == &from ? *link->FDemandNode : *link->FSupplyNode;
        if (to.HasPressure() || IsKnownPressure(to) || isCutOff.contains(&to) ||
            link->FOrigStatus == esClosed || to.FOrigStatus == esClosed)
          continue;
        if (auto* controller = dynamic_cast<TControllerLink*>(link)) {
          offer(*controller, from);
        } else {
          to.RestBeside(from);
          reached.push_back(&to);
        }
      }
    }
    reached.clear();
  };
  for (spread(); !offers.empty(); spread()) {
    const TControllerLink& link = *offers.top().Link;
    offers.pop();
    TBaseNode& to = *link.FDemandNode;
    if (to.HasPressure()) continue;
    const double drop = link.DropAtRest();
    to.RestBeside(*link.FSupplyNode);
    to.FState.StagnationPressure -= drop;
    reached.push_back(&to);
  }
  for (TResistancePipe* link : FIdleLinks) link->UpdateWeight();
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
