#include "app/flowsheet/FlowsheetCursorsU.h"

#include <QGuiApplication>
#include <QIcon>
#include <QPainter>
#include <QPainterPath>
#include <map>

#include "datastore/PaletteU.h"
#include "foundation/ElementKindsU.h"
#include "program/AppObjectsU.h"

namespace {

constexpr int CursorSize = 32;
constexpr QRectF PicturePlace(13, 13, 18, 18);

// The element kind whose picture a cursor carries, else a common icon.
struct TCursorPicture {
  int Number;
  int Kind;
  const char* Icon;
};
constexpr TCursorPicture Pictures[] = {
    {fcPipe, ekSteelPipe, nullptr},
    {fcBoundary, ekKnownPressure, nullptr},
    {fcJunction, ekTee, nullptr},
    {fcBooster, ekPump, nullptr},
    {fcValve, ekGateValve, nullptr},
    {fcController, ekFlowControlValve, nullptr},
    {fcCheckValve, ekSwingCheckValve, nullptr},
    {fcResistance, ekGenericK, nullptr},
    {fcSizeChange, ekReducer, nullptr},
    {fcReliefValve, ekReliefValve, nullptr},
    {fcHeatExchanger, ekShellAndTubeExchanger, nullptr},
    {fcAutoSelect, 0, "edit-select"},
    {fcSplitPipe, 0, "edit-cut"},
    {fcText, 0, "draw-text"},
    {fcPan, 0, "transform-move"},
    {fcPaste, 0, "edit-paste"},
    {fcConnect, 0, "network-connect"},
    {fcInsertTemplate, 0, "list-add"},
    {fcGraphicObject, 0, "draw-rectangle"},
};

QPainterPath Arrow() {
  QPainterPath arrow;
  arrow.moveTo(0.5, 0.5);
  for (const QPointF point :
       {QPointF(0.5, 15.5), {4.2, 12}, {6.6, 17.5}, {9, 16.4}, {6.7, 11}, {11.5, 11}})
    arrow.lineTo(point);
  arrow.closeSubpath();
  return arrow;
}

void DrawPicture(QPainter& painter, const TCursorPicture& picture) {
  if (picture.Kind == 0) {
    QIcon::fromTheme(QLatin1String(picture.Icon)).paint(&painter, PicturePlace.toRect());
    return;
  }
  const TPicture icon = AppRDBDatabase().Palette().GetMetaFile(picture.Kind);
  if (icon.IsEmpty()) return;
  QSizeF size = icon.Size();
  size.scale(PicturePlace.size(), Qt::KeepAspectRatio);
  QRectF place({}, size);
  place.moveCenter(PicturePlace.center());
  icon.Draw(painter, place);
}

QCursor Compose(const TCursorPicture& picture) {
  const double fineness = qGuiApp->devicePixelRatio();
  QPixmap pixmap((QSizeF(CursorSize, CursorSize) * fineness).toSize());
  pixmap.setDevicePixelRatio(fineness);
  pixmap.fill(Qt::transparent);
  QPainter painter(&pixmap);
  painter.setRenderHint(QPainter::Antialiasing);
  painter.setPen(QPen(Qt::black, 1));
  painter.setBrush(Qt::white);
  painter.drawPath(Arrow());
  DrawPicture(painter, picture);
  painter.end();
  return QCursor(pixmap, 0, 0);
}

}  // namespace

QCursor FlowsheetCursor(int number) {
  static std::map<int, QCursor> cursors;
  if (const auto found = cursors.find(number); found != cursors.end()) return found->second;
  for (const TCursorPicture& picture : Pictures)
    if (picture.Number == number) return cursors.emplace(number, Compose(picture)).first->second;
  return Qt::ArrowCursor;
}

QCursor PlacingCursor(int kind) {
  if (IsPipeKind(kind)) return FlowsheetCursor(fcPipe);
  return FlowsheetCursor(kind == ekUserDefined ? int(fcResistance) : ElementGroup(kind));
}
