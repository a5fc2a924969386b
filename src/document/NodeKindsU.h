// Junctions follow the number of their pipes: an open end that gets a second pipe becomes a bend, a
// bend with a third one a tee, and back again.
#pragma once

#include "network/NetworkIntf.h"

// Gives the node the kind that fits its pipes; true when that is another one. A junction discharges
// into `lastPipe`, the one just attached.
bool AdjustNodeKind(TNetwork& network, int node, int lastPipe = 0);
