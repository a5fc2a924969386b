// "Set Text and Text Properties": the lines of a text on the flowsheet and their font.
#pragma once

#include <QString>
#include <optional>

class QWidget;

struct TTextChoice {
  QString Text;
  QString Font;  // at 100 %
  bool operator==(const TTextChoice&) const = default;
};
std::optional<TTextChoice> ShowSetTextForm(const TTextChoice& present, QWidget* parent);
// A default text, which has no font of its own.
std::optional<QString> ShowSetTextDefaultsForm(const QString& text, QWidget* parent);
