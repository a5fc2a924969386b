#include "program/ComponentDataU.h"

#include <QFile>
#include <QFileInfo>
#include <algorithm>
#include <limits>

#include "datastore/AddInfoU.h"
#include "datastore/DataServerU.h"
#include "datastore/ISAMToRDBU.h"
#include "datastore/PaletteU.h"
#include "datastore/RDBUpdatesU.h"
#include "foundation/ExtIniFilesU.h"
#include "foundation/FileUtilsU.h"
#include "foundation/UnitIdsU.h"
#include "platform/ErrorU.h"
#include "platform/FilesU.h"
#include "program/DataConnectionU.h"
#include "program/DataSetListsU.h"
#include "program/RVSettingsU.h"
#include "program/UserDialogsU.h"

namespace {

struct TMaterial {
  const char* Name;
  double Conductivity;
  int Unit;
};
constexpr TMaterial Materials3330[] = {{"Pipe Coating PVC", 0.17, utWattPerMetreCelsius},
                                       {"Soil-Clay", 1.0, utWattPerMetreCelsius},
                                       {"Soil-Permafrost", 1.4, utWattPerMetreCelsius},
                                       {"Soil-Wet Sand", 2.0, utWattPerMetreCelsius},
                                       {"Soil-Dry Sand", 0.7, utWattPerMetreCelsius},
                                       {"polyurethane", 0.2, utBtuInchPerSquareFootHourFahrenheit},
                                       {"polystyrene", 0.35, utBtuInchPerSquareFootHourFahrenheit}};

// A copy of the data that this user alone works on. What another folder left there goes; the rest
// is replaced file by file, since a second window of the program may be reading the copy.
QString CopyPrivately(const QString& folder) {
  const QString copy = CreateFolder(GetCacheFolder() + "/Rivulet3/Data");
  const QStringList names = ListFiles(folder, "*.*");
  for (const QString& name : names)
    ReplaceFile(copy + u'/' + name, ReadWholeFile(folder + u'/' + name));
  const QStringList copied = ListFiles(copy, "*.*");
  for (const QString& name : copied)
    if (!names.contains(name)) QFile::remove(copy + u'/' + name);
  return copy;
}

TStringIdList ReadNamesWithIds(TDataServer& server, const QString& tableName) {
  const auto table = server.GetTableData(tableName, {}, "Id,Name,CanDelete");
  table->SetIndexFieldNames("Name");
  return CreateListFromDataSet(*table, "Id", "Name");
}

int NextInsulationId(TClientDataSet& table) {
  const int id = table.FieldIndexOrThrow(u"Id");
  int last = 0;
  const auto rows = table.Rows();
  for (const TClientDataSet::TRow row : rows) last = std::max(last, table.RowInteger(row, id));
  // Ids up to 15 are kept for materials of the program.
  return last >= 14 && last < std::numeric_limits<int>::max() ? last + 1 : 16;
}

}  // namespace

std::vector<TError> ConnectDataServer(TDataServer& server, const TRVSettings& settings,
                                      const QString& folder) {
  const QString found = FindPath(folder);
  const QString data = settings.GetReadOnlyData() ? CopyPrivately(found) : found;
  // Tables that this user may only read are brought up to date by someone who may write them.
  const bool canUpdate = IsFolderWriteable(data);
  std::vector<TError> problems;
  if (canUpdate) {
    std::optional<TError> conversion;
    try {
      ConvertISAMDataToRDB(data, {}, settings.GetDefaultDataPath());
    } catch (const TError& error) {
      conversion = error;
    }
    problems = ApplyRDBDataUpdates(data);
    if (conversion) problems.push_back(*conversion);
  }
  const QString work = GetCacheFolder() + "/Rivulet3/Temp";
  EnsureFolderExists(work);
  server.ConnectToLocalServer(work, data, "RVData");
  try {
    if (canUpdate) ApplyDataUpdates(server);
  } catch (const TError& error) {
    problems.push_back(error);
  }
  return problems;
}

std::vector<TError> ConnectDataFolder(TDataServer& server, TRVSettings& settings,
                                      const QString& folder, bool readOnly) {
  if (!IsDataFolder(folder))
    throw TError("_Error104", "Invalid Data Directory: Cannot find PALETTE.RDB.");
  const QString previous = settings.GetByIndex(siDataPath);
  const bool wasReadOnly = settings.GetReadOnlyData();
  settings.SetByIndex(siDataPath, folder);
  settings.SetReadOnlyData(readOnly);
  try {
    return ConnectDataServer(server, settings, folder);
  } catch (const TError&) {
    settings.SetByIndex(siDataPath, previous);
    settings.SetReadOnlyData(wasReadOnly);
    ConnectDataServer(server, settings, previous);
    throw;
  }
}

std::optional<std::vector<TError>> ShowDataConnectionDialog(TUserDialogs& dialogs,
                                                            TDataServer& server,
                                                            TRVSettings& settings, bool apply) {
  TDataConnection connection(settings);
  if (!dialogs.EditDataConnection(connection)) return std::nullopt;
  std::vector<TError> problems;
  if (apply) {
    problems = ConnectDataFolder(server, settings, connection.Folder, connection.ReadOnly);
    connection.Store(settings);
  }
  return problems;
}

void ApplyDataUpdates(TDataServer& server) {
  TExtIniFile applied(FindPathIn(server.GetConnectionDirectory(), "Updates3XX.INI"));
  if (applied.ReadBool("3330", "Applied")) return;
  const auto table = server.GetInsulationMaterials();
  table->SetIndexFieldNames("Id");
  bool changed = false;
  for (const TMaterial& material : Materials3330) {
    if (table->Locate("Name", {QString(material.Name)})) continue;
    const int id = NextInsulationId(*table);
    TAddInfoInsulation record;
    record.FixedTKValue = material.Conductivity;
    record.FixedTKUnit = material.Unit;
    table->Append();
    table->SetValue(u"Id", id);
    table->SetValue(u"Name", QString(material.Name));
    table->SetValue(u"InsulationType", 0);
    table->SetValue(u"CanDelete", false);
    table->SetValue(u"TKData", record.ToBytes());
    table->Post();
    changed = true;
  }
  if (changed) server.UpdateTable("Insulation", table->IndexFieldNames(), *table);
  applied.WriteBool("3330", "Applied", true);
}

quint64 UpdateTableFromDataSet(TDataServer& server, const QString& tableName,
                               const TClientDataSet& table) {
  server.UpdateTable(tableName, table.IndexFieldNames(), table);
  return table.ChangeCount();
}

std::unique_ptr<TClientDataSet> ReadComponentPalette(TDataServer& server) {
  auto palette = server.GetComponentPaletteData();
  const int kind = palette->FieldIndexOrThrow(u"Kind");
  const int parent = palette->FieldIndexOrThrow(u"Parent");
  const int picture = palette->FieldIndexOrThrow(u"BlobData");
  const int available = palette->FieldIndexOrThrow(u"Available");
  const auto rows = palette->Rows();
  for (const TClientDataSet::TRow row : rows) {
    const int elementKind = palette->RowInteger(row, kind);
    palette->SetRowValue(
        row, available,
        palette->RowInteger(row, parent) != -1 && !IsUnlistedElementKind(elementKind) &&
            !IsDeprecatedElementKind(elementKind) && !palette->RowIsNull(row, picture));
  }
  return palette;
}

TStringIdList ReadManufacturerList(TDataServer& server) {
  return ReadNamesWithIds(server, "Manufacturer");
}

TStringIdList ReadMaterialList(TDataServer& server) {
  return ReadNamesWithIds(server, "Material");
}

TStringIdList ReadApplicabilityList(TDataServer& server) {
  return ReadNamesWithIds(server, "Applicability");
}

TStringIdList CreateFluidList(TDataServer& server, bool withAlternateNames, bool sorted) {
  const auto table = server.GetFluids();
  table->SetIndexFieldNames("Name");
  TStringIdList list = ReadNames(*table, "Name", "MixtureType");
  if (withAlternateNames) list += ReadAlternateNames(*table, "MixtureType");
  if (sorted)
    std::stable_sort(list.begin(), list.end(), [](const TStringItem& a, const TStringItem& b) {
      return a.Text.compare(b.Text, Qt::CaseInsensitive) < 0;
    });
  return list;
}
