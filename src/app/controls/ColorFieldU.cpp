/*
 * A button that paints its colour as a swatch on its icon, and calls OnChosen after the user picks
 * a colour but not when SetColor is called from outside.
 */
#include "app/controls/ColorFieldU.h"

#include <QColorDialog>
#include <QPainter>

#include "app/controls/LookU.h"

TColorField::TColorField(QWidget* parent) : QPushButton(parent) {
  setFixedWidth(Look::NumberFieldWidth);
  setAutoDefault(false);
  setIconSize({Look::NumberFieldWidth - 20, 12});
  SetColor(ColorBlack);
  connect(this, &QPushButton::clicked, this, [this] { Choose(); });
}

void TColorField::SetColor(TColor color) {
  FColor = color;
  // Made in device pixels, so twice as wide and high on a 200 % screen; with the ratio set, the
  // frame below is still measured in logical ones.
  QPixmap swatch(iconSize() * devicePixelRatioF());
  swatch.setDevicePixelRatio(devicePixelRatioF());
  swatch.fill(ToQColor(color));
  QPainter painter(&swatch);
  painter.setPen(Look::Outline);
  painter.drawRect(0, 0, iconSize().width() - 1, iconSize().height() - 1);
  painter.end();
  setIcon(swatch);
}

void TColorField::Choose() {
  const QColor color = QColorDialog::getColor(ToQColor(FColor), window());
  // The colour is invalid when the user cancels.
  if (!color.isValid()) return;
  SetColor(FromQColor(color));
  if (OnChosen) OnChosen();
}
