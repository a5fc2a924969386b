// What has no flow takes no part in the equations: dead ends, what lies behind a closed valve or a
// pump that stands still, and what closed on the way to the solution. Its fluid stands, and so has
// the pressure of the point where it joins the rest, with the weight of its column.

#include <unordered_map>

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
  for (TBaseNode* node : FObjects.Nodes) node->FHasPressure = true;
  std::unordered_map<const TBaseNode*, std::vector<TResistancePipe*>> ways;
  std::vector<TBaseNode*> reached;
  for (TResistancePipe* link : FIdleLinks) {
    link->FMassFlow = 0;
    for (TBaseNode* end : {link->FSupplyNode, link->FDemandNode}) {
      if (IsKnownPressure(*end) && end->FStatus != esClosed) end->FHasPressure = true;
      std::vector<TResistancePipe*>& links = ways[end];
      if (links.empty() && end->FHasPressure) reached.push_back(end);
      links.push_back(link);
    }
  }

  // What is joined by pipes has one pressure, whatever a valve would leave of another one.
  std::vector<TBaseNode*> starts = reached;
  for (const bool isThroughControllers : {false, true}) {
    reached = starts;
    for (size_t i = 0; i < reached.size(); ++i) {
      TBaseNode& from = *reached[i];
      for (TResistancePipe* link : ways[&from]) {
        TBaseNode& to = link->FSupplyNode == &from ? *link->FDemandNode : *link->FSupplyNode;
        if (to.FHasPressure || IsKnownPressure(to) || link->FOrigStatus == esClosed ||
            to.FOrigStatus == esClosed)
          continue;
        const auto* controller = dynamic_cast<const TControllerLink*>(link);
        if (controller && !isThroughControllers) continue;
        if (controller && !controller->HasDirection() && link->FSupplyNode != &from)
          link->SwapNodes(true);
        const bool isOpen = !controller || (link->FSupplyNode == &from && controller->PassesRest());
        if (!isOpen) continue;
        to.RestBeside(from);
        if (controller) to.FState.StagnationPressure -= controller->DropAtRest();
        to.FHasPressure = true;
        reached.push_back(&to);
        starts.push_back(&to);
      }
    }
  }
  for (TResistancePipe* link : FIdleLinks) link->UpdateWeight();
}

void TSolveRun::AssignIdleLinks() {
  for (TResistancePipe* link : FIdleLinks)
    if (link->FSupplyNode->FHasPressure || link->FDemandNode->FHasPressure)
      link->AssignDefaultResults(RowOf(*link));
}

void TSolveRun::AssignIdleNodes() {
  for (const TResistancePipe* link : FIdleLinks)
    for (const TBaseNode* node : {link->FSupplyNode, link->FDemandNode})
      if (node->FHasPressure && node->FAttachedPipes.empty() && node->HasOwnResults())
        node->AssignRestResults(RowOf(*node));
}
