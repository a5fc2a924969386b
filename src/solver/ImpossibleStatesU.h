// What no fluid can be once a network has settled: below absolute zero, frozen, without pressure or
// hotter than any pipe stands. Mostly heat that finds no way out has made it so.
#pragma once

#include <vector>

#include "solver/FlowOrderU.h"
#include "solver/SolverServerU.h"

// The first ones that the fluid gets to come first.
std::vector<TSolveError> FindImpossibleStates(const TFlowOrder& order, bool hasSettled);
// A closed circuit that is given more heat than is taken from it never stops growing warmer. Where
// that is decided it gets a warning.
std::vector<TSolveError> FindUnbalancedHeat(const TSolverNetwork& network);
