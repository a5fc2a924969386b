// What a pipe needs beyond its geometry when it carries gas, two phases, slurry or pulp, or
// exchanges heat. Most pipes of large networks carry a liquid and have none.
#pragma once

#include "solver/PhysicalPipeU.h"

struct TPhysicalPipe::TSpecialState {
  TPipeSurroundings Surroundings;
  THeatResult Heat;
  double VaporToLiquidMass = 0;

  TPipeProfile Profile;

  TFlowPattern FlowPattern = TFlowPattern::Homogeneous;
  bool TwoPhaseIncrementalOK = true;
  double LiquidHoldup = 0;
  double LiquidVelocity = 0;  // superficial, at the inlet
  double GasVelocity = 0;

  // The solids as they came from the supply node, with what was derived from their sizes.
  TSlurrySolid Solid;
  TSlurryLossResult Slurry;
};
