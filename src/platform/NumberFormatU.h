// Numbers as text. One process-wide format follows the user (scripts change it too); everything
// that goes into files uses the fixed format with "." and never looks at it.
#pragma once

#include <QString>
#include <cstdint>
#include <optional>

struct TNumberFormat {
  QChar DecimalSeparator = u'.';
  QChar ThousandSeparator = u',';
  QChar ListSeparator = u',';  // between numbers in one text
  QString CurrencySymbol;
  QString ShortDate = "dd/MM/yyyy";  // in the notation of QDate::toString
  QString LongTime = "HH:mm:ss";
};

// "." and ",", for files, JSON and scripts.
const TNumberFormat& DotFormat();
// The user's format. DotFormat until the program sets it.
const TNumberFormat& UserFormat();
void SetUserFormat(const TNumberFormat& format);
// The format of the machine's locale.
TNumberFormat SystemNumberFormat();

// Sets the user's format for the time of a scope.
class TUserFormatScope {
 public:
  explicit TUserFormatScope(const TNumberFormat& format) : FOld(UserFormat()) {
    SetUserFormat(format);
  }
  ~TUserFormatScope() { SetUserFormat(FOld); }
  TUserFormatScope(const TUserFormatScope&) = delete;
  TUserFormatScope& operator=(const TUserFormatScope&) = delete;

 private:
  TNumberFormat FOld;
};

enum class TFloatFormat {
  General,   // the shortest text with `precision` significant digits; 1E20 for very large numbers
  Exponent,  // 1.50E+003; `digits` is the least number of exponent digits
  Fixed,     // `digits` decimals
  Number,    // Fixed with thousands separators
  Currency   // Number with the currency symbol before it
};

// At most 18 significant digits. NaN and infinities give "NAN", "INF" and "-INF".
QString FormatFloat(double value, TFloatFormat kind, int precision, int digits,
                    const TNumberFormat& format = UserFormat());
// The general format with 15 significant digits.
QString FloatToText(double value, const TNumberFormat& format = UserFormat());

// Nothing unless the whole text, blanks around it aside, is a finite decimal number. Thousands
// separators are not accepted.
std::optional<double> TextToFloat(QStringView text, const TNumberFormat& format = UserFormat());
std::optional<int> TextToInt(QStringView text);

// Rounds halves to the even neighbour: 0.5 gives 0, 1.5 and 2.5 give 2. Throws for a value that no
// 64-bit integer can hold.
std::int64_t RoundEven(double value);
// The same to a number of decimals.
double RoundEvenTo(double value, int decimals);
