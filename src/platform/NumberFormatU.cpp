#include "platform/NumberFormatU.h"

#include <QLocale>
#include <charconv>
#include <cmath>
#include <cstdlib>

#include "platform/ErrorU.h"

namespace {

TNumberFormat& CurrentFormat() {
  static TNumberFormat format;
  return format;
}

struct TDigits {
  QString Text;      // the significant digits, the first not 0 unless the value is 0
  int Exponent = 0;  // of the first digit
};

// The value's absolute, rounded to `count` significant digits.
TDigits SignificantDigits(double value, int count) {
  const QString text = QString::number(std::abs(value), 'e', count - 1);
  const qsizetype e = text.indexOf(u'e');
  TDigits result;
  result.Text = text.left(e).remove(u'.');
  result.Exponent = text.mid(e + 1).toInt();
  return result;
}

QString ExponentText(int exponent, int digits, bool plus) {
  QString result = exponent < 0 ? "E-" : plus ? "E+" : "E";
  return result + QString::number(std::abs(exponent)).rightJustified(digits, u'0');
}

QString GeneralText(double value, int precision, int digits, QChar point) {
  TDigits number = SignificantDigits(value, precision);
  while (number.Text.size() > 1 && number.Text.endsWith(u'0')) number.Text.chop(1);
  if (number.Text == "0") return "0";
  if (number.Exponent >= precision || std::abs(value) < 0.00001) {
    QString result = number.Text.left(1);
    if (number.Text.size() > 1) result += point + number.Text.mid(1);
    return result + ExponentText(number.Exponent, digits, false);
  }
  if (number.Exponent < 0)
    return QString("0") + point + QString(-number.Exponent - 1, u'0') + number.Text;
  const int whole = number.Exponent + 1;
  if (number.Text.size() <= whole) return number.Text.leftJustified(whole, u'0');
  return number.Text.left(whole) + point + number.Text.mid(whole);
}

QString FixedText(double value, int digits, const TNumberFormat& format, bool thousands) {
  QString text = QString::number(std::abs(value), 'f', digits);
  const qsizetype dot = text.indexOf(u'.');
  qsizetype whole = dot < 0 ? text.size() : dot;
  if (dot >= 0) text[dot] = format.DecimalSeparator;
  if (thousands && !format.ThousandSeparator.isNull())
    for (whole -= 3; whole > 0; whole -= 3) text.insert(whole, format.ThousandSeparator);
  return text;
}

bool HasDigitOtherThanZero(const QString& text) {
  for (const QChar c : text)
    if (c >= u'1' && c <= u'9') return true;
  return false;
}

}  // namespace

const TNumberFormat& DotFormat() {
  static const TNumberFormat format;
  return format;
}

const TNumberFormat& UserFormat() {
  return CurrentFormat();
}

void SetUserFormat(const TNumberFormat& format) {
  CurrentFormat() = format;
}

TNumberFormat SystemNumberFormat() {
  const QLocale locale = QLocale::system();
  TNumberFormat format;
  if (!locale.decimalPoint().isEmpty()) format.DecimalSeparator = locale.decimalPoint().at(0);
  format.ThousandSeparator =
      locale.groupSeparator().isEmpty() ? QChar() : locale.groupSeparator().at(0);
  if (format.DecimalSeparator == format.ListSeparator) format.ListSeparator = u';';
  format.CurrencySymbol = locale.currencySymbol();
  format.ShortDate = locale.dateFormat(QLocale::ShortFormat);
  format.LongTime = "HH:mm:ss";
  return format;
}

QString FormatFloat(double value, TFloatFormat kind, int precision, int digits,
                    const TNumberFormat& format) {
  if (std::isnan(value)) return "NAN";
  if (std::isinf(value)) return value < 0 ? "-INF" : "INF";
  precision = std::clamp(precision, 1, 18);
  QString text;
  switch (kind) {
    case TFloatFormat::General:
      text = GeneralText(value, precision, std::clamp(digits, 0, 4), format.DecimalSeparator);
      break;
    case TFloatFormat::Exponent: {
      const TDigits number = SignificantDigits(value, precision);
      text = number.Text.left(1);
      if (precision > 1) text += format.DecimalSeparator + number.Text.mid(1);
      text += ExponentText(number.Exponent, std::clamp(digits, 0, 4), true);
      break;
    }
    default:
      digits = std::clamp(digits, 0, 18);
      // Numbers too long for the precision are shown in the general form, with the digits that mean
      // something.
      if (std::abs(value) >= 1e18) {
        text = GeneralText(value, std::min(precision, 15), 0, format.DecimalSeparator);
      } else {
        text = FixedText(value, digits, format, kind != TFloatFormat::Fixed);
      }
      if (kind == TFloatFormat::Currency) text.prepend(format.CurrencySymbol);
  }
  return value < 0 && HasDigitOtherThanZero(text) ? u'-' + text : text;
}

QString FloatToText(double value, const TNumberFormat& format) {
  return FormatFloat(value, TFloatFormat::General, 15, 0, format);
}

std::optional<double> TextToFloat(QStringView text, const TNumberFormat& format) {
  text = text.trimmed();
  if (!text.isEmpty() && text.front() == u'+') {
    text = text.mid(1);
    if (!text.isEmpty() && text.front() == u'-') return std::nullopt;
  }
  QByteArray plain;
  plain.reserve(text.size());
  bool digits = false;
  for (const QChar c : text) {
    if (c == format.DecimalSeparator) {
      plain += '.';
      continue;
    }
    const char ascii = c.unicode() < 128 ? static_cast<char>(c.unicode()) : '\0';
    const bool digit = ascii >= '0' && ascii <= '9';
    // Letters other than the exponent's would let through "inf", "nan" and hexadecimal numbers.
    if (!digit && ascii != '-' && ascii != '+' && ascii != 'e' && ascii != 'E') return std::nullopt;
    digits = digits || digit;
    plain += ascii;
  }
  if (!digits) return std::nullopt;
  double value = 0;
  const char* end = plain.constData() + plain.size();
  const auto [stop, error] = std::from_chars(plain.constData(), end, value);
  if (stop != end) return std::nullopt;
  if (error == std::errc::result_out_of_range) {
    // Too small reads as 0, too large is no number. from_chars does not say which it was.
    return std::abs(std::strtod(plain.constData(), nullptr)) < 1 ? std::optional(0.0)
                                                                 : std::nullopt;
  }
  if (error != std::errc() || !std::isfinite(value)) return std::nullopt;
  return value;
}

std::optional<int> TextToInt(QStringView text) {
  bool ok = false;
  const int value = text.trimmed().toInt(&ok);
  return ok ? std::optional(value) : std::nullopt;
}

std::int64_t RoundEven(double value) {
  // std::nearbyint follows the processor's rounding mode, which nobody here changes.
  const double rounded = std::nearbyint(value);
  if (!(std::abs(rounded) < 9.2e18))
    throw TError("_ErrNumberRange", "%1 is outside the range of whole numbers.",
                 {FloatToText(value, DotFormat())});
  return static_cast<std::int64_t>(rounded);
}

double RoundEvenTo(double value, int decimals) {
  const double factor = std::pow(10.0, decimals);
  const double result = std::nearbyint(value * factor) / factor;
  return std::isfinite(result) ? result : value;
}
