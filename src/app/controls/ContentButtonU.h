// A button within the content of a dialog, such as "Font...". With the focus on it, Return still
// means OK.
#pragma once

#include <QPushButton>

inline QPushButton* MakeContentButton(const QString& caption) {
  auto* button = new QPushButton(caption);
  button->setAutoDefault(false);
  return button;
}
