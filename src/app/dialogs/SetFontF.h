// "Set Font": name, size and colour of a font as files store it, "Verdana,9,clWindowText,[]".
#pragma once

#include <QLineEdit>
#include <QString>
#include <optional>

// Nothing when cancelled. Without boxes for them the styles stay as they are.
std::optional<QString> ShowSetFontForm(const QString& font, QWidget* parent,
                                       bool hasStyles = false);

// A font among the options of a dialog. The text of this field is the stored font; with its button
// behind it the user chooses another one.
class TFontField : public QLineEdit {
 public:
  TFontField();
  QWidget* MakeButton();
};
