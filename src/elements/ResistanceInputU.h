// What the correlations of GeneralResistanceU want to know about a link.
#pragma once

#include "losses/GeneralResistanceU.h"

class TBaseNode;
class TResistancePipe;

TResistanceInput ResistanceInputOf(const TResistancePipe& link, double quantity = 1);
// The pipe at one end of a link; null when another element is there.
const TResistancePipe* PipeAt(const TResistancePipe& link, const TBaseNode& end);
// Of a loss in velocity heads of the pipe that brings the fluid; 0 when there is no flow.
double KOfPipeBefore(const TResistancePipe& link, double loss);
