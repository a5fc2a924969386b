#include "document/KestrelU.h"

#include <QDate>
#include <QDir>
#include <QFileInfo>
#include <QRegularExpression>
#include <QTemporaryDir>

#include "datastore/ISAMDataServerU.h"
#include "document/DocumentObjectsU.h"
#include "document/DocumentU.h"
#include "platform/FilesU.h"
#include "program/RVSettingsU.h"

namespace {

// The texts of a model: columns of its table and, with "KESTREL_" before them, placeholders.
constexpr struct {
  const char* Name;
  QString TStationModel::*Member;
} Texts[] = {{"ZONE", &TStationModel::Zone},
             {"REGION", &TStationModel::Region},
             {"STATION", &TStationModel::Station},
             {"STATION_TYPE", &TStationModel::StationType},
             {"RVID", &TStationModel::RVID},
             {"FACILITY", &TStationModel::Facility},
             {"MODELNAME", &TStationModel::ModelName},
             {"NOTES", &TStationModel::Notes},
             {"CREATED_BY", &TStationModel::CreatedBy},
             {"CREATED_DATE", &TStationModel::CreatedDate},
             {"MODIFIED_BY", &TStationModel::ModifiedBy},
             {"MODIFIED_DATE", &TStationModel::ModifiedDate}};

QString TextColumns(const QString& before, const QString& behind = {}) {
  QString columns;
  for (const auto& text : Texts) columns += before + text.Name + behind;
  return columns;
}

QString SelectModels() {
  return "SELECT MODEL_ID, REVISION, FILENAME, STORE_FILE_COPY" + TextColumns(", ") +
         " FROM KESTREL_MODEL";
}

constexpr char SelectRevisions[] =
    "SELECT MODEL_ID, REVISION, FILENAME, MODIFIED_BY, MODIFIED_DATE FROM KESTREL_MODEL_ARCHIVE";

// What the row has; the rest of the model stays.
TStationModel ReadModel(const TClientDataSet& table, TClientDataSet::TRow row,
                        TStationModel model = {}) {
  model.ModelId = table.RowInteger(row, 0);
  model.Revision = table.RowInteger(row, 1);
  model.FileName = QFileInfo(table.RowString(row, 2)).fileName();
  for (const auto& text : Texts)
    if (const int column = table.FieldIndex(QString(text.Name)); column >= 0)
      model.*text.Member = table.RowString(row, column);
  return model;
}

std::vector<TStationModel> ReadModels(const TClientDataSet& table) {
  std::vector<TStationModel> models;
  for (const auto row : table.Rows()) {
    models.push_back(ReadModel(table, row));
    models.back().StoreFileCopy = table.RowBoolean(row, 3);
  }
  return models;
}

// An older revision of the model.
TStationModel ReadRevision(const TClientDataSet& table, TClientDataSet::TRow row,
                           const TStationModel& model) {
  TStationModel revision = ReadModel(table, row, model);
  revision.StoreFileCopy = false;
  revision.IsReadOnly = true;
  return revision;
}

bool IsInFolder(const QFileInfo& file, const QString& folder) {
  const QString path = QDir(FindPath(folder)).canonicalPath();
  return !path.isEmpty() && path == QDir(file.path()).canonicalPath();
}

QString Today() {
  return QDate::currentDate().toString(Qt::ISODate);
}

}  // namespace

std::optional<QString> TStationModel::Substitute(const QString& placeholder) const {
  if (ModelId == 0) return {};
  if (placeholder == u"KESTREL_MODELID") return QString::number(ModelId);
  if (placeholder == u"KESTREL_REVISION") return QString::number(Revision);
  // These have no numbers: their names tell them apart.
  if (placeholder == u"KESTREL_ZONEID") return Zone;
  if (placeholder == u"KESTREL_REGIONID") return Region;
  if (placeholder == u"KESTREL_STATIONID") return Station;
  for (const auto& text : Texts)
    if (placeholder == QLatin1String("KESTREL_") + QLatin1String(text.Name))
      return this->*text.Member;
  return {};
}

std::unique_ptr<TISAMDataServer> TKestrel::Open() const {
  const QString folder = FindPath(FSettings.KestrelDataFolder);
  if (!FSettings.IsKestrel() || !TTableEngine::ExistsIn(folder)) return nullptr;
  auto server = std::make_unique<TISAMDataServer>();
  server->ConnectToLocalServer({}, folder, "Kestrel");
  return server;
}

// The database appears with all its tables or not at all, whoever else is about to create it.
void TKestrel::CreateTables() const {
  const QString file = CreateFolder(FSettings.KestrelDataFolder) + u'/' + TTableEngine::FileName();
  const TFileLock lock(file);
  if (QFileInfo::exists(file)) return;
  const QTemporaryDir draft;
  {
    TTableEngine engine(draft.path());
    engine.Execute(
        "CREATE TABLE KESTREL_MODEL (MODEL_ID INTEGER PRIMARY KEY, REVISION INTEGER, "
        "FILENAME TEXT, STORE_FILE_COPY BOOLEAN, FILE BLOB" +
        TextColumns(", ", " TEXT") + u')');
    engine.Execute(
        "CREATE TABLE KESTREL_MODEL_ARCHIVE (MODEL_ID INTEGER, REVISION INTEGER, FILENAME TEXT, "
        "MODIFIED_BY TEXT, MODIFIED_DATE TEXT, PRIMARY KEY (MODEL_ID, REVISION))");
    engine.Execute(
        "CREATE TABLE KESTREL_MODEL_GAS_REGULATOR (MODEL_ID INTEGER, ELEMENT_ID INTEGER, "
        "NAME TEXT, PRIMARY KEY (MODEL_ID, ELEMENT_ID))");
  }
  ReplaceFile(file, ReadWholeFile(draft.filePath(TTableEngine::FileName())));
}

std::vector<TStationModel> TKestrel::Models() const {
  const auto server = Open();
  if (!server) return {};
  return ReadModels(*server->GetSQLData(SelectModels() +
                                        " ORDER BY ZONE COLLATE ANYCASE, REGION COLLATE ANYCASE, "
                                        "STATION COLLATE ANYCASE, MODELNAME COLLATE ANYCASE"));
}

std::vector<TStationModel> TKestrel::Revisions(const TStationModel& model) const {
  std::vector<TStationModel> revisions;
  const auto server = Open();
  if (!server) return revisions;
  const auto table =
      server->GetSQLData(QLatin1String(SelectRevisions) + " WHERE MODEL_ID = ?", {model.ModelId});
  for (const auto row : table->Rows()) revisions.push_back(ReadRevision(*table, row, model));
  return revisions;
}

std::optional<TStationModel> TKestrel::ModelOfFile(const QString& fileName) const {
  const QFileInfo file(FindPath(fileName));
  const bool isModel = IsInFolder(file, FSettings.KestrelModelsFolder);
  const bool isRevision = IsInFolder(file, FSettings.KestrelArchivesFolder);
  if (!isModel && !isRevision) return {};
  const auto server = Open();
  if (!server) return {};
  const QString ofFile = " WHERE FILENAME = ? COLLATE ANYCASE";
  if (isModel) {
    const auto models = ReadModels(*server->GetSQLData(SelectModels() + ofFile, {file.fileName()}));
    if (!models.empty()) return models.front();
  }
  if (!isRevision) return {};
  const auto table = server->GetSQLData(SelectRevisions + ofFile, {file.fileName()});
  if (table->IsEmpty()) return {};
  const auto row = table->Rows().front();
  const auto models = ReadModels(
      *server->GetSQLData(SelectModels() + " WHERE MODEL_ID = ?", {table->RowInteger(row, 0)}));
  return ReadRevision(*table, row, models.empty() ? TStationModel() : models.front());
}

QString TKestrel::FileOf(const TStationModel& model) const {
  const QString file =
      FindPathIn(model.IsReadOnly ? FSettings.KestrelArchivesFolder : FSettings.KestrelModelsFolder,
                 model.FileName);
  if (!model.StoreFileCopy || QFileInfo::exists(file)) return file;
  if (const auto server = Open()) {
    const auto copy =
        server->GetSQLData("SELECT FILE FROM KESTREL_MODEL WHERE MODEL_ID = ?", {model.ModelId});
    if (!copy->IsEmpty() && !copy->IsNull(0)) ReplaceFile(file, copy->AsBytes(0));
  }
  return file;
}

TStationModel TKestrel::AddModel(TStationModel model) {
  static const QRegularExpression notInNames("[\\x00-\\x1f\\\\/:*?\"<>|]");
  model.ModelName = model.ModelName.trimmed();
  model.FileName = QString(model.ModelName).replace(notInNames, "_") + ".RV3";
  model.Revision = 0;
  model.CreatedBy = model.ModifiedBy = FSettings.Username();
  model.CreatedDate = model.ModifiedDate = Today();

  CreateTables();
  const QString folder = CreateFolder(FSettings.KestrelModelsFolder);
  const auto server = Open();
  if (!server) throw TError("_ErrNoKestrel", "The Kestrel folder cannot be found any more.");
  TTableEngine::TLock lock(server->Engine());
  const auto same = server->GetSQLData(
      "SELECT MODEL_ID FROM KESTREL_MODEL WHERE FILENAME = ? COLLATE ANYCASE", {model.FileName});
  if (!same->IsEmpty() || QFileInfo::exists(FindPathIn(folder, model.FileName)))
    throw TError("_ErrModelExists",
                 "The archive has a model \"%1\" already. Choose another name for this one.",
                 {model.ModelName});
  std::vector<QVariant> values = {model.Revision, model.FileName, model.StoreFileCopy};
  for (const auto& text : Texts) values.emplace_back(model.*text.Member);
  server->Engine().Execute("INSERT INTO KESTREL_MODEL (REVISION, FILENAME, STORE_FILE_COPY" +
                               TextColumns(", ") + ") VALUES (?, ?, ?" +
                               QString(", ?").repeated(int(std::size(Texts))) + u')',
                           values);
  model.ModelId = server->GetSQLData("SELECT last_insert_rowid()")->AsInteger(0);
  lock.Commit();
  return model;
}

void TKestrel::RemoveModel(const TStationModel& model) {
  if (const auto server = Open())
    server->ExecuteSQL("DELETE FROM KESTREL_MODEL WHERE MODEL_ID = ?", {model.ModelId});
}

void TKestrel::CorrectModel(const TStationModel& model) {
  const auto server = Open();
  if (!server) return;
  server->ExecuteSQL(
      "UPDATE KESTREL_MODEL SET ZONE = ?, REGION = ?, STATION = ?, STATION_TYPE = ?, RVID = ?, "
      "FACILITY = ?, NOTES = ?, STORE_FILE_COPY = ? WHERE MODEL_ID = ?",
      {model.Zone, model.Region, model.Station, model.StationType, model.RVID, model.Facility,
       model.Notes, model.StoreFileCopy, model.ModelId});
}

void TKestrel::AddRevision(const TStationModel& model, const QString& keptAs) {
  const auto server = Open();
  if (!server) return;
  TTableEngine::TLock lock(server->Engine());
  server->ExecuteSQL(
      "INSERT INTO KESTREL_MODEL_ARCHIVE (MODEL_ID, REVISION, FILENAME, MODIFIED_BY, "
      "MODIFIED_DATE) VALUES (?, ?, ?, ?, ?)",
      {model.ModelId, model.Revision, keptAs, model.ModifiedBy, model.ModifiedDate});
  server->ExecuteSQL("UPDATE KESTREL_MODEL SET REVISION = ? WHERE MODEL_ID = ?",
                     {model.Revision + 1, model.ModelId});
  lock.Commit();
}

void TKestrel::UpdateModel(const TStationModel& model,
                           std::span<const TModelGasRegulator> regulators) {
  const auto server = Open();
  if (!server) return;
  const QVariant copy = model.StoreFileCopy ? ReadWholeFile(FileOf(model)) : QVariant();
  TTableEngine::TLock lock(server->Engine());
  server->ExecuteSQL(
      "UPDATE KESTREL_MODEL SET REVISION = ?, MODIFIED_BY = ?, MODIFIED_DATE = ?, FILE = ? "
      "WHERE MODEL_ID = ?",
      {model.Revision, model.ModifiedBy, model.ModifiedDate, copy, model.ModelId});
  server->ExecuteSQL("DELETE FROM KESTREL_MODEL_GAS_REGULATOR WHERE MODEL_ID = ?", {model.ModelId});
  for (const TModelGasRegulator& regulator : regulators)
    server->ExecuteSQL(
        "INSERT INTO KESTREL_MODEL_GAS_REGULATOR (MODEL_ID, ELEMENT_ID, NAME) VALUES (?, ?, ?)",
        {model.ModelId, regulator.ElementId, regulator.Name});
  lock.Commit();
}

std::vector<TError> AddToKestrel(TDocument& document, const TStationModel& model) {
  TKestrel& archive = AppDocumentObjects().Kestrel;
  const TStationModel added = archive.AddModel(model);
  try {
    return document.Save(archive.FileOf(added));
  } catch (const TError&) {
    archive.RemoveModel(added);
    throw;
  }
}
