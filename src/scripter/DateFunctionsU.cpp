// Dates and times of scripts: days since 1899-12-30, as everywhere in the program.
#include <QDateTime>
#include <QLocale>
#include <cmath>

#include "platform/NumberFormatU.h"
#include "platform/VariantU.h"
#include "scripter/StandardFunctionsU.h"

namespace {

// The calendar day a day number falls on; the time of day is dropped. Callers that must keep the
// time add the fraction back themselves, as AddMonths does.
QDate DateOf(double days) {
  return DaysToDateTime(days).date();
}

// startOfDay gives the first moment of the day, which is later than 00:00 where a clock change
// skips midnight.
double DaysOf(const QDate& date) {
  return DateTimeToDays(date.startOfDay());
}

// The text handed to AddRoutine declares the routine to scripts: a question mark makes a parameter
// optional and var marks one that is written back. Arguments are numbered from 0 in the order of
// that text, so a change there must be matched in the body.
void AddParts(TScripter& scripter) {
  scripter.AddRoutine("Now: DateTime", [](TScriptCall& call) {
    call.SetResult(TScriptValue::DateTime(DateTimeToDays(QDateTime::currentDateTime())));
  });
  scripter.AddRoutine("Date: DateTime", [](TScriptCall& call) {
    call.SetResult(TScriptValue::DateTime(DaysOf(QDate::currentDate())));
  });
  scripter.AddRoutine("Time: DateTime", [](TScriptCall& call) {
    // A time is a fraction of a day: 18:00 is 64800000 ms, divided by 86400000 gives 0.75.
    call.SetResult(TScriptValue::DateTime(QTime::currentTime().msecsSinceStartOfDay() / 86400e3));
  });
  // The form is a function rather than a string, so the user's format is looked up when the script
  // calls the routine, not when it is registered. A plain function pointer is enough because the
  // lambdas passed in capture nothing.
  const auto addText = [&](const char* name, QString (*form)()) {
    scripter.AddRoutine(QString::fromLatin1(name) + "(Value): String", [form](TScriptCall& call) {
      call.SetResult(DaysToDateTime(call.Float(0)).toString(form()));
    });
  };
  addText("DateToStr", [] { return UserFormat().ShortDate; });
  addText("TimeToStr", [] { return UserFormat().LongTime; });
  addText("DateTimeToStr", [] { return UserFormat().ShortDate + " " + UserFormat().LongTime; });
  // The three names share one body, so the text itself decides whether the result holds a date, a
  // time or both.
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
        // QTime accepts 0:00 to 23:59:59.999, so an hour of 24 or a second of 60 ends in the
        // script error instead of running over into the next unit.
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
    // Qt counts Monday as 1 and Sunday as 7. The remainder turns Sunday into 0 + 1 = 1 and
    // Saturday into 6 + 1 = 7.
    call.SetResult(DateOf(call.Float(0)).dayOfWeek() % 7 + 1);
  });
  scripter.AddRoutine("IncMonth(Value, Months?): DateTime", [](TScriptCall& call) {
    // A missing count means one month, so Count() is asked before argument 1 is read.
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
  // Here Monday is 1 and Sunday 7, unlike DayOfWeek above.
  addPart("DayOfTheWeek", [](const QDateTime& value) { return value.date().dayOfWeek(); });
  addPart("MilliSecondOf", [](const QDateTime& value) { return value.time().msec(); });
  addPart("DayOfTheYear", [](const QDateTime& value) { return value.date().dayOfYear(); });
  // These are ISO weeks, which run from Monday and belong to the year that holds their Thursday.
  // The first days of January can therefore lie in the last week of the year before: 1 January
  // 2021 gives 53.
  for (const char* name : {"WeekOf", "WeekOfTheYear"})
    addPart(name, [](const QDateTime& value) { return value.date().weekNumber(); });
  addPart("MonthOfTheYear", [](const QDateTime& value) { return value.date().month(); });
  addPart("DaysInYear", [](const QDateTime& value) { return value.date().daysInYear(); });
  addPart("DaysInMonth", [](const QDateTime& value) { return value.date().daysInMonth(); });
  // For each unit, the routine that adds it, the routine that counts it and its length in days.
  // One row yields both routines, so the two agree on the length.
  const std::tuple<const char*, const char*, double> steps[] = {
      {"IncWeek", "WeeksBetween", 7},
      {"IncDay", "DaysBetween", 1},
      {"IncHour", "HoursBetween", 1 / 24.0},
      {"IncMinute", "MinutesBetween", 1 / 1440.0},
      {"IncSecond", "SecondsBetween", 1 / 86400.0},
      {"IncMilliSecond", "MilliSecondsBetween", 1 / 86400e3}};
  for (const auto& [inc, between, days] : steps) {
    // The length is copied into the lambda under its own name, since the routine is called after
    // this loop and its table are gone.
    scripter.AddRoutine(QString::fromLatin1(inc) + "(Value, Count?): DateTime",
                        [days = days](TScriptCall& call) {
                          // The count is read as a floating-point number, so parts of a unit work:
                          // 1.5 hours add 1.5 / 24 = 0.0625.
                          const double count = call.Count() > 1 ? call.Float(1) : 1;
                          call.SetResult(TScriptValue::DateTime(call.Float(0) + count * days));
                        });
    scripter.AddRoutine(QString::fromLatin1(between) + "(From, To): Integer",
                        [days = days](TScriptCall& call) {
                          // Half a millisecond more than the difference: dates are not exact.
                          const double span = std::abs(call.Float(1) - call.Float(0));
                          // The cast cuts off the fraction, so an hour stored a hair short would
                          // count as 0 without the addition. For milliseconds the addition is half
                          // a unit, which makes it rounding to the nearest. The absolute value
                          // above makes the order of the two dates irrelevant.
                          call.SetResult(std::int64_t((span + 0.5 / 86400e3) / days));
                        });
  }
  scripter.AddRoutine("IsLeapYear(Year): Boolean", [](TScriptCall& call) {
    call.SetResult(QDate::isLeapYear(call.Integer(0)));
  });
}

// Builds a script date from calendar parts and raises the script error for parts that do not
// exist, such as 30 February, or a year outside 1 to 9999. The time is added as a fraction of the
// day. Routines that pass script input straight to QDate or QTime rely on this check.
TScriptValue At(const QDate& date, const QTime& time = QTime(0, 0)) {
  if (!date.isValid() || !time.isValid() || date.year() < 1 || date.year() > 9999)
    FailScript("_ScriptNoDate", "There is no such date.", {}, "EConvertError");
  return TScriptValue::DateTime(DaysOf(date) + time.msecsSinceStartOfDay() / 86400e3);
}

// Where a day, week, month or year begins and ends.
void AddPeriods(TScripter& scripter) {
  using TEnds = std::pair<QDate, QDate>;
  // Each function returns the first and the last day of the period around a date, both inclusive.
  // The start and end routines below take one half of the pair each.
  const std::pair<const char*, TEnds (*)(const QDate&)> periods[] = {
      {"Day", [](const QDate& date) { return TEnds(date, date); }},
      {"Week",
       [](const QDate& date) {
         // Goes back to Monday: Wednesday is day 3 and moves by -2, Sunday is day 7 and moves by
         // -6, so Sunday closes a week rather than opening it.
         const QDate monday = date.addDays(1 - date.dayOfWeek());
         return TEnds(monday, monday.addDays(6));
       }},
      {"Month",
       [](const QDate& date) {
         return TEnds(QDate(date.year(), date.month(), 1),
                      QDate(date.year(), date.month(), date.daysInMonth()));
       }},
      {"Year", [](const QDate& date) {
         return TEnds(QDate(date.year(), 1, 1), QDate(date.year(), 12, 31));
       }}};
  for (const auto& [name, ends] : periods) {
    scripter.AddRoutine("StartOfThe" + QString::fromLatin1(name) + "(Value): DateTime",
                        [ends = ends](TScriptCall& call) {
                          call.SetResult(At(ends(DateOf(call.Float(0))).first));
                        });
    scripter.AddRoutine(
        "EndOfThe" + QString::fromLatin1(name) + "(Value): DateTime",
        [ends = ends](TScriptCall& call) {
          // The end is the last millisecond of the last day, not the start of the next one. An end
          // beyond year 9999 fails in At: 31 December 9999 is a Friday, so its week would end in
          // the year 10000.
          call.SetResult(At(ends(DateOf(call.Float(0))).second, QTime(23, 59, 59, 999)));
        });
  }
}

void AddMoreDates(TScripter& scripter) {
  scripter.AddRoutine(
      "EncodeDateTime(Year, Month, Day, Hour, Minute, Second, Millisecond): DateTime",
      [](TScriptCall& call) {
        call.SetResult(
            At(QDate(call.Integer(0), call.Integer(1), call.Integer(2)),
               QTime(call.Integer(3), call.Integer(4), call.Integer(5), call.Integer(6))));
      });
  scripter.AddRoutine(
      "DecodeDateTime(Value, var Year, var Month, var Day, var Hour, var Minute, "
      "var Second, var Millisecond)",
      [](TScriptCall& call) {
        // Date and time are taken from a single conversion, so they belong to the same moment.
        const QDateTime value = DaysToDateTime(call.Float(0));
        const QDate date = value.date();
        const QTime time = value.time();
        const int parts[] = {date.year(),   date.month(),  date.day(), time.hour(),
                             time.minute(), time.second(), time.msec()};
        // Argument 0 is the value itself, so the parts go to arguments 1 to 7. Their order in the
        // array must stay that of the declaration.
        for (int i = 0; i < 7; ++i) call.SetArgument(i + 1, TScriptValue(parts[i]));
      });
  scripter.AddRoutine("TryEncodeDate(Year, Month, Day, var Value): Boolean", [](TScriptCall& call) {
    const QDate date(call.Integer(0), call.Integer(1), call.Integer(2));
    // For an impossible date the script's variable is not written and keeps what it held.
    if (date.isValid()) call.SetArgument(3, At(date));
    call.SetResult(date.isValid());
  });
  scripter.AddRoutine("IsValidDate(Year, Month, Day): Boolean", [](TScriptCall& call) {
    call.SetResult(QDate::isValid(call.Integer(0), call.Integer(1), call.Integer(2)));
  });
  scripter.AddRoutine("IncYear(Value, Years?): DateTime", [](TScriptCall& call) {
    const std::int64_t years = call.Count() > 1 ? call.Integer(1) : 1;
    // Going through AddMonths keeps the time of day and moves 29 February to the 28th when the
    // target year has no leap day.
    call.SetResult(TScriptValue::DateTime(AddMonths(call.Float(0), years * 12)));
  });
  // The first entry spells out the pair type and the other two take it over. The current date is
  // read at the call, so a script running past midnight sees the new day.
  for (const auto& [name, days] : {std::pair{"Yesterday", -1}, {"Today", 0}, {"Tomorrow", 1}})
    scripter.AddRoutine(QString::fromLatin1(name) + ": DateTime", [days = days](TScriptCall& call) {
      call.SetResult(At(QDate::currentDate().addDays(days)));
    });
  scripter.AddRoutine("DateOf(Value): DateTime", [](TScriptCall& call) {
    // Rounding down, not towards zero, matters before 1899-12-30: -1.25 belongs to day -2, and
    // TimeOf gives 0.75 for it, which is 18:00.
    call.SetResult(TScriptValue::DateTime(std::floor(call.Float(0))));
  });
  scripter.AddRoutine("TimeOf(Value): DateTime", [](TScriptCall& call) {
    call.SetResult(TScriptValue::DateTime(call.Float(0) - std::floor(call.Float(0))));
  });
  // The eighth character tells the two names apart: M in DaysInAMonth, Y in DaysInAYear. The
  // shared body then goes by the number of arguments, with January standing in for a missing
  // month. A month that does not exist gives 0 days.
  for (const char* name : {"DaysInAMonth", "DaysInAYear"})
    scripter.AddRoutine(
        QString::fromLatin1(name) + (name[7] == 'M' ? "(Year, Month): Integer" : "(Year): Integer"),
        [](TScriptCall& call) {
          const QDate date(call.Integer(0), call.Count() > 1 ? call.Integer(1) : 1, 1);
          call.SetResult(call.Count() > 1 ? date.daysInMonth() : date.daysInYear());
        });
  // Whole ones, of average length.
  scripter.AddRoutine("YearsBetween(From, To): Integer", [](TScriptCall& call) {
    // Going by average length, 365 days are 0 years, as 365 / 365.25 is below 1, while 1461 days
    // are 4. The small addition keeps exact multiples from being cut down by a rounding error.
    call.SetResult(std::int64_t(std::abs(call.Float(1) - call.Float(0)) / 365.25 + 1e-9));
  });
  scripter.AddRoutine("MonthsBetween(From, To): Integer", [](TScriptCall& call) {
    // The average month is 365.25 / 12 days, so 31 days count as one month and 30 days as none.
    call.SetResult(std::int64_t(std::abs(call.Float(1) - call.Float(0)) / 30.4375 + 1e-9));
  });
  // Within the accuracy of a date, which is a millisecond.
  const auto order = [](double a, double b) {
    // The difference is rounded to whole milliseconds before its sign is taken, so two dates 0.4
    // ms apart count as equal. The result is -1, 0 or 1.
    const double difference = std::round((a - b) * 86400e3);
    return difference < 0 ? -1 : int(difference > 0);
  };
  // The function picks what is compared: the whole value, its day or its time of day. Both the
  // Same and the Compare routine of a kind use it.
  const std::pair<const char*, double (*)(double)> kinds[] = {
      {"DateTime", [](double value) { return value; }},
      {"Date", [](double value) { return std::floor(value); }},
      {"Time", [](double value) { return value - std::floor(value); }}};
  for (const auto& [name, part] : kinds) {
    scripter.AddRoutine("Same" + QString::fromLatin1(name) + "(A, B): Boolean",
                        [part = part, order](TScriptCall& call) {
                          call.SetResult(order(part(call.Float(0)), part(call.Float(1))) == 0);
                        });
    scripter.AddRoutine("Compare" + QString::fromLatin1(name) + "(A, B): Integer",
                        [part = part, order](TScriptCall& call) {
                          call.SetResult(order(part(call.Float(0)), part(call.Float(1))));
                        });
  }
  const char* const parts[] = {"Year", "Month", "Day", "Hour", "Minute", "Second", "MilliSecond"};
  // Splits the date into seven numbers, replaces one and puts them together again. Nothing is
  // adjusted to fit: setting the month of 31 January to 2 raises the error in At. The names and
  // the numbers array must keep the same order, as the index serves both.
  for (int part = 0; part < 7; ++part)
    scripter.AddRoutine("Recode" + QString::fromLatin1(parts[part]) + "(Value, Number): DateTime",
                        [part](TScriptCall& call) {
                          const QDateTime old = DaysToDateTime(call.Float(0));
                          int numbers[] = {old.date().year(),   old.date().month(),
                                           old.date().day(),    old.time().hour(),
                                           old.time().minute(), old.time().second(),
                                           old.time().msec()};
                          numbers[part] = call.Integer(1);
                          call.SetResult(At(QDate(numbers[0], numbers[1], numbers[2]),
                                            QTime(numbers[3], numbers[4], numbers[5], numbers[6])));
                        });
  constexpr double UnixStart = 25569;  // 1 January 1970
  scripter.AddRoutine("DateTimeToUnix(Value): Integer", [](TScriptCall& call) {
    // Rounding down keeps seconds before 1970 in order, and the added half millisecond saves a
    // whole second that is stored slightly too low from becoming the one before. 25569.5 gives
    // 43200. The time zone is not taken into account, here or in the reverse.
    call.SetResult(std::int64_t(std::floor((call.Float(0) - UnixStart) * 86400 + 5e-4)));
  });
  scripter.AddRoutine("UnixToDateTime(Seconds): DateTime", [](TScriptCall& call) {
    call.SetResult(TScriptValue::DateTime(call.Float(0) / 86400 + UnixStart));
  });
  for (const char* name : {"StrToDateDef", "StrToTimeDef", "StrToDateTimeDef"})
    scripter.AddRoutine(QString::fromLatin1(name) + "(Text, Default): DateTime",
                        [](TScriptCall& call) {
                          const auto value = TryReadDate(call.Text(0));
                          // The default is handed back as the script gave it, without being turned
                          // into a date.
                          call.SetResult(value ? TScriptValue::DateTime(*value) : call.Argument(1));
                        });
  for (const char* name : {"TryStrToDate", "TryStrToTime", "TryStrToDateTime"})
    scripter.AddRoutine(QString::fromLatin1(name) + "(Text, var Value): Boolean",
                        [](TScriptCall& call) {
                          const auto value = TryReadDate(call.Text(0));
                          if (value) call.SetArgument(1, TScriptValue::DateTime(*value));
                          call.SetResult(value.has_value());
                        });
}

void AddConstants(TScripter& scripter) {
  const char* const days[] = {"Monday", "Tuesday",  "Wednesday", "Thursday",
                              "Friday", "Saturday", "Sunday"};
  // DayMonday is 1 and DaySunday 7. These match DayOfTheWeek, not DayOfWeek.
  for (int i = 0; i < 7; ++i)
    scripter.SetConstant("Day" + QString::fromLatin1(days[i]), TScriptValue(i + 1));
  TScriptItems names[4];
  for (int i = 1; i <= 12; ++i) {
    // The C locale gives English names whatever the user's language, so the names of the constants
    // are the same on each machine.
    const QString name = QLocale::c().monthName(i);
    scripter.SetConstant("Month" + name, TScriptValue(i));
    names[0].emplace_back(name);
    names[1].emplace_back(name.left(3));
  }
  for (int i = 0; i < 7; ++i) {  // from Sunday on
    // Qt has Sunday as day 7, so index 0 is mapped to it and 1 to 6 stay Monday to Saturday. The
    // lists thus follow the order of DayOfWeek.
    const QString name = QLocale::c().dayName(i == 0 ? 7 : i);
    names[2].emplace_back(name);
    names[3].emplace_back(name.left(3));
  }
  // The order must be that in which the loops above filled names: months long and short, then days
  // long and short.
  const char* const lists[] = {"LongMonthNames", "ShortMonthNames", "LongDayNames",
                               "ShortDayNames"};
  for (int i = 0; i < 4; ++i)
    scripter.SetConstant(lists[i], TScriptValue::Array(std::move(names[i]), 1));
  const std::pair<const char*, int> numbers[] = {
      {"DaysPerWeek", 7},        {"MonthsPerYear", 12},   {"HoursPerDay", 24},
      {"MinsPerHour", 60},       {"MinsPerDay", 1440},    {"SecsPerMin", 60},
      {"SecsPerHour", 3600},     {"SecsPerDay", 86400},   {"MSecsPerSec", 1000},
      {"MSecsPerDay", 86400000}, {"UnixDateDelta", 25569}};
  for (const auto& [name, number] : numbers) scripter.SetConstant(name, TScriptValue(number));
  // These are lengths in days, so a script can add them to a date directly.
  const std::pair<const char*, double> spans[] = {
      {"OneHour", 1 / 24.0},         {"OneMinute", 1 / 1440.0},
      {"OneSecond", 1 / 86400.0},    {"OneMillisecond", 1 / 86400e3},
      {"ApproxDaysPerYear", 365.25}, {"ApproxDaysPerMonth", 30.4375}};
  for (const auto& [name, span] : spans) scripter.SetConstant(name, TScriptValue(span));
}

}  // namespace

void AddDateFunctions(TScripter& scripter) {
  AddParts(scripter);
  AddPeriods(scripter);
  AddMoreDates(scripter);
  AddConstants(scripter);
}

// Tries the user's formats before the fixed ones, so an ambiguous text is read the user's way. A
// format has to match the whole trimmed text, which is why a date alone, a date with a time and a
// time alone are tried separately. Text that fits none gives an empty result instead of an error.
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
    // A time without a date is just the fraction: "7:30" is 27000000 ms, or 0.3125.
    if (time.isValid()) return time.msecsSinceStartOfDay() / 86400e3;
  }
  return {};
}

double ReadDate(const QString& text) {
  const auto result = TryReadDate(text);
  // The dereference below relies on FailScript not returning. The message quotes at most 40
  // characters, so a long text does not flood it.
  if (!result)
    FailScript("_ScriptNotDate", "'%1' is not a date or time.", {text.left(40)}, "EConvertError");
  return *result;
}

double EncodeDate(std::int64_t year, std::int64_t month, std::int64_t day) {
  const QDate date{int(year), int(month), int(day)};
  // The range is checked on the 64-bit year, not on the narrowed one: 4294969320 would narrow to
  // 2024 and look valid.
  if (!date.isValid() || year < 1 || year > 9999)
    FailScript("_ScriptNoDate", "There is no such date.", {}, "EConvertError");
  return DaysOf(date);
}

double AddMonths(double date, std::int64_t months) {
  // 120000 months are 10000 years, more than the span of years At accepts, and the limit also
  // makes the cast to int below lossless.
  if (std::abs(months) > 120000)
    FailScript("_ScriptNoDate", "There is no such date.", {}, "EConvertError");
  // addMonths falls back to the last day of a shorter month, and the time is added back
  // afterwards: 45322.75, 31 January 2024 at 18:00, plus one month gives 45351.75, 29 February at
  // 18:00.
  return DaysOf(DateOf(date).addMonths(int(months))) + (date - std::floor(date));
}

// Walks through the form and replaces runs of the same letter, the length of a run choosing the
// style. Upper and lower case mean the same. Month and day names are English, while c, t and ddddd
// follow the user's formats.
QString FormatDate(const QString& form, double days) {
  const QDateTime value = DaysToDateTime(days);
  const QLocale names = QLocale::c();
  // This must be known before the loop, because the hour usually stands before the marker that
  // makes it a twelve-hour one.
  const bool isTwelve =
      form.contains("am/pm", Qt::CaseInsensitive) || form.contains("a/p", Qt::CaseInsensitive);
  // Pads with zeros to the length of the run, but to three digits at most. A longer number is not
  // cut.
  const auto padded = [](int number, qsizetype count) {
    return QString::number(number).rightJustified(std::min<qsizetype>(count, 3), '0');
  };
  QString result;
  bool isAfterHour = false;
  for (qsizetype i = 0; i < form.size();) {
    const QChar c = form[i].toLower();
    if (c == '\'' || c == '"') {
      // Quoted text is copied as it stands up to the same kind of quote, so the other kind may
      // appear inside. Without a closing quote the rest of the form is taken.
      const qsizetype end = form.indexOf(form[i], i + 1);
      result += form.mid(i + 1, (end < 0 ? form.size() : end) - i - 1);
      i = end < 0 ? form.size() : end + 1;
      continue;
    }
    // Has to come before the runs are counted, or the m in it would be replaced by a month or
    // minute. Noon counts as PM and midnight as AM.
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
        // One or two letters give the last two digits, so 2005 becomes 05. Three or more give the
        // year with at least four.
        result += count <= 2 ? padded(value.date().year() % 100, 2)
                             : QString::number(value.date().year()).rightJustified(4, '0');
        break;
      case 'm':
        // An m right after an hour means minutes, as in hh:mm; elsewhere it is the month. The
        // letter n means minutes in either place.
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
        // Maps hours to 1 to 12: 0 gives 11 + 1 = 12, 12 gives 11 + 1 = 12 and 13 gives 0 + 1 = 1.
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
        // Copied from the form itself, not from the lowered character, so separators and unknown
        // letters keep their case.
        result += form.mid(i, count);
        break;
    }
    // Separators leave the flag alone, so the colon in hh:mm does not break the link to the hour.
    // A letter other than h clears it.
    if (c.isLetter()) isAfterHour = c == 'h';
    i += count;
  }
  return result;
}
