// What the correlations of GeneralResistanceU want to know about a link.
#pragma once

#include "losses/GeneralResistanceU.h"

class TBaseNode;
class TResistancePipe;

TResistanceInput ResistanceInputOf(const TResistancePipe& link, double quantity = 1);
// The pipe at one end of a link; null when another element is there.
const TResistancePipe* PipeAt(const TResistancePipe& link, const TBaseNode& end);
