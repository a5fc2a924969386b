// Scripts that a network carries for its elements: they give the pressure loss of user-defined
// resistances. Calculations know no script; whoever runs them implements this.
#pragma once

#include <functional>
#include <optional>
#include <span>

class TDocument;
class TSolverAbstractBase;

class TElementScripts {
 public:
  virtual ~TElementScripts() = default;

  // Before a calculation: compiles the scripts of these elements. False when they may not run, as
  // the user refused the scripts of this file; the network is not calculated then. While a script
  // runs it asks isStopped again and again.
  virtual bool Prepare(TDocument& document, std::span<const int> elementIds,
                       std::function<bool()> isStopped) = 0;
  // In Pa; nothing when the script leaves it to the element. An exception ends the calculation.
  virtual std::optional<double> GetPressureLoss(TDocument& document,
                                                TSolverAbstractBase& element) = 0;
  // After every calculation that Prepare let begin, failed ones included: adds what the scripts had
  // to say to the document's messages.
  virtual void Finish(TDocument& document) = 0;
};
