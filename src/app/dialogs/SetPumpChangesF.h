// "Set Booster Changes": impeller and speed of a pump, fan or compressor, as far as its model
// allows.
#pragma once

#include <QByteArray>
#include <optional>

class QWidget;

struct TBoosterSettings {
  double Impeller = 0;  // in the unit of the model
  double Speed = 0;     // rpm
  bool StartsAtSpeed = false;
};
// What the user set, be it to the present value; the rest was not touched.
struct TBoosterChanges {
  std::optional<double> Impeller, Speed;
  bool operator==(const TBoosterChanges&) const = default;
};
// The data are those of the model. Nothing when cancelled, or without data, which the user is told.
std::optional<TBoosterChanges> ShowSetPumpChangesForm(int kind, const QByteArray& data,
                                                      const TBoosterSettings& present,
                                                      QWidget* parent);
