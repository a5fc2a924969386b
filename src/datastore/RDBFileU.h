// One table of the component and fluid databases, as its file holds it: a header and one JSON
// object for each row. Components and fluids are found by name or id without walking through the
// table.
//
//   {"header": {"kind": 12, "version": 3540, "createdBy": "", "createdDate": "…Z", …},
//    "items": [{"group": 2, "kind": 201, "component": 1, "name": "1/8 inch", …}, …]}
//
// The header may lack any member or be missing; the kind then follows from the file's name.
#pragma once

#include <QByteArray>
#include <QDateTime>
#include <QHash>
#include <QVector>
#include <functional>
#include <memory>
#include <nlohmann/json_fwd.hpp>

#include "datastore/RDBTablesU.h"
#include "platform/ErrorU.h"

// What Append does with an item whose name is there already.
enum TRDBDuplicateItemAction { diaIgnore, diaOverwrite, diaDuplicate };

struct TRDBHeader {
  int Version = 0;
  TRDBFileKind Kind = fkUnknownRDB;
  QString CreatedBy;
  QDateTime CreatedDate = QDateTime::currentDateTime();
  QString ModifiedBy;
  QDateTime ModifiedDate = QDateTime::currentDateTime();

  void UpdateDates();  // modified now, and created now when that is not known
  void ReadFromJson(const nlohmann::ordered_json& object);
  nlohmann::ordered_json ToJson() const;
};

// A file and its state when it was read.
struct TRDBFileLink {
  QString Path;
  bool Exists = false;
  qint64 Age = 0;  // of its last change, in ns
  qint64 Size = 0;
  quint64 Number = 0;  // a file that took its place has another one

  // Quick enough to be asked at every look-up.
  static TRDBFileLink Of(const QString& fileName);
  bool operator==(const TRDBFileLink&) const = default;
};

class TRDBFile {
 public:
  explicit TRDBFile(TRDBFileKind kind = fkUnknownRDB);
  ~TRDBFile();
  TRDBFile(TRDBFile&&) noexcept;
  TRDBFile& operator=(TRDBFile&&) noexcept;
  // nullptr when there is no such file. With a kind, a file of another kind throws.
  static std::unique_ptr<TRDBFile> Load(const QString& fileName, TRDBFileKind kind = fkUnknownRDB);

  TRDBHeader Header;

  // False, and nothing changed, when there is no such file. What is no table, or holds items that
  // cannot be used, throws with the file's name and the item, and changes nothing either.
  bool LoadFromFile(const QString& fileName);
  void LoadFromString(const QByteArray& text, const QString& fileName = {});
  // Without a name under the one it was read from. Throws when it could not be read again.
  void SaveToFile(const QString& fileName = {});
  QByteArray ToJSON(bool compact = true) const;
  const TRDBFileLink& Link() const { return FLink; }
  QString Filename() const { return FLink.Path; }

  bool IsComponentTable() const { return ::IsComponentTable(Header.Kind); }
  const char* GetIdFieldName() const;
  const char* GetNameFieldName() const;  // "id" for tables whose rows have no names

  // --- Items. What is handed out is valid until the table changes.
  const nlohmann::ordered_json& Items() const { return *FItems; }
  int Count() const;
  const nlohmann::ordered_json& GetItem(int index) const;
  int GetId(int index) const;
  QString GetName(int index) const;
  int GetMaxId() const;  // never below 0
  void SetItem(int index, nlohmann::ordered_json item);
  void SetItems(nlohmann::ordered_json items);
  // Throws with the file's name and the item when there are items that no reader would accept.
  void Check(const QString& fileName) const;
  // Runs code that reads the data within an item; its errors get the names of file and item.
  template <class TRead>
  auto ReadItem(const nlohmann::ordered_json& item, const TRead& read) const {
    try {
      return read();
    } catch (const TError& error) {
      FailWithin(item, error);
    }
  }

  // --- The first that matches, names in any case; nullptr when there is none.
  const nlohmann::ordered_json* FindByName(const QString& name) const;
  const nlohmann::ordered_json* FindById(int id) const;
  // 0 for any manufacturer.
  const nlohmann::ordered_json* FindComponent(int kind, int manufacturer,
                                              const QString& name) const;
  // All that match, in their order.
  QVector<int> IndexesOfName(const QString& name) const;
  QVector<int> IndexesOfId(int id) const;

  // Merges items by name: those of components within their kind, those of pipe surfaces within
  // their material, as "4 inch" and "Clean or new" exist in many. New ones get ids above all
  // others, in their order; an item with id 0 keeps it.
  void Append(const nlohmann::ordered_json& items, TRDBDuplicateItemAction duplicates);

 private:
  [[noreturn]] void FailWithin(const nlohmann::ordered_json& item, const TError& error) const;
  void Read(const QByteArray& text, const QString& fileName);
  void CheckItems(const QString& fileName) const;  // each by itself
  // Items with the id of an earlier one, in their order.
  void ForTwins(const std::function<void(int index, int earlier)>& handle) const;
  // Other versions can write such tables. Whoever names the id has always got the first, which
  // keeps it; the others get ids of their own, or else nobody could use them, nor save the table.
  void SeparateTwins();
  void MakeIndex() const;
  void AddItem(nlohmann::ordered_json item);
  // The item that another one with this name would repeat; -1 when there is none.
  int IndexOfSame(const nlohmann::ordered_json& item, const QString& name) const;

  std::unique_ptr<nlohmann::ordered_json> FItems;
  TRDBFileLink FLink;
  mutable bool FIndexed = false;
  mutable QHash<QString, QVector<int>> FByName;
  mutable QHash<int, QVector<int>> FById;
};

// The password of the tables that are kept in a protected archive. The administrator sets it; such
// a table cannot be read or written without.
void SetRDBContainerPassword(const QString& password);

// The text of a table file, plain or in its archive, by the extension ".rdz".
QByteArray LoadRDBText(const QString& fileName);
void SaveRDBText(const QString& fileName, const QByteArray& text);

// A new table file with these items, for exchange with other users.
void CreateRDBFileWithItems(const nlohmann::ordered_json& items, const QString& fileName,
                            TRDBFileKind kind, const QString& userName, int version);
// By its header, or else its name; unknown for a missing file.
TRDBFileKind GetRDBFileKindOfFile(const QString& fileName);
