// Every JSON file and payload goes through these routines: a missing member, a missing object or a
// NaN gives the caller's default instead of an error, and numbers may be stored as text.
//
// In an ordered object a new member moves its siblings in memory. So nothing here hands out a
// reference for writing: build a child by itself and set it when it is complete. Include
// "foundation/JsonValueU.h" where a TJson is built or walked; this header is enough to read and set
// members.
#pragma once

#include <QByteArray>
#include <QDateTime>
#include <QString>
#include <QVariant>
#include <nlohmann/json_fwd.hpp>
#include <span>
#include <string>

class TClientDataSet;
using TJson = nlohmann::ordered_json;

// --- Whole documents
// Reads UTF-8 text, with or without a byte-order mark. `what` (a file name, for example) goes into
// the error message. Nesting deeper than 100 is refused.
TJson JsonParse(const QByteArray& text, const QString& what = {});
TJson JsonLoadFromFile(const QString& fileName);
QByteArray JsonToText(const TJson& value, bool indented = false);
// Replaces the file as a whole.
void JsonSaveToFile(const QString& fileName, const TJson& value, bool indented = true);

// --- Readers. They give the default when `object` is no object or has no such member, and throw
// for a member that cannot be converted.
bool JsonHas(const TJson& object, const std::string& name);
bool JsonReadBool(const TJson& object, const std::string& name, bool defaultValue = false);
int JsonReadInt(const TJson& object, const std::string& name, int defaultValue = 0);
// A member that is not a finite number gives 0, not the default.
double JsonReadFloat(const TJson& object, const std::string& name, double defaultValue = 0);
QString JsonReadString(const TJson& object, const std::string& name,
                       const QString& defaultValue = {});
// An empty date gives the default too. The clock value as written, whatever time zone the text
// names: our own files store local time with a "Z".
QDateTime JsonReadDateTime(const TJson& object, const std::string& name,
                           const QDateTime& defaultValue = {});
// The moment in UTC; a text without a time zone is UTC.
QDateTime JsonReadISODate(const TJson& object, const std::string& name,
                          const QDateTime& defaultValue = {});
// The member as text.
QVariant JsonReadVariant(const TJson& object, const std::string& name,
                         const QVariant& defaultValue = {});
// Fills the buffer from the start; further elements are ignored. With zeroFirst the rest becomes 0.
void JsonReadDoubleArray(const TJson& object, const std::string& name, std::span<double> values,
                         bool zeroFirst);
// The child for reading; nullptr when it is missing or null, an error when it is of another kind.
const TJson* JsonGetObject(const TJson& object, const std::string& name);
const TJson* JsonGetArray(const TJson& object, const std::string& name);

// --- Any value as the readers see it, for example the elements of an array.
bool JsonIsObject(const TJson& value);
int JsonToInt(const TJson& value);
double JsonToFloat(const TJson& value);  // 0 for what is not a finite number
QString JsonToString(const TJson& value);

// --- Writers. They set the member, at its old place when there is one.
void JsonWrite(TJson& object, const std::string& name, bool value);
void JsonWrite(TJson& object, const std::string& name, int value);
void JsonWrite(TJson& object, const std::string& name, qint64 value);
void JsonWrite(TJson& object, const std::string& name, double value);  // NaN as 0
void JsonWrite(TJson& object, const std::string& name, const QString& value);
void JsonWrite(TJson& object, const std::string& name, const char* value);
// ISO 8601 with milliseconds and "Z"; the clock value is written as it is.
void JsonWrite(TJson& object, const std::string& name, const QDateTime& value);
void JsonWrite(TJson& object, const std::string& name, TJson value);
// By the variant's type: integers, numbers, Booleans; null as ""; anything else as text.
void JsonWriteVariant(TJson& object, const std::string& name, const QVariant& value);
// Appends to the array member, which is added when missing.
void JsonWriteDoubleArray(TJson& object, const std::string& name, std::span<const double> values,
                          bool nanToZero);
// The field of the current row by its type; null as "", 0 or false.
void JsonWriteField(TJson& object, const std::string& name, const TClientDataSet& table,
                    int column);

// --- Numbers in texts
// The default for NAN, INF and any text that is not a number. Reads "," as ".".
double StrToFloatNanInf(const QString& text, double defaultValue);
double NanToDefault(double defaultValue, double value);

// "2026-12-25T09:30:01.898Z", the clock value as it is.
QString DateTimeToIsoText(const QDateTime& value);
