// The table that the program saves as a file of its own: networks, property definitions, results of
// scripts. It carries the stamp of its writer, and a descendant defines its columns.
#pragma once

#include <optional>

#include "datastore/FileStampU.h"
#include "foundation/ProgramVersionU.h"
#include "platform/ClientDataSetU.h"

class TStringIdList;

class TRVClientDataSet : public TClientDataSet {
 public:
  int DatasetVersionNo = CurrentVersion;  // written when the caller names no other
  // New records start with empty texts instead of nulls.
  bool InitialiseStringsAsBlanks = false;
  // What a file may take in memory at most; a larger one is refused before it does.
  qsizetype LargestFile = LargestTable;

  // An empty table with the columns of AddFieldDefs.
  virtual void CreateDataSetStructure();
  // Descendants call this first and then add their columns.
  virtual void AddFieldDefs() { ClearFields(); }

  // The version of the writer. Nothing, and no change, when there is no such file or it was not
  // saved by this method; throws when it is damaged. In a file from before `updateForVersionNo`
  // null texts become empty ones and zero characters go.
  virtual std::optional<int> LoadFromFileEx(const QString& fileName, int updateForVersionNo = 0);
  virtual void SaveToFileEx(const QString& fileName, int versionNo = -1, bool compressed = false);

  void SetOptionalParamEx(const QString& name, const QVariant& value);  // null as ""
  // In the current record; leaves it in edit state when there was one.
  void SetNullStringFieldsToBlanks();

  // The texts of all visible records; the table is left at its end.
  QStringList AsStringList(const QString& field);
  TStringIdList AsStringList(const QString& idField, const QString& field);

 protected:
  void DoOnNewRecord() override;
};
