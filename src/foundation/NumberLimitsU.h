// The numbers that a field or a row accepts, and what becomes of a typed text outside of them.
#pragma once

#include <QString>
#include <optional>

struct TNumberLimits {
  static constexpr double NoMax = 1e300;  // as Max, of a range without an upper end

  double Min = 0;  // no limits unless it is below Max
  double Max = 0;
  bool Integer = false;

  bool HasRange() const { return Min < Max; }
  double Limited(double value) const;
  // What the text says; nothing for what is no number, or no whole one where only these count.
  // "1.5" is understood beside the user's decimal separator.
  std::optional<double> Read(const QString& text) const;
  // The text that stays when the user is done with it: itself when it is a number within the
  // limits, else the nearest limit, and "0" for what is no number.
  QString Corrected(const QString& text) const;
  QString Describe() const;  // "1 to 100" or "at least 1", for the user; "" without limits
};
