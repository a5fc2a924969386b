// The data server over the table files of the data folder, which the whole program uses.
#pragma once

#include "datastore/DataServerU.h"
#include "datastore/PaletteU.h"

class TJSONDataServer : public TDataServer {
 public:
  // The tables that it serves and that others may read directly.
  explicit TJSONDataServer(TRDBServer& database) : FDatabase(database) {}

  void ConnectToServer(const TConnectionData& data) override;
  void Disconnect() override {}
  void SetPrivateDirectory(const QString& directory, bool createIfNotExists) override;
  QString GetConnectionDirectory() const override { return FDatabase.Folder(); }
  QStringList GetTableList() const override;

  TTable GetTableData(const QString& tableName, const QString& filter = {},
                      const QString& fields = {}) override;
  void UpdateTable(const QString& tableName, const QString& keyFields,
                   const TClientDataSet& data) override;
  void UpdateTableDeletedOnly(const QString& tableName, const QString& keyFields,
                              const TClientDataSet& data) override {
    UpdateTable(tableName, keyFields, data);
  }
  QString GetComponentsTablename(int groupOrKind) const override {
    return ComponentGroupToTableName(groupOrKind);
  }

  TTable GetComponentPaletteData() override;
  void UpdateComponentPaletteData(const TClientDataSet& palette) override;

  std::optional<TRoughnessProperties> GetRoughnessProperties(const QString& name,
                                                             int material) override;
  std::optional<TScalingProperties> GetScalingProperties(const QString& name,
                                                         int material) override;
  std::optional<double> GetStandardReducerLength(double largeConnectionSize) override;
  std::optional<TPipeProperties> GetPipeProperties(int pipeKind, int nominalSize,
                                                   const QString& className) override;
  std::optional<TPipeSizes> GetPipePropertyCDS(int pipeKind, int component) override;
  int GetPipeNominalSizeIndex(int pipeKind, const QString& name) override;
  QByteArray GetEquipmentData(int kind, const QString& name) override;
  // Of that kind, or else of any.
  nlohmann::ordered_json GetEquipmentDataJson(int kind, const QString& name) override;
  nlohmann::ordered_json GetFluidDataExJsonObject(const QString& name,
                                                  const QString& fields = {}) override;
  nlohmann::ordered_json GetSolidDataExJsonObject(const QString& name,
                                                  const QString& fields = {}) override;

  void DeleteManufacturersFromComponents(const QString& ids) override;
  void DeleteMaterialsFromComponents(const QString& ids) override;
  void DeleteApplicationsFromComponents(const QString& ids) override;

 private:
  template <class TEdit>
  void EditComponents(const TEdit& edit);
  void DeleteIdsFromLists(const char* key, const QString& ids);

  TRDBServer& FDatabase;
  QString FPrivateDirectory;
};
