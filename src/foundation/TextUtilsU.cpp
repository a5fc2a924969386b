/*
 * Edits texts, reads and writes numbers with a decimal point, loads and saves text files, and
 * scrambles texts with a running key. The functions share no state, so they can be called in any
 * order. Numbers go through the fixed DotFormat, and the user's format is asked only for its
 * decimal separator. Saving decodes its own bytes as loading would, which ties the two together.
 * Scrambling and unscrambling share NextKey and must feed it the same values.
 */
#include "foundation/TextUtilsU.h"

#include <QFileInfo>

#include "platform/ErrorU.h"
#include "platform/FilesU.h"
#include "platform/StringListU.h"
#include "platform/TextCodecU.h"

namespace {

constexpr quint32 ScramblerFactor = 52845;
constexpr quint32 ScramblerOffset = 22719;

// The next key depends on the scrambled character, which both directions know. The sum and the
// product are unsigned 32-bit values, so they wrap without undefined behaviour, and the cast keeps
// the lower 16 bits. A change here makes texts scrambled earlier unreadable.
quint16 NextKey(quint16 key, quint32 scrambled) {
  return static_cast<quint16>((key + scrambled) * ScramblerFactor + ScramblerOffset);
}

}  // namespace

QString TrimCharLeft(const QString& text, QChar character) {
  qsizetype start = 0;
  while (start < text.size() && text[start] == character) ++start;
  return text.mid(start);
}

QString TrimCharRight(const QString& text, QChar character) {
  qsizetype end = text.size();
  while (end > 0 && text[end - 1] == character) --end;
  return text.left(end);
}

QString TrimChar(const QString& text, QChar character) {
  return TrimCharLeft(TrimCharRight(text, character), character);
}

QString ReplaceChar(QString text, QChar oldCharacter, QChar newCharacter) {
  return text.replace(oldCharacter, newCharacter);
}

QString RemoveChar(QString text, QChar character) {
  return text.remove(character);
}

QString RemoveChars(const QString& text, const QString& characters) {
  QString result = text;
  for (const QChar character : characters) result.remove(character);
  return result;
}

QString RemoveSpaces(const QString& text) {
  return RemoveChar(text, u' ');
}

QString ReplaceTextAll(QString text, const QString& oldPattern, const QString& newPattern) {
  // Qt finds an empty pattern between all characters and would insert the new text there.
  if (oldPattern.isEmpty()) return text;
  return text.replace(oldPattern, newPattern, Qt::CaseInsensitive);
}

void ReplaceTextInStrings(QStringList& lines, const QString& oldPattern,
                          const QString& newPattern) {
  for (QString& line : lines) line = ReplaceTextAll(line, oldPattern, newPattern);
}

bool CharCountsEqual(QStringView text, QChar a, QChar b) {
  return text.count(a) == text.count(b);
}

QString ExpandLineBreakMarkers(const QString& text) {
  // Without a marker the text keeps its own line breaks; with one, all its lines are joined anew
  // with CR LF.
  if (!text.contains("#13#10")) return text;
  return SplitLines(QString(text).replace("#13#10", "\r\n")).join("\r\n");
}

QString RemoveNullChars(const QString& text) {
  QString result;
  result.reserve(text.size());
  int removed = 0;
  for (const QChar character : text) {
    if (character.isNull() && removed < 1000) {
      ++removed;
    } else {
      result += character;
    }
  }
  return result;
}

bool ContainsTextAny(const QString& patterns, const QString& text) {
  const auto occurs = [&](const QString& pattern) {
    return !pattern.isEmpty() && text.contains(pattern, Qt::CaseInsensitive);
  };
  // Without a bar the whole text is one pattern, spaces included: "GATE VALVE" has to occur as it
  // stands.
  if (!patterns.contains(u'|')) return occurs(patterns);
  const QStringList alternatives = SplitDelimited(patterns, u'|', TSplitRule::Loose);
  return std::any_of(alternatives.begin(), alternatives.end(), occurs);
}

QString EllipsisPath(const QString& path, int width,
                     const std::function<int(const QString&)>& measure) {
  if (measure(path) <= width) return path;
  const qsizetype slash = std::max(path.lastIndexOf(u'/'), path.lastIndexOf(u'\\'));
  const QString name = path.mid(std::max<qsizetype>(slash, 0));
  // The folder part gives way from its end: "C:/data/run.txt" is tried as "C:/data.../run.txt",
  // then "C:/dat.../run.txt", down to ".../run.txt". Without a slash the name is the whole path
  // and there is one try.
  for (qsizetype keep = std::max<qsizetype>(slash, 0); keep >= 0; --keep) {
    const QString shortened = path.left(keep) + "..." + name;
    if (measure(shortened) <= width) return shortened;
  }
  // Even the bare name is too wide, so it loses characters from its front. The final "..." is
  // returned whatever its width.
  for (qsizetype cut = 1; cut < name.size(); ++cut) {
    const QString shortened = "..." + name.mid(cut);
    if (measure(shortened) <= width) return shortened;
  }
  return "...";
}

int ValFloatDot(const QString& text, double& value, bool forceDot) {
  value = 0;
  QString plain = text;
  if (forceDot) plain.replace(UserFormat().DecimalSeparator, u'.');
  // Blanks may stand before a number, not after it.
  const QString number = plain.endsWith(u' ') ? QString() : plain;
  if (const auto result = TextToFloat(number, DotFormat())) {
    value = *result;
    return 0;
  }
  // The longest beginning that is a number, or could still become one, ends before the fault.
  qsizetype place = 0;
  while (place < plain.size() && plain[place] == u' ') ++place;
  // The added 0 completes a start such as "1.", which is no fault yet. In "1.5x" the starts up to
  // "1.5" pass and "1.5x0" fails, so place stops at 3 and the result is 4, the place of the x.
  const auto couldContinue = [&](qsizetype length) {
    const QString start = plain.left(length).trimmed();
    return TextToFloat(start + u'0', DotFormat()).has_value() || start == "+" || start == "-";
  };
  while (place < plain.size() && couldContinue(place + 1)) ++place;
  return static_cast<int>(place) + 1;
}

QString FloatToStrFDot(double value, TFloatFormat kind, int precision, int digits) {
  return FormatFloat(value, kind, precision, digits, DotFormat());
}

QString FloatToStrDot(double value) {
  return FloatToText(value, DotFormat());
}

static std::optional<double> ReadFloatDot(const QString& text) {
  // A text that already reads with a point is taken as it is; the separators are replaced only
  // after that has failed.
  if (const auto value = TextToFloat(text, DotFormat())) return value;
  QString plain = text;
  plain.replace(UserFormat().DecimalSeparator, u'.').replace(u',', u'.');
  return TextToFloat(plain, DotFormat());
}

double StrToFloatDot(const QString& text) {
  const auto value = ReadFloatDot(text);
  if (!value) throw TError("_ErrNotAFloat", "'%1' is not a valid floating point value", {text});
  return *value;
}

double StrToFloatDotDef(const QString& text, double defaultValue) {
  return ReadFloatDot(text).value_or(defaultValue);
}

QString LoadTextFromFile(const QString& fileName) {
  if (!QFileInfo::exists(fileName)) return {};
  return JoinLines(SplitLines(DecodeText(ReadWholeFile(fileName))));
}

void SaveTextToFile(const QString& fileName, const QString& text) {
  const QString lines = JoinLines(SplitLines(text));
  const QByteArray bytes = ToWindows1252(lines);
  // Decoding the bytes again finds more than characters that Windows-1252 lacks. "Ã©" becomes the
  // bytes C3 A9, which are also valid UTF-8 and would load as "é", so such a text is saved as
  // UTF-8 with the mark.
  ReplaceFile(fileName,
              DecodeText(bytes) == lines ? bytes : QByteArray("\xEF\xBB\xBF") + lines.toUtf8());
}

bool CanWriteToFolder(const QString& folder) {
  if (!QFileInfo(folder).isDir()) return false;
  try {
    // Written as any file is, and taken away again.
    TFileReplacer().Add(folder + "/rivulet.test", "test");
    return true;
  } catch (const TError&) {
    return false;
  }
}

QString ScrambleWideText(QString text, quint16 key) {
  for (QChar& character : text) {
    // Only the upper byte of the key is used, so a character above 0xFF keeps its own upper byte.
    character = QChar(static_cast<char16_t>(character.unicode() ^ (key >> 8)));
    key = NextKey(key, character.unicode());
  }
  return text;
}

QString UnscrambleWideText(QString text, quint16 key) {
  for (QChar& character : text) {
    // Kept before it is overwritten, because the next key needs the scrambled value and not the
    // plain one.
    const char16_t scrambled = character.unicode();
    character = QChar(static_cast<char16_t>(scrambled ^ (key >> 8)));
    key = NextKey(key, scrambled);
  }
  return text;
}

QByteArray ScrambleText(QByteArray text, quint16 key) {
  for (char& character : text) {
    character = static_cast<char>(character ^ (key >> 8));
    // Through uchar, as in UnscrambleText: a signed char from 0x80 on would widen to a negative
    // number and lead to another key.
    key = NextKey(key, static_cast<uchar>(character));
  }
  return text;
}

QByteArray UnscrambleText(QByteArray text, quint16 key) {
  for (char& character : text) {
    const auto scrambled = static_cast<uchar>(character);
    character = static_cast<char>(scrambled ^ (key >> 8));
    key = NextKey(key, scrambled);
  }
  return text;
}

void UnscrambleStrings(QStringList& lines, quint16 key) {
  // The key is passed by value, so each line starts with the same key and can be read without the
  // others.
  for (QString& line : lines) line = FromWindows1252(UnscrambleText(ToWindows1252(line), key));
}
