// What has to be at hand before a network can be solved: the records of its fluids and solids, and
// the data of the equipment in it. They come from the databases and from the network's own file,
// which keeps copies so that it can be calculated elsewhere.
#pragma once

#include <QVector>
#include <vector>

#include "network/NetworkIntf.h"

class TRDBDatabase;
class TSolver;

struct TNetworkPreparation {
  // An element whose component is in no database; 0: none. The network cannot be solved then.
  int MissingEquipment = 0;
  QVector<TBuildError> Errors;      // connections, directions and diameters
  std::vector<int> ScriptElements;  // whose pressure loss a script gives
};

// Fills the solver's fluids and solids and completes the elements.
TNetworkPreparation PrepareNetworkFluids(TNetwork& network, TSolver& solver,
                                         TRDBDatabase& database);
