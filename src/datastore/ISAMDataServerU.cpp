#include "datastore/ISAMDataServerU.h"

#include <QDir>
#include <QSet>

#include "datastore/AddInfoU.h"
#include "datastore/RDBConvertU.h"
#include "foundation/JsonValueU.h"
#include "foundation/SimpleIntegerArrayU.h"
#include "platform/ErrorU.h"
#include "platform/FilesU.h"
#include "platform/StringListU.h"

namespace {

QStringList KeysOf(const QString& keyFields) {
  QStringList keys;
  for (const QString& key : keyFields.split(u';', Qt::SkipEmptyParts)) keys.append(key.trimmed());
  if (keys.isEmpty()) {
    throw TError("_SQLNoKey", "A table cannot be updated without key fields.");
  }
  return keys;
}

QString Condition(const QStringList& keys) {
  QStringList parts;
  for (const QString& key : keys) parts.append(TTableEngine::Quoted(key) + QLatin1String(" IS ?"));
  return parts.join(QLatin1String(" AND "));
}

std::vector<QVariant> KeyValues(const TClientDataSet& data, TClientDataSet::TRow row,
                                const QStringList& keys) {
  std::vector<QVariant> values;
  for (const QString& key : keys) {
    values.push_back(data.RowValue(row, data.FieldIndexOrThrow(key)));
  }
  return values;
}

}  // namespace

TTableEngine& TISAMDataServer::Engine() const {
  if (!FEngine) {
    throw TError("_SQLNotConnected", "The data server is not connected to a folder.");
  }
  return *FEngine;
}

void TISAMDataServer::SaveLogFile(const QString& fileName) const {
  ReplaceFile(fileName, JoinLines(FLog).toUtf8());
}

void TISAMDataServer::ConnectToServer(const TConnectionData& data) {
  if (data.ConnectionType != 0) {
    throw TError("_SQLRemote",
                 "The database \"%1\" cannot be opened: only folders of this "
                 "computer or network are supported.",
                 {data.AliasName});
  }
  FEngine = std::make_unique<TTableEngine>(data.DataDirectory);
  FFolder = data.DataDirectory;
}

void TISAMDataServer::SetPrivateDirectory(const QString& directory, bool createIfNotExists) {
  // Temporary data stays in memory; callers keep files of their own there.
  if (createIfNotExists) QDir().mkpath(directory);
}

QStringList TISAMDataServer::GetTableList() const {
  return Engine().TableNames();
}

TDataServer::TTable TISAMDataServer::GetSQLData(const QString& sql,
                                                std::initializer_list<QVariant> values) {
  if (Logging) FLog.append(sql);
  return Engine().Query(sql, values);
}

void TISAMDataServer::ExecuteSQL(const QString& sql, std::initializer_list<QVariant> values) {
  if (Logging) FLog.append(sql);
  Engine().Execute(sql, values);
}

TDataServer::TTable TISAMDataServer::GetTableData(const QString& tableName, const QString& filter,
                                                  const QString& fields) {
  if (!Engine().HasTable(tableName)) return nullptr;
  return SelectRows(Engine().ReadTable(tableName), filter, fields);
}

void TISAMDataServer::DeleteMissing(const QString& tableName, const QStringList& keys,
                                    const TClientDataSet& data) {
  const auto stored = Engine().ReadTable(tableName);
  const auto textOf = [](const std::vector<QVariant>& key) {
    QStringList texts;
    for (const QVariant& value : key) texts.append(value.toString());
    return texts.join(QChar(0));
  };
  QSet<QString> kept;
  for (const auto row : data.Rows()) kept.insert(textOf(KeyValues(data, row, keys)));
  for (const auto row : stored->Rows()) {
    const auto key = KeyValues(*stored, row, keys);
    if (kept.contains(textOf(key))) continue;
    Engine().Execute(QStringLiteral("DELETE FROM %1 WHERE %2")
                         .arg(TTableEngine::Quoted(tableName), Condition(keys)),
                     key);
  }
}

void TISAMDataServer::UpdateTable(const QString& tableName, const QString& keyFields,
                                  const TClientDataSet& data) {
  const QStringList keys = KeysOf(keyFields);
  TTableEngine::TLock lock(Engine());
  DeleteMissing(tableName, keys, data);
  const auto stored = Engine().ReadTable(tableName);
  QStringList columns;
  QStringList settings;
  for (const TFieldDef& field : stored->Fields()) {
    if (data.FieldIndex(field.Name) < 0) continue;
    columns.append(field.Name);
    settings.append(TTableEngine::Quoted(field.Name) + QLatin1String(" = ?"));
  }
  const QString table = TTableEngine::Quoted(tableName);
  const QString update =
      QStringLiteral("UPDATE %1 SET %2 WHERE %3").arg(table, settings.join(u','), Condition(keys));
  QStringList names;
  QStringList marks;
  for (const QString& column : columns) {
    names.append(TTableEngine::Quoted(column));
    marks.append("?");
  }
  const QString insert = QStringLiteral("INSERT INTO %1 (%2) VALUES (%3)")
                             .arg(table, names.join(u','), marks.join(u','));
  for (const auto row : data.Rows()) {
    std::vector<QVariant> values;
    for (const QString& column : columns) {
      const bool isFlags = column.compare(u"Flags1", Qt::CaseInsensitive) == 0;
      values.push_back(isFlags && Flags1Value != 0
                           ? QVariant(Flags1Value)
                           : data.RowValue(row, data.FieldIndexOrThrow(column)));
    }
    std::vector<QVariant> valuesAndKey = values;
    for (const QVariant& key : KeyValues(data, row, keys)) valuesAndKey.push_back(key);
    if (Engine().Execute(update, valuesAndKey) == 0) Engine().Execute(insert, values);
  }
  lock.Commit();
}

void TISAMDataServer::UpdateTableDeletedOnly(const QString& tableName, const QString& keyFields,
                                             const TClientDataSet& data) {
  TTableEngine::TLock lock(Engine());
  DeleteMissing(tableName, KeysOf(keyFields), data);
  lock.Commit();
}

TDataServer::TTable TISAMDataServer::GetComponentPaletteData() {
  return GetTableData("PALETTE");
}

void TISAMDataServer::UpdateComponentPaletteData(const TClientDataSet& palette) {
  UpdateTable("PALETTE", "Kind", palette);
}

// --- Look-ups

std::optional<TRoughnessProperties> TISAMDataServer::GetRoughnessProperties(const QString& name,
                                                                            int material) {
  const auto found = Engine().Query(
      "SELECT Name, AbsoluteRoughness, AbsoluteRoughnessUnit FROM ROUGHNESS "
      "WHERE Name = ? COLLATE ANYCASE AND Material = ?",
      {name, material});
  if (found->IsEmpty()) return std::nullopt;
  return TRoughnessProperties{found->AsString(0), found->AsFloat(1), found->AsInteger(2)};
}

std::optional<TScalingProperties> TISAMDataServer::GetScalingProperties(const QString& name,
                                                                        int material) {
  const auto found = Engine().Query(
      "SELECT ScalingPercent, ScaleType FROM SCALING "
      "WHERE Name = ? COLLATE ANYCASE AND Material = ?",
      {name, material});
  if (found->IsEmpty()) return std::nullopt;
  return TScalingProperties{found->AsFloat(0), found->AsInteger(1)};
}

std::optional<double> TISAMDataServer::GetStandardReducerLength(double largeConnectionSize) {
  const auto found = Engine().Query(
      "SELECT SiReducerLength FROM SIZECHANGE WHERE SiLargeDiameterMax >= ? "
      "ORDER BY SiLargeDiameterMax LIMIT 1",
      {largeConnectionSize});
  return found->IsEmpty() ? std::nullopt : std::optional(found->AsFloat(0));
}

std::optional<TPipeSizes> TISAMDataServer::GetPipePropertyCDS(int pipeKind, int component) {
  const auto found =
      Engine().Query("SELECT BlobData, AddInfo FROM COMPONENTS WHERE Kind = ? AND Component = ?",
                     {pipeKind, component});
  if (found->IsEmpty() || found->IsNull(0)) return std::nullopt;
  TPipeSizes result;
  result.Sizes = std::make_unique<TClientDataSet>();
  result.Sizes->SetData(found->AsBytes(0));
  if (!found->IsNull(1)) {
    TAddInfoPipe units;
    units.FromBytes(found->AsBytes(1));
    result.DiameterUnit = units.DiameterUnit;
    result.MaxOpPressureUnit = units.MaxOpPressureUnit;
  }
  return result;
}

int TISAMDataServer::GetPipeNominalSizeIndex(int pipeKind, const QString& name) {
  const auto found = Engine().Query(
      "SELECT Component, BlobData FROM COMPONENTS WHERE Kind = ? AND Name = ? COLLATE ANYCASE",
      {pipeKind, name});
  return found->RecordCount() == 1 && !found->IsNull(1) ? found->AsInteger(0) : 0;
}

QByteArray TISAMDataServer::GetEquipmentData(int kind, const QString& name) {
  const auto found = Engine().Query(
      "SELECT AddInfo FROM COMPONENTS WHERE Kind = ? AND Name = ? COLLATE ANYCASE", {kind, name});
  return found->IsEmpty() ? QByteArray() : found->AsBytes(0);
}

TJson TISAMDataServer::GetEquipmentDataJson(int, const QString&) {
  return nullptr;
}
TJson TISAMDataServer::GetFluidDataExJsonObject(const QString&, const QString&) {
  return nullptr;
}
TJson TISAMDataServer::GetSolidDataExJsonObject(const QString&, const QString&) {
  return nullptr;
}

// --- Corrections of components

void TISAMDataServer::DeleteManufacturersFromComponents(const QString& ids) {
  TTableEngine::TLock lock(Engine());
  const auto manufacturers = DelimitedIdsToIntegerArray(ids, true, u';');
  for (const int id : manufacturers) {
    Engine().Execute("UPDATE COMPONENTS SET Manufacturer = 1 WHERE Manufacturer = ?", {id});
  }
  lock.Commit();
}

void TISAMDataServer::DeleteIdsFromLists(const QString& column, const QString& ids) {
  TTableEngine::TLock lock(Engine());
  const auto lists = Engine().Query(
      QStringLiteral("SELECT rowid, %1 FROM COMPONENTS WHERE %1 IS NOT NULL").arg(column));
  for (lists->First(); !lists->Eof(); lists->Next()) {
    if (const auto left = RemoveIdsFromList(lists->AsString(1), ids)) {
      Engine().Execute(QStringLiteral("UPDATE COMPONENTS SET %1 = ? WHERE rowid = ?").arg(column),
                       {*left, lists->AsInteger(0)});
    }
  }
  lock.Commit();
}

void TISAMDataServer::DeleteMaterialsFromComponents(const QString& ids) {
  DeleteIdsFromLists("Materials", ids);
}

void TISAMDataServer::DeleteApplicationsFromComponents(const QString& ids) {
  DeleteIdsFromLists("Applications", ids);
}
