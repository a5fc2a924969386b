// A flat button with an icon; its hint says what it does.
#pragma once

#include <QIcon>
#include <QToolButton>

inline QToolButton* MakeIconButton(const QString& icon, const QString& hint) {
  auto* button = new QToolButton;
  button->setIcon(QIcon::fromTheme(icon));
  button->setIconSize({16, 16});
  button->setAutoRaise(true);
  button->setToolTip(hint);
  return button;
}
