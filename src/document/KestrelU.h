// The archive of station models, which several users share: a database with their records, a folder
// with their files, and one with the files of older revisions. It is there when its folder is.
//
// Only names of files are stored, so that each user may reach the folders by a path of his own.
#pragma once

#include <QString>
#include <QVector>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "platform/ErrorU.h"

class TDocument;
class TISAMDataServer;
class TRVSettings;

struct TStationModel {
  int ModelId = 0;  // 0: the file belongs to none
  int Revision = 0;
  QString FileName = {};  // without its folder

  QString Zone = {};
  QString Region = {};
  QString Station = {};
  QString StationType = {};
  QString RVID = {};
  QString Facility = {};
  QString ModelName = {};
  QString Notes = {};
  QString CreatedBy = {};
  QString CreatedDate = {};  // as 2026-12-25, which sorts
  QString ModifiedBy = {};
  QString ModifiedDate = {};

  bool StoreFileCopy = false;  // in the database, too
  bool IsReadOnly = false;     // an older revision

  // What stands for a placeholder such as KESTREL_ZONE; nothing for names that are no field.
  std::optional<QString> Substitute(const QString& placeholder) const;
};

struct TModelGasRegulator {
  int ElementId = 0;
  QString Name;
};

class TKestrel {
 public:
  // They must outlive this.
  explicit TKestrel(const TRVSettings& settings) : FSettings(settings) {}

  // All of these throw a TError when they fail.
  std::vector<TStationModel> Models() const;
  std::vector<TStationModel> Revisions(const TStationModel& model) const;  // older ones
  // The model whose file, or older revision, this is. Files elsewhere are told without the
  // database.
  std::optional<TStationModel> ModelOfFile(const QString& fileName) const;
  // Its path. A file that is gone comes back from its copy in the database, if there is one.
  QString FileOf(const TStationModel& model) const;

  // A record for a file yet to be saved, named like the model.
  TStationModel AddModel(TStationModel model);
  void RemoveModel(const TStationModel& model);
  // What its user has typed about it, anew. The name stays, as it is that of its file.
  void CorrectModel(const TStationModel& model);
  // The file of the present revision was kept under that name: the next one begins.
  void AddRevision(const TStationModel& model, const QString& keptAs);
  // After its file was saved.
  void UpdateModel(const TStationModel& model, std::span<const TModelGasRegulator> regulators);

 private:
  std::unique_ptr<TISAMDataServer> Open() const;  // null while nothing was ever added
  void CreateTables() const;

  const TRVSettings& FSettings;
};

// Saves the document as the file of a new model, which it then is. Returns what went wrong beside
// the file; throws, and adds nothing, when it cannot be saved.
std::vector<TError> AddToKestrel(TDocument& document, const TStationModel& model);
