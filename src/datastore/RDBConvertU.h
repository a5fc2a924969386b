// Table files hold readable JSON, while the rest of the program works on in-memory tables whose
// columns of bytes hold records, curve points and small tables. These routines convert between the
// two by the lists of RDBTablesU.h.
#pragma once

#include <QStringList>
#include <memory>
#include <nlohmann/json_fwd.hpp>

#include "datastore/RDBFileU.h"
#include "platform/ClientDataSetU.h"

// An empty table with the columns of the list.
std::unique_ptr<TClientDataSet> CreateTableDataSet(const TRDBTable& table);

// Appends a record for each item. Missing texts are empty, missing numbers 0, other missing values
// null. Errors name the item and the file that it comes from, when that is given.
void FillDataSetFromItems(TClientDataSet& dataSet, const nlohmann::ordered_json& items,
                          const TRDBTable& table, const TRDBFile* file = nullptr);
// All records as items, also those that a filter hides. Throws when the data set lacks a column of
// the list: writing the rest would lose it.
nlohmann::ordered_json ItemsFromDataSet(const TClientDataSet& dataSet, const TRDBTable& table);

// "Name, Kind" as names; none for "*" or nothing, which mean all.
QStringList SplitFieldList(const QString& fields);
// A new table with only the rows that the filter shows and only the listed columns.
std::unique_ptr<TClientDataSet> SelectRows(std::unique_ptr<TClientDataSet> dataSet,
                                           const QString& filter, const QString& fields);

// --- A table file and a data set that an editor works on. The data set carries the file's header
// as its parameter "header". All throw for a kind that has no table.
void CopyToDataSet(const TRDBFile& file, TClientDataSet& dataSet, bool emptyFirst);
std::unique_ptr<TRDBFile> CreateRDBFileFromDataSet(const TClientDataSet& dataSet,
                                                   TRDBFileKind kind);
// Merges items into the table that the data set holds, as TRDBFile::Append does.
void AppendRDBItemsToDataSet(const nlohmann::ordered_json& items, TClientDataSet& dataSet,
                             TRDBFileKind kind, TRDBDuplicateItemAction duplicates);

// --- Single columns of bytes of a component, for look-ups that need no table.
struct TComponentKey {
  int Group = 0;
  int Kind = 0;
  int Component = 0;  // 0 for the headings above the components of a kind, which carry no data
};
TComponentKey ComponentKeyOf(const nlohmann::ordered_json& item);
QByteArray AddInfoFromJson(const TComponentKey& key, const nlohmann::ordered_json& addInfo);
QByteArray PipeSizesFromJson(const nlohmann::ordered_json& blobData);
