// How far the solve of one part of the network has come. No link joins it with the other parts, so
// each goes at its own pace (FSubnetNumber says where an object belongs).
#pragma once

#include <limits>

class TBaseNode;

struct TNetworkPart {
  bool IsSolved = false;   // and stays as it is, however long the others take
  bool HasFailed = false;  // the present test of convergence
  bool IsRough = false;    // it converged, but only by the wider tolerances
  double LargestFlow = 0;

  // Carries only gas, so that the equations know half the squares of its pressures.
  bool IsGas = false;
  // Of the changes that the equations ask for, what it makes in this iteration: of all of them, of
  // what does not settle by whole steps, and of the flows.
  double Step = 1;
  const TBaseNode* LimitedBy = nullptr;  // to less than a whole step
  double SettlingShare = 1;
  double FlowStep = 1;
  // The iteration from which its flows go only part of the way.
  static constexpr int Never = std::numeric_limits<int>::max();
  int UnsettledSince = Never;
  // Whether the last change of its flows led back, if below 0, and in how many iterations it did.
  double Turn = 0;
  double Swings = 0;

  // When its links have changed, what the earlier ones showed tells nothing.
  void Restart() {
    IsGas = false;
    Step = SettlingShare = FlowStep = 1;
    UnsettledSince = Never;
    Swings = 0;
  }
};
