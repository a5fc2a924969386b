// Access to the databases of components and fluids. The whole program asks a TDataServer, whichever
// store lies behind it: the table files of the data folder (TJSONDataServer), or tables of the
// database engine (TISAMDataServer).
//
// Tables are known by the names of RDBTablesU.h, in any case; names of rows are compared in any
// case too. Field lists are separated by ","; "" and "*" mean all. Filters are those of
// platform/FilterU.h. A server is one connection: connect before anything else. A table that does
// not exist reads as an empty one; a damaged one throws.
#pragma once

#include <QStringList>
#include <QVector>
#include <functional>
#include <memory>
#include <nlohmann/json_fwd.hpp>
#include <optional>

#include "platform/ClientDataSetU.h"

struct TConnectionData {
  int ConnectionType = 0;  // 0 for a folder of this computer
  QString PrivateDirectory;
  QString DataDirectory;
  QString AliasName;
  QString UserName;
  QString Password;
  QString HostAddress;
  int HostPort = 0;

  // From "DATADIR=…;ALIAS=…" with any delimiter; names in any case, blanks in values kept.
  static TConnectionData Parse(const QString& text, QChar delimiter);
};

struct TRoughnessProperties {
  QString ActualName;  // as stored
  double AbsoluteRoughness = 0;
  int AbsoluteRoughnessUnit = 0;
};

struct TScalingProperties {
  double ScalingPercent = 0;
  int ScaleType = 0;
};

struct TPipeProperties {
  double InsideDiameter = 0;
  double OutsideDiameter = 0;
  int DiameterUnit = 0;
  double MaxOpPressure = 0;
  int MaxOpPressureUnit = 0;
  QString ClassName = {};  // as the database writes it
};

struct TPipeSizes {
  // ClassName, InsideDiameter, OutsideDiameter, MaxOpPressure
  std::unique_ptr<TClientDataSet> Sizes;
  int DiameterUnit = 0;
  int MaxOpPressureUnit = 0;
};

class TDataServer {
 public:
  using TTable = std::unique_ptr<TClientDataSet>;

  virtual ~TDataServer() = default;

  // Back ends that know the column "Flags1" write this into the rows they change, unless it is 0.
  int Flags1Value = 0;

  // Called before the file of a table is written, with its name. It may throw, and then nothing is
  // written: the one place that knows who changes which table.
  std::function<void(const QString& fileName)> OnSaveTable;

  // --- Connection
  virtual void ConnectToServer(const TConnectionData& data) = 0;
  void Connect(const QString& connectionData, QChar delimiter);
  void ConnectToLocalServer(const QString& privateDirectory, const QString& dataDirectory,
                            const QString& aliasName);
  virtual void Disconnect() = 0;
  virtual void SetPrivateDirectory(const QString& directory, bool createIfNotExists) = 0;
  virtual QString GetConnectionDirectory() const = 0;
  virtual QStringList GetTableList() const = 0;  // file names

  // --- Statements of back ends that know SQL; the others answer nullptr and do nothing. Values are
  // bound to the "?" of the statement: never put one into its text.
  virtual TTable GetSQLData(const QString&, std::initializer_list<QVariant> = {}) {
    return nullptr;
  }
  virtual void ExecuteSQL(const QString&, std::initializer_list<QVariant> = {}) {}

  // --- Whole tables
  // A new table with the rows and columns asked for; nullptr for an unknown table name.
  virtual TTable GetTableData(const QString& tableName, const QString& filter = {},
                              const QString& fields = {}) = 0;
  int GetRecordCount(const QString& tableName, const QString& filter = {});
  // `data` is the table's complete new content. Back ends that change single rows tell them by the
  // key fields ("Id" or "Kind;Component").
  virtual void UpdateTable(const QString& tableName, const QString& keyFields,
                           const TClientDataSet& data) = 0;
  // The same where rows were only deleted.
  virtual void UpdateTableDeletedOnly(const QString& tableName, const QString& keyFields,
                                      const TClientDataSet& data) = 0;
  virtual QString GetComponentsTablename(int groupOrKind) const = 0;

  // --- Lists for editors and dialogs
  // -1 for the one table of all groups, which only some back ends have.
  TTable GetComponents(int groupId, const QString& filter = {});
  TTable GetManufacturers(const QString& filter = {}) {
    return GetTableData("Manufacturer", filter);
  }
  TTable GetMaterials(const QString& filter = {}) { return GetTableData("Material", filter); }
  TTable GetApplications(const QString& filter = {}) {
    return GetTableData("Applicability", filter);
  }
  TTable GetFluids(const QString& filter = {}) { return GetTableData("PPData", filter); }
  TTable GetSolids(const QString& filter = {}) { return GetTableData("SlurrySolid", filter); }
  TTable GetRoughnesses(const QString& filter = {}) { return GetTableData("Roughness", filter); }
  TTable GetScalings(const QString& filter = {}) { return GetTableData("Scaling", filter); }
  TTable GetInsulationMaterials(const QString& filter = {}, const QString& fields = {}) {
    return GetTableData("Insulation", filter, fields);
  }
  // One row for each material with data for sizing pipes: its name and that data.
  TTable GetPipeSizerData();
  // Rows of the fluids named in a ";" list, of all fluids for an empty one.
  TTable GetFluidDataEx(const QString& fields, const QString& fluidList, bool addAir);

  // The component palette: Group, Kind, Parent, Name, Cost, BlobData, Available.
  virtual TTable GetComponentPaletteData() = 0;
  virtual void UpdateComponentPaletteData(const TClientDataSet& palette) = 0;

  // --- Look-ups of the solver and the property editor
  virtual std::optional<TRoughnessProperties> GetRoughnessProperties(const QString& name,
                                                                     int material) = 0;
  virtual std::optional<TScalingProperties> GetScalingProperties(const QString& name,
                                                                 int material) = 0;
  // Of the smallest listed reducer whose large end is not below the size, in m.
  virtual std::optional<double> GetStandardReducerLength(double largeConnectionSize) = 0;
  // Of one class of a nominal size, which is a component of the pipe table.
  virtual std::optional<TPipeProperties> GetPipeProperties(int pipeKind, int nominalSize,
                                                           const QString& className);
  // All classes; nothing when the component has none.
  virtual std::optional<TPipeSizes> GetPipePropertyCDS(int pipeKind, int component) = 0;
  // The one component of the kind with that name; 0 when there is none or more than one.
  virtual int GetPipeNominalSizeIndex(int pipeKind, const QString& name) = 0;
  // The bytes of the component's record (AddInfoU.h); empty when there is none.
  virtual QByteArray GetEquipmentData(int kind, const QString& name) = 0;

  // --- The same as JSON, with JSON's names of the members; null when there is none
  virtual nlohmann::ordered_json GetEquipmentDataJson(int kind, const QString& name) = 0;
  // Fields as a ";" list of members; none for all.
  virtual nlohmann::ordered_json GetFluidDataExJsonObject(const QString& name,
                                                          const QString& fields = {}) = 0;
  virtual nlohmann::ordered_json GetSolidDataExJsonObject(const QString& name,
                                                          const QString& fields = {}) = 0;
  // The fluids of a ";" list that exist, in its order.
  nlohmann::ordered_json GetFluidDataExJsonArray(const QString& fields, const QString& fluidList,
                                                 bool addAir);

  // --- Before rows of these tables are deleted: components that name them are corrected. The ids
  // are a ";" list.
  virtual void DeleteManufacturersFromComponents(const QString& ids) = 0;
  virtual void DeleteMaterialsFromComponents(const QString& ids) = 0;
  virtual void DeleteApplicationsFromComponents(const QString& ids) = 0;

 protected:
  void BeforeSaving(const QString& fileName) const {
    if (OnSaveTable) OnSaveTable(fileName);
  }
};

// A ";" list of ids without those of another; nothing when it holds none of them.
std::optional<QString> RemoveIdsFromList(const QString& list, const QString& ids);
// The "Not specified" of the materials. Components that name another one do not have it.
inline constexpr int UnknownMaterial = 1;
// The ids of a ";" list. The one that stands for none gives way to others.
QVector<int> ReadIdList(const QString& list, int none = 0);
// A text within a filter: in quotes, with those that it holds doubled.
QString QuotedForFilter(const QString& text);
// The names of a ";" list, without quotes around them; with "air" when asked and not there.
QStringList SplitFluidList(const QString& fluidList, bool addAir);
