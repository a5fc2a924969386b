#include "solver/NetworkOrderU.h"

#include <algorithm>
#include <bit>
#include <cstdint>
#include <initializer_list>
#include <numeric>

#include "foundation/ElementKindsU.h"
#include "network/NetworkIntf.h"

namespace {

// Tells an element, with what is around it, from others.
using TMark = std::uint64_t;

TMark Mix(TMark a, TMark b) {
  a = (a ^ std::rotl(b, 31)) * 0x9e3779b97f4a7c15;
  return a ^ (a >> 29);
}

TMark BitsOf(double value) {
  return std::bit_cast<std::uint32_t>(float(value));
}

TMark MarkOf(const TElementRow& element, int trial, std::initializer_list<int> properties) {
  TMark mark = Mix(TMark(element.Kind()) + 1, TMark(trial) + 1);
  for (const int property : properties) mark = Mix(mark, BitsOf(element.Float(property)));
  return mark;
}

class TNetworkWalk {
 public:
  template <class TIds>
  TNetworkWalk(TNetwork& network, const TIds& nodes, const TIds& pipes, int trial)
      : FPlaces(MaxNodeId + 1, Nowhere) {
    for (const int id : nodes) AddNode(network.Row(id), trial);
    for (const int id : pipes) AddPipe(network.Row(id), trial);
    // Further away it only matters to what is the same all around.
    constexpr int surroundings = 8;
    for (int round = 0; round < surroundings; ++round) LookAround();
    for (TWay& way : FWays) way.Mark = Mix(way.Mark, FNodes[way.To].Mark);
    std::ranges::stable_sort(FWays, {},
                             [](const TWay& way) { return std::pair(way.From, way.Mark); });
  }

  std::vector<TNetworkOrder> Orders() {
    std::vector<int> starts(FNodes.size());
    std::iota(starts.begin(), starts.end(), 0);
    std::ranges::stable_sort(starts, {}, [this](int node) {
      return std::pair(!FNodes[node].IsSource, FNodes[node].Mark);
    });
    std::vector<TNetworkOrder> orders;
    TNetworkOrder alone;
    for (const int start : starts) {
      if (FNodes[start].IsReached) continue;
      TNetworkOrder part;
      FReached.clear();
      Reach(start);
      for (size_t i = 0; i < FReached.size(); ++i) Leave(FReached[i], part);
      if (part.Pipes.empty()) {
        alone.Nodes.push_back(FNodes[start].Id);
      } else {
        orders.push_back(std::move(part));
      }
    }
    // Those that lack an end.
    for (size_t i = 0; i < FPipes.size(); ++i) Take(int(i), alone);
    if (!alone.Nodes.empty() || !alone.Pipes.empty()) orders.push_back(std::move(alone));
    return orders;
  }

 private:
  static constexpr int Nowhere = -1;
  struct TNode {
    int Id = 0;
    int ExitPipe = 0;
    bool IsSource = false;
    bool IsReached = false;
    TMark Mark = 0;
  };
  struct TPipe {
    int Id = 0;
    bool IsTaken = false;
  };
  struct TWay {
    int From = 0;  // places in FNodes
    int To = 0;
    int Pipe = 0;
    TMark Mark = 0;
  };

  void AddNode(const TElementRow& element, int trial) {
    const int kind = element.Kind();
    const bool isBoundary = ElementGroup(kind) == egBoundaries;
    const bool isOfFlow = kind == ekFlowController || kind == ekFlowControlValve;
    const int given = kind == ekKnownFlow ? fmBoundaryFlow
                      : isBoundary        ? fmBoundaryPressure
                      : isOfFlow          ? fmSelectionDesignFlow
                                          : fmComponentDesignPressure;
    // There stands a result of tees and crosses, which would lead to another order the next time.
    const bool isGiven = kind != ekTee && kind != ekWye && kind != ekCross;
    const TMark mark = MarkOf(element, trial, {fmElevation});
    FPlaces[element.Id()] = int(FNodes.size());
    FNodes.push_back({.Id = element.Id(),
                      .ExitPipe = element.Integer(fmDirectionalExitPipeNumber),
                      .IsSource = isBoundary && kind != ekKnownFlow,
                      .Mark = Mix(mark, BitsOf(isGiven ? element.Float(given) : 0))});
  }
  void AddPipe(const TElementRow& element, int trial) {
    const int number = int(FPipes.size());
    FPipes.push_back({element.Id()});
    const int start = PlaceOf(element.Integer(fmPipeNode1));
    const int end = PlaceOf(element.Integer(fmPipeNode2));
    if (start == Nowhere || end == Nowhere) return;
    const TMark mark = MarkOf(element, trial, {fmPipeLength, fmPipeDiameter, fmPipeRoughness});
    const auto join = [&](int from, int to) {
      const auto leads = [&](int node) { return TMark(FNodes[node].ExitPipe == element.Id()); };
      FWays.push_back({from, to, number, Mix(mark, 2 * leads(from) + leads(to))});
    };
    join(start, end);
    join(end, start);
  }
  int PlaceOf(int id) const { return id > 0 && id <= MaxNodeId ? FPlaces[id] : Nowhere; }

  // Each element learns what its neighbours know.
  void LookAround() {
    std::vector<TMark> around(FNodes.size());
    for (const TWay& way : FWays) around[way.From] += Mix(way.Mark, FNodes[way.To].Mark);
    for (size_t i = 0; i < FNodes.size(); ++i) FNodes[i].Mark = Mix(FNodes[i].Mark, around[i]);
  }

  void Reach(int node) {
    if (FNodes[node].IsReached) return;
    FNodes[node].IsReached = true;
    FReached.push_back(node);
  }
  void Leave(int node, TNetworkOrder& part) {
    part.Nodes.push_back(FNodes[node].Id);
    for (auto way = std::ranges::lower_bound(FWays, node, {}, &TWay::From);
         way != FWays.end() && way->From == node; ++way) {
      Take(way->Pipe, part);
      Reach(way->To);
    }
  }
  void Take(int pipe, TNetworkOrder& part) {
    if (FPipes[pipe].IsTaken) return;
    FPipes[pipe].IsTaken = true;
    part.Pipes.push_back(FPipes[pipe].Id);
  }

  std::vector<int> FPlaces;  // by id
  std::vector<TNode> FNodes;
  std::vector<TPipe> FPipes;
  std::vector<TWay> FWays;
  std::vector<int> FReached;  // of the present part
};

}  // namespace

std::vector<TNetworkOrder> FindNetworkOrders(TNetwork& network) {
  constexpr int firstTrial = 1;
  return TNetworkWalk(network, network.GetNodeNumbers(), network.GetPipeNumbers(), firstTrial)
      .Orders();
}

TNetworkOrder FindNetworkOrder(TNetwork& network, const TNetworkOrder& part, int trial) {
  return TNetworkWalk(network, part.Nodes, part.Pipes, trial).Orders().front();
}
