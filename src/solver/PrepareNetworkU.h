// What has to be at hand before a network can be solved: the records of its fluids and solids, and
// the data of the equipment in it. They come from the databases and from the network's own file,
// which keeps copies so that it can be calculated elsewhere.
#pragma once

#include <QVector>
#include <vector>

#include "foundation/JsonU.h"
#include "network/NetworkIntf.h"

class TRDBDatabase;
class TSolver;

// The component that an element names, as the databases list it.
struct TComponentName {
  int Kind = 0;
  QString Name;
};
TComponentName ComponentOf(const TElementRow& element);
// Whether an element takes its data from a component, and not from what the user typed or from
// being sized.
bool NeedsEquipmentData(const TElementRow& element);
// Writes into the element what the databases know of the fluid that it names: type, mixture type
// and composition, "name;fraction;…".
void DescribeFluid(const TElementRow& element, TRDBDatabase& database);
// Likewise all that bring one. Gives the mixtures that consisted of something else until now.
QStringList DescribeFluids(TNetwork& network, TRDBDatabase& database);
// Steam was a fluid of its own, a gas that never condensed. Files name it, and databases of users
// hold it still; water is both.
void TakeWaterForSteam(const TElementRow& element, TRDBDatabase& database);

// Whether the element has a script for its pressure loss. Other kinds keep other things in that
// column.
bool HasLossScript(const TElementRow& element);
// Whether it takes its loss from there. It may have an equation by now.
bool LosesByScript(const TElementRow& element);

struct TNetworkPreparation {
  // An element whose component is in no database; 0: none. The network cannot be solved then.
  int MissingEquipment = 0;
  QVector<TBuildError> Errors;      // connections, directions and diameters
  std::vector<int> ScriptElements;  // whose pressure loss a script gives
  // Fluids that the databases know otherwise than the file that holds the network; they decide.
  QStringList ChangedFluids;
};

// Fills the solver's fluids and solids and completes the elements.
TNetworkPreparation PrepareNetworkFluids(TNetwork& network, TSolver& solver,
                                         TRDBDatabase& database);
