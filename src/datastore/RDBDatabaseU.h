// The table files of one folder, each read when it is first asked for and again when it has been
// written since. A table that is damaged throws when it is asked for; the others still serve.
#pragma once

#include <array>
#include <memory>

#include "datastore/RDBFileU.h"

class TRDBDatabase {
 public:
  virtual ~TRDBDatabase() = default;

  const QString& Folder() const { return FFolder; }
  void SetFolder(const QString& folder);  // forgets the tables of another one

  // nullptr when there is no such file. What is handed out stays as it is, whatever happens to the
  // file; ask again for the latest.
  std::shared_ptr<const TRDBFile> Get(TRDBFileKind kind, bool checkFileAge = true);
  // nullptr when the table or the item is missing.
  std::shared_ptr<const nlohmann::ordered_json> FindItemByName(TRDBFileKind kind,
                                                               const QString& name);

  // After writing the file, so that the next Get reads it whatever its time says.
  void Forget(TRDBFileKind kind) { FFiles[kind] = nullptr; }

  QString GetFilename(TRDBFileKind kind) const;
  // Whether a table that a caller keeps is missing or older than its file.
  bool NeedToReloadData(const TRDBFile* table) const;

 protected:
  virtual void FolderChanged() {}

 private:
  QString FFolder;
  std::array<std::shared_ptr<const TRDBFile>, RDBFileKindCount> FFiles;
};
