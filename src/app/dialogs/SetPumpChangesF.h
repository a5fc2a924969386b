// "Set Booster Changes": impeller and speed of a pump, fan or compressor, as far as its model
// allows.
#pragma once

#include <QString>
#include <optional>

class QWidget;

struct TBoosterSettings {
  double Impeller = 0;  // in the unit of the model
  double Speed = 0;     // rpm
  bool operator==(const TBoosterSettings&) const = default;
};
// Nothing when cancelled, or when the databases do not know the model, which the user is told.
std::optional<TBoosterSettings> ShowSetPumpChangesForm(int kind, const QString& model,
                                                       const TBoosterSettings& present,
                                                       QWidget* parent);
