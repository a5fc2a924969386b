// A table of the component data while it is edited: its rows in memory, locked against others on
// the disk, and written in one go.
#pragma once

#include <list>
#include <memory>
#include <set>

#include "app/databases/TableFormU.h"
#include "datastore/RDBFileU.h"

class TDataServer;
class TTableLock;

class TEditedTable {
 public:
  // Throws when another program has the table, or it cannot be read.
  TEditedTable(TDataServer& server, TTableForm form, bool readOnly);
  ~TEditedTable();
  TEditedTable(TEditedTable&&) noexcept;

  const TTableForm& Form() const { return FForm; }
  // The rows that are shown; their addresses stay. Without the heading of a kind of components.
  std::list<TJson>& Rows() { return FRows; }
  int GroupOf(const TJson& row) const;  // 0 without groups
  QString NameOf(const TJson& row) const;
  const TStringIntList& Groups() const { return FForm.Groups; }

  TJson& Add(int group);
  TJson& Copy(const TJson& row);
  // What came with the program stays: new elements begin with it.
  static bool CanRemove(const TJson& row) { return IntegerAt(row, "/canDelete") != 0; }
  // Why others need it; "" when none does.
  QString FindUse(const TJson& row) const;
  void Remove(const TJson& row);

  void Touch(const TJson& row);  // it was edited
  bool IsChanged() const { return FIsChanged; }
  // A row that cannot be saved, with the reason; null when there is none.
  const TJson* FindFault(QString& reason) const;
  // What was entered since the last Save and may be saved, though it is likely a mistake; empty
  // when there is none.
  QString FindDoubts() const;
  void Save();

  // --- Files for exchange with other users. Importing merges by name and returns the first
  // name that is new, else the first of the file, "" for an empty one; it throws for a file of
  // another table.
  QString Import(const QString& fileName, TRDBDuplicateItemAction duplicates);
  void Export(const QList<const TJson*>& rows, const QString& fileName, const QString& user) const;

 private:
  const TRDBTable& Table() const { return *FindRDBTable(FForm.Kind); }
  const char* IdMember() const;
  int NextId() const;
  QString FindEnteredFault(const TJson& row) const;
  QString FreeName(const TJson& row, const QString& name) const;
  bool IsNameTaken(const TJson& row, const QString& name) const;
  void RowsChanged();
  void TakeRows(const TJson& items);
  TJson AllItems() const;
  void AttachDetails(TJson& row) const;
  void LoadDetails();
  void SaveDetails();

  TDataServer& FServer;
  TTableForm FForm;
  std::unique_ptr<TTableLock> FLock;
  std::unique_ptr<TTableLock> FDetailLock;
  std::list<TJson> FHidden;  // headings, and kinds that are not shown
  std::list<TJson> FRows;
  std::list<TJson> FOtherDetails;  // of rows that there are no more
  QStringList FDeletedIds;
  std::set<const TJson*> FTouched;  // since the last Save
  bool FIsChanged = false;
};
