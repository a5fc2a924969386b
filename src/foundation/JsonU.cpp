/*
 * Wraps the JSON library so that callers read and write members by name with forgiving
 * conversions. Text is checked for depth, parsed into a tree, and its library errors are turned
 * into TError. Readers look a member up through one search and pass it to the JsonTo...
 * conversions, while writers end in one routine that sets the member. Missing members give the
 * caller's default, but a null one often counts as 0, false or empty text instead.
 */
#include "foundation/JsonU.h"

#include <cmath>
#include <limits>

#include "foundation/JsonValueU.h"
#include "foundation/TextUtilsU.h"
#include "platform/ErrorU.h"
#include "platform/FilesU.h"
#include "platform/VariantU.h"

namespace {

// The limit itself is still accepted: 100 levels pass, 101 are refused.
constexpr int MaximumDepth = 100;

// Measured before parsing: writing and comparing a value descend into it on the stack.
int NestingDepth(const QByteArray& text) {
  // Brackets inside quoted texts do not count: {"a":"[["} has depth 1. Damaged text gets some
  // number too, and the parser then reports the damage.
  int depth = 0, deepest = 0;
  bool inText = false;
  for (qsizetype i = 0; i < text.size(); ++i) {
    const char c = text[i];
    if (inText) {
      if (c == '\\') {
        ++i;
      } else if (c == '"') {
        inText = false;
      }
    } else if (c == '"') {
      inText = true;
    } else if (c == '[' || c == '{') {
      deepest = std::max(deepest, ++depth);
    } else if (c == ']' || c == '}') {
      --depth;
    }
  }
  return deepest;
}

// The result points into the object and holds until that object is changed. A value that is no
// object counts as one without members.
const TJson* Find(const TJson& object, const std::string& name) {
  if (!object.is_object()) return nullptr;
  const auto found = object.find(name);
  return found == object.end() ? nullptr : &*found;
}

[[noreturn]] void ThrowKind(const std::string& name, const char* wanted) {
  throw TError("_ErrJsonKind", "The member \"%1\" of the JSON text is not %2.",
               {QString::fromStdString(name), wanted});
}

QDateTime ParseIso(const QString& text, const std::string& name) {
  const QDateTime value = QDateTime::fromString(text.trimmed(), Qt::ISODateWithMs);
  // A date and a time can each be readable and still form no valid local moment, as in the hour
  // skipped when clocks go forward. The two parts then get a second try through ClockTime before
  // the text is rejected.
  if (value.isValid()) return value;
  const QDateTime clock = ClockTime(value.date(), value.time());
  if (!clock.isValid()) ThrowKind(name, "a date and time");
  return clock;
}

void Set(TJson& object, const std::string& name, TJson value) {
  // A fresh, null value becomes an object on its first write, so callers need not prepare one. An
  // array, number or text is refused rather than overwritten.
  if (object.is_null()) object = TJson::object();
  if (!object.is_object()) ThrowKind(name, "part of an object");
  object[name] = std::move(value);
}

// JSON has no notation for NaN or infinity; the library would write null for them.
TJson FiniteNumber(double value) {
  return std::isfinite(value) ? value : 0.0;
}

}  // namespace

TJson JsonParse(const QByteArray& text, const QString& what) {
  const QString name = what.isEmpty() ? QString("The JSON text") : what;
  // Must come before parsing, since the tree it guards against would already exist afterwards.
  if (NestingDepth(text) > MaximumDepth)
    throw TError("_ErrJsonDepth", "%1 cannot be read: it is nested more than %2 levels deep.",
                 {name, QString::number(MaximumDepth)});
  try {
    const char* start = text.constData();
    return TJson::parse(start, start + text.size());
  } catch (const nlohmann::json::parse_error& error) {
    throw TError("_ErrJsonParse",
                 "%1 cannot be read: it is damaged at byte %2. Replace it by a copy from a backup.",
                 {name, QString::number(error.byte)});
  } catch (const nlohmann::json::exception& error) {
    throw TError("_ErrJsonRead", "%1 cannot be read: %2.", {name, error.what()});
  }
}

TJson JsonLoadFromFile(const QString& fileName) {
  return JsonParse(ReadWholeFile(fileName), fileName);
}

QByteArray JsonToText(const TJson& value, bool indented) {
  // An indent of -1 puts everything on one line. Bytes that are not valid UTF-8 are replaced by
  // the substitute character; the library's default would throw.
  return QByteArray::fromStdString(
      value.dump(indented ? 2 : -1, ' ', false, TJson::error_handler_t::replace));
}

void JsonSaveToFile(const QString& fileName, const TJson& value, bool indented) {
  ReplaceFile(fileName, JsonToText(value, indented) + '\n');
}

bool JsonIsObject(const TJson& value) {
  return value.is_object();
}

int JsonToInt(const TJson& value) {
  QVariant plain;
  // Unsigned comes first because the library's integer test is true for unsigned numbers as well,
  // and values above the signed 64-bit range would be misread there.
  if (value.is_number_unsigned()) {
    plain = QVariant::fromValue(value.get<quint64>());
  } else if (value.is_number_integer()) {
    plain = QVariant::fromValue(value.get<qint64>());
  } else if (value.is_number_float()) {
    plain = value.get<double>();
  } else if (value.is_boolean()) {
    plain = value.get<bool>();
  } else if (value.is_string()) {
    plain = QString::fromStdString(value.get_ref<const std::string&>());
  } else if (value.is_null()) {
    return 0;
  }
  // Arrays and objects arrive here as an empty variant.
  return VarToInt(plain);
}

double JsonToFloat(const TJson& value) {
  if (value.is_number()) {
    const double number = value.get<double>();
    return std::isfinite(number) ? number : 0;
  }
  if (value.is_string())
    return StrToFloatNanInf(QString::fromStdString(value.get_ref<const std::string&>()), 0);
  return 0;
}

QString JsonToString(const TJson& value) {
  if (value.is_string()) return QString::fromStdString(value.get_ref<const std::string&>());
  if (value.is_null()) return {};
  if (value.is_number_float()) return FloatToStrDot(value.get<double>());
  // Whole numbers, Booleans, arrays and objects come out as compact JSON, for example 12, true or
  // [1,2].
  return QString::fromUtf8(JsonToText(value));
}

bool JsonHas(const TJson& object, const std::string& name) {
  return Find(object, name) != nullptr;
}

// The default serves a missing member only; null is false. Numbers count as true unless 0, and
// arrays and objects throw.
bool JsonReadBool(const TJson& object, const std::string& name, bool defaultValue) {
  const TJson* member = Find(object, name);
  if (!member) return defaultValue;
  if (member->is_boolean()) return member->get<bool>();
  if (member->is_null()) return false;
  if (member->is_number()) return member->get<double>() != 0;
  if (!member->is_string()) ThrowKind(name, "true or false");
  return VarToBool(JsonToString(*member));
}

int JsonReadInt(const TJson& object, const std::string& name, int defaultValue) {
  const TJson* member = Find(object, name);
  if (!member) return defaultValue;
  // The conversion does not know which member it works on, so its error is replaced by one that
  // names it.
  try {
    return JsonToInt(*member);
  } catch (const TError&) {
    ThrowKind(name, "a whole number");
  }
}

double JsonReadFloat(const TJson& object, const std::string& name, double defaultValue) {
  const TJson* member = Find(object, name);
  return member ? JsonToFloat(*member) : defaultValue;
}

QString JsonReadString(const TJson& object, const std::string& name, const QString& defaultValue) {
  const TJson* member = Find(object, name);
  return member ? JsonToString(*member) : defaultValue;
}

QDateTime JsonReadDateTime(const TJson& object, const std::string& name,
                           const QDateTime& defaultValue) {
  const TJson* member = Find(object, name);
  // Null converts to an empty text, so it gives the default as well.
  if (!member || JsonToString(*member).isEmpty()) return defaultValue;
  const QDateTime value = ParseIso(JsonToString(*member), name);
  // Date and time are taken as written and the offset is dropped: 10:00+02:00 stays 10:00.
  return ClockTime(value.date(), value.time());
}

QDateTime JsonReadISODate(const TJson& object, const std::string& name,
                          const QDateTime& defaultValue) {
  const TJson* member = Find(object, name);
  if (!member || JsonToString(*member).isEmpty()) return defaultValue;
  const QDateTime value = ParseIso(JsonToString(*member), name);
  // Qt marks a text without a zone as local time, so its clock value is relabelled as UTC without
  // shifting. With a zone it is converted: 10:00+02:00 becomes 08:00 UTC.
  return value.timeSpec() == Qt::LocalTime ? QDateTime(value.date(), value.time(), Qt::UTC)
                                           : value.toUTC();
}

QVariant JsonReadVariant(const TJson& object, const std::string& name,
                         const QVariant& defaultValue) {
  const TJson* member = Find(object, name);
  return member ? QVariant(JsonToString(*member)) : defaultValue;
}

// With a buffer of four and the array [5,6], the result is 5, 6, 0, 0 with zeroFirst; otherwise
// the last two keep their old values. A missing or null array still clears the buffer when
// zeroFirst is set.
void JsonReadDoubleArray(const TJson& object, const std::string& name, std::span<double> values,
                         bool zeroFirst) {
  if (zeroFirst) std::fill(values.begin(), values.end(), 0.0);
  const TJson* array = JsonGetArray(object, name);
  if (!array) return;
  for (size_t i = 0; i < std::min(values.size(), array->size()); ++i)
    values[i] = JsonToFloat((*array)[i]);
}

// The pointer refers into the parent, so do not write to the parent while using it.
const TJson* JsonGetObject(const TJson& object, const std::string& name) {
  const TJson* member = Find(object, name);
  if (!member || member->is_null()) return nullptr;
  if (!member->is_object()) ThrowKind(name, "an object");
  return member;
}

const TJson* JsonGetArray(const TJson& object, const std::string& name) {
  const TJson* member = Find(object, name);
  if (!member || member->is_null()) return nullptr;
  if (!member->is_array()) ThrowKind(name, "an array");
  return member;
}

void JsonWrite(TJson& object, const std::string& name, bool value) {
  Set(object, name, value);
}

void JsonWrite(TJson& object, const std::string& name, int value) {
  Set(object, name, value);
}

void JsonWrite(TJson& object, const std::string& name, qint64 value) {
  Set(object, name, value);
}

void JsonWrite(TJson& object, const std::string& name, double value) {
  Set(object, name, FiniteNumber(value));
}

void JsonWrite(TJson& object, const std::string& name, const QString& value) {
  Set(object, name, value.toStdString());
}

void JsonWrite(TJson& object, const std::string& name, const char* value) {
  Set(object, name, value);
}

void JsonWrite(TJson& object, const std::string& name, const QDateTime& value) {
  JsonWrite(object, name, DateTimeToIsoText(value));
}

void JsonWrite(TJson& object, const std::string& name, TJson value) {
  Set(object, name, std::move(value));
}

void JsonWriteVariant(TJson& object, const std::string& name, const QVariant& value) {
  // Unsigned types are split off because a value above the signed 64-bit range would turn negative
  // through toLongLong.
  if (value.typeId() == QMetaType::ULongLong || value.typeId() == QMetaType::ULong) {
    Set(object, name, value.toULongLong());
  } else if (VarIsInteger(value)) {
    Set(object, name, value.toLongLong());
  } else if (VarIsNumber(value)) {
    Set(object, name, FiniteNumber(VarToFloat(value)));
  } else if (value.typeId() == QMetaType::Bool) {
    Set(object, name, value.toBool());
  } else {
    JsonWrite(object, name, VarToTextDot(value));
  }
}

void JsonWriteDoubleArray(TJson& object, const std::string& name, std::span<const double> values,
                          bool nanToZero) {
  const TJson* old = JsonGetArray(object, name);
  // Works on a copy and sets it back whole, so [1,2] with the value 3 becomes [1,2,3] at its old
  // place. A member of another kind throws before anything is changed.
  TJson array = old ? *old : TJson::array();
  for (const double value : values)
    // Without the flag a NaN becomes null, which reads as 0 too but shows that there was no value.
    array.push_back(nanToZero && std::isnan(value) ? 0.0 : value);
  Set(object, name, std::move(array));
}

double StrToFloatNanInf(const QString& text, double defaultValue) {
  return StrToFloatDotDef(text, defaultValue);
}

double NanToDefault(double defaultValue, double value) {
  return std::isnan(value) ? defaultValue : value;
}

QString DateTimeToIsoText(const QDateTime& value) {
  const QDateTime moment = DaysToDateTime(DateTimeToDays(value));
  // The "Z" is added as plain text with no conversion to UTC, which is why JsonReadDateTime
  // ignores the zone when reading it back.
  return moment.toString("yyyy-MM-ddTHH:mm:ss.zzz") + u'Z';
}
