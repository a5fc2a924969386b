// What goes round and round in a circuit takes as many iterations to become what enters it as there
// are rounds, and each changes so little that it seems to have settled long before. But every node
// holds a sum of what arrives, so a single iteration tells what each circle will hold in the end.
#pragma once

#include <Eigen/Dense>
#include <vector>

#include "solver/FlowOrderU.h"
#include "solver/SolverMixtureU.h"

class TCircles {
 public:
  explicit TCircles(const TFlowOrder& order) : FOrder(order) {}
  // Before and after a pass along the flows.
  void Begin();
  void End();

 private:
  struct TStart {
    TBaseNode* Node = nullptr;
    // What left it before it was known what arrives.
    TFluidShares Shares;
    double Temperature = 0;
    bool HasOwnTemperature = false;
  };
  void SettleFluids();
  void SettleTemperatures();
  // How much of a change at one start (column) comes round to another (row), if so much of it
  // passes each link.
  template <class TPassing>
  Eigen::MatrixXd Returns(const TPassing& passing) const;

  const TFlowOrder& FOrder;
  std::vector<TStart> FStarts;
};
