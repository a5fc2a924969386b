// A record of named values whose fields are only known at run time: the records of scripts, data of
// equipment and of fitted curves. A field may itself be a record, which "record.field" reaches
// into. Names are found in any case, the first of equal ones.
#pragma once

#include <QVariant>
#include <bitset>
#include <memory>
#include <nlohmann/json_fwd.hpp>
#include <string>
#include <vector>

class TExtVariantList;

struct TExtVariant {
  QString Name;
  QVariant Value;  // null when new; of a record field the handle of its list
  bool IsObject = false;

  QString ValueAsString() const;
};

class TExtVariantList {
 public:
  TExtVariantList();
  // A name that begins with "#" makes a record field.
  explicit TExtVariantList(const QString& fieldNames, bool autoCreateRecordFields = false);
  ~TExtVariantList();
  TExtVariantList(const TExtVariantList&) = delete;
  TExtVariantList& operator=(const TExtVariantList&) = delete;

  // Scripts pass records as numbers. An unknown number gives nullptr.
  quint32 Handle() const;
  static TExtVariantList* FromHandle(const QVariant& handle);
  // Whether this is a field of another record, which frees it.
  bool IsOwned() const { return FIsOwned; }

  int Count() const { return static_cast<int>(FFields.size()); }
  const TExtVariant* GetVariant(int index) const;  // nullptr out of range

  // Names separated by commas or spaces.
  void AddFields(const QString& fieldNames, bool autoCreateRecordFields = false);
  // The new field's index. A record field takes over the list whose handle is its value.
  int AddVariant(const QString& name, const QVariant& value);
  TExtVariantList& AddRecord(const QString& name);
  int FindVariant(const QString& name) const;  // -1 when absent
  // Copies the other's fields; its records are shared and stay its own.
  void Append(const TExtVariantList& other);
  void Delete(int index);  // throws out of range
  void Clear();

  QString GetName(int index) const;
  QVariant GetValue(int index) const;  // null out of range
  QVariant GetValueDef(int index, const QVariant& defaultValue) const;
  QVariant GetValueByName(const QString& name) const;  // null when absent
  QVariant GetValueByNameDef(const QString& name, const QVariant& defaultValue) const;
  // With dots. A missing record gives null, not the default; behind a plain field the rest of the
  // name is ignored.
  QVariant GetSubVariantValue(const QString& name, const QVariant& defaultValue) const;

  // Nothing happens out of range.
  void SetName(int index, const QString& name);
  void SetValue(int index, const QVariant& value);
  void SetProperties(int index, const QString& name, const QVariant& value);
  void SetValueByName(const QString& name, const QVariant& value, bool canCreate);
  void SetSubVariantValue(const QString& name, const QVariant& value, bool canCreate);

  // One line a field, records indented below their name.
  QString AsText(const QString& separator, int level = 0) const;

  // An array of objects: a record field with its fields, a plain one with itself alone.
  void WriteToJSON(nlohmann::ordered_json& object, const std::string& name) const;
  // Adds a record field for each element, named 0, 1, 2 …; values are read as texts.
  void ReadFromJSON(const nlohmann::ordered_json& object, const std::string& name);

 private:
  bool Contains(const TExtVariantList* list) const;
  void TakeOver(const QString& name, const QVariant& handle);  // the record of that handle
  std::vector<TExtVariant> FFields;
  bool FIsOwned = false;
};

// Members above 31 are ignored.
quint32 SetToInteger(const std::bitset<256>& members);
std::bitset<256> IntegerToSet(quint32 bits);
