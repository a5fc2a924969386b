#include "datastore/RDBDatabaseU.h"

#include "foundation/JsonValueU.h"

void TRDBDatabase::SetFolder(const QString& folder) {
  if (folder == FFolder) return;
  FFolder = folder;
  FFiles = {};
  FolderChanged();
}

QString TRDBDatabase::GetFilename(TRDBFileKind kind) const {
  const TRDBTable* table = kind == fkPaletteRDB ? &PaletteTable : FindRDBTable(kind);
  return table ? RDBTableFile(FFolder, *table) : QString();
}

std::shared_ptr<const TRDBFile> TRDBDatabase::Get(TRDBFileKind kind, bool checkFileAge) {
  if (kind <= fkUnknownRDB || kind >= RDBFileKindCount) return nullptr;
  auto& file = FFiles[kind];
  if (file && !(checkFileAge && file->Link() != TRDBFileLink::Of(file->Filename()))) return file;
  file = nullptr;
  return file = TRDBFile::Load(GetFilename(kind), kind);
}

std::shared_ptr<const TJson> TRDBDatabase::FindItemByName(TRDBFileKind kind, const QString& name) {
  const auto file = Get(kind);
  const TJson* item = file ? file->FindByName(name) : nullptr;
  // Keeps the whole table as long as its item is used.
  return item ? std::shared_ptr<const TJson>(file, item) : nullptr;
}

bool TRDBDatabase::NeedToReloadData(const TRDBFile* table) const {
  return !table || table->Link() != TRDBFileLink::Of(GetFilename(table->Header.Kind));
}
