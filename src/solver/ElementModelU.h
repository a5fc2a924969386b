// The solver knows pipes and boundaries. Every other kind of element enters through a table that
// start-up hands over: which node stands for it, and what takes that node's place in the equations.
#pragma once

#include <span>

#include "solver/InlineNodeU.h"
#include "solver/SolverNetworkU.h"

class TElementRow;

// T::Replace(node, element, network) reads the element and takes the node's place.
template <class T>
void Replace(TSolverNetwork& network, TBaseNode& node, const TElementRow& element) {
  network.New<T>().Replace(node, element, network);
}
template <class T>
TBaseNode* CreateElementNode(TSolverNetwork& network, const TElementRow& element) {
  T& node = network.New<T>();
  node.Init(element);
  return &node;
}

// Most elements are one class of link that reads what it needs from the element's row:
//
//   constexpr TElementModel Models[] = {LinkModel<TVirtualBend>(ekBend, ekBend), ...};
//
// What becomes of it during a solve (closing, choking, lifting, its results) the solver asks the
// link itself, see SolverLinkU.h. There is no list to enter it in.
struct TElementModel {
  int FirstKind = 0;
  int LastKind = 0;  // inclusive

  // Makes and initialises the node; it is not yet in the working list.
  TBaseNode* (*CreateNode)(TSolverNetwork&, const TElementRow&) = nullptr;
  // Replaces the node by links. Null: it stays a node. Links made from an element carry its
  // pressure-loss script, when it has one.
  using TDecompose = void (*)(TSolverNetwork&, TBaseNode&, const TElementRow&);
  TDecompose Decompose = nullptr;
  // The same after the fluids are known and the separate parts of the network were found.
  TDecompose DecomposeFilled = nullptr;

  // The numbers that only this kind reports. Elements share their places with others, so nobody
  // else may clear what the last calculation left there.
  std::span<const int> Results = {};
};

// A link between the two pipes of the element.
constexpr TElementModel InlineModel(int firstKind, int lastKind,
                                    TElementModel::TDecompose decompose,
                                    std::span<const int> results = {}) {
  return {.FirstKind = firstKind,
          .LastKind = lastKind,
          .CreateNode = CreateElementNode<TInlineNode>,
          .Decompose = decompose,
          .Results = results};
}
template <class T>
constexpr TElementModel LinkModel(int firstKind, int lastKind, std::span<const int> results = {}) {
  return InlineModel(firstKind, lastKind, Replace<T>, results);
}
// A node with properties of its own.
template <class T>
constexpr TElementModel NodeModel(int firstKind, int lastKind, std::span<const int> results = {}) {
  return {.FirstKind = firstKind,
          .LastKind = lastKind,
          .CreateNode = CreateElementNode<T>,
          .Results = results};
}

using TElementModels = std::span<const TElementModel>;
const TElementModel* FindElementModel(TElementModels models, int kind);
