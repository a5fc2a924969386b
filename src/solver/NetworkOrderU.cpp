#include "solver/NetworkOrderU.h"

#include <algorithm>
#include <bit>
#include <cstdint>
#include <initializer_list>
#include <numeric>
#include <optional>
#include <tuple>

#include "foundation/ElementKindsU.h"
#include "foundation/JoinedGroupsU.h"
#include "foundation/UnitServerU.h"
#include "network/NetworkIntf.h"
#include "network/PipeRoutinesU.h"

namespace {

// Tells an element, with what is around it, from others.
using TMark = std::uint64_t;

constexpr int FirstTrial = 1;

TMark Mix(TMark a, TMark b) {
  a = (a ^ std::rotl(b, 31)) * 0x9e3779b97f4a7c15;
  return a ^ (a >> 29);
}

TMark BitsOf(double value) {
  return std::bit_cast<std::uint32_t>(float(value));
}

struct TInput {
  int Value = 0;
  int Unit = 0;
  int SiUnit = utMetre;  // where none is entered
};
constexpr TInput Elevation{fmElevation, fmElevationUnit};
constexpr TInput PipeLength{fmPipeLength, fmPipeLengthUnit};
constexpr TInput PipeRoughness{fmPipeRoughness, fmPipeRoughnessUnit};

// The pressure or flow that an element keeps. Others hold values there that nobody sees, and tees a
// result, which would lead to another order the next time.
std::optional<TInput> KeptBy(const TElementRow& element) {
  constexpr TInput setPressure{fmComponentDesignPressure, fmComponentDesignPressureUnit,
                               utPascalAbsolute};
  switch (element.Kind()) {
    case ekKnownFlow:
      return TInput{fmBoundaryFlow, fmBoundaryFlowUnit, utKilogramPerSecond};
    case ekKnownPressure:
    case ekAccumulator:
      return TInput{fmBoundaryPressure, fmBoundaryPressureUnit, utPascalAbsolute};
    case ekFlowController:
    case ekFlowControlValve:
      return TInput{fmSelectionDesignFlow, fmSelectionDesignFlowUnit, utKilogramPerSecond};
    case ekPressureReducer:
    case ekPressureSustainer:
    case ekDiffPressureController:
    case ekPressureControlValve:
    case ekReliefValve:
    case ekBurstingDisk:
      return setPressure;
    case ekGasRegulator:
      if (element.Integer(fmAutoSizeValveType) != 0) return {};  // it has another duty
      return setPressure;
    default:
      return {};
  }
}

// The same in all units.
TMark MarkOf(const TElementRow& element, const TInput& input) {
  return BitsOf(element.Float(input.Value) *
                AppUnitServer().GetUnitCF(element.Integer(input.Unit, input.SiUnit)));
}
TMark MarkOfKind(const TElementRow& element, int trial) {
  return Mix(TMark(element.Kind()) + 1, TMark(trial) + 1);
}

// Of a boundary, Pa, as far as it tells where the fluid comes from.
float EnteredPressure(const TElementRow& element) {
  constexpr double waterDensity = 1000, airPressure = 101325;
  if (element.Kind() != ekKnownPressure && element.Kind() != ekAccumulator) return 0;
  return float(AppUnitServer().CrossConvert(
      ugPressureHead, element.Integer(fmBoundaryPressureUnit, utPascalAbsolute), utPascalAbsolute,
      element.Float(fmBoundaryPressure), waterDensity, airPressure));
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
      return std::tuple(!FNodes[node].IsSource, -FNodes[node].Pressure, FNodes[node].Mark);
    });
    std::vector<TNetworkOrder> orders;
    std::vector<std::vector<int>> vessels;  // of each, by id
    TNetworkOrder alone;
    for (const int start : starts) {
      if (FNodes[start].IsReached) continue;
      TNetworkOrder part;
      FReached.clear();
      Reach(start);
      for (size_t i = 0; i < FReached.size(); ++i) Leave(FReached[i], part);
      if (part.Pipes.empty()) {
        alone.Nodes.push_back(FNodes[start].Id);
        continue;
      }
      orders.push_back(std::move(part));
      vessels.emplace_back();
      for (const int node : FReached)
        if (FNodes[node].IsSource) vessels.back().push_back(FNodes[node].Id);
    }
    JoinAtVessels(orders, vessels);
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
    bool HasPipe = false;
    bool IsReached = false;
    float Pressure = 0;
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
    TMark mark = Mix(MarkOfKind(element, trial), MarkOf(element, Elevation));
    if (const std::optional<TInput> kept = KeptBy(element))
      mark = Mix(mark, MarkOf(element, *kept));
    FPlaces[element.Id()] = int(FNodes.size());
    FNodes.push_back(
        {.Id = element.Id(),
         .ExitPipe = HasExitPipe(kind) ? element.Integer(fmDirectionalExitPipeNumber) : 0,
         .IsSource = ElementGroup(kind) == egBoundaries && kind != ekKnownFlow,
         .Pressure = trial == FirstTrial ? EnteredPressure(element) : 0,
         .Mark = mark});
  }
  void AddPipe(const TElementRow& element, int trial) {
    const int number = int(FPipes.size());
    FPipes.push_back({element.Id()});
    int start = PlaceOf(element.Integer(fmPipeNode1));
    int end = PlaceOf(element.Integer(fmPipeNode2));
    if (start == Nowhere || end == Nowhere) return;
    for (int* place : {&start, &end}) *place = EndAt(*place);
    TMark mark = Mix(MarkOfKind(element, trial), BitsOf(GetPipeHydraulicDiameter(element)));
    for (const TInput& input : {PipeLength, PipeRoughness})
      mark = Mix(mark, MarkOf(element, input));
    const auto join = [&](int from, int to) {
      const auto leads = [&](int node) { return TMark(FNodes[node].ExitPipe == element.Id()); };
      FWays.push_back({from, to, number, Mix(mark, 2 * leads(from) + leads(to))});
    };
    join(start, end);
    join(end, start);
  }
  int PlaceOf(int id) const { return id > 0 && id <= MaxNodeId ? FPlaces[id] : Nowhere; }

  // What has a vessel in common is solved together, one after the other.
  static void JoinAtVessels(std::vector<TNetworkOrder>& orders,
                            const std::vector<std::vector<int>>& vessels) {
    TJoinedGroups joined(int(orders.size()));
    std::vector<int> ofVessels(MaxNodeId + 1, Nowhere);
    for (int i = 0; i < int(orders.size()); ++i)
      for (const int id : vessels[i]) {
        if (ofVessels[id] == Nowhere) ofVessels[id] = i;
        joined.Join(ofVessels[id], i);
      }
    const auto append = [](std::vector<int>& all, std::vector<int>& more) {
      all.insert(all.end(), more.begin(), more.end());
      more.clear();
    };
    for (int i = 0; i < int(orders.size()); ++i) {
      const int first = joined.FirstOf(i);
      if (first == i) continue;
      append(orders[first].Nodes, orders[i].Nodes);
      append(orders[first].Pipes, orders[i].Pipes);
    }
    std::erase_if(orders, [](const TNetworkOrder& order) { return order.Pipes.empty(); });
  }

  // What stands at a vessel goes on alike, whatever else is joined to it. So each of its pipes has
  // an end of its own there.
  int EndAt(int place) {
    if (FNodes[place].IsSource && FNodes[place].HasPipe) {
      FNodes.push_back(FNodes[place]);
      return int(FNodes.size()) - 1;
    }
    FNodes[place].HasPipe = true;
    return place;
  }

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
    // A vessel has several ends.
    int& place = FPlaces[FNodes[node].Id];
    if (place != Nowhere) part.Nodes.push_back(FNodes[node].Id);
    place = Nowhere;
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
  return TNetworkWalk(network, network.GetNodeNumbers(), network.GetPipeNumbers(), FirstTrial)
      .Orders();
}

TNetworkOrder FindNetworkOrder(TNetwork& network, const TNetworkOrder& part, int trial) {
  return TNetworkWalk(network, part.Nodes, part.Pipes, trial).Orders().front();
}
