#include "solver/InlineNodeU.h"

#include "network/ElementU.h"
#include "solver/PassageResultsU.h"

void TInlineNode::AssignDefaultResults(const TElementRow& element) {
  const TPassageEnd end = EndAtRest(0);
  end.Write(element, false);
  end.Write(element, true);
  element.SetFloats({fmPressureLoss, fmStaticPressureLoss, fmStagnationPressureLoss,
                     fmCalculatedSize, fmResultKValue, fmEquivalentLength},
                    0);
  TBaseNode::AssignDefaultResults(element);
}
