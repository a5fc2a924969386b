// The few types that the links of a network and the correlations share.
#pragma once

#include "physprops/PropertyCodesU.h"

enum class TSonicState {
  ssBelowSonic,
  ssUpstreamSonic,
  ssPipeForceDuxbury,
  ssBoundaryForceSonic,
  ssSonicFixedFlow,
  ssSonicNoConverge,
  ssSonicCanConverge,
  ssSizeChangeChoked,
  ssControlValveChoked
};

enum class TPipeOrientation { poHorizontal, poVerticalDown, poVerticalUp, poSlopeDown, poSlopeUp };

// How a pipe or element exchanges heat, as users choose it.
enum THeatLossModel : int {
  hlNone = 0,
  hlTemperatureChange = 1,
  hlFixedHeat = 2,
  hlExposed = 3,  // in the air
  hlAdiabatic = 4,
  hlBuried = 5
};
// With the surroundings, whose temperature no fluid gets past.
constexpr bool ExchangesHeat(int heatLossModel) {
  return heatLossModel == hlExposed || heatLossModel == hlBuried;
}

enum TFrictionModel : int {
  fmoMoody = 0,
  fmoHazenWilliams = 1,
  fmoFixedFactor = 2,
  fmoShellMit = 3
};
