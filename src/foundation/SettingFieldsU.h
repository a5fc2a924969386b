// A settings object exists as lines of an INI file, members of a JSON object, bytes in a network
// file, and properties that scripts and conditions name. Each of its fields is described once, in a
// table of TSettingField, and every form is derived from that:
//
//   const TSettingField Fields[] = {
//       Field<&TExample::LaminarEnd>("LaminarEnd").At(51),
//       Field<&TExample::FShow>("Show").IniKey("ShowIt").Missing("1")};
#pragma once

#include <QByteArray>
#include <QString>
#include <QVariant>
#include <algorithm>
#include <nlohmann/json_fwd.hpp>
#include <span>
#include <type_traits>

#include "foundation/MemberU.h"

class TExtIniFile;
class TSimpleIntegerArray;

enum class TSettingKind : quint8 { Boolean, Integer, Color, Float, Text, IdList };

// A length and up to 255 characters.
constexpr int ShortTextSize = 256;

class TSettingField {
 public:
  constexpr TSettingField(const char* name, TSettingKind kind, void* (*address)(void*))
      : FName(name), FKey(name), FIniKey(name), FKind(kind), FAddress(address) {}

  // The key in JSON and INI files where it is not the name; an empty one leaves the field out.
  constexpr TSettingField Key(const char* key) const {
    TSettingField field = *this;
    field.FKey = field.FIniKey = key;
    return field;
  }
  constexpr TSettingField IniKey(const char* key) const {
    TSettingField field = *this;
    field.FIniKey = key;
    return field;
  }
  // Only to be read and written by name: a second name of a field, for example.
  constexpr TSettingField ByNameOnly() const { return Key(""); }
  // The place within the stored bytes. Texts there take 256 bytes, a length and 255 characters.
  constexpr TSettingField At(int offset) const {
    TSettingField field = *this;
    field.FOffset = offset;
    return field;
  }
  constexpr TSettingField ByteAt(int offset) const {  // an integer stored in one byte
    TSettingField field = At(offset);
    field.FOneByte = true;
    return field;
  }
  constexpr TSettingField AsColor() const {
    TSettingField field = *this;
    field.FKind = TSettingKind::Color;
    return field;
  }
  // What a missing key means; without it the field keeps its value.
  constexpr TSettingField Missing(const char* value) const {
    TSettingField field = *this;
    field.FMissing = value;
    return field;
  }
  // The key of an earlier version, read before the present one.
  constexpr TSettingField OldKey(const char* key) const {
    TSettingField field = *this;
    field.FOldKey = key;
    return field;
  }

  // Bytes that it takes where it is stored as such; lists of ids never are.
  constexpr int Width() const {
    switch (FKind) {
      case TSettingKind::Boolean:
        return 1;
      case TSettingKind::Integer:
      case TSettingKind::Color:
        return FOneByte ? 1 : 4;
      case TSettingKind::Float:
        return 8;
      case TSettingKind::Text:
        return ShortTextSize;
      case TSettingKind::IdList:
        break;
    }
    return 0;
  }
  constexpr int EndOfBytes() const { return FOffset < 0 ? 0 : FOffset + Width(); }

  const char* Name() const { return FName; }
  const char* Key() const { return FKey; }

  QVariant Get(const void* settings) const;
  // Throws when the value cannot be converted.
  void Set(void* settings, const QVariant& value) const;

 private:
  friend class TSettingFields;
  const char* FName;
  const char* FKey;
  const char* FIniKey;
  const char* FOldKey = "";
  const char* FMissing = nullptr;
  int FOffset = -1;
  bool FOneByte = false;
  TSettingKind FKind;
  void* (*FAddress)(void*);
};

namespace SettingDetails {
template <class T>
constexpr TSettingKind KindOf() {
  if constexpr (std::is_same_v<T, bool>) return TSettingKind::Boolean;
  if constexpr (std::is_same_v<T, int>) return TSettingKind::Integer;
  if constexpr (std::is_same_v<T, double>) return TSettingKind::Float;
  if constexpr (std::is_same_v<T, QString>) return TSettingKind::Text;
  if constexpr (std::is_same_v<T, TSimpleIntegerArray>) return TSettingKind::IdList;
}
}  // namespace SettingDetails

template <auto Member>
constexpr TSettingField Field(const char* name) {
  using TValue = typename TMemberOf<decltype(Member)>::Value;
  return {name, SettingDetails::KindOf<TValue>(), AddressOf<Member>};
}

// The forms of all fields of a table. The settings are given as a pointer to the class that the
// table describes.
class TSettingFields {
 public:
  constexpr TSettingFields(std::span<const TSettingField> fields) : FFields(fields) {}  // NOLINT

  // How many bytes WriteBytes needs.
  constexpr int StoredSize() const {
    int size = 0;
    for (const TSettingField& field : FFields) size = std::max(size, field.EndOfBytes());
    return size;
  }

  const TSettingField* FindName(const QString& name) const;  // in any case
  const TSettingField* FindKey(const QString& key) const;
  QVariant GetByName(const void* settings, const QString& name) const;  // null when unknown
  bool SetByName(void* settings, const QString& name, const QVariant& value) const;

  // The same by the key of the JSON form; the value as that form's text.
  QVariant GetByKey(const void* settings, const QString& key, const QVariant& defaultValue) const;
  // False for an unknown key and for a value that cannot be converted.
  bool SetByKey(void* settings, const QString& key, const QVariant& value) const;

  // Whether a field whose member is missing keeps its value or gets what the table says.
  enum class TMissing { IsKept, IsDescribed };
  void WriteJson(const void* settings, nlohmann::ordered_json& object) const;
  void ReadJson(void* settings, const nlohmann::ordered_json& object, TMissing missing) const;

  void WriteIni(const void* settings, TExtIniFile& ini, const QString& section) const;
  // Reads what can be read, then throws for the first value that cannot.
  void ReadIni(void* settings, const TExtIniFile& ini, const QString& section) const;

  void WriteBytes(const void* settings, QByteArray& bytes) const;  // into bytes of the full size
  // Fields that lie beyond the end keep their values: earlier versions stored fewer.
  void ReadBytes(void* settings, const QByteArray& bytes) const;

 private:
  std::span<const TSettingField> FFields;
};
