// The entries of the databases with which new elements begin: fluids, solids, insulations, and the
// pump, valve or other component of each kind. Component Defaults keeps their names alone, and they
// may be renamed or deleted by others who share the data.
#pragma once

#include <QString>
#include <compare>
#include <vector>

#include "datastore/RDBTablesU.h"
#include "foundation/JsonU.h"
#include "platform/ErrorU.h"

class TDocumentMessages;

// Components have a name of their own only within their kind.
struct TEntryPlace {
  TRDBFileKind Table = fkUnknownRDB;
  int ComponentKind = 0;  // 0 in other tables

  static TEntryPlace Of(TRDBFileKind table, const TJson& entry);
  auto operator<=>(const TEntryPlace&) const = default;
};

// Whether new elements of a kind begin with it, by itself or in a mixture.
bool IsDefaultEntry(const TEntryPlace& place, const QString& name);
// Lets them begin with the entry under its new name. False when they begin with others.
bool RenameDefaultEntry(const TEntryPlace& place, const QString& name, const QString& newName);
// Lets new elements that would begin with an entry which is gone begin with one that exists and all
// that belongs to it, and returns what the user must know of that.
std::vector<TError> ReplaceMissingDefaults();
// The same where a document is about to get new elements, which tells its user.
void ReplaceMissingDefaults(TDocumentMessages& messages);
