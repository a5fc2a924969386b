// What the correlations of GeneralResistanceU want to know about a link.
#pragma once

#include "losses/GeneralResistanceU.h"

class TResistancePipe;

TResistanceInput ResistanceInputOf(const TResistancePipe& link, double quantity = 1);
