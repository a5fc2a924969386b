// The kinds of element that the solver does not know by itself: fittings, restrictions, valves,
// pumps, vessels. Each family has a file of its own; start-up hands the whole table to the solver.
#pragma once

#include "solver/ElementModelU.h"

TElementModels ElementModels();
