#include "app/flowsheet/FlyByU.h"

#include <QPainter>
#include <algorithm>

#include "app/controls/LookU.h"
#include "foundation/TextsU.h"

namespace {

constexpr int PointerGap = 10;
constexpr int CellMargin = 4;

}  // namespace

TRVFlyBy::TRVFlyBy(QWidget* parent) : QWidget(parent), FColor(Look::PropertyBox) {
  setAttribute(Qt::WA_TransparentForMouseEvents);
  hide();
}

void TRVFlyBy::SetColor(const QColor& color, bool isTransparent) {
  // What lies below shines through, and the text can still be read.
  constexpr int veil = 225;
  FColor = color;
  if (isTransparent) FColor.setAlpha(veil);
  update();
}

int TRVFlyBy::WidthOf(const QString& text) const {
  return fontMetrics().horizontalAdvance(text) + 2 * CellMargin;
}

void TRVFlyBy::ShowRows(const QVector<TFlyByRow>& rows, QPoint beside, int alignment) {
  FRows = rows;
  if (rows.isEmpty()) {
    hide();
    return;
  }
  FNameWidth = std::max(FNameWidth, WidthOf(Text("_FlyByProperty", "Property")));
  FValueWidth = std::max(FValueWidth, WidthOf(Text("_FlyByValue", "Value")));
  for (const TFlyByRow& row : rows) {
    FNameWidth = std::max(FNameWidth, WidthOf(row.Name));
    FValueWidth = std::max(FValueWidth, WidthOf(row.Value));
  }
  const int rowHeight = Look::GridRow(fontMetrics());
  resize(FNameWidth + FValueWidth + 1, rowHeight * int(rows.size() + 1) + 1);

  enum { AboveLeft, AboveRight, BelowLeft };
  const bool isLeft = alignment == AboveLeft || alignment == BelowLeft;
  const bool isAbove = alignment == AboveLeft || alignment == AboveRight;
  QPoint corner(isLeft ? beside.x() - width() - PointerGap : beside.x() + PointerGap,
                isAbove ? beside.y() - height() - PointerGap : beside.y() + PointerGap);
  // At the edge it stays in sight.
  const QSize room = parentWidget()->size() - size();
  corner.setX(std::clamp(corner.x(), 0, std::max(0, room.width())));
  corner.setY(std::clamp(corner.y(), 0, std::max(0, room.height())));
  move(corner);
  update();
  show();
}

void TRVFlyBy::paintEvent(QPaintEvent*) {
  QPainter painter(this);
  painter.fillRect(rect(), FColor);
  const int rowHeight = Look::GridRow(fontMetrics());
  painter.fillRect(0, 0, width(), rowHeight, Look::PropertyBox);
  painter.setPen(Look::Outline);
  painter.drawRect(rect().adjusted(0, 0, -1, -1));
  painter.drawLine(FNameWidth, 0, FNameWidth, height() - 1);
  for (int y = rowHeight; y < height() - 1; y += rowHeight) painter.drawLine(0, y, width() - 1, y);

  const QColor text = palette().color(QPalette::ToolTipText);
  painter.setPen(text);
  int y = 0;
  const auto draw = [&](const QString& name, const QString& value) {
    const int flags = Qt::AlignLeft | Qt::AlignVCenter | Qt::TextSingleLine;
    painter.drawText(CellMargin, y, FNameWidth, rowHeight, flags, name);
    painter.drawText(FNameWidth + CellMargin, y, FValueWidth, rowHeight, flags, value);
    y += rowHeight;
  };
  draw(Text("_FlyByProperty", "Property"), Text("_FlyByValue", "Value"));
  for (const TFlyByRow& row : FRows) {
    painter.setPen(row.IsOld ? QColor(Look::Muted) : text);
    draw(row.Name, row.Value);
  }
}
