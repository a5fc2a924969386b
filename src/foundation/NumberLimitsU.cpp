#include "foundation/NumberLimitsU.h"

#include <QRegularExpression>
#include <algorithm>

#include "foundation/TextsU.h"
#include "platform/ErrorU.h"
#include "platform/NumberFormatU.h"

QString CleanNumber(const QString& text, bool isWhole) {
  static const QRegularExpression grouped(
      "^([+-]?[1-9]\\d{0,2})([.,' \\x{A0}\\x{2019}\\x{202F}])"
      "(\\d{3}(?:\\2\\d{3})*)(?:(?!\\2)([.,]\\d*))?$");
  const QChar point = UserFormat().DecimalSeparator;
  QString plain = text.trimmed().replace(QChar(0x2212), u'-');  // the minus of printed texts
  if (const auto match = grouped.match(plain); match.hasMatch()) {
    const QChar separator = match.captured(2)[0];
    const QString groups = match.captured(3), decimals = match.captured(4);
    // A single sign may mean either. Where "," stands before the decimals, "." does so, too.
    const bool isDecimal = groups.size() == 3 && decimals.isEmpty() && !isWhole &&
                           (separator == point || (separator == u'.' && point == u','));
    if (!isDecimal) plain = match.captured(1) + QString(groups).remove(separator) + decimals;
  }
  if (plain.count(u'.') + plain.count(u',') != 1) return plain;
  return plain.replace(u'.', point).replace(u',', point);
}

double TNumberLimits::Limited(double value) const {
  if (!HasRange()) return value;
  if (Max >= NoMax) return std::max(value, Min);
  if (!Integer) return std::clamp(value, Min, Max);
  return std::clamp(value, static_cast<double>(RoundEven(Min)),
                    static_cast<double>(RoundEven(Max)));
}

std::optional<double> TNumberLimits::Read(const QString& text) const {
  const QString plain = CleanNumber(text, Integer);
  if (Integer) return TextToInt(plain);
  return TextToFloat(plain);
}

QString TNumberLimits::Corrected(const QString& text) const {
  const auto number = Read(text);
  if (!number) return "0";
  const double limited = Limited(*number);
  return limited == *number ? text : FloatToText(limited);
}

QString TNumberLimits::Describe() const {
  if (!HasRange()) return {};
  if (Max >= NoMax)
    return TError::Format(Text("_NumberAtLeast", "at least %1"), {FloatToText(Min)});
  return TError::Format(Text("_NumberRange", "%1 to %2"),
                        {FloatToText(Limited(Min)), FloatToText(Limited(Max))});
}
