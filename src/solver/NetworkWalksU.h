// Ways through the network of a solve. Whoever asks says where a walk begins and which links it may
// pass; what it finds lies in the order of the internal numbers, which have to be those of the
// places in the working list.
#pragma once

#include <functional>
#include <vector>

#include "solver/SolverLinkU.h"

class TSolverNetwork;

// The walk itself: goes on from the nodes that have been reached, the first ones first, through all
// links that may be passed, and adds those behind them that enter(node) takes.
template <class TPass, class TEnter>
void WalkOn(std::vector<TBaseNode*>& reached, const TPass& mayPass, const TEnter& enter) {
  for (size_t i = 0; i < reached.size(); ++i) {
    const TBaseNode& from = *reached[i];
    for (const TResistancePipe* pipe : from.FAttachedPipes) {
      if (!mayPass(*pipe, from)) continue;
      TBaseNode* next = pipe->FSupplyNode == &from ? pipe->FDemandNode : pipe->FSupplyNode;
      if (enter(*next)) reached.push_back(next);
    }
  }
}

// From which end, too.
using TMayPass = std::function<bool(const TResistancePipe&, const TBaseNode& from)>;

// Of all nodes, whether they are reached from where it starts.
std::vector<char> SpreadFrom(const TSolverNetwork& network,
                             const std::function<bool(const TBaseNode&)>& startsAt,
                             const TMayPass& mayPass);
// From a node that takes no part in the equations nothing is reached.
std::vector<char> SpreadFrom(const TSolverNetwork& network, const TBaseNode& start,
                             const TMayPass& mayPass);

// What hangs together is one place.
struct TPlaces {
  std::vector<int> OfNodes;
  int Count = 0;

  int Of(const TBaseNode& node) const { return OfNodes[node.FInternalNumber]; }
};
// Of the network that no link joins but those that are left out. Numbers the nodes anew.
TPlaces FindPlaces(const TSolverNetwork& network,
                   const std::function<bool(const TResistancePipe&)>& isLeftOut = {});

// Relief devices are about to lift or closed by themselves.
bool IsShut(const TResistancePipe& pipe);

// For SpreadFrom: through all that does not pass a set flow or none.
bool FollowsPressures(const TResistancePipe& pipe, const TBaseNode& from);
// Likewise, never against what lets nothing back.
bool FollowsDirections(const TResistancePipe& pipe, const TBaseNode& from);
