#include "scripter/BasicFunctionsU.h"

#include <QDateTime>
#include <QLocale>
#include <cmath>

#include "platform/NumberFormatU.h"
#include "platform/VariantU.h"
#include "scripter/StandardFunctionsU.h"

namespace {

struct TErr {};  // the script's last error, which the machine keeps

std::int64_t CountOf(TScriptCall& call, int argument) {
  const std::int64_t count = call.Argument(argument).ToInteger();
  if (count < 0 || count > MaxScriptTextLength)
    FailScript("_ScriptCount", "%1 cannot take %2 characters.",
               {call.MemberName(), QString::number(count)}, "ERangeError");
  return count;
}

Qt::CaseSensitivity Sensitivity(TScriptCall& call, int argument) {
  return call.Count() > argument && call.Argument(argument).ToInteger() == 1 ? Qt::CaseInsensitive
                                                                             : Qt::CaseSensitive;
}

void AddBasicTexts(TScripter& scripter) {
  scripter.AddRoutine("Len(Text): Integer",
                      [](TScriptCall& call) { call.SetResult(std::int64_t(call.Text(0).size())); });
  scripter.AddRoutine("Left(Text, Count): String", [](TScriptCall& call) {
    call.SetResult(call.Text(0).left(CountOf(call, 1)));
  });
  scripter.AddRoutine("Right(Text, Count): String", [](TScriptCall& call) {
    const QString text = call.Text(0);
    call.SetResult(text.right(std::min<std::int64_t>(CountOf(call, 1), text.size())));
  });
  scripter.AddRoutine("Mid(Text, Start, Count?): String", [](TScriptCall& call) {
    const QString text = call.Text(0);
    const std::int64_t start = CountOf(call, 1);
    if (start < 1) FailScript("_ScriptMid", "The first character of a text has the number 1.");
    const std::int64_t count = call.Count() > 2 ? CountOf(call, 2) : text.size();
    call.SetResult(text.mid(std::min<std::int64_t>(start - 1, text.size()), count));
  });
  // InStr(text, part) or InStr(start, text, part[, compare])
  scripter.AddRoutine("InStr(Start, Text, Part?, Compare?): Integer", [](TScriptCall& call) {
    const int first = call.Count() > 2 ? 1 : 0;
    const std::int64_t start = first ? CountOf(call, 0) : 1;
    const QString text = call.Text(first), part = call.Text(first + 1);
    if (start < 1) FailScript("_ScriptMid", "The first character of a text has the number 1.");
    if (start > text.size()) return call.SetResult(0);
    call.SetResult(std::int64_t(text.indexOf(part, start - 1, Sensitivity(call, 3))) + 1);
  });
  scripter.AddRoutine("InStrRev(Text, Part, Start?, Compare?): Integer", [](TScriptCall& call) {
    const QString text = call.Text(0), part = call.Text(1);
    std::int64_t end = call.Count() > 2 ? call.Argument(2).ToInteger() : -1;
    if (end < 0) end = text.size();
    if (end > text.size() || end < part.size()) return call.SetResult(0);
    call.SetResult(std::int64_t(text.lastIndexOf(part, end - part.size(), Sensitivity(call, 3))) +
                   1);
  });
  const auto add = [&](const char* name, const char* standard) {
    scripter.AddRoutine(QString::fromLatin1(name) + "(Text): String",
                        scripter.FindRoutine(standard)->Get);
  };
  add("UCase", "uppercase");
  add("LCase", "lowercase");
  add("LTrim", "trimleft");
  add("RTrim", "trimright");
  add("StrReverse", "reversestring");
  scripter.AddRoutine(
      "Replace(Text, Old, New, Start?, Count?, Compare?): String", [](TScriptCall& call) {
        QString text = call.Text(0);
        const QString old = call.Text(1), fresh = call.Text(2);
        if (call.Count() > 3)
          text = text.mid(
              std::min<std::int64_t>(std::max<std::int64_t>(CountOf(call, 3), 1) - 1, text.size()));
        std::int64_t count = call.Count() > 4 ? call.Argument(4).ToInteger() : -1;
        const auto sensitive = Sensitivity(call, 5);
        if (old.isEmpty() || count == 0) return call.SetResult(text);
        QString result;
        qsizetype from = 0;
        for (qsizetype at; count-- != 0 && (at = text.indexOf(old, from, sensitive)) >= 0;
             from = at + old.size()) {
          result += QStringView(text).mid(from, at - from);
          result += fresh;
          if (result.size() > MaxScriptTextLength)
            FailScript("_ScriptTextLength", "The text would be too long.");
        }
        call.SetResult(result + text.mid(from));
      });
  scripter.AddRoutine("Space(Count): String",
                      [](TScriptCall& call) { call.SetResult(QString(CountOf(call, 0), ' ')); });
  scripter.AddRoutine("String(Count, Character): String", [](TScriptCall& call) {
    const TScriptValue& value = call.Argument(1);
    const QChar c = value.IsText() ? value.ToText().leftJustified(1)[0]
                                   : QChar(char16_t(value.ToInteger() & 0xFFFF));
    call.SetResult(QString(CountOf(call, 0), c));
  });
  scripter.AddRoutine("StrComp(A, B, Compare?): Integer", [](TScriptCall& call) {
    const int order = call.Text(0).compare(call.Text(1), Sensitivity(call, 2));
    call.SetResult(order < 0 ? -1 : int(order > 0));
  });
  for (const char* name : {"Asc", "AscW"})
    scripter.AddRoutine(QString::fromLatin1(name) + "(Text): Integer", [](TScriptCall& call) {
      const QString text = call.Text(0);
      if (text.isEmpty()) FailScript("_ScriptNoCharacter", "An empty text has no first character.");
      call.SetResult(int(text[0].unicode()));
    });
  scripter.AddRoutine("ChrW(Code): Char", scripter.FindRoutine("chr")->Get);
  scripter.AddRoutine("Split(Text, Delimiter?, Count?): Array", [](TScriptCall& call) {
    const std::int64_t most = call.Count() > 2 ? call.Argument(2).ToInteger() : -1;
    call.SetResult(SplitText(
        call.Argument(0), call.IsNothing(1) ? TScriptValue(QChar(' ')) : call.Argument(1), most));
  });
  scripter.AddRoutine("Join(Values, Delimiter?): String", [](TScriptCall& call) {
    const TScriptValue& values = call.Argument(0);
    if (values.Type() != TScriptType::Array) FailScript("_ScriptJoin", "Join needs an array.");
    const QString delimiter = call.Count() > 1 ? call.Text(1) : QString(" ");
    QString result;
    for (const TScriptValue& value : values.Items()) {
      if (&value != &values.Items().front()) result += delimiter;
      result += value.ToText();
      if (result.size() > MaxScriptTextLength)
        FailScript("_ScriptTextLength", "The text would be too long.");
    }
    call.SetResult(result);
  });
  scripter.AddRoutine("Filter(Values, Part, Includes?, Compare?): Array", [](TScriptCall& call) {
    const bool includes = call.Count() < 3 || call.Boolean(2);
    TScriptItems items;
    if (call.Argument(0).Type() == TScriptType::Array)
      for (const TScriptValue& value : call.Argument(0).Items())
        if (value.ToText().contains(call.Text(1), Sensitivity(call, 3)) == includes)
          items.push_back(value);
    call.SetResult(TScriptValue::Array(std::move(items)));
  });
}

void AddBasicConversions(TScripter& scripter) {
  scripter.AddRoutine("CStr(Value): String",
                      [](TScriptCall& call) { call.SetResult(call.Text(0)); });
  const auto addInteger = [&](const char* name, std::int64_t least, std::int64_t most) {
    scripter.AddRoutine(QString::fromLatin1(name) + "(Value): Integer",
                        [least, most](TScriptCall& call) {
                          const TScriptValue& value = call.Argument(0);
                          const std::int64_t number = value.Type() == TScriptType::Boolean
                                                          ? -value.Integer()  // True is -1
                                                          : value.ToInteger();
                          if (number < least || number > most)
                            FailScript("_ScriptIntegerRange", "%1 is too large here.",
                                       {QString::number(number)}, "ERangeError");
                          call.SetResult(number);
                        });
  };
  addInteger("CInt", INT32_MIN, INT32_MAX);
  addInteger("CLng", INT64_MIN, INT64_MAX);
  addInteger("CByte", 0, 255);
  for (const char* name : {"CDbl", "CSng"})
    scripter.AddRoutine(QString::fromLatin1(name) + "(Value): Float",
                        [](TScriptCall& call) { call.SetResult(call.Float(0)); });
  scripter.AddRoutine("CCur(Value): Float",
                      [](TScriptCall& call) { call.SetResult(RoundEvenTo(call.Float(0), 4)); });
  scripter.AddRoutine("CBool(Value): Boolean",
                      [](TScriptCall& call) { call.SetResult(call.Boolean(0)); });
  for (const char* name : {"CDate", "DateValue", "TimeValue"})
    scripter.AddRoutine(QString::fromLatin1(name) + "(Value): DateTime", [](TScriptCall& call) {
      double days = call.Argument(0).IsText() ? ReadDate(call.Text(0)) : call.Float(0);
      if (call.MemberName() == "DateValue") days = std::floor(days);
      if (call.MemberName() == "TimeValue") days -= std::floor(days);
      call.SetResult(TScriptValue::DateTime(days));
    });
  scripter.AddRoutine("Val(Text): Float", [](TScriptCall& call) {
    // As many characters as make a number, with "." whatever the user's format.
    const QString text = call.Text(0).remove(' ');
    for (qsizetype size = std::min<qsizetype>(text.size(), 40); size > 0; --size)
      if (const auto number = TextToFloat(QStringView(text).left(size), DotFormat()))
        return call.SetResult(*number);
    call.SetResult(0.0);
  });
  scripter.AddRoutine("Str(Value): String", [](TScriptCall& call) {
    const double value = call.Float(0);
    call.SetResult((value < 0 ? "" : " ") + FloatToText(value, DotFormat()));
  });
  scripter.AddRoutine("Hex(Value): String", [](TScriptCall& call) {
    call.SetResult(QString::number(std::uint64_t(call.Argument(0).ToInteger()), 16).toUpper());
  });
  scripter.AddRoutine("Oct(Value): String", [](TScriptCall& call) {
    call.SetResult(QString::number(std::uint64_t(call.Argument(0).ToInteger()), 8));
  });
  scripter.AddRoutine("IsNull(Value): Boolean", scripter.FindRoutine("varisnull")->Get);
  scripter.AddRoutine("IsEmpty(Value): Boolean", scripter.FindRoutine("varisempty")->Get);
  scripter.AddRoutine("IsMissing(Value): Boolean", scripter.FindRoutine("varisempty")->Get);
  scripter.AddRoutine("IsArray(Value): Boolean", scripter.FindRoutine("varisarray")->Get);
  scripter.AddRoutine("IsObject(Value): Boolean", [](TScriptCall& call) {
    call.SetResult(call.Argument(0).Type() == TScriptType::Object);
  });
  scripter.AddRoutine("IsNumeric(Value): Boolean", [](TScriptCall& call) {
    double number = 0;
    call.SetResult(call.Argument(0).Type() != TScriptType::DateTime &&
                   call.Argument(0).TryFloat(number));
  });
  scripter.AddRoutine("IsDate(Value): Boolean", [](TScriptCall& call) {
    const TScriptValue& value = call.Argument(0);
    call.SetResult(value.Type() == TScriptType::DateTime ||
                   (value.IsText() && TryReadDate(value.ToText())));
  });
  scripter.AddRoutine("TypeName(Value): String", [](TScriptCall& call) {
    const TScriptValue& value = call.Argument(0);
    switch (value.Type()) {
      case TScriptType::Empty:
        return call.SetResult(QString("Empty"));
      case TScriptType::Null:
        return call.SetResult(QString("Null"));
      case TScriptType::Boolean:
        return call.SetResult(QString("Boolean"));
      case TScriptType::Integer:
        return call.SetResult(QString("Integer"));
      case TScriptType::Float:
        return call.SetResult(QString("Double"));
      case TScriptType::DateTime:
        return call.SetResult(QString("Date"));
      case TScriptType::Object:
        return call.SetResult(value.Object()->Class->Name());
      case TScriptType::Array:
        return call.SetResult(QString("Variant()"));
      case TScriptType::Set:
        return call.SetResult(QString("Set"));
      default:
        return call.SetResult(QString("String"));
    }
  });
  scripter.AddRoutine("IIf(Condition, WhenTrue, WhenFalse)", [](TScriptCall& call) {
    call.SetResult(call.Argument(call.Boolean(0) ? 1 : 2));
  });
  scripter.AddRoutine("FormatNumber(Value, Digits?): String", [](TScriptCall& call) {
    const int digits = call.Count() > 1 ? std::clamp(call.Integer(1), 0, 18) : 2;
    call.SetResult(FormatFloat(call.Float(0), TFloatFormat::Number, 18, digits));
  });
  scripter.AddRoutine("FormatCurrency(Value, Digits?): String", [](TScriptCall& call) {
    const int digits = call.Count() > 1 ? std::clamp(call.Integer(1), 0, 18) : 2;
    call.SetResult(FormatFloat(call.Float(0), TFloatFormat::Currency, 18, digits));
  });
  // Format(Value, "0.00") of this language, and Format("%d of %d", Array(1, 2)) of the other.
  scripter.AddRoutine("Format(Value, Format?): String",
                      [standard = scripter.FindRoutine("format")->Get](TScriptCall& call) {
                        const TScriptValue& value = call.Argument(0);
                        if (value.IsText() && value.View().contains('%')) return standard(call);
                        if (call.IsNothing(1)) return call.SetResult(value.ToText());
                        double number = 0;
                        if (value.Type() == TScriptType::DateTime)
                          call.SetResult(FormatDate(call.Text(1), value.Float()));
                        else if (value.TryFloat(number))
                          call.SetResult(FormatNumber(
                              call.Text(1), call.Text(1).contains('%') ? number * 100 : number));
                        else
                          call.SetResult(value.ToText());
                      });
  scripter.AddRoutine("FormatPercent(Value, Digits?): String", [](TScriptCall& call) {
    const int digits = call.Count() > 1 ? std::clamp(call.Integer(1), 0, 18) : 2;
    call.SetResult(FormatFloat(call.Float(0) * 100, TFloatFormat::Number, 18, digits) + "%");
  });
}

void AddBasicMathematics(TScripter& scripter) {
  scripter.AddRoutine("Sqr(X): Float", scripter.FindRoutine("sqrt")->Get);
  scripter.AddRoutine("Log(X): Float", scripter.FindRoutine("ln")->Get);
  scripter.AddRoutine("Atn(X): Float", scripter.FindRoutine("arctan")->Get);
  scripter.AddRoutine("Sgn(X): Integer", scripter.FindRoutine("sign")->Get);
  const auto addWhole = [&](const char* name, double (*function)(double)) {
    scripter.AddRoutine(QString::fromLatin1(name) + "(X)", [function](TScriptCall& call) {
      if (call.Argument(0).Type() == TScriptType::Integer) return call.SetResult(call.Argument(0));
      const double value = function(call.Float(0));
      if (std::abs(value) < 9e15) return call.SetResult(std::int64_t(value));
      call.SetResult(value);
    });
  };
  addWhole("Int", [](double x) { return std::floor(x); });
  addWhole("Fix", [](double x) { return std::trunc(x); });
  scripter.AddRoutine("Round(X, Digits?)", [](TScriptCall& call) {
    const int digits = call.Count() > 1 ? call.Integer(1) : 0;
    if (digits < 0 || digits > 18)
      FailScript("_ScriptDigits", "Round takes 0 to 18 digits.", {}, "ERangeError");
    call.SetResult(RoundEvenTo(call.Float(0), digits));
  });
  scripter.AddRoutine("RGB(Red, Green, Blue): Integer", [](TScriptCall& call) {
    std::int64_t color = 0;
    for (int i = 2; i >= 0; --i)
      color = color << 8 | std::clamp<std::int64_t>(call.Argument(i).ToInteger(), 0, 255);
    call.SetResult(color);
  });
}

QDateTime DateOf(TScriptCall& call, int argument) {
  const TScriptValue& value = call.Argument(argument);
  return DaysToDateTime(value.IsText() ? ReadDate(value.ToText()) : value.ToFloat());
}

void AddDates(TScripter& scripter) {
  const auto add = [&](const char* name, int (*part)(const QDateTime&)) {
    scripter.AddRoutine(QString::fromLatin1(name) + "(Value): Integer",
                        [part](TScriptCall& call) { call.SetResult(part(DateOf(call, 0))); });
  };
  add("Year", [](const QDateTime& value) { return value.date().year(); });
  add("Month", [](const QDateTime& value) { return value.date().month(); });
  add("Day", [](const QDateTime& value) { return value.date().day(); });
  add("Hour", [](const QDateTime& value) { return value.time().hour(); });
  add("Minute", [](const QDateTime& value) { return value.time().minute(); });
  add("Second", [](const QDateTime& value) { return value.time().second(); });
  add("Weekday", [](const QDateTime& value) { return value.date().dayOfWeek() % 7 + 1; });
  // FormatDateTime(Value, vbShortDate) of this language, and FormatDateTime("yyyy", Value).
  scripter.AddRoutine("FormatDateTime(Value, Format?): String", [](TScriptCall& call) {
    const TScriptValue& value = call.Argument(0);
    if (value.IsText() && !TryReadDate(value.ToText()))
      return call.SetResult(FormatDate(value.ToText(), call.Float(1)));
    const TNumberFormat& user = UserFormat();
    const QString forms[] = {user.ShortDate + " " + user.LongTime, "dddd, d MMMM yyyy",
                             user.ShortDate, user.LongTime, "HH:mm"};
    const int form = call.Integer(1);
    if (form < 0 || form > 4)
      FailScript("_ScriptDateFormat", "FormatDateTime knows the formats 0 to 4.");
    call.SetResult(QLocale::c().toString(DateOf(call, 0), forms[form]));
  });
  scripter.AddRoutine("DatePart(Interval, Value): Integer", [](TScriptCall& call) {
    const QString interval = call.Text(0).toLower();
    const QDateTime value = DateOf(call, 1);
    const QDate date = value.date();
    // The first week is the one of 1 January; weeks begin on Sunday.
    const int firstWeekday = QDate(date.year(), 1, 1).dayOfWeek() % 7;
    const std::pair<const char*, int> parts[] = {
        {"yyyy", date.year()},
        {"q", (date.month() + 2) / 3},
        {"m", date.month()},
        {"y", date.dayOfYear()},
        {"d", date.day()},
        {"w", date.dayOfWeek() % 7 + 1},
        {"ww", (date.dayOfYear() - 1 + firstWeekday) / 7 + 1},
        {"h", value.time().hour()},
        {"n", value.time().minute()},
        {"s", value.time().second()}};
    for (const auto& [name, part] : parts)
      if (interval == QLatin1StringView(name)) return call.SetResult(part);
    FailScript("_ScriptInterval", "\"%1\" is no interval of time.", {interval});
  });
  scripter.AddRoutine("Timer: Float", [](TScriptCall& call) {
    call.SetResult(QTime::currentTime().msecsSinceStartOfDay() / 1000.0);
  });
  scripter.AddRoutine("MonthName(Month, IsShort?): String", [](TScriptCall& call) {
    const int month = call.Integer(0);
    if (month < 1 || month > 12)
      FailScript("_ScriptNoDate", "There is no such date.", {}, "EConvertError");
    const bool isShort = call.Count() > 1 && call.Boolean(1);
    call.SetResult(
        QLocale::c().monthName(month, isShort ? QLocale::ShortFormat : QLocale::LongFormat));
  });
  scripter.AddRoutine("WeekdayName(Day, IsShort?): String", [](TScriptCall& call) {
    const int day = call.Integer(0);
    if (day < 1 || day > 7)
      FailScript("_ScriptNoDate", "There is no such date.", {}, "EConvertError");
    const bool isShort = call.Count() > 1 && call.Boolean(1);
    call.SetResult(QLocale::c().dayName((day + 5) % 7 + 1,
                                        isShort ? QLocale::ShortFormat : QLocale::LongFormat));
  });
  scripter.AddRoutine("DateSerial(Year, Month, Day): DateTime", [](TScriptCall& call) {
    // Months and days beyond the end go on into the next ones.
    const double start = EncodeDate(call.Integer(0), 1, 1);
    call.SetResult(TScriptValue::DateTime(AddMonths(start, std::int64_t(call.Integer(1)) - 1) +
                                          call.Integer(2) - 1));
  });
  scripter.AddRoutine("TimeSerial(Hour, Minute, Second): DateTime", [](TScriptCall& call) {
    call.SetResult(TScriptValue::DateTime(
        (call.Float(0) * 3600 + call.Float(1) * 60 + call.Float(2)) / 86400));
  });
  scripter.AddRoutine("DateAdd(Interval, Number, Value): DateTime", [](TScriptCall& call) {
    const QString interval = call.Text(0).toLower();
    const double number = std::trunc(call.Float(1));
    const double date = DateTimeToDays(DateOf(call, 2));
    static const QHash<QString, double> days{{"d", 1},          {"y", 1},        {"w", 1},
                                             {"ww", 7},         {"h", 1.0 / 24}, {"n", 1.0 / 1440},
                                             {"s", 1.0 / 86400}};
    static const QHash<QString, int> months{{"yyyy", 12}, {"q", 3}, {"m", 1}};
    if (months.contains(interval))
      call.SetResult(TScriptValue::DateTime(
          AddMonths(date, std::int64_t(std::clamp(number, -1e6, 1e6)) * months.value(interval))));
    else if (days.contains(interval))
      call.SetResult(TScriptValue::DateTime(date + number * days.value(interval)));
    else
      FailScript("_ScriptInterval", "\"%1\" is no interval of time.", {interval});
  });
  scripter.AddRoutine("DateDiff(Interval, From, To): Integer", [](TScriptCall& call) {
    const QString interval = call.Text(0).toLower();
    const QDateTime from = DateOf(call, 1), to = DateOf(call, 2);
    const std::int64_t months =
        (to.date().year() - from.date().year()) * 12 + to.date().month() - from.date().month();
    if (interval == "yyyy") return call.SetResult(to.date().year() - from.date().year());
    if (interval == "q")
      return call.SetResult((to.date().year() - from.date().year()) * 4 +
                            (to.date().month() - 1) / 3 - (from.date().month() - 1) / 3);
    if (interval == "m") return call.SetResult(months);
    if (interval == "d" || interval == "y")
      return call.SetResult(std::int64_t(from.date().daysTo(to.date())));
    if (interval == "w" || interval == "ww")
      return call.SetResult(std::int64_t(from.date().daysTo(to.date()) / 7));
    static const QHash<QString, int> seconds{{"h", 3600}, {"n", 60}, {"s", 1}};
    if (!seconds.contains(interval))
      FailScript("_ScriptInterval", "\"%1\" is no interval of time.", {interval});
    call.SetResult(std::int64_t(from.secsTo(to) / seconds.value(interval)));
  });
}

void KeepItems(const TScriptValue& from, TScriptValue& to) {
  const std::int64_t low = std::max(from.Low(), to.Low());
  const std::int64_t end = std::min(from.Low() + std::int64_t(from.Items().size()),
                                    to.Low() + std::int64_t(to.Items().size()));
  const auto items = to.OwnItems();
  for (std::int64_t i = low; i < end; ++i) {
    const TScriptValue& old = from.Items()[std::size_t(i - from.Low())];
    TScriptValue& item = items[std::size_t(i - to.Low())];
    if (old.Type() == TScriptType::Array && item.Type() == TScriptType::Array)
      KeepItems(old, item);
    else
      item = old;
  }
}

void AddBasicArrays(TScripter& scripter) {
  scripter.AddRoutine("UBound(Values, Dimension?): Integer", scripter.FindRoutine("high")->Get);
  scripter.AddRoutine("LBound(Values, Dimension?): Integer", scripter.FindRoutine("low")->Get);
  scripter.AddRoutine("Array(...): Array", [](TScriptCall& call) {
    TScriptItems items;
    for (int i = 0; i < call.Count(); ++i) items.push_back(call.Argument(i));
    call.SetResult(TScriptValue::Array(std::move(items)));
  });
  scripter.AddRoutine("Erase(var Values)",
                      [](TScriptCall& call) { call.SetArgument(0, TScriptValue::Array({})); });
  // ReDim [Preserve]: the old array, whether it keeps its items, a new item, and the bounds.
  scripter
      .AddRoutine("redim#(var Values, Keeps, Item, Low, High, ...)",
                  [](TScriptCall& call) {
                    TScriptValue& values = call.Variable(0);
                    const bool keeps = call.Boolean(1) && values.Type() == TScriptType::Array;
                    const std::int64_t low = call.Argument(3).ToInteger();
                    const std::int64_t high = call.Argument(4).ToInteger();
                    if (keeps && call.Count() == 5 && low == values.Low() && high >= low) {
                      CheckBounds(low, high);
                      values.ResizeItems(std::size_t(high - low + 1), call.Argument(2));
                      return;
                    }
                    TScriptValue result = call.Argument(2);
                    for (int i = call.Count() - 2; i >= 3; i -= 2)
                      result = NewArray(result, call.Argument(i).ToInteger(),
                                        call.Argument(i + 1).ToInteger());
                    if (keeps) KeepItems(values, result);
                    values = std::move(result);
                  })
      .BorrowsVariables = true;
}

int NumberOf(const TScriptError& error) {
  static const QHash<QString, int> numbers{{"EZeroDivide", 11},   {"EDivByZero", 11},
                                           {"EConvertError", 13}, {"ERangeError", 9},
                                           {"EMathError", 5},     {"EStackOverflow", 28}};
  return numbers.value(error.ClassName, error.Number);
}

void AddErr(TScripter& scripter) {
  static TErr err;
  const auto clear = [](TScriptCall& call) {
    call.Scripter().LastError() = TScriptError("", "");
    call.Scripter().LastError().Number = 0;
  };
  scripter.LastError().Number = 0;
  scripter.AddRoutine("clearerror#", clear);
  TScriptClass& type = scripter.AddClass<TErr>("ErrObject");
  type.DefaultProperty("Number: Integer", [](TScriptCall& call) {
    call.SetResult(NumberOf(call.Scripter().LastError()));
  });
  type.Property("Description: String",
                [](TScriptCall& call) { call.SetResult(call.Scripter().LastError().Message()); });
  type.Property("Source: String",
                [](TScriptCall& call) { call.SetResult(call.Scripter().LastError().Source); });
  type.Method("Clear", clear);
  type.Method("Raise(Number, Source?, Description?)", [](TScriptCall& call) {
    const int number = call.Integer(0);
    TScriptError error("_ScriptRaised", "%1",
                       {call.Count() > 2 ? call.Text(2) : "Error " + QString::number(number)});
    error.Number = number;
    error.Source = call.Text(1);
    throw error;
  });
  scripter.AddObject("Err", &err);
}

}  // namespace

void TBasicFunctions::Init(TScripter& scripter) {
  AddBasicTexts(scripter);
  AddBasicConversions(scripter);
  AddBasicMathematics(scripter);
  AddDates(scripter);
  AddBasicArrays(scripter);
  AddErr(scripter);
  for (const auto& [name, text] : {std::pair{"vbCrLf", "\r\n"},
                                   {"vbNewLine", "\r\n"},
                                   {"vbCr", "\r"},
                                   {"vbLf", "\n"},
                                   {"vbTab", "\t"},
                                   {"vbNullString", ""}})
    scripter.SetConstant(name, TScriptValue(QString::fromLatin1(text)));
  const std::pair<const char*, int> numbers[] = {
      {"vbGeneralDate", 0}, {"vbLongDate", 1},   {"vbShortDate", 2}, {"vbLongTime", 3},
      {"vbShortTime", 4},   {"vbEmpty", 0},      {"vbNull", 1},      {"vbInteger", 3},
      {"vbDouble", 5},      {"vbDate", 7},       {"vbString", 8},    {"vbObject", 9},
      {"vbBoolean", 11},    {"vbArray", 0x2000}, {"vbSunday", 1},    {"vbMonday", 2}};
  for (const auto& [name, number] : numbers) scripter.SetConstant(name, TScriptValue(number));
  scripter.SetConstant("vbBinaryCompare", TScriptValue(0));
  scripter.SetConstant("vbTextCompare", TScriptValue(1));
}
