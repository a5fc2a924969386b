// The data server over the tables of an SQL database (TableEngineU.h). The archive of station
// models (document/KestrelU.h) works on its tables with statements of its own; component databases
// in the previous layout, with all components in one table "COMPONENTS", are served too.
#pragma once

#include "datastore/DataServerU.h"
#include "datastore/TableEngineU.h"

class TISAMDataServer : public TDataServer {
 public:
  bool Logging = false;  // of the statements, without their values
  void SaveLogFile(const QString& fileName) const;
  TTableEngine& Engine() const;  // of the connection, for locks

  void ConnectToServer(const TConnectionData& data) override;  // folders of this computer only
  void Disconnect() override { FEngine.reset(); }
  void SetPrivateDirectory(const QString& directory, bool createIfNotExists) override;
  QString GetConnectionDirectory() const override { return FEngine ? FFolder : QString(); }
  QStringList GetTableList() const override;

  TTable GetSQLData(const QString& sql, std::initializer_list<QVariant> values = {}) override;
  void ExecuteSQL(const QString& sql, std::initializer_list<QVariant> values = {}) override;

  TTable GetTableData(const QString& tableName, const QString& filter = {},
                      const QString& fields = {}) override;
  void UpdateTable(const QString& tableName, const QString& keyFields,
                   const TClientDataSet& data) override;
  void UpdateTableDeletedOnly(const QString& tableName, const QString& keyFields,
                              const TClientDataSet& data) override;
  QString GetComponentsTablename(int) const override { return QStringLiteral("COMPONENTS"); }

  TTable GetComponentPaletteData() override;
  void UpdateComponentPaletteData(const TClientDataSet& palette) override;

  std::optional<TRoughnessProperties> GetRoughnessProperties(const QString& name,
                                                             int material) override;
  std::optional<TScalingProperties> GetScalingProperties(const QString& name,
                                                         int material) override;
  std::optional<double> GetStandardReducerLength(double largeConnectionSize) override;
  std::optional<TPipeSizes> GetPipePropertyCDS(int pipeKind, int component) override;
  int GetPipeNominalSizeIndex(int pipeKind, const QString& name) override;
  QByteArray GetEquipmentData(int kind, const QString& name) override;

  // These tables hold no JSON: always null.
  nlohmann::ordered_json GetEquipmentDataJson(int kind, const QString& name) override;
  nlohmann::ordered_json GetFluidDataExJsonObject(const QString& name,
                                                  const QString& fields = {}) override;
  nlohmann::ordered_json GetSolidDataExJsonObject(const QString& name,
                                                  const QString& fields = {}) override;

  void DeleteManufacturersFromComponents(const QString& ids) override;
  void DeleteMaterialsFromComponents(const QString& ids) override;
  void DeleteApplicationsFromComponents(const QString& ids) override;

 private:
  void DeleteMissing(const QString& tableName, const QStringList& keys, const TClientDataSet& data);
  void DeleteIdsFromLists(const QString& column, const QString& ids);

  QString FFolder;
  std::unique_ptr<TTableEngine> FEngine;
  QStringList FLog;
};
