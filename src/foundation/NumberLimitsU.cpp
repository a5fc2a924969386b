#include "foundation/NumberLimitsU.h"

#include <algorithm>

#include "foundation/TextsU.h"
#include "platform/ErrorU.h"
#include "platform/NumberFormatU.h"

double TNumberLimits::Limited(double value) const {
  if (!HasRange()) return value;
  if (Max >= NoMax) return std::max(value, Min);
  if (!Integer) return std::clamp(value, Min, Max);
  return std::clamp(value, static_cast<double>(RoundEven(Min)),
                    static_cast<double>(RoundEven(Max)));
}

std::optional<double> TNumberLimits::Read(const QString& text) const {
  if (Integer) return TextToInt(text);
  const auto number = TextToFloat(text);
  return number ? number : TextToFloat(text, DotFormat());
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
