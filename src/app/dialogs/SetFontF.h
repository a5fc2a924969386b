// "Set Font": name, size and colour of a font as files store it, "Verdana,9,clWindowText,[]".
#pragma once

#include <QLineEdit>
#include <QString>
#include <optional>

// Nothing when cancelled. Without boxes for them the styles stay as they are.
std::optional<QString> ShowSetFontForm(const QString& font, QWidget* parent,
                                       bool hasStyles = false);

// A font among the options of a dialog, as the user reads it. Options are bound to the stored one;
// with the button behind the field the user chooses another.
class TFontField : public QLineEdit {
 public:
  TFontField();
  QLineEdit& Stored() { return *FStored; }
  QWidget* MakeButton();

 private:
  QLineEdit* FStored;  // never shown
};
