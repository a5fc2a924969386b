// The smallest part of a random network that still fails, which mostly shows why.
#pragma once

#include <array>
#include <cstdio>
#include <functional>

#include "document/NetworkLaws.h"
#include "document/RandomNetworks.h"
#include "foundation/ElementKindsU.h"

enum class TFailure { None, NotConverged, OtherResult, OtherFlows, BrokenLaw };

// What a network does in one of several drawings, and in which.
struct TFailedDrawings {
  TFailure Failure = TFailure::None;
  std::array<unsigned, 2> Orders = {};  // one that differs from it, where there is one, and its own
};

inline TFailedDrawings FindFailure(const TDraft& draft, unsigned firstOrder) {
  // Without that, they only differ where the solver has two elements to choose from.
  const unsigned drawings = qEnvironmentVariableIsSet("RIVULET_SHAKE") ? 12 : 2;
  TFailedDrawings found;
  TDrawn first(draft, firstOrder);
  if (first.Result() == crSolved && TNetworkLaws(draft, first).Broken())
    return {TFailure::BrokenLaw, {firstOrder, firstOrder}};
  const std::vector<double> flows = first.Flows();
  unsigned converged = firstOrder;
  for (unsigned order = firstOrder; order < firstOrder + drawings; ++order) {
    TDrawn drawn(draft, order);
    const auto fail = [&](TFailure failure) { found = {failure, {firstOrder, order}}; };
    if (drawn.Result() == ceNotConverged)
      return {TFailure::NotConverged, {order == firstOrder ? order : converged, order}};
    converged = order;
    if (found.Failure != TFailure::None) continue;
    if (drawn.Result() != first.Result()) {
      fail(TFailure::OtherResult);
    } else if (drawn.Result() == crSolved && LargestDifference(flows, drawn.Flows()) > 1e-3 &&
               !drawn.IsBlocked()) {
      fail(TFailure::OtherFlows);
    }
  }
  return found;
}

class TSmallestNetwork {
 public:
  TSmallestNetwork(TDraft draft, std::function<bool(const TDraft&)> fails)
      : FDraft(std::move(draft)), FFails(std::move(fails)) {
    while (DropPipes() || MakeNodesPlain()) {
    }
  }

  const TDraft& Draft() const { return FDraft; }

 private:
  static constexpr int Plain = ekConnector;

  static int PipesAt(const TDraft& draft, int node) {
    return int(std::ranges::count_if(draft.Pipes, [node](const TDraft::TPipe& pipe) {
      return pipe.From == node || pipe.To == node;
    }));
  }
  static void MakePlain(TDraft::TNode& node) {
    TPropertyValues place{{fmElevationUnit, utMetre}};
    for (const auto& [id, value] : node.Values)
      if (id == fmElevation) place = place + TPropertyValues{{id, value}};
    node = {Plain, place};
  }

  static TDraft Without(const TDraft& draft, int pipe) {
    TDraft rest = draft;
    rest.Pipes.erase(rest.Pipes.begin() + pipe);
    for (size_t i = 0; i < rest.Nodes.size(); ++i) {
      TDraft::TNode& node = rest.Nodes[i];
      const bool hasLostOne = PipesAt(rest, int(i)) != PipesAt(draft, int(i));
      if (hasLostOne && node.Kind / 100 != egBoundaries) MakePlain(node);
      for (int* exit : {&node.ExitPipe, &node.StraightPipe})
        if (*exit > pipe) --*exit;
    }
    // What no pipe leads to any more is left out.
    for (int i = int(rest.Nodes.size()) - 1; i >= 0; --i) {
      if (PipesAt(rest, i) > 0) continue;
      rest.Nodes.erase(rest.Nodes.begin() + i);
      for (TDraft::TPipe& other : rest.Pipes)
        for (int* end : {&other.From, &other.To})
          if (*end > i) --*end;
    }
    return rest;
  }

  bool Take(const TDraft& draft) {
    if (draft.Pipes.empty() || !FFails(draft)) return false;
    FDraft = draft;
    return true;
  }
  bool DropPipes() {
    bool hasChanged = false;
    for (int i = int(FDraft.Pipes.size()) - 1; i >= 0; --i)
      if (i < int(FDraft.Pipes.size()) && Take(Without(FDraft, i))) hasChanged = true;
    return hasChanged;
  }
  bool MakeNodesPlain() {
    bool hasChanged = false;
    for (size_t i = 0; i < FDraft.Nodes.size(); ++i) {
      const int kind = FDraft.Nodes[i].Kind;
      if (kind == Plain || kind == ekKnownPressure) continue;
      TDraft simpler = FDraft;
      MakePlain(simpler.Nodes[i]);
      if (Take(simpler)) hasChanged = true;
    }
    return hasChanged;
  }

  TDraft FDraft;
  std::function<bool(const TDraft&)> FFails;
};

inline void PrintSmallest(const TDraft& draft, unsigned firstOrder) {
  const TFailure failure = FindFailure(draft, firstOrder).Failure;
  if (failure == TFailure::None) return;
  const TSmallestNetwork smallest(draft, [&](const TDraft& smaller) {
    return FindFailure(smaller, firstOrder).Failure == failure;
  });
  const TFailedDrawings failed = FindFailure(smallest.Draft(), firstOrder);
  const std::set<unsigned> orders(failed.Orders.begin(), failed.Orders.end());
  for (const unsigned order : orders) {
    TDrawn drawn(smallest.Draft(), order);
    std::printf("Drawn in order %u, result %d\n", order, drawn.Result());
    for (size_t i = 0; i < smallest.Draft().Nodes.size(); ++i) {
      const TElementRow node = drawn.Node(i);
      std::printf("  node %zu, kind %d: %.5g bar, behind %.5g, warnings %s\n", i, node.Kind(),
                  node.Float(fmStagnationPressure) / 1e5, node.Float(fmOutStagnationPressure) / 1e5,
                  qPrintable(node.Text(fmComponentWarnings)));
    }
    const std::vector<double> flows = drawn.Flows();
    for (size_t i = 0; i < flows.size(); ++i) {
      const TDraft::TPipe& pipe = smallest.Draft().Pipes[i];
      std::printf("  pipe %d-%d, %.0f m of %.0f mm: %.6g kg/s, warnings %s\n", pipe.From, pipe.To,
                  pipe.Length, pipe.Bore, flows[i],
                  qPrintable(drawn.Pipe(i).Text(fmComponentWarnings)));
    }
  }
}
