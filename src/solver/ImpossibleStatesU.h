// What no fluid can be once a network has settled: below absolute zero, frozen, without pressure or
// hotter than any pipe stands. Mostly heat that finds no way out has made it so.
#pragma once

#include <optional>
#include <span>
#include <vector>

#include "solver/FlowOrderU.h"
#include "solver/SolverServerU.h"
#include "solver/TemperatureLevelsU.h"

// The first ones that the fluid gets to come first. Whatever circuits that boil dry end with comes
// of that.
std::vector<TSolveError> FindImpossibleStates(const TSolverNetwork& network,
                                              const TFlowOrder& order,
                                              std::span<const TDryCircuit> dry, bool hasSettled);
// Why a link is colder than anything can be, where it is not its own cooler: the temperature was
// entered, or the coolers of a closed circuit get too little flow, or its heaters give less.
std::optional<TSolveError> WhyCircuitIsTooCold(const TSolverNetwork& network,
                                               const TFlowOrder& order,
                                               const TResistancePipe& frozen);

// A closed circuit that is given more heat than is taken from it never stops growing warmer.
struct TUnbalancedCircuit {
  TBaseNode* Level = nullptr;  // where it keeps its temperature all the same
  double Excess = 0;           // W
  // Where exchangers take out what others put in: the fan, compressor or pump that warms it.
  const TResistancePipe* Machine = nullptr;
};
std::vector<TUnbalancedCircuit> FindUnbalancedCircuits(const TSolverNetwork& network);
