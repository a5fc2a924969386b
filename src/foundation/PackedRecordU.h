// Data of equipment exists in four forms: as a plain struct for the solver and the editors, as
// packed bytes in tables and network files, as a JSON object in the component databases, and as
// named values for scripts. Each field of such a record is described once, and every form is
// derived from that:
//
//   struct TExample : TPackedRecord<TExample> {
//     double Size = 0;
//     int SizeUnit = utMillimetre;
//     static const TPackedRecordType& Type();
//   };
//   const TPackedRecordType& TExample::Type() {
//     using R = TExample;
//     static const TPackedRecordType type{RV_FIELD(Size), RV_FIELD(SizeUnit)};
//     return type;
//   }
//
// The bytes hold the fields in their order without gaps, little-endian. So a field may never move
// or change its type.
#pragma once

#include <QByteArray>
#include <QString>
#include <initializer_list>
#include <nlohmann/json_fwd.hpp>
#include <string>
#include <vector>

#include "foundation/CurveFitsU.h"
#include "foundation/MemberU.h"

class TClientDataSet;
class TExtVariantList;
class TPackedRecordType;

enum class TPackedKind : quint8 {
  Integer,    // 4 bytes
  Float,      // 8 bytes
  Boolean,    // 1 byte
  Flags,      // 1 byte, as a number in the other forms
  FitKinds,   // 32 bytes; the other forms know members up to 31
  Constants,  // the 56 bytes of a fit's constants
  Record      // a record within the record
};

class TPackedField {
 public:
  constexpr TPackedField(const char* name, TPackedKind kind, void* (*address)(void*),
                         const TPackedRecordType& (*type)())
      : FName(name), FKind(kind), FAddress(address), FType(type) {}

  // The JSON member, where it is not the name with a small first letter.
  constexpr TPackedField Key(const char* key) const {
    TPackedField field = *this;
    field.FKey = key;
    return field;
  }
  // Kept for later use: in the bytes and in the named values only.
  constexpr TPackedField Reserved() const {
    TPackedField field = *this;
    field.FInJson = false;
    return field;
  }
  // In the bytes only.
  constexpr TPackedField Hidden() const {
    TPackedField field = Reserved();
    field.FInVariants = false;
    return field;
  }
  // What a missing value means where it is not 0.
  constexpr TPackedField Missing(int value) const {
    TPackedField field = *this;
    field.FMissing = value;
    return field;
  }
  // An earlier name of the integer field before it, which held 0 or 1 only. It is still written,
  // and read where the present name is missing. It takes no bytes.
  constexpr TPackedField OldSwitch() const {
    TPackedField field = *this;
    field.FOldSwitch = true;
    return field;
  }

  // --- What an editor asks
  const char* Name() const { return FName; }
  TPackedKind Kind() const { return FKind; }

 private:
  friend class TPackedRecordType;
  const char* FName;
  const char* FKey = nullptr;
  TPackedKind FKind;
  void* (*FAddress)(void*);
  const TPackedRecordType& (*FType)();  // of a record
  int FMissing = 0;
  bool FInJson = true;
  bool FInVariants = true;
  bool FOldSwitch = false;
};

// A description with the work on records whose type is not known, which the templates below use.
class TPackedRecordType {
 public:
  TPackedRecordType(std::initializer_list<TPackedField> fields);

  // In their order. An editor reads and writes their values by name, through the variant list.
  const std::vector<TPackedField>& Fields() const { return FFields; }
  int Size() const { return FSize; }  // of the packed bytes
  QByteArray ToBytes(const void* record) const;
  // Fewer bytes leave the rest 0, more are ignored.
  void FromBytes(void* record, const QByteArray& bytes) const;
  void WriteToJSON(const void* record, nlohmann::ordered_json& object,
                   const std::string& name) const;
  bool ReadFromJSON(void* record, const nlohmann::ordered_json& object,
                    const std::string& name) const;
  void WriteToVariantList(const void* record, TExtVariantList& list) const;
  void ReadFromVariantList(void* record, const TExtVariantList& list) const;

 private:
  char* Pack(const void* record, char* to) const;
  const char* Unpack(void* record, const char* from) const;
  static std::string KeyOf(const TPackedField& field);

  std::vector<TPackedField> FFields;
  int FSize = 0;
};

// The fitted curve as a record. Its bytes are 152.
const TPackedRecordType& CurveFitRecordType();

QByteArray CurveFitRecordToBytes(const TCurveFitRecord& fit);
void CurveFitRecordFromBytes(TCurveFitRecord& fit, const QByteArray& bytes);
// Into, and from, the member `name`, or the object itself for an empty name.
void CurveFitRecordWriteToJSON(const TCurveFitRecord& fit, nlohmann::ordered_json& object,
                               const std::string& name);
bool CurveFitRecordReadFromJSON(TCurveFitRecord& fit, const nlohmann::ordered_json& object,
                                const std::string& name);
void CurveFitRecordWriteToVariantList(const TCurveFitRecord& fit, TExtVariantList& list);
void CurveFitRecordReadFromVariantList(TCurveFitRecord& fit, const TExtVariantList& list);
// The seven constants in the user's number format.
QString CurveFitConstsToText(const TPolyFitConstants& c, const QString& delimiter);

// The forms of a record R, which derives from it and describes its fields in R::Type().
template <class R>
struct TPackedRecord {
  QByteArray ToBytes() const { return R::Type().ToBytes(Self()); }
  void FromBytes(const QByteArray& bytes) { R::Type().FromBytes(Self(), bytes); }

  // With a name, into or from that member of the object. Members that the record does not know
  // stay.
  void WriteToJSON(nlohmann::ordered_json& object, const std::string& name = {}) const {
    R::Type().WriteToJSON(Self(), object, name);
  }
  // False, and nothing changed, when there is no such member. Missing values read as 0. A value of
  // the wrong kind throws and changes nothing either.
  bool ReadFromJSON(const nlohmann::ordered_json& object, const std::string& name = {}) {
    R copy = *Self();
    if (!R::Type().ReadFromJSON(&copy, object, name)) return false;
    *Self() = copy;
    return true;
  }
  QString AsJSONString(const std::string& name = {}) const;  // on one line
  bool ReadFromJSONText(const QString& text, const std::string& name = {});

  void WriteToVariantList(TExtVariantList& list) const {
    R::Type().WriteToVariantList(Self(), list);
  }
  void ReadFromVariantList(const TExtVariantList& list) {
    R::Type().ReadFromVariantList(Self(), list);
  }

  bool operator==(const TPackedRecord& other) const { return ToBytes() == other.ToBytes(); }

 private:
  const R* Self() const { return static_cast<const R*>(this); }
  R* Self() { return static_cast<R*>(this); }
};

namespace PackedRecord {

QString JsonTextOf(const TPackedRecordType& type, const void* record, const std::string& name);
bool ReadJsonText(const TPackedRecordType& type, void* record, const QString& text,
                  const std::string& name);

template <class T>
constexpr TPackedKind KindOf() {
  if constexpr (std::is_same_v<T, int>) return TPackedKind::Integer;
  if constexpr (std::is_same_v<T, double>) return TPackedKind::Float;
  if constexpr (std::is_same_v<T, bool>) return TPackedKind::Boolean;
  if constexpr (std::is_same_v<T, quint8>) return TPackedKind::Flags;
  if constexpr (std::is_same_v<T, std::bitset<256>>) return TPackedKind::FitKinds;
  if constexpr (std::is_same_v<T, TPolyFitConstants>) return TPackedKind::Constants;
  return TPackedKind::Record;
}

}  // namespace PackedRecord

template <class R>
QString TPackedRecord<R>::AsJSONString(const std::string& name) const {
  return PackedRecord::JsonTextOf(R::Type(), Self(), name);
}

template <class R>
bool TPackedRecord<R>::ReadFromJSONText(const QString& text, const std::string& name) {
  R copy = *Self();
  if (!PackedRecord::ReadJsonText(R::Type(), &copy, text, name)) return false;
  *Self() = copy;
  return true;
}

template <auto Member>
constexpr TPackedField PackedField(const char* name) {
  using TValue = typename TMemberOf<decltype(Member)>::Value;
  constexpr TPackedKind kind = PackedRecord::KindOf<TValue>();
  if constexpr (std::is_same_v<TValue, TCurveFitRecord>) {
    return {name, kind, AddressOf<Member>, CurveFitRecordType};
  } else if constexpr (kind == TPackedKind::Record) {
    return {name, kind, AddressOf<Member>, TValue::Type};
  } else {
    return {name, kind, AddressOf<Member>, nullptr};
  }
}

// The field of the record R under its own name.
#define RV_FIELD(member) PackedField<&R::member>(#member)
