// The solver knows pipes and boundaries. Every other kind of element enters through a table that
// start-up hands over: which node stands for it, and what takes that node's place in the equations.
#pragma once

#include <span>

class TBaseNode;
class TElementRow;
class TSolverNetwork;

struct TElementModel {
  int FirstKind = 0;
  int LastKind = 0;  // inclusive

  // Makes and initialises the node; it is not yet in the working list. Null: a plain node.
  TBaseNode* (*CreateNode)(TSolverNetwork&, const TElementRow&) = nullptr;
  // Replaces the node by links, and enters them in the network's lists. Null: it stays a node.
  // Links made from an element carry its pressure-loss script, when it has one.
  void (*Decompose)(TSolverNetwork&, TBaseNode&) = nullptr;
  // Replaces the node by a pair of boundaries, after the fluids are known and the separate parts of
  // the network were found.
  void (*DecomposePair)(TSolverNetwork&, TBaseNode&) = nullptr;
  // As DecomposePair, once the flows of a first solution are known.
  void (*DecomposeLate)(TSolverNetwork&, TBaseNode&) = nullptr;
};

using TElementModels = std::span<const TElementModel>;
const TElementModel* FindElementModel(TElementModels models, int kind);
