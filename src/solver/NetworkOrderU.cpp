#include "solver/NetworkOrderU.h"

#include <algorithm>
#include <bit>
#include <cstdint>
#include <initializer_list>
#include <numeric>
#include <optional>
#include <span>
#include <tuple>
#include <utility>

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
  TNetworkWalk(TNetwork& network, std::span<const int> nodes, std::span<const int> pipes, int trial)
      : FPlaces(MaxNodeId + 1, Nowhere), FJoined(MaxNodeId + 1) {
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
    std::vector<int> orderOf(MaxNodeId + 1, Nowhere);  // by the first of what hangs together
    TNetworkOrder alone;
    for (const int start : starts) {
      if (FNodes[start].IsReached) continue;
      if (!FNodes[start].HasPipe) {
        alone.Nodes.push_back(FNodes[start].Id);
        continue;
      }
      // What has a vessel in common is solved together, one after the other.
      int& order = orderOf[FJoined.FirstOf(FNodes[start].Id)];
      if (order == Nowhere) {
        order = int(orders.size());
        orders.emplace_back();
      }
      TakeFrom(start, orders[order]);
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
    bool HasPipe = false;
    bool IsReached = false;
    float Pressure = 0;
    TMark Mark = 0;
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
    FPipes.push_back(element.Id());
    const int first = element.Integer(fmPipeNode1), second = element.Integer(fmPipeNode2);
    if (PlaceOf(first) == Nowhere || PlaceOf(second) == Nowhere) return;
    FJoined.Join(first, second);
    const int start = EndAt(PlaceOf(first)), end = EndAt(PlaceOf(second));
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

  // All that is reached from there.
  void TakeFrom(int start, TNetworkOrder& part) {
    std::vector<int> reached{start};
    FNodes[start].IsReached = true;
    for (size_t i = 0; i < reached.size(); ++i) {
      const int node = reached[i];
      // A vessel has several ends.
      const int id = FNodes[node].Id;
      if (std::exchange(FPlaces[id], Nowhere) != Nowhere) part.Nodes.push_back(id);
      for (auto way = std::ranges::lower_bound(FWays, node, {}, &TWay::From);
           way != FWays.end() && way->From == node; ++way) {
        Take(way->Pipe, part);
        if (!std::exchange(FNodes[way->To].IsReached, true)) reached.push_back(way->To);
      }
    }
  }
  void Take(int pipe, TNetworkOrder& part) {
    if (const int id = std::exchange(FPipes[pipe], 0)) part.Pipes.push_back(id);
  }

  std::vector<int> FPlaces;  // by id
  std::vector<TNode> FNodes;
  std::vector<int> FPipes;  // ids, or 0 once they are taken
  std::vector<TWay> FWays;
  TJoinedGroups FJoined;  // by id of the nodes
};

}  // namespace

std::vector<TNetworkOrder> FindNetworkOrders(TNetwork& network) {
  return TNetworkWalk(network, network.GetNodeNumbers(), network.GetPipeNumbers(), FirstTrial)
      .Orders();
}

TNetworkOrder FindNetworkOrder(TNetwork& network, const TNetworkOrder& part, int trial) {
  return TNetworkWalk(network, part.Nodes, part.Pipes, trial).Orders().front();
}
