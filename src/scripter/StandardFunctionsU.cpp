#include "scripter/StandardFunctionsU.h"

#include <QDateTime>
#include <QLocale>
#include <QRandomGenerator>
#include <cmath>

#include "platform/NumberFormatU.h"
#include "platform/VariantU.h"

namespace {

constexpr std::int64_t MostIndex = std::int64_t(1) << 30;

QDate DateOf(double days) {
  return DaysToDateTime(days).date();
}

double DaysOf(const QDate& date) {
  return DateTimeToDays(date.startOfDay());
}

// Finite, or the script learns that its formula has no value there.
void SetNumber(TScriptCall& call, double value) {
  if (!std::isfinite(value))
    FailScript("_ScriptMath", "%1 has no value for these arguments.", {call.MemberName()},
               "EMathError");
  call.SetResult(value);
}

void SetInteger(TScriptCall& call, double value) {
  if (!(std::abs(value) < 9.2e18))
    FailScript("_ScriptMathRange", "The result of %1 is too large for an integer.",
               {call.MemberName()}, "ERangeError");
  call.SetResult(std::int64_t(value));
}

std::int64_t Ordinal(const TScriptValue& value) {
  if (value.Type() == TScriptType::Char) return value.Integer();
  if (value.IsText() && value.View().size() == 1) return value.View()[0].unicode();
  return value.ToInteger();
}

// "%-10.2f" and the like, with the arguments of an array.
QString FormatText(const QString& form, const TScriptValue& arguments) {
  const std::span<const TScriptValue> values =
      arguments.Type() == TScriptType::Array ? arguments.Items()
                                             : std::span(&arguments, arguments.IsNothing() ? 0 : 1);
  QString result;
  std::size_t next = 0;
  for (qsizetype i = 0; i < form.size(); ++i) {
    if (form[i] != '%') {
      result += form[i];
      continue;
    }
    const auto peek = [&] { return i < form.size() ? form[i] : QChar(); };
    ++i;
    if (peek() == '%') {
      result += '%';
      continue;
    }
    const auto take = [&]() -> std::optional<TScriptValue> {
      if (next >= values.size())
        FailScript("_ScriptFormat", "The format \"%1\" needs more values than it gets.", {form});
      return values[next++];
    };
    const auto readNumber = [&]() -> int {
      if (peek() == '*') {
        ++i;
        return int(std::clamp<std::int64_t>(take()->ToInteger(), -1000, 1000));
      }
      int number = -1;
      for (; peek() >= '0' && peek() <= '9'; ++i)
        number = std::min(std::max(number, 0) * 10 + (peek().unicode() - '0'), 1000);
      return number;
    };
    bool isLeft = peek() == '-';
    if (isLeft) ++i;
    int width = readNumber();
    if (peek() == ':') {
      next = std::size_t(std::max(width, 0));
      ++i;
      isLeft = peek() == '-';
      if (isLeft) ++i;
      width = readNumber();
    }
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
        if (precision > 0) {
          const bool isNegative = text.startsWith('-');
          text =
              QString(isNegative ? "-" : "") + text.mid(isNegative).rightJustified(precision, '0');
        }
        break;
      case 'x':
        text = QString::number(std::uint64_t(value.ToInteger()), 16)
                   .toUpper()
                   .rightJustified(std::max(precision, 0), '0');
        break;
      case 's':
        text = value.ToText();
        if (precision >= 0) text.truncate(precision);
        break;
      case 'f':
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
        text =
            FormatFloat(value.ToFloat(), TFloatFormat::Exponent, precision < 0 ? 15 : precision, 3);
        break;
      case 'g':
        text =
            FormatFloat(value.ToFloat(), TFloatFormat::General, precision < 0 ? 15 : precision, 0);
        break;
      default:
        FailScript("_ScriptFormatCode", "\"%1\" in the format \"%2\" means nothing.",
                   {"%" + QString(peek()), form});
    }
    if (width > 0) text = isLeft ? text.leftJustified(width) : text.rightJustified(width);
    result += text;
    if (result.size() > MaxScriptTextLength)
      FailScript("_ScriptTextLength", "The text would be too long.");
  }
  return result;
}

// Cuts at `at`, but not within quotes.
QStringList SplitForm(const QString& form, QChar at) {
  QStringList parts{QString()};
  QChar quote;
  for (const QChar c : form) {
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
  qsizetype end = sign + 1;
  while (end < section.size() && section[end] == '0') ++end;
  int exponent = value == 0 ? 0 : int(std::floor(std::log10(std::abs(value))));
  const QString form = section.left(sign - 1);
  QString digits = FormatNumber(form, value / std::pow(10.0, exponent));
  if (QString(digits).remove('-').startsWith("10"))  // 9.999 became 10.00
    digits = FormatNumber(form, value / std::pow(10.0, ++exponent));
  const QString mark = exponent < 0 ? "-" : section[sign] == '+' ? "+" : "";
  return digits + section[sign - 1] + mark +
         QString::number(std::abs(exponent)).rightJustified(end - sign - 1, '0') +
         WithoutQuotes(section.mid(end));
}

}  // namespace

// "#,##0.00" and "0.###", with sections for negative numbers and zero
QString FormatNumber(const QString& form, double value) {
  const QStringList sections = SplitForm(form, ';');
  if (value < 0 && sections.size() > 1 && !sections[1].isEmpty())
    return FormatNumber(sections[1], -value);
  const QString& section =
      value == 0 && sections.size() > 2 && !sections[2].isEmpty() ? sections[2] : sections[0];
  if (section.isEmpty()) return FloatToText(value);
  if (!section.contains('0') && !section.contains('#')) return WithoutQuotes(section);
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
  const int decimals = std::min(count(fraction, "0#"), 18);
  const int least = count(fraction, "0");
  QString digits = FormatFloat(
      value, whole.contains(',') ? TFloatFormat::Number : TFloatFormat::Fixed, 18, decimals);
  const QChar separator = UserFormat().DecimalSeparator;
  if (decimals > 0) {
    qsizetype keep = digits.size();
    for (int i = decimals; i > least && digits[keep - 1] == '0'; --i) --keep;
    if (digits[keep - 1] == separator) --keep;
    digits.truncate(keep);
  }
  const bool isNegative = digits.startsWith('-');
  if (isNegative) digits.remove(0, 1);
  qsizetype end = digits.indexOf(separator);
  if (end < 0) end = digits.size();
  const int zeros = count(whole, "0");
  if (zeros == 0 && digits.left(end) == "0" && decimals > 0) digits.remove(0, 1);
  while (end < zeros) {
    digits.prepend('0');
    ++end;
  }
  // Other characters around the digits stay as they are.
  const auto isDigit = [](QChar c) { return c == '0' || c == '#' || c == ',' || c == '.'; };
  qsizetype first = 0, last = section.size();
  while (first < last && !isDigit(section[first])) ++first;
  while (last > first && !isDigit(section[last - 1])) --last;
  return (isNegative ? "-" : "") + WithoutQuotes(section.left(first)) + digits +
         WithoutQuotes(section.mid(last));
}
namespace {

void AddTexts(TScripter& scripter) {
  scripter.AddRoutine("Length(Value): Integer", [](TScriptCall& call) {
    const TScriptValue& value = call.Argument(0);
    call.SetResult(value.Type() == TScriptType::Array ? std::int64_t(value.Items().size())
                                                      : std::int64_t(value.ToText().size()));
  });
  scripter.AddRoutine("Copy(Text, Index, Count?): String", [](TScriptCall& call) {
    const TScriptValue& value = call.Argument(0);
    const std::int64_t first = call.Argument(1).ToInteger();
    const std::int64_t count = call.Count() > 2 ? call.Argument(2).ToInteger() : MostIndex;
    if (value.Type() == TScriptType::Array) {
      const auto items = value.Items();
      const std::int64_t size = std::int64_t(items.size());
      const std::int64_t from = std::clamp<std::int64_t>(first, 0, size);
      const std::int64_t length = std::clamp<std::int64_t>(count, 0, size - from);
      call.SetResult(TScriptValue::Array({items.begin() + from, items.begin() + from + length}));
      return;
    }
    const TScriptValue whole = value.IsText() ? value : TScriptValue(value.ToText());
    const QStringView text = whole.View();
    const std::int64_t from = std::clamp<std::int64_t>(first, 1, text.size() + 1) - 1;
    const std::int64_t length = std::clamp<std::int64_t>(count, 0, text.size() - from);
    if (length == 1)
      call.SetResult(TScriptValue(text[from]));
    else
      call.SetResult(TScriptValue(text.mid(from, length)));
  });
  const auto find = [](TScriptCall& call) {
    const std::int64_t from = call.Count() > 2 ? call.Argument(2).ToInteger() : 1;
    const TScriptValue& what = call.Argument(0);
    const TScriptValue& in = call.Argument(1);
    const TScriptValue part = what.IsText() ? what : TScriptValue(what.ToText());
    const TScriptValue text = in.IsText() ? in : TScriptValue(in.ToText());
    if (part.View().isEmpty() || from < 1 || from > text.View().size()) return call.SetResult(0);
    call.SetResult(std::int64_t(text.View().indexOf(part.View(), from - 1)) + 1);
  };
  scripter.AddRoutine("Pos(Part, Text, From?): Integer", find);
  scripter.AddRoutine("PosEx(Part, Text, From?): Integer", find);
  scripter.AddRoutine("AnsiPos(Part, Text): Integer", find);
  scripter
      .AddRoutine("Delete(var Text, Index, Count)",
                  [](TScriptCall& call) {
                    TScriptValue& text = call.Variable(0);
                    const std::int64_t first = call.Argument(1).ToInteger(),
                                       count = call.Argument(2).ToInteger();
                    if (text.Type() == TScriptType::Array) {
                      const std::int64_t size = std::int64_t(text.Items().size());
                      if (first < 0 || first >= size || count <= 0) return;
                      const std::int64_t gone = std::min(count, size - first);
                      const auto items = text.OwnItems();
                      std::move(items.begin() + first + gone, items.end(), items.begin() + first);
                      text.ResizeItems(std::size_t(size - gone));
                      return;
                    }
                    if (!text.IsText()) text = TScriptValue(text.ToText());
                    const std::int64_t size = text.View().size();
                    if (first < 1 || first > size || count <= 0) return;
                    text.OwnText().remove(first - 1, std::min(count, size));
                  })
      .BorrowsVariables = true;
  scripter
      .AddRoutine("Insert(Part, var Text, Index)",
                  [](TScriptCall& call) {
                    const QString part = call.Text(0);
                    TScriptValue& text = call.Variable(1);
                    if (!text.IsText()) text = TScriptValue(text.ToText());
                    const std::int64_t size = text.View().size();
                    if (size + part.size() > MaxScriptTextLength)
                      FailScript("_ScriptTextLength", "The text would be too long.");
                    text.OwnText().insert(
                        std::clamp<std::int64_t>(call.Argument(2).ToInteger(), 1, size + 1) - 1,
                        part);
                  })
      .BorrowsVariables = true;

  const auto addChange = [&](const char* name, QString (*change)(const QString&)) {
    scripter.AddRoutine(QString::fromLatin1(name) + "(Text): String",
                        [change](TScriptCall& call) { call.SetResult(change(call.Text(0))); });
  };
  for (const char* name : {"UpperCase", "AnsiUpperCase", "UpCase"})
    addChange(name, [](const QString& text) { return text.toUpper(); });
  for (const char* name : {"LowerCase", "AnsiLowerCase"})
    addChange(name, [](const QString& text) { return text.toLower(); });
  addChange("Trim", [](const QString& text) { return text.trimmed(); });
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
  addChange("QuotedStr",
            [](const QString& text) { return "'" + QString(text).replace("'", "''") + "'"; });
  scripter.AddRoutine("StringReplace(Text, Old, New, Flags?): String", [](TScriptCall& call) {
    // Without flags every place is replaced; with them only rfReplaceAll (1) does that.
    QString text = call.Text(0);
    const QString old = call.Text(1), fresh = call.Text(2);
    const auto flags = call.Count() > 3 ? call.Argument(3).ToSet() : std::bitset<256>(1);
    const auto sensitive = flags[1] ? Qt::CaseInsensitive : Qt::CaseSensitive;
    if (old.isEmpty()) return call.SetResult(text);
    if (!flags[0]) {
      const qsizetype place = text.indexOf(old, 0, sensitive);
      return call.SetResult(place < 0 ? text : text.replace(place, old.size(), fresh));
    }
    if (fresh.size() > old.size() &&
        text.count(old, sensitive) * (fresh.size() - old.size()) + text.size() >
            MaxScriptTextLength)
      FailScript("_ScriptTextLength", "The text would be too long.");
    call.SetResult(text.replace(old, fresh, sensitive));
  });
  scripter.SetConstant("sLineBreak", TScriptValue(QString("\r\n")));
  scripter.SetConstant("rfReplaceAll", TScriptValue(0));
  scripter.SetConstant("rfIgnoreCase", TScriptValue(1));
  scripter.AddRoutine("StringOfChar(Character, Count): String", [](TScriptCall& call) {
    const std::int64_t count = call.Argument(1).ToInteger();
    if (count > MaxScriptTextLength) FailScript("_ScriptTextLength", "The text would be too long.");
    call.SetResult(
        QString(qsizetype(std::max<std::int64_t>(count, 0)), call.Text(0).leftJustified(1)[0]));
  });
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

void AddMoreTexts(TScripter& scripter) {
  scripter.AddRoutine("Concat(...): String", [](TScriptCall& call) {
    TScriptValue result;
    for (int i = 0; i < call.Count(); ++i)
      result = Calculate(TScriptOperator::Join, result, call.Argument(i));
    call.SetResult(std::move(result));
  });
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
  scripter.AddRoutine("MidStr(Text, Index, Count): String", scripter.FindRoutine("copy")->Get);
  scripter.AddRoutine("DupeString(Text, Count): String", [countOf](TScriptCall& call) {
    const QString text = call.Text(0);
    const std::int64_t count = countOf(call, 1);
    if (text.size() * count > MaxScriptTextLength)
      FailScript("_ScriptTextLength", "The text would be too long.");
    call.SetResult(text.repeated(count));
  });
  scripter.AddRoutine("LastDelimiter(Delimiters, Text): Integer", [](TScriptCall& call) {
    const QString delimiters = call.Text(0), text = call.Text(1);
    qsizetype last = text.size();
    while (last > 0 && !delimiters.contains(text[last - 1])) --last;
    call.SetResult(std::int64_t(last));
  });
  // As "Str" and as "Text" without regard to case.
  for (const bool isSensitive : {true, false}) {
    const QString ending = isSensitive ? "Str" : "Text";
    const auto sensitive = isSensitive ? Qt::CaseSensitive : Qt::CaseInsensitive;
    scripter.AddRoutine("Starts" + ending + "(Part, Text): Boolean", [=](TScriptCall& call) {
      call.SetResult(call.Text(1).startsWith(call.Text(0), sensitive));
    });
    scripter.AddRoutine("Ends" + ending + "(Part, Text): Boolean", [=](TScriptCall& call) {
      call.SetResult(call.Text(1).endsWith(call.Text(0), sensitive));
    });
    for (const char* prefix : {"", "Ansi"})
      scripter.AddRoutine(prefix + ("Contains" + ending) + "(Text, Part): Boolean",
                          [=](TScriptCall& call) {
                            call.SetResult(call.Text(0).contains(call.Text(1), sensitive));
                          });
  }
  // Str(Value:Width:Digits, Text): the compiler makes a call of the first argument.
  scripter.AddRoutine("padded#(Value, Width, Digits?): String", [countOf](TScriptCall& call) {
    const TScriptValue& value = call.Argument(0);
    const QString text = call.Count() > 2 ? FormatFloat(value.ToFloat(), TFloatFormat::Fixed, 18,
                                                        std::clamp(call.Integer(2), 0, 18))
                                                .replace(UserFormat().DecimalSeparator, '.')
                                          : value.ToText();
    call.SetResult(text.rightJustified(countOf(call, 1)));
  });
  scripter.AddRoutine("Str(Value, var Text)", [](TScriptCall& call) {
    const TScriptValue& value = call.Argument(0);
    call.SetArgument(
        1, TScriptValue(value.Type() == TScriptType::Float ? FloatToText(value.Float(), DotFormat())
                                                           : value.ToText()));
  });
  const std::pair<const char*, TFloatFormat> forms[] = {{"ffGeneral", TFloatFormat::General},
                                                        {"ffExponent", TFloatFormat::Exponent},
                                                        {"ffFixed", TFloatFormat::Fixed},
                                                        {"ffNumber", TFloatFormat::Number},
                                                        {"ffCurrency", TFloatFormat::Currency}};
  for (const auto& [name, form] : forms) scripter.SetConstant(name, TScriptValue(int(form)));
  scripter.AddRoutine(
      "FloatToStrF(Value, Format, Precision, Digits): String", [](TScriptCall& call) {
        const int form = call.Integer(1);
        if (form < int(TFloatFormat::General) || form > int(TFloatFormat::Currency))
          FailScript("_ScriptFloatFormat", "FloatToStrF needs ffFixed or a format like it.");
        call.SetResult(FormatFloat(call.Float(0), TFloatFormat(form),
                                   std::clamp(call.Integer(2), 1, 18),
                                   std::clamp(call.Integer(3), 0, 18)));
      });
}

void AddConversions(TScripter& scripter) {
  for (const char* name : {"IntToStr", "FloatToStr", "VarToStr", "String", "CurrToStr"})
    scripter.AddRoutine(QString::fromLatin1(name) + "(Value): String",
                        [](TScriptCall& call) { call.SetResult(call.Text(0)); });
  for (const char* name : {"StrToInt", "StrToInt64", "Integer"})
    scripter.AddRoutine(QString::fromLatin1(name) + "(Value): Integer", [](TScriptCall& call) {
      const TScriptValue& value = call.Argument(0);
      if (value.IsText()) {  // also "$FF"; no decimals
        QString text = value.ToText().trimmed();
        const int base = text.startsWith('$') ? 16 : 10;
        if (base == 16) text.remove(0, 1);
        bool isGood = false;
        const qlonglong number = text.toLongLong(&isGood, base);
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
    call.SetResult(isGood ? TScriptValue(std::int64_t(number)) : call.Argument(1));
  });
  for (const char* name : {"StrToFloat", "Double"})
    scripter.AddRoutine(QString::fromLatin1(name) + "(Value): Float",
                        [](TScriptCall& call) { call.SetResult(call.Float(0)); });
  scripter.AddRoutine("StrToFloatDef(Text, Default): Float", [](TScriptCall& call) {
    double number = 0;
    const bool isGood = !call.Argument(0).IsNothing() && call.Argument(0).TryFloat(number);
    call.SetResult(isGood ? TScriptValue(number) : call.Argument(1));
  });
  scripter.AddRoutine("Val(Text, var Value, var Code)", [](TScriptCall& call) {
    double number = 0;
    const bool isGood = call.Argument(0).TryFloat(number);
    const bool isWhole = number == std::trunc(number) && std::abs(number) < 9e15;
    call.SetArgument(1, isWhole ? TScriptValue(std::int64_t(number)) : TScriptValue(number));
    call.SetArgument(2, TScriptValue(isGood ? 0 : 1));
  });
  scripter.AddRoutine("IntToHex(Value, Digits?): String", [](TScriptCall& call) {
    const std::int64_t digits = call.Count() > 1 ? call.Argument(1).ToInteger() : 0;
    call.SetResult(QString::number(std::uint64_t(call.Argument(0).ToInteger()), 16)
                       .toUpper()
                       .rightJustified(std::clamp<std::int64_t>(digits, 0, 64), '0'));
  });
  scripter.AddRoutine("BoolToStr(Value, AsText?): String", [](TScriptCall& call) {
    const bool value = call.Boolean(0);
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
  scripter.AddRoutine("Char(Code): Char", scripter.FindRoutine("chr")->Get);
  scripter.AddRoutine("Variant(Value)",
                      [](TScriptCall& call) { call.SetResult(call.Argument(0)); });
  scripter.AddRoutine("TDateTime(Value): DateTime", [](TScriptCall& call) {
    call.SetResult(TScriptValue::DateTime(call.Float(0)));
  });
  scripter.AddRoutine("TryStrToInt(Text, var Value): Boolean", [](TScriptCall& call) {
    bool isGood = false;
    const qlonglong number = call.Text(0).trimmed().toLongLong(&isGood);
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
    call.SetResult(call.Text(call.Argument(0).Type() == TScriptType::Null ? 1 : 0));
  });
  scripter.AddRoutine("VarIsStr(Value): Boolean",
                      [](TScriptCall& call) { call.SetResult(call.Argument(0).IsText()); });
  scripter.AddRoutine("VarIsNumeric(Value): Boolean", [](TScriptCall& call) {
    call.SetResult(call.Argument(0).IsNumber() || call.Argument(0).Type() == TScriptType::Boolean);
  });
  // The numbers are those that scripts of this family have always compared with.
  const std::pair<const char*, int> types[] = {
      {"varEmpty", 0},    {"varNull", 1},      {"varInteger", 3},  {"varDouble", 5},
      {"varDate", 7},     {"varString", 8},    {"varDispatch", 9}, {"varBoolean", 11},
      {"varVariant", 12}, {"varArray", 0x2000}};
  for (const auto& [name, number] : types) scripter.SetConstant(name, TScriptValue(number));
  scripter.AddRoutine("VarType(Value): Integer", [](TScriptCall& call) {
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
        return call.SetResult(0x2000 + 12);
      default:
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
    call.SetResult(!value.IsNothing() && (value.Type() != TScriptType::Object ||
                                          value.Object()->IsClass || value.Object()->Pointer()));
  });
}

void AddDates(TScripter& scripter) {
  scripter.AddRoutine("Now: DateTime", [](TScriptCall& call) {
    call.SetResult(TScriptValue::DateTime(DateTimeToDays(QDateTime::currentDateTime())));
  });
  scripter.AddRoutine("Date: DateTime", [](TScriptCall& call) {
    call.SetResult(TScriptValue::DateTime(DaysOf(QDate::currentDate())));
  });
  scripter.AddRoutine("Time: DateTime", [](TScriptCall& call) {
    call.SetResult(TScriptValue::DateTime(QTime::currentTime().msecsSinceStartOfDay() / 86400e3));
  });
  const auto addText = [&](const char* name, QString (*form)()) {
    scripter.AddRoutine(QString::fromLatin1(name) + "(Value): String", [form](TScriptCall& call) {
      call.SetResult(DaysToDateTime(call.Float(0)).toString(form()));
    });
  };
  addText("DateToStr", [] { return UserFormat().ShortDate; });
  addText("TimeToStr", [] { return UserFormat().LongTime; });
  addText("DateTimeToStr", [] { return UserFormat().ShortDate + " " + UserFormat().LongTime; });
  for (const char* name : {"StrToDate", "StrToTime", "StrToDateTime"})
    scripter.AddRoutine(QString::fromLatin1(name) + "(Text): DateTime", [](TScriptCall& call) {
      call.SetResult(TScriptValue::DateTime(ReadDate(call.Text(0))));
    });
  scripter.AddRoutine("FormatDateTime(Format, Value): String", [](TScriptCall& call) {
    call.SetResult(FormatDate(call.Text(0), call.Float(1)));
  });
  scripter.AddRoutine("EncodeDate(Year, Month, Day): DateTime", [](TScriptCall& call) {
    call.SetResult(
        TScriptValue::DateTime(EncodeDate(call.Integer(0), call.Integer(1), call.Integer(2))));
  });
  scripter.AddRoutine(
      "EncodeTime(Hour, Minute, Second, Millisecond?): DateTime", [](TScriptCall& call) {
        const QTime time(call.Integer(0), call.Integer(1), call.Integer(2), call.Integer(3));
        if (!time.isValid())
          FailScript("_ScriptTime", "There is no such time.", {}, "EConvertError");
        call.SetResult(TScriptValue::DateTime(time.msecsSinceStartOfDay() / 86400e3));
      });
  scripter.AddRoutine("DecodeDate(Value, var Year, var Month, var Day)", [](TScriptCall& call) {
    const QDate date = DateOf(call.Float(0));
    call.SetArgument(1, TScriptValue(date.year()));
    call.SetArgument(2, TScriptValue(date.month()));
    call.SetArgument(3, TScriptValue(date.day()));
  });
  scripter.AddRoutine("DecodeTime(Value, var Hour, var Minute, var Second, var Millisecond)",
                      [](TScriptCall& call) {
                        const QTime time = DaysToDateTime(call.Float(0)).time();
                        call.SetArgument(1, TScriptValue(time.hour()));
                        call.SetArgument(2, TScriptValue(time.minute()));
                        call.SetArgument(3, TScriptValue(time.second()));
                        call.SetArgument(4, TScriptValue(time.msec()));
                      });
  scripter.AddRoutine("DayOfWeek(Value): Integer", [](TScriptCall& call) {  // Sunday is 1
    call.SetResult(DateOf(call.Float(0)).dayOfWeek() % 7 + 1);
  });
  scripter.AddRoutine("IncMonth(Value, Months?): DateTime", [](TScriptCall& call) {
    call.SetResult(
        TScriptValue::DateTime(AddMonths(call.Float(0), call.Count() > 1 ? call.Integer(1) : 1)));
  });
  const auto addPart = [&](const char* name, int (*part)(const QDateTime&)) {
    scripter.AddRoutine(QString::fromLatin1(name) + "(Value): Integer", [part](TScriptCall& call) {
      call.SetResult(part(DaysToDateTime(call.Float(0))));
    });
  };
  addPart("YearOf", [](const QDateTime& value) { return value.date().year(); });
  addPart("MonthOf", [](const QDateTime& value) { return value.date().month(); });
  addPart("DayOf", [](const QDateTime& value) { return value.date().day(); });
  addPart("HourOf", [](const QDateTime& value) { return value.time().hour(); });
  addPart("MinuteOf", [](const QDateTime& value) { return value.time().minute(); });
  addPart("SecondOf", [](const QDateTime& value) { return value.time().second(); });
  addPart("DayOfTheWeek", [](const QDateTime& value) { return value.date().dayOfWeek(); });
  addPart("DaysInMonth", [](const QDateTime& value) { return value.date().daysInMonth(); });
  const std::tuple<const char*, const char*, double> steps[] = {
      {"IncWeek", "WeeksBetween", 7},
      {"IncDay", "DaysBetween", 1},
      {"IncHour", "HoursBetween", 1 / 24.0},
      {"IncMinute", "MinutesBetween", 1 / 1440.0},
      {"IncSecond", "SecondsBetween", 1 / 86400.0}};
  for (const auto& [inc, between, days] : steps) {
    scripter.AddRoutine(QString::fromLatin1(inc) + "(Value, Count?): DateTime",
                        [days = days](TScriptCall& call) {
                          const double count = call.Count() > 1 ? call.Float(1) : 1;
                          call.SetResult(TScriptValue::DateTime(call.Float(0) + count * days));
                        });
    scripter.AddRoutine(QString::fromLatin1(between) + "(From, To): Integer",
                        [days = days](TScriptCall& call) {
                          // Half a millisecond more than the difference: dates are not exact.
                          const double span = std::abs(call.Float(1) - call.Float(0));
                          SetInteger(call, std::floor((span + 0.5 / 86400e3) / days));
                        });
  }
  scripter.AddRoutine("IsLeapYear(Year): Boolean", [](TScriptCall& call) {
    call.SetResult(QDate::isLeapYear(call.Integer(0)));
  });
}

void AddMathematics(TScripter& scripter) {
  const auto add = [&](const char* name, double (*function)(double)) {
    scripter.AddRoutine(QString::fromLatin1(name) + "(X): Float", [function](TScriptCall& call) {
      SetNumber(call, function(call.Float(0)));
    });
  };
  add("Sqrt", [](double x) { return std::sqrt(x); });
  add("Sin", [](double x) { return std::sin(x); });
  add("Cos", [](double x) { return std::cos(x); });
  add("Tan", [](double x) { return std::tan(x); });
  add("ArcSin", [](double x) { return std::asin(x); });
  add("ArcCos", [](double x) { return std::acos(x); });
  add("ArcTan", [](double x) { return std::atan(x); });
  add("Sinh", [](double x) { return std::sinh(x); });
  add("Cosh", [](double x) { return std::cosh(x); });
  add("Tanh", [](double x) { return std::tanh(x); });
  add("Exp", [](double x) { return std::exp(x); });
  add("Ln", [](double x) { return std::log(x); });
  add("Log10", [](double x) { return std::log10(x); });
  add("Log2", [](double x) { return std::log2(x); });
  add("Frac", [](double x) { return x - std::trunc(x); });
  add("Int", [](double x) { return std::trunc(x); });
  add("DegToRad", [](double x) { return x * 3.14159265358979323846 / 180; });
  add("RadToDeg", [](double x) { return x * 180 / 3.14159265358979323846; });
  scripter.AddRoutine("Pi: Float",
                      [](TScriptCall& call) { call.SetResult(3.14159265358979323846); });
  scripter.AddRoutine("ArcTan2(Y, X): Float", [](TScriptCall& call) {
    SetNumber(call, std::atan2(call.Float(0), call.Float(1)));
  });
  scripter.AddRoutine("LogN(Base, X): Float", [](TScriptCall& call) {
    SetNumber(call, std::log(call.Float(1)) / std::log(call.Float(0)));
  });
  for (const char* name : {"Power", "IntPower"})
    scripter.AddRoutine(QString::fromLatin1(name) + "(X, Y): Float", [](TScriptCall& call) {
      SetNumber(call, std::pow(call.Float(0), call.Float(1)));
    });
  scripter.AddRoutine("Hypot(X, Y): Float", [](TScriptCall& call) {
    SetNumber(call, std::hypot(call.Float(0), call.Float(1)));
  });
  scripter.AddRoutine("Abs(X)", [](TScriptCall& call) {
    const TScriptValue& value = call.Argument(0);
    call.SetResult(value.ToFloat() < 0 ? Negate(value) : value);
  });
  scripter.AddRoutine("Sqr(X)", [](TScriptCall& call) {
    call.SetResult(Calculate(TScriptOperator::Multiply, call.Argument(0), call.Argument(0)));
  });
  scripter.AddRoutine("Round(X): Integer",
                      [](TScriptCall& call) { SetInteger(call, std::nearbyint(call.Float(0))); });
  scripter.AddRoutine("RoundTo(X, Digit): Float", [](TScriptCall& call) {
    call.SetResult(RoundEvenTo(call.Float(0), -std::clamp(call.Integer(1), -18, 18)));
  });
  scripter.AddRoutine("Trunc(X): Integer",
                      [](TScriptCall& call) { SetInteger(call, std::trunc(call.Float(0))); });
  scripter.AddRoutine("Ceil(X): Integer",
                      [](TScriptCall& call) { SetInteger(call, std::ceil(call.Float(0))); });
  scripter.AddRoutine("Floor(X): Integer",
                      [](TScriptCall& call) { SetInteger(call, std::floor(call.Float(0))); });
  scripter.AddRoutine("Sign(X): Integer", [](TScriptCall& call) {
    const double x = call.Float(0);
    call.SetResult(x < 0 ? -1 : int(x > 0));
  });
  scripter.AddRoutine("Odd(X): Boolean", [](TScriptCall& call) {
    call.SetResult(call.Argument(0).ToInteger() % 2 != 0);
  });
  const auto addChoice = [&](const char* name, int wanted) {
    scripter.AddRoutine(QString::fromLatin1(name) + "(A, B, ...)", [wanted](TScriptCall& call) {
      int best = 0;
      for (int i = 1; i < call.Count(); ++i)
        if (Compare(call.Argument(i), call.Argument(best)) == wanted) best = i;
      call.SetResult(call.Argument(best));
    });
  };
  addChoice("Max", 1);
  addChoice("Min", -1);
  add("Cotan", [](double x) { return 1 / std::tan(x); });
  add("ArcSinh", [](double x) { return std::asinh(x); });
  add("ArcCosh", [](double x) { return std::acosh(x); });
  add("ArcTanh", [](double x) { return std::atanh(x); });
  scripter.AddRoutine("SimpleRoundTo(X, Digit?): Float", [](TScriptCall& call) {
    const int digit = call.Count() > 1 ? std::clamp(call.Integer(1), -18, 18) : -2;
    const double size = std::pow(10, std::abs(digit)), x = call.Float(0);
    // Halves away from zero, also those that the binary form puts just below.
    const double scaled = (digit < 0 ? x * size : x / size) * (1 + 4e-16);
    SetNumber(call, digit < 0 ? std::round(scaled) / size : std::round(scaled) * size);
  });
  scripter.AddRoutine("IfThen(Condition, WhenTrue, WhenFalse?)", [](TScriptCall& call) {
    if (call.Boolean(0)) return call.SetResult(call.Argument(1));
    if (call.Count() > 2) return call.SetResult(call.Argument(2));
    call.SetResult(call.Argument(1).IsText() ? TScriptValue(QString()) : TScriptValue(0));
  });
  scripter.AddRoutine("InRange(Value, Least, Most): Boolean", [](TScriptCall& call) {
    call.SetResult(call.Float(0) >= call.Float(1) && call.Float(0) <= call.Float(2));
  });
  scripter.AddRoutine("EnsureRange(Value, Least, Most)", [](TScriptCall& call) {
    call.SetResult(call.Argument(call.Float(0) < call.Float(1)   ? 1
                                 : call.Float(0) > call.Float(2) ? 2
                                                                 : 0));
  });
  const auto isNear = [](double a, double b, double tolerance) {
    if (tolerance <= 0) tolerance = std::max(std::min(std::abs(a), std::abs(b)), 1.0) * 1e-12;
    return std::abs(a - b) <= tolerance;
  };
  scripter.AddRoutine("IsZero(X, Tolerance?): Boolean", [isNear](TScriptCall& call) {
    call.SetResult(isNear(call.Float(0), 0, call.Float(1)));
  });
  scripter.AddRoutine("SameValue(A, B, Tolerance?): Boolean", [isNear](TScriptCall& call) {
    call.SetResult(isNear(call.Float(0), call.Float(1), call.Float(2)));
  });
  scripter.AddRoutine("CompareValue(A, B, Tolerance?): Integer", [isNear](TScriptCall& call) {
    const double a = call.Float(0), b = call.Float(1);
    call.SetResult(isNear(a, b, call.Float(2)) ? 0 : a < b ? -1 : 1);
  });
  for (const char* name : {"Sum", "SumInt", "Mean", "MaxValue", "MinValue"})
    scripter.AddRoutine(QString::fromLatin1(name) + "(Values)", [](TScriptCall& call) {
      const TScriptValue& values = call.Argument(0);
      const bool isSum = call.MemberName().startsWith("Sum");
      if (values.Type() != TScriptType::Array || (values.Items().empty() && !isSum))
        FailScript("_ScriptNoValues", "%1 needs an array with values.", {call.MemberName()});
      if (!isSum && call.MemberName() != "Mean") {
        const int wanted = call.MemberName() == "MaxValue" ? 1 : -1;
        const TScriptValue* best = &values.Items().front();
        for (const TScriptValue& value : values.Items())
          if (Compare(value, *best) == wanted) best = &value;
        return call.SetResult(*best);
      }
      TScriptValue sum(0);
      for (const TScriptValue& value : values.Items())
        sum = Calculate(TScriptOperator::Add, sum, value);
      if (!isSum) sum = TScriptValue(sum.ToFloat() / double(values.Items().size()));
      call.SetResult(std::move(sum));
    });
  scripter.AddRoutine("Random(Range?)", [](TScriptCall& call) {
    QRandomGenerator& random = *QRandomGenerator::global();
    if (call.Count() == 0) return call.SetResult(random.generateDouble());
    const int range = call.Integer(0);
    call.SetResult(range <= 1 ? 0 : random.bounded(range));
  });
  scripter.AddRoutine("Randomize", [](TScriptCall&) {});  // it always is
  scripter.SetConstant("MaxInt", TScriptValue(INT32_MAX));
  scripter.SetConstant("MaxLongInt", TScriptValue(INT32_MAX));
  scripter.AddRoutine("IsNan(X): Boolean",
                      [](TScriptCall& call) { call.SetResult(std::isnan(call.Float(0))); });
}

void SetLength(TScriptValue& value, TScriptCall& call, int argument, int end,
               const TScriptValue& fresh) {
  const std::int64_t length = call.Argument(argument).ToInteger();
  if (value.IsText() && argument + 1 == end) {
    if (length < 0 || length > MaxScriptTextLength)
      FailScript("_ScriptTextLength", "The text would be too long.");
    if (value.Type() == TScriptType::Char) value = TScriptValue(value.ToText());
    value.OwnText().resize(length, ' ');
    return;
  }
  if (length < 0 || length > MaxScriptArrayLength)
    FailScript("_ScriptArrayLength", "An array cannot have %1 items.", {QString::number(length)},
               "ERangeError");
  if (value.Type() != TScriptType::Array) value = TScriptValue::Array({});
  const bool isLast = argument + 1 == end;
  value.ResizeItems(std::size_t(length), isLast ? fresh : TScriptValue());
  if (isLast) return;
  for (TScriptValue& item : value.OwnItems()) SetLength(item, call, argument + 1, end, fresh);
}

void SetLengths(TScriptCall& call, int end, const TScriptValue& fresh) {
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
                    SetLengths(call, call.Count() - 1, call.Argument(call.Count() - 1));
                  })
      .BorrowsVariables = true;
  for (const char* name : {"High", "VarArrayHighBound"})
    scripter.AddRoutine(
        QString::fromLatin1(name) + "(Value, Dimension?): Integer", [](TScriptCall& call) {
          TScriptValue value = call.Argument(0);
          for (int i = 1; i < (call.Count() > 1 ? call.Integer(1) : 1); ++i)
            value = ItemOf(value, value.Type() == TScriptType::Array ? value.Low() : 0);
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
          call.SetResult(value.Type() == TScriptType::Array ? value.Low() : std::int64_t(1));
        });
  scripter.AddRoutine("VarArrayOf(Values): Array", [](TScriptCall& call) {
    call.SetResult(call.Argument(0).Type() == TScriptType::Array
                       ? call.Argument(0)
                       : TScriptValue::Array({call.Argument(0)}));
  });
  scripter.AddRoutine("VarArrayCreate(Bounds, Type?): Array", [](TScriptCall& call) {
    const TScriptValue& bounds = call.Argument(0);
    if (bounds.Type() != TScriptType::Array || bounds.Items().empty() ||
        bounds.Items().size() % 2 != 0 || bounds.Items().size() > 20)
      FailScript("_ScriptBounds",
                 "VarArrayCreate needs a lower and an upper bound for each dimension.");
    TScriptValue item;
    for (std::size_t i = bounds.Items().size(); i > 0; i -= 2)
      item = NewArray(item, bounds.Items()[i - 2].ToInteger(), bounds.Items()[i - 1].ToInteger());
    call.SetResult(std::move(item));
  });
  scripter
      .AddRoutine("VarArrayRedim(var Value, High)",
                  [](TScriptCall& call) {
                    TScriptValue& value = call.Variable(0);
                    const std::int64_t low = value.Type() == TScriptType::Array ? value.Low() : 0;
                    const std::int64_t length = call.Argument(1).ToInteger() - low + 1;
                    if (length < 0 || length > MaxScriptArrayLength)
                      FailScript("_ScriptArrayLength", "An array cannot have %1 items.",
                                 {QString::number(length)}, "ERangeError");
                    if (value.Type() != TScriptType::Array) value = TScriptValue::Array({});
                    value.ResizeItems(std::size_t(length));
                  })
      .BorrowsVariables = true;
  // What the compiler makes of declarations.
  scripter.AddRoutine("newarray#(Item, Low, High): Array", [](TScriptCall& call) {
    call.SetResult(
        NewArray(call.Argument(0), call.Argument(1).ToInteger(), call.Argument(2).ToInteger()));
  });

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
    call.SetResult(call.Argument(0).IsText() ? TScriptValue(QChar(char16_t(next)))
                                             : TScriptValue(next));
  });
  scripter.AddRoutine("Pred(Value)", [](TScriptCall& call) {
    const std::int64_t next = Ordinal(call.Argument(0)) - 1;
    call.SetResult(call.Argument(0).IsText() ? TScriptValue(QChar(char16_t(next)))
                                             : TScriptValue(next));
  });
  scripter.AddRoutine("Include(var Members, Value)", [](TScriptCall& call) {
    call.SetArgument(0, TScriptValue::Set(call.Argument(0).ToSet() |
                                          TScriptValue::Array({call.Argument(1)}).ToSet()));
  });
  scripter.AddRoutine("Exclude(var Members, Value)", [](TScriptCall& call) {
    call.SetArgument(0, TScriptValue::Set(call.Argument(0).ToSet() &
                                          ~TScriptValue::Array({call.Argument(1)}).ToSet()));
  });
}

void AddErrors(TScripter& scripter) {
  TScriptClass& type = scripter.AddClass<TScriptError>("Exception");
  type.ClassMethod("Create(Message?): Exception", [](TScriptCall& call) {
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
                           "EDivByZero", "EOutOfMemory", "EAbort"}) {
    TScriptClass& kind = scripter.AddClass<TScriptError>(name);
    kind.SetBase<TScriptError, TScriptError>(base);
    for (const char* create : {"Create(Message?)", "CreateFmt(Message, Values)"})
      kind.ClassMethod(create + QStringLiteral(": Exception"), [name](TScriptCall& call) {
        TScriptError error(
            "_ScriptRaised", "%1",
            {call.Count() > 1 ? FormatText(call.Text(0), call.Argument(1)) : call.Text(0)});
        error.ClassName = QString::fromLatin1(name);
        call.SetResult(call.Scripter().ErrorObject(error));
      });
  }
  scripter.AddRoutine("Abort", [](TScriptCall&) {
    FailScript("_ScriptAborted", "The script was ended by Abort.", {}, "EAbort");
  });
}

}  // namespace

TScriptValue SplitText(const TScriptValue& value, const TScriptValue& by, std::int64_t most) {
  const TScriptValue whole = ConvertTo(TScriptType::Text, value);
  const TScriptValue delimiter = ConvertTo(TScriptType::Text, by);
  const QStringView text = whole.IsText() ? whole.View() : QStringView();
  const QStringView mark = delimiter.IsText() ? delimiter.View() : QStringView();
  TScriptValue result = TScriptValue::Array({});
  if (text.isEmpty()) return result;
  // Texts are cut in pieces by the thousand, so the places are counted first and the array is made
  // once.
  const char16_t* const begin = text.utf16();
  const char16_t* const end = begin + text.size();
  const auto next = [&](const char16_t* from) {
    if (mark.isEmpty()) return end;
    if (mark.size() == 1) return std::find(from, end, mark.utf16()[0]);
    const qsizetype at = text.indexOf(mark, from - begin);
    return at < 0 ? end : begin + at;
  };
  std::size_t count = 1;
  for (const char16_t* at = next(begin); at != end && std::int64_t(count) != most;
       at = next(at + mark.size()))
    ++count;
  if (count > std::size_t(MaxScriptArrayLength))
    FailScript("_ScriptArrayLength", "The array would be too long.");
  result.ResizeItems(count);
  const char16_t* from = begin;
  for (TScriptValue& item : result.OwnItems()) {
    const char16_t* to = &item == &result.Items().back() ? end : next(from);
    item = TScriptValue(QStringView(from, to - from));
    from = to + mark.size();
  }
  return result;
}

void CheckBounds(std::int64_t low, std::int64_t high) {
  if (std::abs(low) > MostIndex || std::abs(high) > MostIndex || high - low + 1 < 0 ||
      high - low + 1 > MaxScriptArrayLength)
    FailScript("_ScriptArrayBounds", "An array cannot go from %1 to %2.",
               {QString::number(low), QString::number(high)}, "ERangeError");
}

TScriptValue NewArray(const TScriptValue& item, std::int64_t low, std::int64_t high) {
  CheckBounds(low, high);
  TScriptValue result = TScriptValue::Array({}, low);
  result.ResizeItems(std::size_t(high - low + 1), item);
  return result;
}

std::optional<double> TryReadDate(const QString& source) {
  const QString text = source.trimmed();
  const TNumberFormat& user = UserFormat();
  for (const QString& date : {user.ShortDate, QStringLiteral("yyyy-M-d")}) {
    const QDate day = QDate::fromString(text, date);
    if (day.isValid()) return DaysOf(day);
    for (const QString& time : {user.LongTime, QStringLiteral("H:m:s"), QStringLiteral("H:m")}) {
      const QDateTime both = QDateTime::fromString(text, date + " " + time);
      if (both.isValid()) return DateTimeToDays(both);
    }
  }
  for (const QString& form : {user.LongTime, QStringLiteral("H:m:s"), QStringLiteral("H:m")}) {
    const QTime time = QTime::fromString(text, form);
    if (time.isValid()) return time.msecsSinceStartOfDay() / 86400e3;
  }
  return {};
}

double ReadDate(const QString& text) {
  const auto result = TryReadDate(text);
  if (!result)
    FailScript("_ScriptNotDate", "'%1' is not a date or time.", {text.left(40)}, "EConvertError");
  return *result;
}

double EncodeDate(std::int64_t year, std::int64_t month, std::int64_t day) {
  const QDate date{int(year), int(month), int(day)};
  if (!date.isValid() || year < 1 || year > 9999)
    FailScript("_ScriptNoDate", "There is no such date.", {}, "EConvertError");
  return DaysOf(date);
}

double AddMonths(double date, std::int64_t months) {
  if (std::abs(months) > 120000)
    FailScript("_ScriptNoDate", "There is no such date.", {}, "EConvertError");
  return DaysOf(DateOf(date).addMonths(int(months))) + (date - std::floor(date));
}

QString FormatDate(const QString& form, double days) {
  const QDateTime value = DaysToDateTime(days);
  const QLocale names = QLocale::c();
  const bool isTwelve =
      form.contains("am/pm", Qt::CaseInsensitive) || form.contains("a/p", Qt::CaseInsensitive);
  const auto padded = [](int number, qsizetype count) {
    return QString::number(number).rightJustified(std::min<qsizetype>(count, 3), '0');
  };
  QString result;
  bool isAfterHour = false;
  for (qsizetype i = 0; i < form.size();) {
    const QChar c = form[i].toLower();
    if (c == '\'' || c == '"') {
      const qsizetype end = form.indexOf(form[i], i + 1);
      result += form.mid(i + 1, (end < 0 ? form.size() : end) - i - 1);
      i = end < 0 ? form.size() : end + 1;
      continue;
    }
    if (QStringView(form).mid(i).startsWith(u"am/pm", Qt::CaseInsensitive)) {
      result += value.time().hour() < 12 ? "AM" : "PM";
      i += 5;
      continue;
    }
    qsizetype count = 1;
    while (i + count < form.size() && form[i + count].toLower() == c) ++count;
    const int hour = value.time().hour();
    const TNumberFormat& user = UserFormat();
    switch (c.unicode()) {
      case 'c':
        result += value.toString(user.ShortDate + " " + user.LongTime);
        break;
      case 't':
        result += value.toString(count > 1 ? user.LongTime : QStringLiteral("HH:mm"));
        break;
      case 'y':
        result += count <= 2 ? padded(value.date().year() % 100, 2)
                             : QString::number(value.date().year()).rightJustified(4, '0');
        break;
      case 'm':
        if (isAfterHour) {
          result += padded(value.time().minute(), count);
          break;
        }
        result += count >= 4   ? names.monthName(value.date().month())
                  : count == 3 ? names.monthName(value.date().month(), QLocale::ShortFormat)
                               : padded(value.date().month(), count);
        break;
      case 'd':
        result += count >= 5   ? value.toString(user.ShortDate)
                  : count == 4 ? names.dayName(value.date().dayOfWeek())
                  : count == 3 ? names.dayName(value.date().dayOfWeek(), QLocale::ShortFormat)
                               : padded(value.date().day(), count);
        break;
      case 'h':
        result += padded(isTwelve ? (hour + 11) % 12 + 1 : hour, count);
        break;
      case 'n':
        result += padded(value.time().minute(), count);
        break;
      case 's':
        result += padded(value.time().second(), count);
        break;
      case 'z':
        result += padded(value.time().msec(), count);
        break;
      default:
        result += form.mid(i, count);
        break;
    }
    if (c.isLetter()) isAfterHour = c == 'h';
    i += count;
  }
  return result;
}

void TStandardFunctions::Init(TScripter& scripter) {
  AddTexts(scripter);
  AddMoreTexts(scripter);
  AddConversions(scripter);
  AddDates(scripter);
  AddMathematics(scripter);
  AddArrays(scripter);
  AddErrors(scripter);
}
