// The fluids and solids that a network is fed with.
#pragma once

#include "network/NetworkIntf.h"
#include "platform/StringListU.h"

// Boundaries that bring fluid in, and the connector for closed circuits.
bool IsSupplyKind(int kind);

// The names sorted, each with its node; with `unique` each name once, with the lowest node.
TStringIntList GetSupplyFluidNames(TNetwork& network, bool unique);
TStringIntList GetSupplySolidNames(TNetwork& network, bool unique);
