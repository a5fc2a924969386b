/*
 * Moves settings between an object in memory and its forms as variants, JSON members, INI lines
 * and bytes at fixed offsets, driven by a table of field descriptions. Every form goes through Get
 * and Set of the single field, which find the member by the stored address function and treat it
 * as the type that its kind names. The loops over the table skip a field whose key is empty or
 * whose offset is negative for the form at hand. The table itself is only read, so all state lies
 * in the settings object that the caller passes.
 */
#include "foundation/SettingFieldsU.h"

#include <QtEndian>
#include <bit>
#include <cstring>
#include <optional>

#include "foundation/ExtIniFilesU.h"
#include "foundation/JsonU.h"
#include "foundation/SimpleIntegerArrayU.h"
#include "platform/ErrorU.h"
#include "platform/TextCodecU.h"
#include "platform/VariantU.h"

namespace {

// The cast is unchecked. It holds because KindOf derives the kind from the member's type; AsColor
// changes the kind afterwards and therefore suits int members only.
template <class T>
T& ValueAt(void* value) {
  return *static_cast<T*>(value);
}

}  // namespace

// The address function takes a plain void*, hence the const_cast; the member is only read here.
// The pointer must be to the class that the table describes, as nothing can check it.
QVariant TSettingField::Get(const void* settings) const {
  void* value = FAddress(const_cast<void*>(settings));
  switch (FKind) {
    case TSettingKind::Boolean:
      return ValueAt<bool>(value);
    case TSettingKind::Integer:
    case TSettingKind::Color:
      return ValueAt<int>(value);
    case TSettingKind::Float:
      return ValueAt<double>(value);
    case TSettingKind::Text:
      return ValueAt<QString>(value);
    case TSettingKind::IdList:
      return ValueAt<TSimpleIntegerArray>(value).GetDelimitedText(";");
  }
  return {};
}

// Converts the variant to the member's type before assigning. When a scalar or text conversion
// throws, the member keeps its old value.
void TSettingField::Set(void* settings, const QVariant& newValue) const {
  void* value = FAddress(settings);
  switch (FKind) {
    case TSettingKind::Boolean:
      ValueAt<bool>(value) = VarToBool(newValue);
      break;
    case TSettingKind::Integer:
    case TSettingKind::Color:
      ValueAt<int>(value) = VarToInt(newValue);
      break;
    case TSettingKind::Float:
      ValueAt<double>(value) = VarToFloat(newValue);
      break;
    case TSettingKind::Text:
      ValueAt<QString>(value) = VarToTextDot(newValue);
      break;
    case TSettingKind::IdList:
      // The separator must be the one that Get joins with, or lists would not survive writing and
      // reading.
      ValueAt<TSimpleIntegerArray>(value).SetFromDelimitedText(VarToTextDot(newValue), false, u';');
      break;
  }
}

// Fields with an empty name are passed over, so an empty search text finds nothing. Of two fields
// with the same name the first in the table wins.
const TSettingField* TSettingFields::FindName(const QString& name) const {
  for (const TSettingField& field : FFields)
    if (*field.FName && name.compare(QLatin1String(field.FName), Qt::CaseInsensitive) == 0)
      return &field;
  return nullptr;
}

// Unlike names, keys must match in case. Fields made with ByNameOnly have an empty key and are
// never found here.
const TSettingField* TSettingFields::FindKey(const QString& key) const {
  for (const TSettingField& field : FFields)
    if (*field.FKey && key == QLatin1String(field.FKey)) return &field;
  return nullptr;
}

QVariant TSettingFields::GetByName(const void* settings, const QString& name) const {
  const TSettingField* field = FindName(name);
  return field ? field->Get(settings) : NullVariant();
}

// The result only tells whether the name is known; a value that cannot be converted throws through
// to the caller, unlike in SetByKey.
bool TSettingFields::SetByName(void* settings, const QString& name, const QVariant& value) const {
  const TSettingField* field = FindName(name);
  if (field) field->Set(settings, value);
  return field != nullptr;
}

// The default is for an unknown key only and is returned as it is, without being turned into text.
QVariant TSettingFields::GetByKey(const void* settings, const QString& key,
                                  const QVariant& defaultValue) const {
  const TSettingField* field = FindKey(key);
  if (!field) return defaultValue;
  const QVariant value = field->Get(settings);
  // Booleans are spelled out as in JSON rather than left to the general conversion to text.
  if (field->FKind == TSettingKind::Boolean) return QString(value.toBool() ? "true" : "false");
  return VarToTextDot(value);
}

bool TSettingFields::SetByKey(void* settings, const QString& key, const QVariant& value) const {
  const TSettingField* field = FindKey(key);
  if (!field) return false;
  try {
    field->Set(settings, value);
    return true;
  } catch (const TError&) {
    return false;
  }
}

void TSettingFields::WriteJson(const void* settings, TJson& object) const {
  for (const TSettingField& field : FFields)
    if (*field.FKey) JsonWriteVariant(object, field.FKey, field.Get(settings));
}

// Nothing is caught here: an exception leaves the fields before it changed and those behind it
// untouched.
void TSettingFields::ReadJson(void* settings, const TJson& object, TMissing missing) const {
  for (const TSettingField& field : FFields) {
    if (!*field.FKey) continue;
    // The present key wins when both are there. The old one is tried only if the field has one and
    // the present key is missing.
    const char* key = JsonHas(object, field.FKey) || !*field.FOldKey ? field.FKey : field.FOldKey;
    if (!JsonHas(object, key)) {
      // The described value is text, and Set converts it to the field's kind, so "1" can stand for
      // a Boolean. With IsKept, or without a description, the member stays as it is.
      if (missing == TMissing::IsDescribed && field.FMissing)
        field.Set(settings, QString(field.FMissing));
      continue;
    }
    switch (field.FKind) {
      case TSettingKind::Boolean:
        field.Set(settings, JsonReadBool(object, key));
        break;
      case TSettingKind::Integer:
      case TSettingKind::Color:
        field.Set(settings, JsonReadInt(object, key));
        break;
      case TSettingKind::Float:
        field.Set(settings, JsonReadFloat(object, key));
        break;
      case TSettingKind::Text:
      case TSettingKind::IdList:
        field.Set(settings, JsonReadString(object, key));
        break;
    }
  }
}

void TSettingFields::WriteIni(const void* settings, TExtIniFile& ini,
                              const QString& section) const {
  for (const TSettingField& field : FFields) {
    if (!*field.FIniKey) continue;
    const QVariant value = field.Get(settings);
    switch (field.FKind) {
      case TSettingKind::Boolean:
        ini.WriteBool(section, field.FIniKey, value.toBool());
        break;
      case TSettingKind::Color:
        ini.WriteColor(section, field.FIniKey, value.toInt());
        break;
      // Integers, floats, texts and lists of ids all go out as text, with the dot as decimal
      // separator whatever the user's number format is.
      default:
        ini.WriteString(section, field.FIniKey, VarToTextDot(value));
    }
  }
}

void TSettingFields::ReadIni(void* settings, const TExtIniFile& ini, const QString& section) const {
  std::optional<TError> firstError;
  for (const TSettingField& field : FFields) {
    if (!*field.FIniKey) continue;
    QString key = field.FIniKey;
    if (*field.FOldKey && !ini.ValueExists(section, key)) key = field.FOldKey;
    // This is the fallback handed to the ini reader for a missing key. A described value comes
    // before the present one, and no caller can choose otherwise, as ReadJson allows with
    // TMissing.
    const QVariant current = field.FMissing ? QVariant(field.FMissing) : field.Get(settings);
    // The conversion of the fallback lies inside the try as well, so a failure in either costs
    // only this one field.
    try {
      switch (field.FKind) {
        case TSettingKind::Boolean:
          field.Set(settings, ini.ReadBool(section, key, VarToBool(current)));
          break;
        case TSettingKind::Integer:
          field.Set(settings, ini.ReadInteger(section, key, VarToInt(current)));
          break;
        case TSettingKind::Color:
          field.Set(settings, ini.ReadColor(section, key, VarToInt(current)));
          break;
        case TSettingKind::Float:
          field.Set(settings, ini.ReadFloat(section, key, VarToFloat(current)));
          break;
        case TSettingKind::Text:
        case TSettingKind::IdList:
          field.Set(settings, ini.ReadString(section, key, VarToTextDot(current)));
          break;
      }
    } catch (const TError& error) {
      // Later errors are dropped; the loop goes on so that the remaining fields are still read.
      if (!firstError) firstError = error;
    }
  }
  if (firstError) throw *firstError;
}

// The buffer must already have at least StoredSize bytes, since offsets are not checked against
// its size. Bytes that belong to no field are left as they are.
void TSettingFields::WriteBytes(const void* settings, QByteArray& bytes) const {
  for (const TSettingField& field : FFields) {
    if (field.FOffset < 0) continue;
    char* target = bytes.data() + field.FOffset;
    const QVariant value = field.Get(settings);
    switch (field.FKind) {
      case TSettingKind::Boolean:
        *target = value.toBool() ? 1 : 0;
        break;
      case TSettingKind::Integer:
      case TSettingKind::Color:
        // One byte keeps only the lowest eight bits, so values from 0 to 255 come back unchanged,
        // while 300 would be read as 44.
        if (field.FOneByte) {
          *target = static_cast<char>(value.toInt());
        } else {
          qToLittleEndian<qint32>(value.toInt(), target);
        }
        break;
      case TSettingKind::Float:
        // The bits of the double are handled as an integer so that the byte order is the same on
        // every machine.
        qToLittleEndian(std::bit_cast<quint64>(value.toDouble()), target);
        break;
      case TSettingKind::Text: {
        // Cut after the conversion, when one character is one byte: at most 255 remain, which the
        // length byte can just hold. With that byte the text fills its 256 bytes at most.
        const QByteArray text = ToWindows1252(value.toString()).left(ShortTextSize - 1);
        *target = static_cast<char>(text.size());
        // No terminator is written, and the rest of the 256 bytes keeps its content; readers rely
        // on the length alone.
        std::memcpy(target + 1, text.constData(), static_cast<size_t>(text.size()));
        break;
      }
      case TSettingKind::IdList:
        break;
    }
  }
}

void TSettingFields::ReadBytes(void* settings, const QByteArray& bytes) const {
  for (const TSettingField& field : FFields) {
    // A field must fit completely. With 54 bytes, an integer at offset 51 ends at 55 and is
    // skipped, while one at 50 is read.
    if (field.FOffset < 0 || field.EndOfBytes() > bytes.size()) continue;
    const char* source = bytes.constData() + field.FOffset;
    switch (field.FKind) {
      case TSettingKind::Boolean:
        field.Set(settings, *source != 0);
        break;
      case TSettingKind::Integer:
      case TSettingKind::Color:
        // Going through uchar keeps a stored 200 from becoming -56 where char is signed.
        field.Set(settings,
                  field.FOneByte ? static_cast<uchar>(*source) : qFromLittleEndian<qint32>(source));
        break;
      case TSettingKind::Float:
        field.Set(settings, std::bit_cast<double>(qFromLittleEndian<quint64>(source)));
        break;
      case TSettingKind::Text:
        // The length byte is unsigned for the same reason. It cannot lead past the end, as the
        // check above has made sure of all 256 bytes.
        field.Set(settings, FromWindows1252(
                                {source + 1, static_cast<qsizetype>(static_cast<uchar>(*source))}));
        break;
      case TSettingKind::IdList:
        break;
    }
  }
}
