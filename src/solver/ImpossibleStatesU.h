// What no fluid can be once a network has settled: below absolute zero, frozen, without pressure or
// hotter than any pipe stands. Mostly heat that finds no way out has made it so.
#pragma once

#include <QString>
#include <functional>
#include <set>

#include "solver/FlowOrderU.h"
#include "solver/SolverNetworkU.h"

class TImpossibleStates {
 public:
  using TReport = std::function<void(int error, int elementId, const QString& reason)>;
  // The first ones that the fluid gets to are reported first.
  TImpossibleStates(const TSolverNetwork& network, const TFlowOrder& order, bool hasSettled,
                    TReport report)
      : FNetwork(network), FOrder(order), FHasSettled(hasSettled), FReport(std::move(report)) {}

  void Report() const;
  // Heat that finds no way out of a ring warms it without end: names what brings most of it, and
  // returns the parts of the network where it is so.
  std::set<int> ReportEndlessHeat() const;
  // A closed circuit that is given more heat than is taken from it never stops growing warmer.
  void ReportUnbalancedHeat() const;

 private:
  const TSolverNetwork& FNetwork;
  const TFlowOrder& FOrder;
  const bool FHasSettled;
  const TReport FReport;
};
