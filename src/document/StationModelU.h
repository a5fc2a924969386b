// A network file may belong to a model of a station that an archive keeps, with all its revisions.
// The document then shows a block that describes the model, resolves placeholders such as
// %KESTREL_ZONE% in its texts, and tells the archive of every save.
#pragma once

#include <QDate>
#include <QString>
#include <QVector>
#include <optional>

#include "foundation/SimpleSubstitutionEngineU.h"
#include "network/NetworkIntf.h"

struct TStationModel {
  int ModelId = 0;  // 0: the file belongs to none
  int Revision = 0;
  QString ModifiedBy = {};
  QDate ModifiedDate = {};
  bool StoreFileCopy = false;
  bool IsReadOnly = false;
};

struct TModelGasRegulator {
  int ElementId = 0;
  QString Name;
};

// The archive as documents see it. This one is empty: it answers "no model".
class TModelArchive {
 public:
  virtual ~TModelArchive() = default;

  virtual std::optional<TStationModel> ModelOfFile(const QString& /*fileName*/) { return {}; }
  // What stands for a placeholder; nothing when the model does not know it.
  virtual std::optional<QString> Substitute(const TStationModel&, const QString& /*name*/) {
    return {};
  }
  // All of these throw a TError when they fail.
  virtual void AddRevision(const TStationModel&, const QString& /*fileName*/) {}
  virtual void UpdateModel(const TStationModel&, const QString& /*fileName*/) {}
  virtual void SetGasRegulators(const TStationModel&, const QVector<TModelGasRegulator>&) {}
};

class TStationModelLink {
 public:
  explicit TStationModelLink(TNetwork& network);

  TStationModel Model;
  bool HasModel() const;  // never without the archive's folder

  // Texts as they are to be drawn. Placeholders without a value stay.
  QString Substitute(const QString& text) const { return FPlaceholders.Substitute(text); }

  // --- Called by the document
  // Without a model the archive is asked for that of the file.
  void FileOpened(const TStationModel& model);
  // Whether a save would overwrite what may only be read.
  bool Protects(const QString& fileName) const;
  // The file as it is on disk becomes a revision; the describing block is no part of files.
  void BeforeSave();
  void Saved();        // tells the archive of the new revision
  void ReturnBlock();  // also after a save that failed

 private:
  std::optional<QString> ValueOf(const QString& placeholder) const;
  void AddRevision() const;
  void ResolveTexts(const QString& fileName) const;
  void InsertBlock();
  void RemoveBlock();

  TNetwork& FNetwork;
  TSubstitutionEngine FPlaceholders;
  QVector<int> FBlock;  // elements that describe the model
};
