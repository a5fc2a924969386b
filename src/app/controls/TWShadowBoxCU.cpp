#include "app/controls/TWShadowBoxCU.h"

#include <QPainter>
#include <algorithm>

#include "app/controls/LookU.h"

TTWShadowBox::TTWShadowBox(QWidget* parent)
    : QFrame(parent), FBrush(Look::DialogPanel), FPen(Look::Outline), FShadowColor(Look::Outline) {
  UpdateMargins();
}

void TTWShadowBox::SetBrush(const QBrush& brush) {
  FBrush = brush;
  update();
}

void TTWShadowBox::SetPen(const QPen& pen) {
  FPen = pen;
  UpdateMargins();
  update();
}

void TTWShadowBox::SetShadowColor(const QColor& color) {
  FShadowColor = color;
  update();
}

void TTWShadowBox::SetShadowWidth(int width) {
  FShadowWidth = std::max(width, 0);
  UpdateMargins();
  update();
}

void TTWShadowBox::UpdateMargins() {
  const int line = FPen.style() == Qt::NoPen ? 0 : FPen.width();
  setContentsMargins(line, line, line + FShadowWidth, line + FShadowWidth);
}

void TTWShadowBox::paintEvent(QPaintEvent*) {
  QPainter painter(this);
  const int shadow = FShadowWidth;
  const QRect box = rect().adjusted(0, 0, -shadow, -shadow);
  // The shadow begins a little behind the corner, as if the box lay above the window.
  painter.fillRect(2 * shadow, box.height(), box.width() - 2 * shadow, shadow, FShadowColor);
  painter.fillRect(box.width(), 2 * shadow, shadow, height() - 2 * shadow, FShadowColor);

  const int line = FPen.style() == Qt::NoPen ? 0 : FPen.width();
  if (line > 0) painter.fillRect(box, FPen.brush());
  painter.fillRect(box.adjusted(line, line, -line, -line), FBrush);
}
