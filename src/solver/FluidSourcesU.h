// Which fluid each part of a network is full of when a solve begins, and how warm it is. From there
// on, the flows tell.
#pragma once

#include <vector>

#include "solver/BoundaryNodeU.h"

class TSolverNetwork;

// The boundaries that tell what flows where they belong.
class TFluidSources {
 public:
  void Add(const TBoundaryNode& boundary);
  // Null where none brings a fluid.
  const TBoundaryNode* Best() const;
  bool FeedGasIntoLiquid() const;
  double HighestPressure() const { return FHighestPressure; }  // known, Pa; 0 without one

 private:
  const TBoundaryNode* FInflow = nullptr;  // of anything but gas
  const TBoundaryNode* FGasInflow = nullptr;
  const TBoundaryNode* FPressure = nullptr;  // the highest that has a fluid
  double FHighestPressure = 0;
  double FEntering = 0, FLeaving = 0;  // of the set flows, kg/s
};

void FillFrom(const TBoundaryNode& source, TBaseNode& node);
// What stands before a relief device that stays shut came from its own vessel, whatever fluid
// others let into the same flare.
void FillBesideReliefDevices(const TSolverNetwork& network,
                             const std::vector<TFluidSources>& ofParts);
