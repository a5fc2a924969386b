// "Component Defaults": the inputs that new elements of each kind start with, and the icons of the
// kinds.
#pragma once

class QWidget;

struct TDefaultsResult {
  bool Confirmed = false;     // the set in use has the new defaults, and its file, too
  bool IconsChanged = false;  // they are stored also when the rest was cancelled
};
TDefaultsResult ShowComponentDefaultsForm(QWidget* parent);
