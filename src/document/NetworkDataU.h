// The copies of database records that a network keeps, so that it can be calculated, saved and
// exchanged on its own: the data of its equipment, and the fluids and solids that feed it.
#pragma once

#include "foundation/JsonU.h"
#include "network/NetworkIntf.h"
#include "platform/StringListU.h"

class TDocumentMessages;

// --- Equipment
// The impellers or speeds in which a model comes; any where it has no limits.
struct TBoosterRange {
  double Least = 0;
  double Most = 0;
  double Usual = 0;

  bool HasLimits() const { return Least != 0 || Most != 0; }
  double Nearest(double value) const {
    return !HasLimits() || (Least <= value && value <= Most) ? value : value < Least ? Least : Most;
  }
};
struct TBoosterRanges {
  TBoosterRange Impeller;  // displacement machines have none
  TBoosterRange Speed;
};
TBoosterRanges BoosterRangesOf(int kind, const QByteArray& data);

struct TEquipmentChoice {
  int Kind = 0;  // of the component; 0 for the element's own
  // Boosters keep their impeller and speed as far as the component allows; else they take its own.
  bool KeepsBoosterSettings = false;
  bool SkipsBoosters = false;
};
// Takes the data of the component over into the element. False, and nothing changed, when the
// databases have no such component; true for kinds that need none.
bool ApplyEquipmentDataFromDatabase(TNetwork& network, int elementId, const QString& name,
                                    const TEquipmentChoice& choice = {});
// Likewise from an element of the same kind that has it. False when that one has no data either.
bool TakeEquipmentDataOf(TNetwork& network, int elementId, int otherId);
// Likewise of the component that the element names, whose settings a booster keeps. A relief device
// names a valve and a disk, and has the data of the one that it is.
bool ApplyOwnEquipmentData(TNetwork& network, int elementId);
// What the databases know of the entries that a new element names: its component, its fluid, the
// size and surface of a pipe.
void TakeDataOfEntries(TNetwork& network, int elementId);
// The data that elements hold, for exchange: an array of objects such as
// {"AddInfoPump": {…}, "name": "P-101"}.
TJson GetEquipmentAddInfoJson(TNetwork& network);
// Takes from such an array what belongs to the element's component; false when nothing does.
bool SetEquipmentFromAddInfoJson(TNetwork& network, int id, const TJson& records);

// --- Fluids and solids
// The names that the network is fed with, sorted, each with its node; with `unique` each name once,
// with the lowest node.
TStringIntList GetSupplyFluidNames(TNetwork& network, bool unique);
TStringIntList GetSupplySolidNames(TNetwork& network, bool unique);
// Names of what the mixture at a source consists of, as the source itself says.
QStringList EnteredComponents(const TElementRow& source);
// The records of all fluids in the databases. A mixture gives those of its components; air is
// always there.
TJson GetNetworkFluidRecords(TNetwork& network);
TJson GetNetworkSolidRecords(TNetwork& network);
// Puts the records into the file's blocks. Those that the databases do not know stay as they are.
void StoreFluidsAndSolids(TNetwork& network);
// Takes over what the databases know of the fluid and the solid that an element brings, as soon as
// it names them: they may be renamed or deleted there before the file is saved.
void TakeFluidAndSolid(TNetwork& network, int elementId);
// Puts records, in the form of the database's table, into a block of the file: fbFluidData or
// fbSolidData. They replace stored ones of the same name.
void StoreRecords(TNetwork& network, int block, const TJson& records);
// Those of another file, or of copied elements, that the network's own blocks lack.
void AddMissingRecords(TNetwork& network, const TCDSRivuletFile& source);

// What a calculation reads from the databases themselves, as they are now: fluids and solids, and
// which files hold insulations, costs of pipes and reducers.
QByteArray GetDataInUse(TNetwork& network);
// Whether the fluids and solids in the databases are those that the file was saved with.
bool HasDataOfFile(TNetwork& network);

// --- Refreshing
struct TRefreshChoice {
  bool KeepsBoosterSettings = true;
  bool SkipsBoosters = false;
};
// Renews all that the network took from the databases, and lists what they do not know and the
// network has no copy of. False when the receiver of the network's events stopped it; pipes are
// renewed all the same.
bool RefreshFlowsheetData(TNetwork& network, const TRefreshChoice& choice,
                          TDocumentMessages& messages);
// The last part of that alone, for elements that were listed before and may be mended now.
void ListMissingData(TNetwork& network, const QVector<int>& ids, TDocumentMessages& messages);
// Links pipes of the previous major version to the sizes in the database, by name; those that
// differ from their entry keep their own diameter. False when stopped.
bool MatchPipeSizesToDatabase(TNetwork& network);
