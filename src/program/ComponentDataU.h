// Connects the data server with the user's data folder: brings the tables up to date, works on a
// private copy when the data is opened read-only, and goes back to the previous folder when a new
// one cannot be used.
#pragma once

#include <QString>
#include <map>
#include <memory>
#include <optional>
#include <vector>

#include "foundation/StringIdListU.h"
#include "platform/ErrorU.h"

class TClientDataSet;
class TDataServer;
class TPicture;
class TRVSettings;
class TUserDialogs;

// Throws when the folder cannot be connected. Updates of its tables that failed are returned; they
// are tried again next time. From then on the server notes for other users which table this one
// saves, and refuses to save one that somebody else edits or that was opened as read-only.
std::vector<TError> ConnectDataServer(TDataServer& server, const TRVSettings& settings,
                                      const QString& folder);
// Throws when tables in the connected folder are damaged.
void CheckTables(const TDataServer& server);
// Tells of damaged tables in the connected folder and, when the user wants it, puts those that came
// with the program in their place: all or none. True when it did; throws when they cannot be
// written.
bool OfferTableRepair(TUserDialogs& dialogs, TDataServer& server, const TRVSettings& settings);
// Switches to another folder, or to a private copy of it, and remembers the choice. When that fails
// the previous one is connected again, and the error thrown.
std::vector<TError> ConnectDataFolder(TDataServer& server, TRVSettings& settings,
                                      const QString& folder, bool readOnly);
// The "Data Connection" dialog; nothing when cancelled. With `apply` the choices are stored and the
// folder is connected; the updates that failed are returned.
std::optional<std::vector<TError>> ShowDataConnectionDialog(TUserDialogs& dialogs,
                                                            TDataServer& server,
                                                            TRVSettings& settings, bool apply);

// Adds the soils and coatings of version 3330 to the insulation table, once for each data folder.
// Throws when that fails; it is then tried again next time.
void ApplyDataUpdates(TDataServer& server);

// Stores an edited table, as editors and scripts do; returns how many changes it had. Throws when
// it cannot be stored.
quint64 UpdateTableFromDataSet(TDataServer& server, const QString& tableName,
                               const TClientDataSet& table);

// The palette with the kinds marked that can be placed on a flowsheet.
std::unique_ptr<TClientDataSet> ReadComponentPalette(TDataServer& server);

// Gives kinds of the palette other icons, for all users of the data. Kinds that it lacks are left
// out. Throws when the palette cannot be saved.
void StoreKindIcons(TDataServer& server, const std::map<int, TPicture>& icons);

// --- Pick lists, sorted by name
TStringIdList ReadManufacturerList(TDataServer& server);
TStringIdList ReadMaterialList(TDataServer& server);
TStringIdList ReadApplicabilityList(TDataServer& server);
// Fluids with their mixture types; alternate names behind the others when asked for.
TStringIdList CreateFluidList(TDataServer& server, bool withAlternateNames, bool sorted);
