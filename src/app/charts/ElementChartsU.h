// All charts of an element: the curves of its equipment with the point at which it works, and what
// the last calculation tells (document/ElementChartsU.h).
#pragma once

#include "document/ElementChartsU.h"

std::vector<TElementChart> ChartsOfElement(TDocument& document, int id);
