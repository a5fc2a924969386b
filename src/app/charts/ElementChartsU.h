// All charts of an element: the curves of its equipment with the point at which it works, and what
// the last calculation tells (document/ResultChartsU.h).
#pragma once

#include "document/ResultChartsU.h"

std::vector<TElementChart> ChartsOfElement(TDocument& document, int id);
