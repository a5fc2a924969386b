#include "foundation/PackedRecordU.h"

#include <bit>
#include <cstring>

#include "foundation/ExtVariantListU.h"
#include "foundation/JsonValueU.h"
#include "foundation/TextUtilsU.h"
#include "platform/FloatGuardU.h"
#include "platform/VariantU.h"

static_assert(std::endian::native == std::endian::little, "records are stored little-endian");

namespace {

int SizeOf(TPackedKind kind, const TPackedRecordType& (*type)()) {
  switch (kind) {
    case TPackedKind::Integer:
      return 4;
    case TPackedKind::Float:
      return 8;
    case TPackedKind::Boolean:
    case TPackedKind::Flags:
      return 1;
    case TPackedKind::FitKinds:
      return 32;
    case TPackedKind::Constants:
      return 7 * 8;
    case TPackedKind::Record:
      return type().Size();
  }
  return 0;
}

template <class T>
T& As(void* address) {
  return *static_cast<T*>(address);
}

QString ConstantsText(const TPolyFitConstants& c, const QString& delimiter,
                      const TNumberFormat& format) {
  QStringList items;
  for (double value : c) items << FloatToText(value, format);
  return items.join(delimiter);
}

}  // namespace

TPackedRecordType::TPackedRecordType(std::initializer_list<TPackedField> fields) : FFields(fields) {
  for (const auto& field : fields)
    if (!field.FOldSwitch) FSize += SizeOf(field.FKind, field.FType);
}

QByteArray TPackedRecordType::ToBytes(const void* record) const {
  QByteArray bytes(FSize, '\0');
  Pack(record, bytes.data());
  return bytes;
}

void TPackedRecordType::FromBytes(void* record, const QByteArray& bytes) const {
  Unpack(record, bytes.leftJustified(FSize, '\0').constData());
}

char* TPackedRecordType::Pack(const void* record, char* to) const {
  for (const auto& field : FFields) {
    if (field.FOldSwitch) continue;
    // The address functions serve reading and writing; nothing is written here.
    const void* value = field.FAddress(const_cast<void*>(record));
    if (field.FKind == TPackedKind::Record) {
      to = field.FType().Pack(value, to);
      continue;
    }
    const int size = SizeOf(field.FKind, nullptr);
    if (field.FKind == TPackedKind::FitKinds) {
      const auto& kinds = *static_cast<const std::bitset<256>*>(value);
      // Mostly there are a few small ones.
      for (size_t i = kinds._Find_first(); i < kinds.size(); i = kinds._Find_next(i))
        to[i / 8] = static_cast<char>(to[i / 8] | 1 << i % 8);
    } else {
      std::memcpy(to, value, size);
    }
    to += size;
  }
  return to;
}

const char* TPackedRecordType::Unpack(void* record, const char* from) const {
  for (const auto& field : FFields) {
    if (field.FOldSwitch) continue;
    void* value = field.FAddress(record);
    if (field.FKind == TPackedKind::Record) {
      from = field.FType().Unpack(value, from);
      continue;
    }
    const int size = SizeOf(field.FKind, nullptr);
    if (field.FKind == TPackedKind::FitKinds) {
      for (int i = 0; i < 256; ++i)
        As<std::bitset<256>>(value)[i] = (from[i / 8] >> i % 8 & 1) != 0;
    } else if (field.FKind == TPackedKind::Boolean) {
      As<bool>(value) = *from != 0;
    } else {
      std::memcpy(value, from, size);
    }
    from += size;
  }
  return from;
}

std::string TPackedRecordType::KeyOf(const TPackedField& field) {
  if (field.FKey) return field.FKey;
  std::string key = field.FName;
  if (key[0] >= 'A' && key[0] <= 'Z') key[0] = static_cast<char>(key[0] - 'A' + 'a');
  return key;
}

void TPackedRecordType::WriteToJSON(const void* record, TJson& object,
                                    const std::string& name) const {
  if (!name.empty()) {
    const TJson* old = JsonGetObject(object, name);
    TJson child = old ? *old : TJson::object();
    WriteToJSON(record, child, {});
    JsonWrite(object, name, std::move(child));
    return;
  }
  for (const auto& field : FFields) {
    if (!field.FInJson) continue;
    const std::string key = KeyOf(field);
    void* value = field.FAddress(const_cast<void*>(record));
    switch (field.FKind) {
      case TPackedKind::Integer:
        JsonWrite(object, key, field.FOldSwitch ? int{As<int>(value) != 0} : As<int>(value));
        break;
      case TPackedKind::Float:
        JsonWrite(object, key, FiniteOr(As<double>(value), 0));
        break;
      case TPackedKind::Boolean:
        JsonWrite(object, key, As<bool>(value));
        break;
      case TPackedKind::Flags:
        JsonWrite(object, key, int{As<quint8>(value)});
        break;
      case TPackedKind::FitKinds:
        JsonWrite(object, key, static_cast<int>(SetToInteger(As<std::bitset<256>>(value))));
        break;
      case TPackedKind::Constants: {
        // A new array, or the writer would append to the old one.
        TJson array = TJson::array();
        for (double c : As<TPolyFitConstants>(value)) array.push_back(FiniteOr(c, 0));
        JsonWrite(object, key, std::move(array));
        break;
      }
      case TPackedKind::Record:
        field.FType().WriteToJSON(value, object, key);
        break;
    }
  }
}

bool TPackedRecordType::ReadFromJSON(void* record, const TJson& object,
                                     const std::string& name) const {
  if (!name.empty()) {
    const TJson* child = JsonGetObject(object, name);
    return child && ReadFromJSON(record, *child, {});
  }
  if (!JsonIsObject(object)) return false;
  std::string keyBefore;
  for (const auto& field : FFields) {
    if (!field.FInJson) continue;
    const std::string key = KeyOf(field);
    void* value = field.FAddress(record);
    switch (field.FKind) {
      case TPackedKind::Integer:
        if (!field.FOldSwitch) {
          As<int>(value) = JsonReadInt(object, key, field.FMissing);
        } else if (!JsonHas(object, keyBefore)) {
          As<int>(value) = JsonReadInt(object, key) != 0;
        }
        break;
      case TPackedKind::Float:
        As<double>(value) = JsonReadFloat(object, key, field.FMissing);
        break;
      case TPackedKind::Boolean:
        As<bool>(value) = JsonReadBool(object, key, field.FMissing != 0);
        break;
      case TPackedKind::Flags:
        As<quint8>(value) = static_cast<quint8>(JsonReadInt(object, key, field.FMissing));
        break;
      case TPackedKind::FitKinds:
        As<std::bitset<256>>(value) = IntegerToSet(static_cast<quint32>(JsonReadInt(object, key)));
        break;
      case TPackedKind::Constants:
        if (JsonHas(object, key))
          JsonReadDoubleArray(object, key, As<TPolyFitConstants>(value), false);
        break;
      case TPackedKind::Record:
        field.FType().ReadFromJSON(value, object, key);
        break;
    }
    keyBefore = key;
  }
  return true;
}

void TPackedRecordType::WriteToVariantList(const void* record, TExtVariantList& list) const {
  for (const auto& field : FFields) {
    if (!field.FInVariants) continue;
    const QString name = QString::fromLatin1(field.FName);
    void* value = field.FAddress(const_cast<void*>(record));
    switch (field.FKind) {
      case TPackedKind::Integer:
        list.AddVariant(name, field.FOldSwitch ? int{As<int>(value) != 0} : As<int>(value));
        break;
      case TPackedKind::Float:
        list.AddVariant(name, FiniteOr(As<double>(value), 0));
        break;
      case TPackedKind::Boolean:
        list.AddVariant(name, As<bool>(value));
        break;
      case TPackedKind::Flags:
        list.AddVariant(name, int{As<quint8>(value)});
        break;
      case TPackedKind::FitKinds:
        list.AddVariant(name, static_cast<int>(SetToInteger(As<std::bitset<256>>(value))));
        break;
      case TPackedKind::Constants:
        list.AddVariant(name, ConstantsText(As<TPolyFitConstants>(value), ";", DotFormat()));
        break;
      case TPackedKind::Record:
        field.FType().WriteToVariantList(value, list.AddRecord(name));
        break;
    }
  }
}

void TPackedRecordType::ReadFromVariantList(void* record, const TExtVariantList& list) const {
  QVariant before;
  for (const auto& field : FFields) {
    if (!field.FInVariants) continue;
    const QVariant given = list.GetValueByName(QString::fromLatin1(field.FName));
    const QVariant known = VarIsNothing(given) ? QVariant(field.FMissing) : given;
    void* value = field.FAddress(record);
    switch (field.FKind) {
      case TPackedKind::Integer:
        if (!field.FOldSwitch) {
          As<int>(value) = VarToInt(known);
        } else if (VarIsNothing(before)) {
          As<int>(value) = VarToInt(known) != 0;
        }
        break;
      case TPackedKind::Float:
        As<double>(value) = VarToFloat(known);
        break;
      case TPackedKind::Boolean:
        As<bool>(value) = VarToBool(known);
        break;
      case TPackedKind::Flags:
        As<quint8>(value) = static_cast<quint8>(VarToInt(known));
        break;
      case TPackedKind::FitKinds:
        As<std::bitset<256>>(value) = IntegerToSet(static_cast<quint32>(VarToInt(known)));
        break;
      case TPackedKind::Constants: {
        auto& constants = As<TPolyFitConstants>(value);
        constants = {};
        const auto items = VarToText(given).split(u';');
        for (int i = 0; i < std::min<int>(items.size(), constants.size()); ++i)
          constants[i] = StrToFloatDotDef(items[i], 0);
        break;
      }
      case TPackedKind::Record:
        if (const auto* nested = TExtVariantList::FromHandle(given))
          field.FType().ReadFromVariantList(value, *nested);
        break;
    }
    before = given;
  }
}

const TPackedRecordType& CurveFitRecordType() {
  using R = TCurveFitRecord;
  static const TPackedRecordType type{RV_FIELD(AllowableFit),
                                      RV_FIELD(C).Key("C"),
                                      RV_FIELD(EqnType),
                                      RV_FIELD(PolyOrder),
                                      RV_FIELD(XUnit),
                                      RV_FIELD(YUnit),
                                      RV_FIELD(XSiUnit),
                                      RV_FIELD(YSiUnit),
                                      RV_FIELD(CorrelationCoefficientOrYieldStress),
                                      RV_FIELD(XGroup),
                                      RV_FIELD(YGroup),
                                      RV_FIELD(DoFitAsSI),
                                      RV_FIELD(UseXCrossConvert),
                                      RV_FIELD(UseYCrossConvert),
                                      RV_FIELD(MinLimit),
                                      RV_FIELD(MaxLimit),
                                      RV_FIELD(MaxAllowablePolyOrder),
                                      RV_FIELD(IsCalculatedYieldStressSource)};
  return type;
}

QByteArray CurveFitRecordToBytes(const TCurveFitRecord& fit) {
  return CurveFitRecordType().ToBytes(&fit);
}

void CurveFitRecordFromBytes(TCurveFitRecord& fit, const QByteArray& bytes) {
  CurveFitRecordType().FromBytes(&fit, bytes);
}

void CurveFitRecordWriteToJSON(const TCurveFitRecord& fit, TJson& object, const std::string& name) {
  CurveFitRecordType().WriteToJSON(&fit, object, name);
}

bool CurveFitRecordReadFromJSON(TCurveFitRecord& fit, const TJson& object,
                                const std::string& name) {
  return CurveFitRecordType().ReadFromJSON(&fit, object, name);
}

void CurveFitRecordWriteToVariantList(const TCurveFitRecord& fit, TExtVariantList& list) {
  CurveFitRecordType().WriteToVariantList(&fit, list);
}

void CurveFitRecordReadFromVariantList(TCurveFitRecord& fit, const TExtVariantList& list) {
  CurveFitRecordType().ReadFromVariantList(&fit, list);
}

QString CurveFitConstsToText(const TPolyFitConstants& c, const QString& delimiter) {
  return ConstantsText(c, delimiter, UserFormat());
}

QString PackedRecord::JsonTextOf(const TPackedRecordType& type, const void* record,
                                 const std::string& name) {
  TJson object = TJson::object();
  type.WriteToJSON(record, object, name);
  return QString::fromUtf8(JsonToText(object));
}

bool PackedRecord::ReadJsonText(const TPackedRecordType& type, void* record, const QString& text,
                                const std::string& name) {
  return type.ReadFromJSON(record, JsonParse(text.toUtf8()), name);
}
