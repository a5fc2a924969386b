// Small text jobs: trimming, replacing without regard to case, numbers whose texts do not depend on
// the user's locale, whole text files, and the scrambler for texts that should not be readable at a
// glance. The scrambler hides, it does not protect.
#pragma once

#include <QByteArray>
#include <QString>
#include <QStringList>
#include <functional>
#include <optional>

#include "platform/NumberFormatU.h"

// --- Characters
QString TrimChar(const QString& text, QChar character);
QString TrimCharLeft(const QString& text, QChar character);
QString TrimCharRight(const QString& text, QChar character);
QString ReplaceChar(QString text, QChar oldCharacter, QChar newCharacter);
QString RemoveChar(QString text, QChar character);
inline QString StripChar(const QString& text, QChar character) {
  return RemoveChar(text, character);
}
QString RemoveChars(const QString& text, const QString& characters);
QString RemoveSpaces(const QString& text);
QString ReplaceTextAll(QString text, const QString& oldPattern, const QString& newPattern);
void ReplaceTextInStrings(QStringList& lines, const QString& oldPattern, const QString& newPattern);
constexpr bool IsDigitChar(QChar character) {
  return character >= u'0' && character <= u'9';
}
bool CharCountsEqual(QStringView text, QChar a, QChar b);
// Texts of translators and scripts write a line break as "#13#10".
QString ExpandLineBreakMarkers(const QString& text);
// Deletes at most 1000 of them.
QString RemoveNullChars(const QString& text);
// Whether the text holds one of the patterns, in any case. "PUMP|VALVE" are two; once there is a
// bar, spaces outside double quotes separate patterns too.
bool ContainsTextAny(const QString& patterns, const QString& text);
// Shortens a path in its middle until `measure` gives at most `width`, and keeps the file name as
// long as it can.
QString EllipsisPath(const QString& path, int width,
                     const std::function<int(const QString&)>& measure);

// --- Numbers with "." whatever the user's locale
// The 1-based place of the first character that does not belong to a number, 0 for a number. With
// forceDot the user's decimal separator counts as ".".
int ValFloatDot(const QString& text, double& value, bool forceDot);
QString FloatToStrFDot(double value, TFloatFormat kind, int precision, int digits);
QString FloatToStrDot(double value);
// Reads "1,5" and "1.5" alike; throws for what is no number.
double StrToFloatDot(const QString& text);
double StrToFloatDotDef(const QString& text, double defaultValue);

// --- Files
// Every line followed by CR LF; "" for a missing file. UTF-8 and UTF-16 are known by their
// byte-order mark; a file without one is UTF-8 when it is valid as such, else Windows-1252.
QString LoadTextFromFile(const QString& fileName);
// In Windows-1252 when that reads back as the same text, else in UTF-8 with a byte-order mark.
void SaveTextToFile(const QString& fileName, const QString& text);
// Tried out: it takes the right to write and room on the disk.
bool CanWriteToFolder(const QString& folder);

// --- Scrambler. Unscrambling with the same key gives the text again.
QString ScrambleWideText(QString text, quint16 key);
QString UnscrambleWideText(QString text, quint16 key);
QByteArray ScrambleText(QByteArray text, quint16 key);
QByteArray UnscrambleText(QByteArray text, quint16 key);
void UnscrambleStrings(QStringList& lines, quint16 key);
