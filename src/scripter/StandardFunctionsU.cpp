/*
 * Registers the everyday routines of the script languages with a scripter: texts, conversions,
 * arrays, number format and exceptions. Init runs one group after another, and each group binds a
 * signature to a handler that reads its arguments from the TScriptCall and sets a result or writes
 * back to a var parameter. The order counts, because later groups take over handlers that AddTexts
 * has registered. Wrong input ends the script through FailScript, often with an error class that
 * scripts can tell apart. The number routines share the program's user format, so a script that
 * changes a separator changes what later calls write. Texts count from 1 here and arrays from
 * their low bound or from 0.
 */
#include "scripter/StandardFunctionsU.h"

#include <cmath>

#include "platform/NumberFormatU.h"
#include "platform/VariantU.h"

namespace {

// 2 to the power of 30. CheckBounds holds both bounds of an array within it, so that high - low +
// 1 cannot overflow, and Copy takes it as the count when none is given.
constexpr std::int64_t MostIndex = std::int64_t(1) << 30;

// The number behind a value. A text of just one character gives its code, so "A" is 65 and "7" is
// 55, not 7; longer texts and all other values go through ToInteger.
std::int64_t Ordinal(const TScriptValue& value) {
  if (value.Type() == TScriptType::Char) return value.Integer();
  if (value.IsText() && value.View().size() == 1) return value.View()[0].unicode();
  return value.ToInteger();
}

// "%-10.2f" and the like, with the arguments of an array.
QString FormatText(const QString& form, const TScriptValue& arguments) {
  // A value that is no array counts as a list of one, so Format("%d", 5) works without brackets;
  // nothing at all gives an empty list. The span only points at the argument, which outlives it.
  const std::span<const TScriptValue> values =
      arguments.Type() == TScriptType::Array ? arguments.Items()
                                             : std::span(&arguments, arguments.IsNothing() ? 0 : 1);
  QString result;
  // The value that the next placeholder takes. It moves on with each value taken and jumps when a
  // placeholder names an index.
  std::size_t next = 0;
  for (qsizetype i = 0; i < form.size(); ++i) {
    if (form[i] != '%') {
      result += form[i];
      continue;
    }
    // Gives a null character past the end, so the scans below stop by themselves and a form that
    // breaks off within a placeholder ends in an error, not in a read beyond the text.
    const auto peek = [&] { return i < form.size() ? form[i] : QChar(); };
    ++i;
    if (peek() == '%') {
      result += '%';
      continue;
    }
    // Hands out the next value or fails, so the optional it returns always holds one and may be
    // dereferenced at once.
    const auto take = [&]() -> std::optional<TScriptValue> {
      if (next >= values.size())
        FailScript("_ScriptFormat", "The format \"%1\" needs more values than it gets.", {form});
      return values[next++];
    };
    // Reads a width, a precision or an index; -1 means that there was none. A star takes the
    // number from the values instead, before the value that is to be written: "%*d" needs two.
    const auto readNumber = [&]() -> int {
      if (peek() == '*') {
        ++i;
        return int(std::clamp<std::int64_t>(take()->ToInteger(), -1000, 1000));
      }
      int number = -1;
      // The cap of 1000 applies after each digit, so a long row of digits cannot overflow: the
      // largest number in between is 1000 * 10 + 9.
      for (; peek() >= '0' && peek() <= '9'; ++i)
        number = std::min(std::max(number, 0) * 10 + (peek().unicode() - '0'), 1000);
      return number;
    };
    bool isLeft = peek() == '-';
    if (isLeft) ++i;
    int width = readNumber();
    // The number just read was an index and not a width, so the sign and the width are read once
    // more. Placeholders after it go on from there: "%1:s %s" with a, b and c gives "b c". An
    // index beyond the values is caught by take.
    if (peek() == ':') {
      next = std::size_t(std::max(width, 0));
      ++i;
      isLeft = peek() == '-';
      if (isLeft) ++i;
      width = readNumber();
    }
    // -1 stands for "not given", which lets each kind below choose its own default. A dot without
    // digits means 0.
    int precision = -1;
    if (peek() == '.') {
      ++i;
      precision = std::max(readNumber(), 0);
    }
    const TScriptValue value = *take();
    QString text;
    switch (peek().toLower().unicode()) {
      case 'd':
      case 'u':
        text = QString::number(value.ToInteger());
        // The precision is the least number of digits, and the sign does not count as one: "%.5d"
        // of -42 gives "-00042". mid(isNegative) skips one character exactly when there is a sign.
        if (precision > 0) {
          const bool isNegative = text.startsWith('-');
          text =
              QString(isNegative ? "-" : "") + text.mid(isNegative).rightJustified(precision, '0');
        }
        break;
      case 'x':
        // Written as an unsigned number of 64 bits, so -1 becomes sixteen times F. The precision
        // fills up with zeros and cuts nothing.
        text = QString::number(std::uint64_t(value.ToInteger()), 16)
                   .toUpper()
                   .rightJustified(std::max(precision, 0), '0');
        break;
      case 's':
        text = value.ToText();
        // For texts the precision is the greatest length: "%.3s" of "Monday" is "Mon".
        if (precision >= 0) text.truncate(precision);
        break;
      case 'f':
        // Here, as for "n" and "m", the precision is the number of decimals, 2 when none is given,
        // and 18 is the fixed third argument.
        text = FormatFloat(value.ToFloat(), TFloatFormat::Fixed, 18, precision < 0 ? 2 : precision);
        break;
      case 'n':
        text =
            FormatFloat(value.ToFloat(), TFloatFormat::Number, 18, precision < 0 ? 2 : precision);
        break;
      case 'm':
        text =
            FormatFloat(value.ToFloat(), TFloatFormat::Currency, 18, precision < 0 ? 2 : precision);
        break;
      case 'e':
        // For "e" and "g" the precision goes to the third argument of FormatFloat, the one that is
        // fixed at 18 above, and is 15 when none is given.
        text =
            FormatFloat(value.ToFloat(), TFloatFormat::Exponent, precision < 0 ? 15 : precision, 3);
        break;
      case 'g':
        text =
            FormatFloat(value.ToFloat(), TFloatFormat::General, precision < 0 ? 15 : precision, 0);
        break;
      default:
        // Also reached when the form ends before the letter; the null character matches no case.
        FailScript("_ScriptFormatCode", "\"%1\" in the format \"%2\" means nothing.",
                   {"%" + QString(peek()), form});
    }
    // The width only pads. A longer text stays whole, and a width of 0 or less, also one from a
    // star, does nothing.
    if (width > 0) text = isLeft ? text.leftJustified(width) : text.rightJustified(width);
    result += text;
    // Checked after each placeholder, so that a form with many long values stops while it grows
    // and not when it is done.
    if (result.size() > MaxScriptTextLength)
      FailScript("_ScriptTextLength", "The text would be too long.");
  }
  return result;
}

// Cuts at `at`, but not within quotes.
QStringList SplitForm(const QString& form, QChar at) {
  // Starts with one empty part, so callers may take the first section without asking, even of an
  // empty form.
  QStringList parts{QString()};
  QChar quote;
  for (const QChar c : form) {
    // `quote` is null outside quotes. Either kind opens, but only the same kind closes, so an
    // apostrophe may stand within double quotes. The quotes stay in the part, since WithoutQuotes
    // takes them out later.
    if (quote.isNull() ? c == '"' || c == '\'' : c == quote) quote = quote.isNull() ? c : QChar();
    if (c == at && quote.isNull())
      parts += QString();
    else
      parts.last() += c;
  }
  return parts;
}

QString WithoutQuotes(QString text) {
  return text.remove('"').remove('\'');
}

// "0.00E+00" of 12345 is "1.23E+04".
QString FormatExponent(const QString& section, qsizetype sign, double value) {
  // `sign` is the place of "+" or "-"; the caller has made sure that an E stands before it and a
  // "0" after it. `end` comes to stand behind the zeros, whose number is the least number of
  // digits in the exponent.
  qsizetype end = sign + 1;
  while (end < section.size() && section[end] == '0') ++end;
  // Zero has no logarithm and gets the exponent 0. For 12345 the logarithm is about 4.09, so the
  // exponent is 4 and 1.2345 is left to format; for 0.05 it is about -1.3, and floor makes that
  // -2, which leaves 5.
  int exponent = value == 0 ? 0 : int(std::floor(std::log10(std::abs(value))));
  // Only what stands before the E is formatted again. The caller found the first exponent mark, so
  // this part has none and the call back into FormatNumber does not come here again.
  const QString form = section.left(sign - 1);
  QString digits = FormatNumber(form, value / std::pow(10.0, exponent));
  // Rounding can lift the digits to ten: 9.999 with "0.00" gives "10.00". Then the exponent goes
  // up by one and 0.9999 gives "1.00". The minus is taken out just for the comparison.
  if (QString(digits).remove('-').startsWith("10"))  // 9.999 became 10.00
    digits = FormatNumber(form, value / std::pow(10.0, ++exponent));
  // A negative exponent always shows its sign, a positive one only when the form has "+": with
  // "0.00E-00" 12345 becomes "1.23E04".
  const QString mark = exponent < 0 ? "-" : section[sign] == '+' ? "+" : "";
  return digits + section[sign - 1] + mark +
         QString::number(std::abs(exponent)).rightJustified(end - sign - 1, '0') +
         WithoutQuotes(section.mid(end));
}

}  // namespace

// "#,##0.00" and "0.###", with sections for negative numbers and zero
QString FormatNumber(const QString& form, double value) {
  const QStringList sections = SplitForm(form, ';');
  // The section for negative numbers gets the number without its sign and must show by itself that
  // it is negative: "0.00;(0.00)" turns -5 into "(5.00)". An empty section is passed over, and the
  // sign then comes from the main one.
  if (value < 0 && sections.size() > 1 && !sections[1].isEmpty())
    return FormatNumber(sections[1], -value);
  // Zero has the third section when it is there and not empty. The choice looks at the value
  // itself, not at what is left of it after rounding.
  const QString& section =
      value == 0 && sections.size() > 2 && !sections[2].isEmpty() ? sections[2] : sections[0];
  // Without a form the number is written in the plain way.
  if (section.isEmpty()) return FloatToText(value);
  // A section without places for digits is a fixed text: `0;;"none"` gives "none" for zero.
  if (!section.contains('0') && !section.contains('#')) return WithoutQuotes(section);
  // An exponent needs all three signs: E, then "+" or "-", then "0". The bounds of the loop leave
  // room for both neighbours. Infinite values and NaN stay out, because their logarithm cannot be
  // turned into an int.
  for (qsizetype i = 1; i + 1 < section.size(); ++i)
    if ((section[i] == '+' || section[i] == '-') && section[i - 1].toUpper() == 'E' &&
        section[i + 1] == '0' && std::isfinite(value))
      return FormatExponent(section, i, value);
  const qsizetype point = section.indexOf('.');
  const QString whole = section.left(point < 0 ? section.size() : point);
  const QString fraction = point < 0 ? QString() : section.mid(point + 1);
  const auto count = [](const QString& text, const char* which) {
    int found = 0;
    for (const QChar c : text)
      found += QByteArrayView(which).contains(c.toLatin1()) && c != QChar();
    return found;
  };
  // The most decimals that can appear: "0.0##" has three, of which only the first is always shown.
  const int decimals = std::min(count(fraction, "0#"), 18);
  // Up to the last "0" and from the first one on, digits are always shown.
  const int least = std::min(count(fraction.left(fraction.lastIndexOf('0') + 1), "0#"), 18);
  // A comma anywhere before the point asks for thousand separators; where it stands makes no
  // difference.
  QString digits = FormatFloat(
      value, whole.contains(',') ? TFloatFormat::Number : TFloatFormat::Fixed, 18, decimals);
  const QChar separator = UserFormat().DecimalSeparator;
  // The zeros of 1E20 are no decimals.
  if (decimals > 0 && !digits.contains('E')) {
    // Takes away zeros down to `least` decimals, then a separator that is left bare. With "0.0##"
    // 1.5 comes as "1.500" and ends as "1.5"; with "0.##" 2 comes as "2.00", loses both zeros and
    // then the separator, and ends as "2".
    qsizetype keep = digits.size();
    for (int i = decimals; i > least && digits[keep - 1] == '0'; --i) --keep;
    if (digits[keep - 1] == separator) --keep;
    digits.truncate(keep);
  }
  // The sign is set aside so that the steps below see digits only. It returns in front of the
  // leading text: `"$"0` of -5 is "-$5".
  const bool isNegative = digits.startsWith('-');
  if (isNegative) digits.remove(0, 1);
  // `end` is the number of characters before the separator, or all of them when there are no
  // decimals.
  qsizetype end = digits.indexOf(separator);
  if (end < 0) end = digits.size();
  // How many places before the point must be filled: from the first "0" on every sign for a digit
  // counts, so "000" needs three and "#,##0" one.
  const int zeros = whole.contains('0') ? count(whole.mid(whole.indexOf('0')), "0#") : 0;
  // Without a "0" before the point a lone zero is dropped, so "#.##" turns 0.5 into ".5" and zero
  // itself into an empty text. `end` is one too high after that, but the loop below does not run
  // when `zeros` is 0.
  if (zeros == 0 && digits.left(end) == "0" && decimals > 0) digits.remove(0, 1);
  // With "000" the number 7 becomes "007".
  while (end < zeros) {
    digits.prepend('0');
    ++end;
  }
  // Other characters around the digits stay as they are.
  const auto isDigit = [](QChar c) { return c == '0' || c == '#' || c == ',' || c == '.'; };
  // The stretch from the first to the last sign for a digit gives way to the digits as a whole.
  // Only what stands before and after it is copied.
  qsizetype first = 0, last = section.size();
  while (first < last && !isDigit(section[first])) ++first;
  while (last > first && !isDigit(section[last - 1])) --last;
  return (isNegative ? "-" : "") + WithoutQuotes(section.left(first)) + digits +
         WithoutQuotes(section.mid(last));
}
namespace {

QString ReplaceAll(QString text, const QString& old, const QString& fresh,
                   Qt::CaseSensitivity sensitive) {
  // Qt finds an empty text at every place; here it means that nothing is replaced.
  if (old.isEmpty()) return text;
  // The length is worked out before anything is built. Three places of "a" in a text of 10,
  // replaced by "abc", make 10 + 3 * 2 = 16. Where the new text is not longer, the result cannot
  // grow and nothing is counted.
  if (fresh.size() > old.size() &&
      text.count(old, sensitive) * (fresh.size() - old.size()) + text.size() > MaxScriptTextLength)
    FailScript("_ScriptTextLength", "The text would be too long.");
  return text.replace(old, fresh, sensitive);
}

// In the signatures "?" marks an argument that may be left out and "var" one that is handed back.
// A handler learns from Count() what it really got.
void AddTexts(TScripter& scripter) {
  // For anything but an array this is the length of the value as text, so Length(1234) is 4.
  scripter.AddRoutine("Length(Value): Integer", [](TScriptCall& call) {
    const TScriptValue& value = call.Argument(0);
    call.SetResult(value.Type() == TScriptType::Array ? std::int64_t(value.Items().size())
                                                      : std::int64_t(value.ToText().size()));
  });
  scripter.AddRoutine("Copy(Text, Index, Count?): String", [](TScriptCall& call) {
    const TScriptValue& value = call.Argument(0);
    const std::int64_t first = call.Argument(1).ToInteger();
    // Without a count everything to the end is taken, since the clamps below cut it to what is
    // there.
    const std::int64_t count = call.Count() > 2 ? call.Argument(2).ToInteger() : MostIndex;
    if (value.Type() == TScriptType::Array) {
      const auto items = value.Items();
      const std::int64_t size = std::int64_t(items.size());
      // An array counts from 0 here. Of five items Copy(a, 3, 10) takes the last two. Because the
      // length is clamped to what is left after `from`, the sum below never passes the end.
      const std::int64_t from = std::clamp<std::int64_t>(first, 0, size);
      const std::int64_t length = std::clamp<std::int64_t>(count, 0, size - from);
      call.SetResult(TScriptValue::Array({items.begin() + from, items.begin() + from + length}));
      return;
    }
    // `text` below is only a view, so this value must live as long as it does, also where the
    // argument had to be turned into text first.
    const TScriptValue whole = value.IsText() ? value : TScriptValue(value.ToText());
    const QStringView text = whole.View();
    // Texts count from 1. An index below 1 starts at the first character without shortening the
    // count, so Copy("abc", 0, 2) is "ab"; one beyond the end leaves a length of 0.
    const std::int64_t from = std::clamp<std::int64_t>(first, 1, text.size() + 1) - 1;
    const std::int64_t length = std::clamp<std::int64_t>(count, 0, text.size() - from);
    // A single character is made from the QChar itself, without a QString in between.
    if (length == 1)
      call.SetResult(TScriptValue(text[from]));
    else
      call.SetResult(TScriptValue(text.mid(from, length)));
  });
  // One handler for all three names. It looks from the place `From`, counted from 1, and returns a
  // place counted from the start of the whole text.
  const auto find = [](TScriptCall& call) {
    const std::int64_t from = call.Count() > 2 ? call.Argument(2).ToInteger() : 1;
    const TScriptValue& what = call.Argument(0);
    const TScriptValue& in = call.Argument(1);
    const TScriptValue part = what.IsText() ? what : TScriptValue(what.ToText());
    const TScriptValue text = in.IsText() ? in : TScriptValue(in.ToText());
    // An empty part and a start outside the text are never found and give 0.
    if (part.View().isEmpty() || from < 1 || from > text.View().size()) return call.SetResult(0);
    // The + 1 turns places from 0 into places from 1 and at once the -1 for "not found" into 0.
    // Pos("b", "abcb", 3) looks from 2, finds 3 and returns 4.
    call.SetResult(std::int64_t(text.View().indexOf(part.View(), from - 1)) + 1);
  };
  scripter.AddRoutine("Pos(Part, Text, From?): Integer", find);
  scripter.AddRoutine("PosEx(Part, Text, From?): Integer", find);
  scripter.AddRoutine("AnsiPos(Part, Text): Integer", find);
  // Handlers that change a variable in place through Variable() are registered with
  // BorrowsVariables; those that only hand back a new value use SetArgument and do without. Keep
  // the two together when adding a routine.
  scripter
      .AddRoutine("Delete(var Text, Index, Count)",
                  [](TScriptCall& call) {
                    TScriptValue& text = call.Variable(0);
                    const std::int64_t first = call.Argument(1).ToInteger(),
                                       count = call.Argument(2).ToInteger();
                    if (text.Type() == TScriptType::Array) {
                      const std::int64_t size = std::int64_t(text.Items().size());
                      // A place outside the array or a count of 0 or less changes nothing.
                      if (first < 0 || first >= size || count <= 0) return;
                      // Limited to what is there, so first + gone never passes the end. Delete(a,
                      // 1, 2) on five items moves items 3 and 4 to places 1 and 2 and then cuts
                      // the array to three.
                      const std::int64_t gone = std::min(count, size - first);
                      const auto items = text.OwnItems();
                      std::move(items.begin() + first + gone, items.end(), items.begin() + first);
                      text.ResizeItems(std::size_t(size - gone));
                      return;
                    }
                    // Another kind of value, such as a number, becomes text in the variable, and
                    // stays so even when the range below turns out to hold nothing.
                    if (!text.IsText()) text = TScriptValue(text.ToText());
                    const std::int64_t size = text.View().size();
                    if (first < 1 || first > size || count <= 0) return;
                    // The count may still reach beyond the end; QString::remove stops there.
                    text.OwnText().remove(first - 1, std::min(count, size));
                  })
      .BorrowsVariables = true;
  scripter
      .AddRoutine("Insert(Part, var Text, Index)",
                  [](TScriptCall& call) {
                    // A text of its own, taken before the variable changes, so that Insert(s, s,
                    // 1) can put a text into itself.
                    const QString part = call.Text(0);
                    TScriptValue& text = call.Variable(1);
                    if (!text.IsText()) text = TScriptValue(text.ToText());
                    const std::int64_t size = text.View().size();
                    if (size + part.size() > MaxScriptTextLength)
                      FailScript("_ScriptTextLength", "The text would be too long.");
                    // An index below 1 inserts at the front, and one beyond the end appends.
                    text.OwnText().insert(
                        std::clamp<std::int64_t>(call.Argument(2).ToInteger(), 1, size + 1) - 1,
                        part);
                  })
      .BorrowsVariables = true;

  // Registers a routine that makes one text from another. The handler keeps only the pointer to
  // the function, so `change` must be a lambda without captures.
  const auto addChange = [&](const char* name, QString (*change)(const QString&)) {
    scripter.AddRoutine(QString::fromLatin1(name) + "(Text): String",
                        [change](TScriptCall& call) { call.SetResult(change(call.Text(0))); });
  };
  for (const char* name : {"UpperCase", "AnsiUpperCase", "UpCase"})
    addChange(name, [](const QString& text) { return text.toUpper(); });
  for (const char* name : {"LowerCase", "AnsiLowerCase"})
    addChange(name, [](const QString& text) { return text.toLower(); });
  addChange("Trim", [](const QString& text) { return text.trimmed(); });
  // QString::trimmed works on both ends, so each single end is searched by hand here and in
  // TrimRight.
  addChange("TrimLeft", [](const QString& text) {
    qsizetype first = 0;
    while (first < text.size() && text[first].isSpace()) ++first;
    return text.mid(first);
  });
  addChange("TrimRight", [](const QString& text) {
    qsizetype last = text.size();
    while (last > 0 && text[last - 1].isSpace()) --last;
    return text.left(last);
  });
  addChange("ReverseString", [](const QString& text) {
    QString result = text;
    std::reverse(result.begin(), result.end());
    return result;
  });
  // Quotes within the text are doubled, so "it's" becomes 'it''s'. The copy is needed because
  // replace changes the text that it is called on.
  addChange("QuotedStr",
            [](const QString& text) { return "'" + QString(text).replace("'", "''") + "'"; });
  scripter.AddRoutine("StringReplace(Text, Old, New, Flags?): String", [](TScriptCall& call) {
    // Without flags every place is replaced; with them only rfReplaceAll (1) does that.
    QString text = call.Text(0);
    const QString old = call.Text(1), fresh = call.Text(2);
    // The members of the set are the two constants below: flags[0] is rfReplaceAll and flags[1] is
    // rfIgnoreCase. The default has member 0 alone, so it replaces all and minds the case.
    const auto flags = call.Count() > 3 ? call.Argument(3).ToSet() : std::bitset<256>(1);
    const auto sensitive = flags[1] ? Qt::CaseInsensitive : Qt::CaseSensitive;
    // Replaces the first place only. An empty `old` goes on to ReplaceAll, which leaves the text
    // as it is.
    if (!flags[0] && !old.isEmpty()) {
      const qsizetype place = text.indexOf(old, 0, sensitive);
      return call.SetResult(place < 0 ? text : text.replace(place, old.size(), fresh));
    }
    call.SetResult(ReplaceAll(std::move(text), old, fresh, sensitive));
  });
  scripter.SetConstant("sLineBreak", TScriptValue(QString("\r\n")));
  // Constants for a set are numbers of members, not masks: 0 and 1 are the bits that StringReplace
  // tests.
  scripter.SetConstant("rfReplaceAll", TScriptValue(0));
  scripter.SetConstant("rfIgnoreCase", TScriptValue(1));
  scripter.AddRoutine("StringOfChar(Character, Count): String", [](TScriptCall& call) {
    const std::int64_t count = call.Argument(1).ToInteger();
    // Checked as a 64-bit number before anything is allocated. A negative count passes and gives
    // an empty text.
    if (count > MaxScriptTextLength) FailScript("_ScriptTextLength", "The text would be too long.");
    // leftJustified makes sure that there is a first character: an empty text gives spaces. Of a
    // longer one only the first character counts.
    call.SetResult(
        QString(qsizetype(std::max<std::int64_t>(count, 0)), call.Text(0).leftJustified(1)[0]));
  });
  // Qt promises only the sign of a comparison, so the result is brought to -1, 0 or 1, which
  // scripts may compare with.
  const auto addCompare = [&](const char* name, Qt::CaseSensitivity sensitive) {
    scripter.AddRoutine(QString::fromLatin1(name) + "(A, B): Integer",
                        [sensitive](TScriptCall& call) {
                          const int order = call.Text(0).compare(call.Text(1), sensitive);
                          call.SetResult(order < 0 ? -1 : int(order > 0));
                        });
  };
  addCompare("CompareStr", Qt::CaseSensitive);
  addCompare("AnsiCompareStr", Qt::CaseSensitive);
  addCompare("CompareText", Qt::CaseInsensitive);
  addCompare("AnsiCompareText", Qt::CaseInsensitive);
  scripter.AddRoutine("SameText(A, B): Boolean", [](TScriptCall& call) {
    call.SetResult(call.Text(0).compare(call.Text(1), Qt::CaseInsensitive) == 0);
  });
  scripter.AddRoutine("Chr(Code): Char", [](TScriptCall& call) {
    const std::int64_t code = call.Argument(0).ToInteger();
    // A Char is one UTF-16 unit, hence the limit of 0xFFFF. The check must come before the cast,
    // which would cut off the higher bits.
    if (code < 0 || code > 0xFFFF)
      FailScript("_ScriptCharacterRange", "There is no character %1.", {QString::number(code)},
                 "ERangeError");
    call.SetResult(TScriptValue(QChar(char16_t(code))));
  });
  scripter.AddRoutine("Ord(Value): Integer",
                      [](TScriptCall& call) { call.SetResult(Ordinal(call.Argument(0))); });
  scripter.AddRoutine("Format(Format, Values?): String", [](TScriptCall& call) {
    call.SetResult(FormatText(call.Text(0), call.Argument(1)));
  });
  scripter.AddRoutine("FormatFloat(Format, Value): String", [](TScriptCall& call) {
    call.SetResult(FormatNumber(call.Text(0), call.Float(1)));
  });
}

// Needs AddTexts to have run, because MidStr borrows a handler from there.
void AddMoreTexts(TScripter& scripter) {
  scripter.AddRoutine("Concat(...): String", [](TScriptCall& call) {
    // Starts with an empty value and joins from left to right. Without arguments that empty value
    // is the result.
    TScriptValue result;
    for (int i = 0; i < call.Count(); ++i)
      result = Calculate(TScriptOperator::Join, result, call.Argument(i));
    call.SetResult(std::move(result));
  });
  // The count as a number from 0 on. A negative one must not reach QString::left, which would
  // return the whole text for it.
  const auto countOf = [](TScriptCall& call, int argument) {
    return std::clamp<std::int64_t>(call.Argument(argument).ToInteger(), 0, MaxScriptTextLength);
  };
  scripter.AddRoutine("LeftStr(Text, Count): String", [countOf](TScriptCall& call) {
    call.SetResult(call.Text(0).left(countOf(call, 1)));
  });
  scripter.AddRoutine("RightStr(Text, Count): String", [countOf](TScriptCall& call) {
    const QString text = call.Text(0);
    call.SetResult(text.right(std::min<std::int64_t>(countOf(call, 1), text.size())));
  });
  // MidStr is Copy under another name, arrays included. The key is in lower case, and the pointer
  // is used unchecked, so "Copy" must be registered by now.
  scripter.AddRoutine("MidStr(Text, Index, Count): String", scripter.FindRoutine("copy")->Get);
  scripter.AddRoutine("DupeString(Text, Count): String", [countOf](TScriptCall& call) {
    const QString text = call.Text(0);
    const std::int64_t count = countOf(call, 1);
    // Checked before the text is built.
    if (text.size() * count > MaxScriptTextLength)
      FailScript("_ScriptTextLength", "The text would be too long.");
    call.SetResult(text.repeated(count));
  });
  scripter.AddRoutine("LastDelimiter(Delimiters, Text): Integer", [](TScriptCall& call) {
    const QString delimiters = call.Text(0), text = call.Text(1);
    // Goes back from the end until a character is one of the delimiters. What remains is its place
    // counted from 1, or 0 when there is none: with "." and "a.b.c" it stops at 4.
    qsizetype last = text.size();
    while (last > 0 && !delimiters.contains(text[last - 1])) --last;
    call.SetResult(std::int64_t(last));
  });
  // As "Str" and as "Text" without regard to case.
  for (const bool isSensitive : {true, false}) {
    // The loops put the names together: StartsStr, AnsiStartsStr, StartsText, AnsiStartsText and
    // the same for Ends and Contains. The prefix "Ansi" changes the name only.
    const QString ending = isSensitive ? "Str" : "Text";
    const auto sensitive = isSensitive ? Qt::CaseSensitive : Qt::CaseInsensitive;
    for (const char* prefix : {"", "Ansi"}) {
      scripter.AddRoutine(prefix + ("Starts" + ending) + "(Part, Text): Boolean",
                          [=](TScriptCall& call) {
                            call.SetResult(call.Text(1).startsWith(call.Text(0), sensitive));
                          });
      scripter.AddRoutine(prefix + ("Ends" + ending) + "(Part, Text): Boolean",
                          [=](TScriptCall& call) {
                            call.SetResult(call.Text(1).endsWith(call.Text(0), sensitive));
                          });
    }
    // Here the text comes first and the part second, the other way round than in Starts and Ends
    // above.
    for (const char* prefix : {"", "Ansi"})
      scripter.AddRoutine(prefix + ("Contains" + ending) + "(Text, Part): Boolean",
                          [=](TScriptCall& call) {
                            call.SetResult(call.Text(0).contains(call.Text(1), sensitive));
                          });
  }
  for (const char* prefix : {"", "Ansi"})
    for (const auto sensitive : {Qt::CaseSensitive, Qt::CaseInsensitive}) {
      const QString start = QString::fromLatin1(prefix);
      const QString ending = sensitive == Qt::CaseSensitive ? "Str" : "Text";
      scripter.AddRoutine(
          start + "Replace" + ending + "(Text, Old, New): String", [sensitive](TScriptCall& call) {
            call.SetResult(ReplaceAll(call.Text(0), call.Text(1), call.Text(2), sensitive));
          });
      // The place of the first equal item, counted from 0 whatever low bound the array has, or -1.
      // It is the distance of the item from the start of the storage. A second argument that is no
      // array contains nothing.
      const auto find = [sensitive](TScriptCall& call) {
        const QString text = call.Text(0);
        if (call.Argument(1).Type() == TScriptType::Array)
          for (const TScriptValue& item : call.Argument(1).Items())
            if (item.ToText().compare(text, sensitive) == 0)
              return int(&item - call.Argument(1).Items().data());
        return -1;
      };
      scripter.AddRoutine(start + "Index" + ending + "(Text, Values): Integer",
                          [find](TScriptCall& call) { call.SetResult(find(call)); });
      scripter.AddRoutine(start + "Match" + ending + "(Text, Values): Boolean",
                          [find](TScriptCall& call) { call.SetResult(find(call) >= 0); });
    }
  scripter.AddRoutine("SplitString(Text, Delimiters): Array", [](TScriptCall& call) {
    // Any of the characters ends a piece.
    QString text = call.Text(0);
    const QString delimiters = call.Text(1);
    // Every delimiter is changed into the first one, so that a single cut is enough: "a;b,c" with
    // ",;" becomes "a,b,c" and gives three pieces. With no delimiters the loop does not run and
    // the text stays in one piece.
    for (qsizetype i = 1; i < delimiters.size(); ++i) text.replace(delimiters[i], delimiters[0]);
    call.SetResult(SplitText(TScriptValue(text), TScriptValue(delimiters.left(1)), -1));
  });
  scripter.AddRoutine("StuffString(Text, Index, Count, New): String", [](TScriptCall& call) {
    const QString text = call.Text(0);
    // Index counts from 1 and both numbers are held within the text. StuffString("abcdef", 2, 3,
    // "X") keeps "a", skips "bcd" and gives "aXef".
    const std::int64_t from =
        std::clamp<std::int64_t>(call.Argument(1).ToInteger() - 1, 0, text.size());
    const std::int64_t count =
        std::clamp<std::int64_t>(call.Argument(2).ToInteger(), 0, text.size() - from);
    call.SetResult(text.left(from) + call.Text(3) + text.mid(from + count));
  });
  // Str(Value:Width:Digits, Text): the compiler makes a call of the first argument.
  scripter.AddRoutine("padded#(Value, Width, Digits?): String", [countOf](TScriptCall& call) {
    const TScriptValue& value = call.Argument(0);
    // With digits the number always has a dot, whatever the user's separator is. Without them the
    // value is written as it would be anywhere else and only padded on the left.
    const QString text = call.Count() > 2 ? FormatFloat(value.ToFloat(), TFloatFormat::Fixed, 18,
                                                        std::clamp(call.Integer(2), 0, 18))
                                                .replace(UserFormat().DecimalSeparator, '.')
                                          : value.ToText();
    call.SetResult(text.rightJustified(countOf(call, 1)));
  });
  scripter.AddRoutine("Str(Value, var Text)", [](TScriptCall& call) {
    const TScriptValue& value = call.Argument(0);
    // A Float is written with DotFormat, so the text does not depend on the user's separator. The
    // other kinds are written by ToText.
    call.SetArgument(
        1, TScriptValue(value.Type() == TScriptType::Float ? FloatToText(value.Float(), DotFormat())
                                                           : value.ToText()));
  });
  const std::pair<const char*, TFloatFormat> forms[] = {{"ffGeneral", TFloatFormat::General},
                                                        {"ffExponent", TFloatFormat::Exponent},
                                                        {"ffFixed", TFloatFormat::Fixed},
                                                        {"ffNumber", TFloatFormat::Number},
                                                        {"ffCurrency", TFloatFormat::Currency}};
  // Scripts see the numbers of the enum itself, which FloatToStrF below casts back.
  for (const auto& [name, form] : forms) scripter.SetConstant(name, TScriptValue(int(form)));
  scripter.AddRoutine(
      "FloatToStrF(Value, Format, Precision, Digits): String", [](TScriptCall& call) {
        // The number comes from a script and may be anything, so it is checked against the first
        // and last form offered here before it becomes an enum.
        const int form = call.Integer(1);
        if (form < int(TFloatFormat::General) || form > int(TFloatFormat::Currency))
          FailScript("_ScriptFloatFormat", "FloatToStrF needs ffFixed or a format like it.");
        // Precision and digits are brought into range and raise no error: at least 1 and at most
        // 18 for the one, 0 to 18 for the other.
        call.SetResult(FormatFloat(call.Float(0), TFloatFormat(form),
                                   std::clamp(call.Integer(2), 1, 18),
                                   std::clamp(call.Integer(3), 0, 18)));
      });
}

// Many of these names are type names, so that a script can write Integer(x) or String(x) as a
// conversion. Must run after AddTexts, from which Char takes its handler.
void AddConversions(TScripter& scripter) {
  for (const char* name : {"IntToStr", "FloatToStr", "VarToStr", "String", "CurrToStr"})
    scripter.AddRoutine(QString::fromLatin1(name) + "(Value): String",
                        [](TScriptCall& call) { call.SetResult(call.Text(0)); });
  // Text is read as a number here: Integer('5') is 5. Byte, Word and the others further down go
  // through Ordinal, where a single character gives its code and Byte('5') is 53.
  for (const char* name : {"StrToInt", "StrToInt64", "Integer"})
    scripter.AddRoutine(QString::fromLatin1(name) + "(Value): Integer", [](TScriptCall& call) {
      const TScriptValue& value = call.Argument(0);
      if (value.IsText()) {  // also "$FF"; no decimals
        QString text = value.ToText().trimmed();
        // "$FF" is read with base 16 as 255 once the "$" is gone. Spaces around the number are
        // allowed, but "12.5" is an error, not 12.
        const int base = text.startsWith('$') ? 16 : 10;
        if (base == 16) text.remove(0, 1);
        bool isGood = false;
        const qlonglong number = text.toLongLong(&isGood, base);
        // Only the first 40 characters go into the message, so a long text does not flood it.
        if (!isGood)
          FailScript("_ScriptNotInteger", "'%1' is not an integer.", {value.ToText().left(40)},
                     "EConvertError");
        return call.SetResult(std::int64_t(number));
      }
      call.SetResult(value.ToInteger());
    });
  scripter.AddRoutine("StrToIntDef(Text, Default): Integer", [](TScriptCall& call) {
    bool isGood = false;
    const qlonglong number = call.Text(0).trimmed().toLongLong(&isGood);
    // The default comes back as it was given, so it need not be an integer.
    call.SetResult(isGood ? TScriptValue(std::int64_t(number)) : call.Argument(1));
  });
  for (const char* name : {"StrToFloat", "Double"})
    scripter.AddRoutine(QString::fromLatin1(name) + "(Value): Float",
                        [](TScriptCall& call) { call.SetResult(call.Float(0)); });
  scripter.AddRoutine("StrToFloatDef(Text, Default): Float", [](TScriptCall& call) {
    double number = 0;
    // An empty or null value counts as no number and gives the default, whatever TryFloat would
    // make of it.
    const bool isGood = !call.Argument(0).IsNothing() && call.Argument(0).TryFloat(number);
    call.SetResult(isGood ? TScriptValue(number) : call.Argument(1));
  });
  scripter.AddRoutine("Val(Text, var Value, var Code)", [](TScriptCall& call) {
    double number = 0;
    const bool isGood = call.Argument(0).TryFloat(number);
    // A whole number is handed back as an Integer, anything else as a Float. Below 9e15 a double
    // still holds every whole number exactly (its limit is 2 to the power of 53, about 9.007e15),
    // so nothing is lost in the cast.
    const bool isWhole = number == std::trunc(number) && std::abs(number) < 9e15;
    call.SetArgument(1, isWhole ? TScriptValue(std::int64_t(number)) : TScriptValue(number));
    // 0 for a good number and 1 for any other text. Neither case raises an error.
    call.SetArgument(2, TScriptValue(isGood ? 0 : 1));
  });
  scripter.AddRoutine("IntToHex(Value, Digits?): String", [](TScriptCall& call) {
    const std::int64_t digits = call.Count() > 1 ? call.Argument(1).ToInteger() : 0;
    // Negative numbers appear as unsigned ones of 64 bits. Digits is the least length, so
    // IntToHex(255, 4) is "00FF", and a longer number is not cut.
    call.SetResult(QString::number(std::uint64_t(call.Argument(0).ToInteger()), 16)
                       .toUpper()
                       .rightJustified(std::clamp<std::int64_t>(digits, 0, 64), '0'));
  });
  scripter.AddRoutine("BoolToStr(Value, AsText?): String", [](TScriptCall& call) {
    const bool value = call.Boolean(0);
    // The numbers "-1" and "0" come only when AsText is given and false; without it the words are
    // used.
    if (call.Count() > 1 && !call.Boolean(1)) return call.SetResult(QString(value ? "-1" : "0"));
    call.SetResult(QString(value ? "True" : "False"));
  });
  for (const char* name : {"StrToBool", "Boolean"})
    scripter.AddRoutine(QString::fromLatin1(name) + "(Value): Boolean",
                        [](TScriptCall& call) { call.SetResult(call.Boolean(0)); });
  // TypeName(value) as a conversion.
  for (const char* name : {"Byte", "Word", "Cardinal", "LongInt", "Int64"})
    scripter.AddRoutine(QString::fromLatin1(name) + "(Value): Integer",
                        [](TScriptCall& call) { call.SetResult(Ordinal(call.Argument(0))); });
  for (const char* name : {"Single", "Extended", "Real", "Currency"})
    scripter.AddRoutine(QString::fromLatin1(name) + "(Value): Float",
                        [](TScriptCall& call) { call.SetResult(call.Float(0)); });
  // The handler of Chr, with its check of the range.
  scripter.AddRoutine("Char(Code): Char", scripter.FindRoutine("chr")->Get);
  scripter.AddRoutine("Variant(Value)",
                      [](TScriptCall& call) { call.SetResult(call.Argument(0)); });
  scripter.AddRoutine("TDateTime(Value): DateTime", [](TScriptCall& call) {
    call.SetResult(TScriptValue::DateTime(call.Float(0)));
  });
  scripter.AddRoutine("TryStrToInt(Text, var Value): Boolean", [](TScriptCall& call) {
    bool isGood = false;
    const qlonglong number = call.Text(0).trimmed().toLongLong(&isGood);
    // The variable keeps its old value when the text is no number.
    if (isGood) call.SetArgument(1, TScriptValue(std::int64_t(number)));
    call.SetResult(isGood);
  });
  scripter.AddRoutine("TryStrToFloat(Text, var Value): Boolean", [](TScriptCall& call) {
    double number = 0;
    const bool isGood = !call.Argument(0).IsNothing() && call.Argument(0).TryFloat(number);
    if (isGood) call.SetArgument(1, TScriptValue(number));
    call.SetResult(isGood);
  });
  scripter.AddRoutine("VarToStrDef(Value, Default): String", [](TScriptCall& call) {
    // Picks which argument to write: the default for Null only. An Empty value is written as
    // itself.
    call.SetResult(call.Text(call.Argument(0).Type() == TScriptType::Null ? 1 : 0));
  });
  scripter.AddRoutine("VarIsStr(Value): Boolean",
                      [](TScriptCall& call) { call.SetResult(call.Argument(0).IsText()); });
  scripter.AddRoutine("VarIsNumeric(Value): Boolean", [](TScriptCall& call) {
    // Booleans count as numeric, too.
    call.SetResult(call.Argument(0).IsNumber() || call.Argument(0).Type() == TScriptType::Boolean);
  });
  // The numbers are those that scripts of this family have always compared with.
  const std::pair<const char*, int> types[] = {
      {"varEmpty", 0},    {"varNull", 1},      {"varInteger", 3},  {"varDouble", 5},
      {"varDate", 7},     {"varString", 8},    {"varDispatch", 9}, {"varBoolean", 11},
      {"varVariant", 12}, {"varArray", 0x2000}};
  for (const auto& [name, number] : types) scripter.SetConstant(name, TScriptValue(number));
  scripter.AddRoutine("VarType(Value): Integer", [](TScriptCall& call) {
    // Gives the numbers of the constants above, so that VarType(x) = varInteger works.
    switch (call.Argument(0).Type()) {
      case TScriptType::Empty:
        return call.SetResult(0);
      case TScriptType::Null:
        return call.SetResult(1);
      case TScriptType::Integer:
        return call.SetResult(3);
      case TScriptType::Float:
        return call.SetResult(5);
      case TScriptType::DateTime:
        return call.SetResult(7);
      case TScriptType::Boolean:
        return call.SetResult(11);
      case TScriptType::Object:
        return call.SetResult(9);
      case TScriptType::Array:
      case TScriptType::Set:
        // varArray plus varVariant, 0x200C. Scripts that look for an array must reckon with both
        // parts.
        return call.SetResult(0x2000 + 12);
      default:
        // Texts and single characters are both varString.
        return call.SetResult(8);
    }
  });
  scripter.AddRoutine("VarIsNull(Value): Boolean", [](TScriptCall& call) {
    call.SetResult(call.Argument(0).Type() == TScriptType::Null);
  });
  scripter.AddRoutine("VarIsEmpty(Value): Boolean", [](TScriptCall& call) {
    call.SetResult(call.Argument(0).Type() == TScriptType::Empty);
  });
  scripter.AddRoutine("VarIsArray(Value): Boolean", [](TScriptCall& call) {
    call.SetResult(call.Argument(0).Type() == TScriptType::Array);
  });
  scripter.AddRoutine("Assigned(Value): Boolean", [](TScriptCall& call) {
    const TScriptValue& value = call.Argument(0);
    // A class itself is always assigned. An object is so only while its pointer can still be
    // found, so one that has gone meanwhile gives False and no error. Numbers and texts are
    // assigned even when they are 0 or empty.
    call.SetResult(!value.IsNothing() && (value.Type() != TScriptType::Object ||
                                          value.Object()->IsClass || value.Object()->Pointer()));
  });
}

// Sets one dimension and calls itself for the next. `argument` is the place of the length for this
// dimension and `end` the place behind the last length. SetLength(a, 2, 3) gives `a` two items and
// then each of them three.
void SetLength(TScriptValue& value, TScriptCall& call, int argument, int end,
               const TScriptValue& fresh) {
  const std::int64_t length = call.Argument(argument).ToInteger();
  // A text is resized only when there is a single length. With several of them it is replaced by
  // an array, like any other value.
  if (value.IsText() && argument + 1 == end) {
    if (length < 0 || length > MaxScriptTextLength)
      FailScript("_ScriptTextLength", "The text would be too long.");
    // A single character becomes a text first, which can then have any length.
    if (value.Type() == TScriptType::Char) value = TScriptValue(value.ToText());
    // New places are filled with spaces.
    value.OwnText().resize(length, ' ');
    return;
  }
  if (length < 0 || length > MaxScriptArrayLength)
    FailScript("_ScriptArrayLength", "An array cannot have %1 items.", {QString::number(length)},
               "ERangeError");
  // What is no array is given up here and starts again as an empty one.
  if (value.Type() != TScriptType::Array) value = TScriptValue::Array({});
  const bool isLast = argument + 1 == end;
  // `fresh` belongs in the innermost dimension. Items of the outer ones start empty, and the
  // recursion below makes arrays of them.
  value.ResizeItems(std::size_t(length), isLast ? fresh : TScriptValue());
  if (isLast) return;
  for (TScriptValue& item : value.OwnItems()) SetLength(item, call, argument + 1, end, fresh);
}

void SetLengths(TScriptCall& call, int end, const TScriptValue& fresh) {
  // The lengths are the arguments from 1 to end - 1, so nine dimensions are the most. This also
  // limits how deep SetLength calls itself.
  if (end > 10) FailScript("_ScriptIndexes", "There are too many indexes.");
  SetLength(call.Variable(0), call, 1, end, fresh);
}

void AddArrays(TScripter& scripter) {
  // Of an array several lengths make one of several dimensions.
  scripter
      .AddRoutine("SetLength(var Value, Length, ...)",
                  [](TScriptCall& call) { SetLengths(call, call.Count(), {}); })
      .BorrowsVariables = true;
  // The same with the value of new items in the last place.
  scripter
      .AddRoutine("setlengths#(var Value, Length, ...)",
                  [](TScriptCall& call) {
                    // The last argument is the value for new items and not a length, so the
                    // lengths end one place earlier.
                    SetLengths(call, call.Count() - 1, call.Argument(call.Count() - 1));
                  })
      .BorrowsVariables = true;
  for (const char* name : {"High", "VarArrayHighBound"})
    scripter.AddRoutine(
        QString::fromLatin1(name) + "(Value, Dimension?): Integer", [](TScriptCall& call) {
          TScriptValue value = call.Argument(0);
          // Dimension counts from 1. For each further one this steps into the first item, so the
          // bounds of inner dimensions are those of the first row.
          for (int i = 1; i < (call.Count() > 1 ? call.Integer(1) : 1); ++i)
            value = ItemOf(value, value.Type() == TScriptType::Array ? value.Low() : 0);
          // An empty array gives one less than its low bound, so a loop from Low to High does not
          // run at all. A text gives its length, which fits its low bound of 1.
          if (value.Type() == TScriptType::Array)
            call.SetResult(value.Low() + std::int64_t(value.Items().size()) - 1);
          else
            call.SetResult(std::int64_t(value.ToText().size()));
        });
  for (const char* name : {"Low", "VarArrayLowBound"})
    scripter.AddRoutine(
        QString::fromLatin1(name) + "(Value, Dimension?): Integer", [](TScriptCall& call) {
          TScriptValue value = call.Argument(0);
          for (int i = 1; i < (call.Count() > 1 ? call.Integer(1) : 1); ++i)
            value = ItemOf(value, value.Type() == TScriptType::Array ? value.Low() : 0);
          // Texts and other values that are no arrays begin at 1, as in Copy and Pos.
          call.SetResult(value.Type() == TScriptType::Array ? value.Low() : std::int64_t(1));
        });
  scripter.AddRoutine("VarArrayOf(Values): Array", [](TScriptCall& call) {
    // An array is passed on as it is; a single value becomes an array of one.
    call.SetResult(call.Argument(0).Type() == TScriptType::Array
                       ? call.Argument(0)
                       : TScriptValue::Array({call.Argument(0)}));
  });
  scripter.AddRoutine("VarArrayCreate(Bounds, Type?): Array", [](TScriptCall& call) {
    const TScriptValue& bounds = call.Argument(0);
    // Bounds come in pairs, and 20 of them are ten dimensions. The even number also matters for
    // the loop below, which counts down by two without a sign and must hit 0 exactly.
    if (bounds.Type() != TScriptType::Array || bounds.Items().empty() ||
        bounds.Items().size() % 2 != 0 || bounds.Items().size() > 20)
      FailScript("_ScriptBounds",
                 "VarArrayCreate needs a lower and an upper bound for each dimension.");
    TScriptValue item;
    // Works from the last dimension to the first, each array being the item of the next one out.
    // For 0, 1, 1, 3 it makes an array from 1 to 3 and then one from 0 to 1 that holds it twice.
    // The innermost items are empty.
    for (std::size_t i = bounds.Items().size(); i > 0; i -= 2)
      item = NewArray(item, bounds.Items()[i - 2].ToInteger(), bounds.Items()[i - 1].ToInteger());
    call.SetResult(std::move(item));
  });
  scripter
      .AddRoutine("VarArrayRedim(var Value, High)",
                  [](TScriptCall& call) {
                    TScriptValue& value = call.Variable(0);
                    // The low bound stays and only the high one moves, so an array from 1 with a
                    // new High of 5 has 5 - 1 + 1 = 5 items. A High of one below the low bound
                    // empties it.
                    const std::int64_t low = value.Type() == TScriptType::Array ? value.Low() : 0;
                    const std::int64_t length = call.Argument(1).ToInteger() - low + 1;
                    if (length < 0 || length > MaxScriptArrayLength)
                      FailScript("_ScriptArrayLength", "An array cannot have %1 items.",
                                 {QString::number(length)}, "ERangeError");
                    // Any other value is replaced by an empty array, whose indexes start at 0 as
                    // assumed above.
                    if (value.Type() != TScriptType::Array) value = TScriptValue::Array({});
                    value.ResizeItems(std::size_t(length));
                  })
      .BorrowsVariables = true;
  // What the compiler makes of declarations.
  scripter.AddRoutine("newarray#(Item, Low, High): Array", [](TScriptCall& call) {
    call.SetResult(
        NewArray(call.Argument(0), call.Argument(1).ToInteger(), call.Argument(2).ToInteger()));
  });

  // Gives a list of items the low bound of its declaration.
  scripter.AddRoutine("arrayfrom#(Items, Low): Array", [](TScriptCall& call) {
    TScriptValue items = call.Argument(0);
    items.SetLow(call.Argument(1).ToInteger());
    call.SetResult(std::move(items));
  });

  // The compiler turns these two into instructions; they are here for their signature.
  for (const char* name : {"Inc", "Dec"})
    scripter.AddRoutine(QString::fromLatin1(name) + "(var Value, By?)", [](TScriptCall&) {});
  scripter.AddRoutine("Succ(Value)", [](TScriptCall& call) {
    const std::int64_t next = Ordinal(call.Argument(0)) + 1;
    // A character stays a character: Succ of "A" is "B", not 66.
    call.SetResult(call.Argument(0).IsText() ? TScriptValue(QChar(char16_t(next)))
                                             : TScriptValue(next));
  });
  scripter.AddRoutine("Pred(Value)", [](TScriptCall& call) {
    const std::int64_t next = Ordinal(call.Argument(0)) - 1;
    call.SetResult(call.Argument(0).IsText() ? TScriptValue(QChar(char16_t(next)))
                                             : TScriptValue(next));
  });
  scripter.AddRoutine("Include(var Members, Value)", [](TScriptCall& call) {
    // The value is wrapped in an array because ToSet turns an array into a set; this makes the set
    // with one member that is joined in, or in Exclude masked out.
    call.SetArgument(0, TScriptValue::Set(call.Argument(0).ToSet() |
                                          TScriptValue::Array({call.Argument(1)}).ToSet()));
  });
  scripter.AddRoutine("Exclude(var Members, Value)", [](TScriptCall& call) {
    call.SetArgument(0, TScriptValue::Set(call.Argument(0).ToSet() &
                                          ~TScriptValue::Array({call.Argument(1)}).ToSet()));
  });
}

// What the program's number format is: scripts of this family change it to write files.
void AddFormat(TScripter& scripter) {
  // Makes a script variable of one field of the number format. `member` points to the field, and
  // both handlers keep a copy of it, as they run long after this function has returned.
  const auto add = [&](const char* name, auto member) {
    scripter.AddVariable(
        name, [member](TScriptCall& call) { call.SetResult(TScriptValue(UserFormat().*member)); },
        [member](TScriptCall& call) {
          // The format is read, changed in one field and set as a whole, so the other fields keep
          // their current values.
          TNumberFormat format = UserFormat();
          const QString text = call.Text(0);
          // Decided when compiling, from the type of the field: a separator is a QChar and takes
          // exactly one character, the currency symbol any text.
          if constexpr (std::is_same_v<decltype(member), QChar TNumberFormat::*>) {
            // The setter is registered as the name with a "#" behind it, and chopped(1) takes that
            // off for the message.
            if (text.size() != 1)
              FailScript("_ScriptSeparator", "%1 must be one character.",
                         {call.MemberName().chopped(1)});
            format.*member = text[0];
          } else {
            format.*member = text;
          }
          // The program's own format changes, not just that of this scripter, and stays changed
          // after the script has ended.
          SetUserFormat(format);
        });
  };
  add("DecimalSeparator", &TNumberFormat::DecimalSeparator);
  add("ThousandSeparator", &TNumberFormat::ThousandSeparator);
  add("CurrencyString", &TNumberFormat::CurrencySymbol);
}

void AddErrors(TScripter& scripter) {
  // Must come before the other kinds. All of them stand for the same native type, and new objects
  // of a type get the class that was added first.
  TScriptClass& type = scripter.AddClass<TScriptError>("Exception");
  type.ClassMethod("Create(Message?): Exception", [](TScriptCall& call) {
    // The message is the value for "%1" and not the pattern itself, so it takes no part in how the
    // error finds its text.
    call.SetResult(
        call.Scripter().ErrorObject(TScriptError("_ScriptRaised", "%1", {call.Text(0)})));
  });
  type.ClassMethod("CreateFmt(Message, Values): Exception", [](TScriptCall& call) {
    call.SetResult(call.Scripter().ErrorObject(
        TScriptError("_ScriptRaised", "%1", {FormatText(call.Text(0), call.Argument(1))})));
  });
  type.Property("Message: String",
                [](TScriptCall& call) { call.SetResult(call.Self<TScriptError>().Message()); });
  type.Property("ClassName: String",
                [](TScriptCall& call) { call.SetResult(call.Self<TScriptError>().ClassName); });
  // The kinds of errors that scripts raise themselves or tell apart.
  const std::shared_ptr<TScriptClass> base = scripter.FindClass("Exception");
  for (const char* name : {"EConvertError", "ERangeError", "EMathError", "EZeroDivide",
                           "EDivByZero", "EOutOfMemory", "EAbort", "EAssertionFailed"}) {
    TScriptClass& kind = scripter.AddClass<TScriptError>(name);
    // Makes each kind an Exception for scripts, so Message and ClassName need not be registered
    // again.
    kind.SetBase<TScriptError, TScriptError>(base);
    // One handler serves both ways to create an error and tells them apart by the count: Create
    // has at most one argument, CreateFmt has two. `name` points to a literal, so it may be kept.
    for (const char* create : {"Create(Message?)", "CreateFmt(Message, Values)"})
      kind.ClassMethod(create + QStringLiteral(": Exception"), [name](TScriptCall& call) {
        TScriptError error(
            "_ScriptRaised", "%1",
            {call.Count() > 1 ? FormatText(call.Text(0), call.Argument(1)) : call.Text(0)});
        // The kinds share one native type, so this name is what tells them apart.
        error.ClassName = QString::fromLatin1(name);
        call.SetResult(call.Scripter().ErrorObject(error));
      });
  }
  scripter.AddRoutine("Assert(Condition, Message?)", [](TScriptCall& call) {
    // Nothing happens when the condition holds. Otherwise the script ends with EAssertionFailed,
    // which it can catch like any other error.
    if (call.Boolean(0)) return;
    FailScript("_ScriptAssertion", "%1",
               {call.Count() > 1 ? call.Text(1) : QStringLiteral("What must hold does not.")},
               "EAssertionFailed");
  });
  scripter.AddRoutine("Abort", [](TScriptCall&) {
    // Abort is an ordinary error of its own class, not a halt of the machine.
    FailScript("_ScriptAborted", "The script was ended by Abort.", {}, "EAbort");
  });
}

}  // namespace

// Cuts a text at each `by`. `most` limits the number of pieces, the last of which keeps the rest
// uncut: "a,b,c" with 2 gives "a" and "b,c". The count starts at 1, so 0 and -1 never match it and
// mean no limit.
TScriptValue SplitText(const TScriptValue& value, const TScriptValue& by, std::int64_t most) {
  // These two values own the texts that `text` and `mark` only look at, so they must stay until
  // the end. What cannot be turned into text counts as empty.
  const TScriptValue whole = ConvertTo(TScriptType::Text, value);
  const TScriptValue delimiter = ConvertTo(TScriptType::Text, by);
  const QStringView text = whole.IsText() ? whole.View() : QStringView();
  const QStringView mark = delimiter.IsText() ? delimiter.View() : QStringView();
  TScriptValue result = TScriptValue::Array({});
  // An empty text gives an array without items, not one with an empty piece.
  if (text.isEmpty()) return result;
  // Texts are cut in pieces by the thousand, so the places are counted first and the array is made
  // once.
  const char16_t* const begin = text.utf16();
  const char16_t* const end = begin + text.size();
  // The next place of the delimiter from `from` on, or `end` when there is none. An empty
  // delimiter is never found, so the text stays whole. A single character, the usual case, takes
  // the quicker search.
  const auto next = [&](const char16_t* from) {
    if (mark.isEmpty()) return end;
    if (mark.size() == 1) return std::find(from, end, mark.utf16()[0]);
    const qsizetype at = text.indexOf(mark, from - begin);
    return at < 0 ? end : begin + at;
  };
  std::size_t count = 1;
  // Each delimiter found adds a piece, also one at the very end or right after another: "a,,b" has
  // three pieces and "a," has two, with an empty one among them.
  for (const char16_t* at = next(begin); at != end && std::int64_t(count) != most;
       at = next(at + mark.size()))
    ++count;
  // Checked before the array is made, so a huge number of pieces takes no memory.
  if (count > std::size_t(MaxScriptArrayLength))
    FailScript("_ScriptArrayTooLong", "The array would be too long.");
  result.ResizeItems(count);
  const char16_t* from = begin;
  for (TScriptValue& item : result.OwnItems()) {
    // The last piece runs to the end without a search. That is how the rest stays uncut when
    // `most` ended the count early.
    const char16_t* to = &item == &result.Items().back() ? end : next(from);
    item = TScriptValue(QStringView(from, to - from));
    from = to + mark.size();
  }
  return result;
}

// Fails for bounds that no array can have. The limits of the two numbers are tested first, so the
// difference after them cannot overflow. One less than `low` is allowed as `high`: 0 to -1 is an
// empty array.
void CheckBounds(std::int64_t low, std::int64_t high) {
  if (std::abs(low) > MostIndex || std::abs(high) > MostIndex || high - low + 1 < 0 ||
      high - low + 1 > MaxScriptArrayLength)
    FailScript("_ScriptArrayBounds", "An array cannot go from %1 to %2.",
               {QString::number(low), QString::number(high)}, "ERangeError");
}

// An array from `low` to `high` with `item` in every place; -1 to 1 gives three items.
// VarArrayCreate nests its dimensions by passing the array made before as the item.
TScriptValue NewArray(const TScriptValue& item, std::int64_t low, std::int64_t high) {
  CheckBounds(low, high);
  TScriptValue result = TScriptValue::Array({}, low);
  result.ResizeItems(std::size_t(high - low + 1), item);
  return result;
}

// AddLibrary calls this once, when the scripter gets its instance. The groups take only the
// scripter, so no handler depends on the library object itself.
void TStandardFunctions::Init(TScripter& scripter) {
  AddTexts(scripter);
  AddMoreTexts(scripter);
  AddConversions(scripter);
  AddDateFunctions(scripter);
  AddNumberFunctions(scripter);
  AddArrays(scripter);
  AddFormat(scripter);
  AddErrors(scripter);
}
