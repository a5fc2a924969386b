// A colour of a dialog: a button that shows it and lets the user choose another one.
#pragma once

#include <QPushButton>
#include <functional>

#include "platform/ColorsU.h"

class TColorField : public QPushButton {
 public:
  explicit TColorField(QWidget* parent = nullptr);

  // Kept as it was given, also where it stands for one of the desktop.
  TColor Color() const { return FColor; }
  void SetColor(TColor color);
  std::function<void()> OnChosen;  // by the user

 private:
  void Choose();

  TColor FColor = ColorBlack;
};
