// What a pipe needs beyond its geometry when it carries gas, two phases, slurry or pulp, or
// exchanges heat. Most pipes of large networks carry a liquid and have none.
#pragma once

#include "solver/PhysicalPipeU.h"

struct TPhysicalPipe::TSpecialState {
  TPipeSurroundings Surroundings;
  THeatResult Heat;
  TPipeProfile Profile;

  // Of gas and liquid together, each time anew.
  struct TPhases {
    double VaporToLiquidMass = 0;
    TFlowPattern FlowPattern = TFlowPattern::Homogeneous;
    double RisingDensity = 0;  // of the column, where the gas outruns the liquid
    bool IsChoked = false;
    bool ExpandsOutside = false;  // as pressures limit the flow to that
    double CondensingWay = 0;     // of a gas; 0 where nothing condenses
  };
  TPhases Phases;

  // The solids as they came from the supply node, with what was derived from their sizes.
  TSlurrySolid Solid;
  TSlurryLossResult Slurry;
};
