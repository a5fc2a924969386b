// The node of an element that a link will stand for. It only has something
// to say when the element takes no part: there is an outlet as well as an inlet, and nothing of an
// earlier calculation may be left at either.
#pragma once

#include "solver/SolverNodeU.h"

class TInlineNode final : public TBaseNode {
 public:
  using TBaseNode::TBaseNode;
  void AssignDefaultResults(const TElementRow& element) override;
};
