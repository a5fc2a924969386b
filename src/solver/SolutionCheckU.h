// What must be true of every network that is called solved. That nothing changes any more from one
// iteration to the next says little about whether the result can be, so it is asked these questions
// before anybody sees it.
#pragma once

#include <span>
#include <vector>

#include "solver/SolverServerU.h"

class TResistancePipe;
class TSolveContext;
class TSolverNetwork;

// Pa by which the pressures at the ends of a link may miss its loss.
double AllowedPressureError(const TResistancePipe& link, const TSolveOptions& options);

// Those of the idle links that would carry a flow if they were open.
std::vector<TResistancePipe*> FindShutWays(const TSolverNetwork& network,
                                           std::span<TResistancePipe* const> idleLinks,
                                           const TSolveContext& context);

// Of the flows and pressures as they are, with the losses that belong to them, and of the links
// that were taken out because nothing flows there: for each question the element that fails it
// most.
std::vector<TSolver::TFlaw> FindFlaws(const TSolverNetwork& network,
                                      std::span<TResistancePipe* const> idleLinks,
                                      const TSolveContext& context);
