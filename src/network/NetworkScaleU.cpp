// Zoom and grid of the flowsheet, and the table's orders and filters.
#include <QSet>
#include <algorithm>

#include "network/NetworkIntf.h"
#include "network/PipeGeometryU.h"

namespace {

constexpr int SmallestIcon = 6;
constexpr int SmallestFont = 2;
constexpr int DefaultFontSize = 8;
constexpr int DefaultGrid = 38;
constexpr int SmallestGrid = 2;

int GridOf(int size) {
  return size > 0 ? std::max(size, SmallestGrid) : DefaultGrid;
}

int ScaleOf(int percent) {
  return percent > 0 ? percent : 100;
}

// "Verdana,9,clWindowText,[]" with another size.
QString WithFontSize(const QString& font, int size) {
  const qsizetype nameEnd = font.indexOf(u',');
  if (nameEnd < 0) return font + u',' + QString::number(size);
  const qsizetype sizeEnd = font.indexOf(u',', nameEnd + 1);
  return font.left(nameEnd + 1) + QString::number(size) +
         (sizeEnd < 0 ? QString() : font.mid(sizeEnd));
}

}  // namespace

int ScaledFontSize(int size, int scalePercent) {
  return std::max(size + (scalePercent - 100) / 10, SmallestFont);
}

QSize TNetwork::GetFlowsheetIconSize(int kind) const {
  const QSize size = DefaultNodeSize(kind);
  if (!IsNodeKind(kind)) return size;
  return {std::max(size.width() * FZoom.ScalePercent / 100, SmallestIcon),
          std::max(size.height() * FZoom.ScalePercent / 100, SmallestIcon)};
}

QPoint TNetwork::GetNodeSnapPoints(QPoint center, int iconWidth, int iconHeight) const {
  int x = center.x();
  int y = center.y();
  const auto nearest = [](int value, int step) { return (value + step / 2) / step * step; };
  if (FSnap == TSnapMode::Grid) {
    x = nearest(x, FZoom.GridWidth);
    y = nearest(y, FZoom.GridHeight);
  } else if (FSnap == TSnapMode::Isometric) {
    const int stepX = std::max(FZoom.GridWidth / 2, 1);
    const int stepY = std::max(FZoom.GridHeight / 2, 1);
    x = nearest(x, stepX);
    const int snappedY = nearest(y, stepY);
    // Every second point of the half grid, staggered.
    const bool between = (x / stepX + snappedY / stepY) % 2 != 0;
    y = !between ? snappedY : y < snappedY ? snappedY - stepY : snappedY + stepY;
  }
  x -= iconWidth / 2;
  y -= iconHeight / 2;
  if (x < 1) x = iconWidth / 2;
  if (y < 1) y = iconHeight / 2;
  return {std::min(x, FMaxGridWidth), std::min(y, FMaxGridHeight)};
}

void TNetwork::SetGridProperties(TSnapMode snap, int scalePercent, int gridWidth, int gridHeight,
                                 int maxWidth, int maxHeight) {
  const TFlowsheetZoom before = FZoom;
  FSnap = snap;
  FZoom = {ScaleOf(scalePercent), GridOf(gridWidth), GridOf(gridHeight)};
  FMaxGridWidth = maxWidth;
  FMaxGridHeight = maxHeight;
  if (FZoom.ScalePercent != before.ScalePercent) Rescale(before);
}

void TNetwork::SetScalePercent(int percent) {
  SetGridProperties(FSnap, percent, FZoom.GridWidth, FZoom.GridHeight, FMaxGridWidth,
                    FMaxGridHeight);
}

void TNetwork::Rescale(const TFlowsheetZoom& from) {
  const TViewChange viewChange(FData);
  for (TRow row : FData.Rows()) RescaleElement(PeekRow(row), from);
  for (int pipe : GetPipeNumbers()) RefreshPipeConnectionPoints(Row(pipe));
  UpdateElementVisibility(FVisibility);
}

void TNetwork::RescaleElement(const TElementRow& element, const TFlowsheetZoom& from) {
  const int id = element.Id();
  if (id < 1) return;
  const TElementRect bounds = element.Rect();
  const double ratio = double(FZoom.ScalePercent) / from.ScalePercent;
  if (id > MaxNodeId) {
    element.SetRect({RoundToInt(bounds.X1 * ratio), RoundToInt(bounds.Y1 * ratio),
                     RoundToInt(bounds.X2 * ratio), RoundToInt(bounds.Y2 * ratio)});
    QString font = element.Text(fmTextOriginalFont);
    if (font.isEmpty()) font = "Verdana,9,clWindowText,[]";
    const int size =
        ScaledFontSize(element.Integer(fmTextDefaultFontSize, DefaultFontSize), FZoom.ScalePercent);
    element.SetValue(fmTextFontName, WithFontSize(font, size));
    return;
  }

  const auto factor = [&](int property) {
    const double value = element.Float(property);
    return value > 0 ? value : 1;
  };
  const QSize icon = GetFlowsheetIconSize(element.Kind());
  const int width = RoundToInt(icon.width() * factor(fmComponentXRescaleFactor));
  const int height = RoundToInt(icon.height() * factor(fmComponentYRescaleFactor));
  int x = RoundToInt(bounds.X1 * ratio);
  int y = RoundToInt(bounds.Y1 * ratio);
  if (FSnap != TSnapMode::None) {
    // The centre keeps its place on the grid or between its points, and the icon on the flowsheet.
    const int part = FSnap == TSnapMode::Isometric ? 2 : 1;
    const auto place = [&](int center, int oldGrid, int newGrid, int size) {
      const double cells = double(center) / std::max(oldGrid / part, 1);
      const int corner = RoundToInt(cells * std::max(newGrid / part, 1)) - size / 2;
      return corner < 1 ? size / 2 : corner;
    };
    const QPoint center = bounds.Center();
    x = place(center.x(), from.GridWidth, FZoom.GridWidth, width);
    y = place(center.y(), from.GridHeight, FZoom.GridHeight, height);
  }
  element.SetRect({x, y, x + width, y + height});
}

void TNetwork::AdoptRestoredBounds(const QVector<int>& ids, const TFlowsheetZoom& zoom) {
  // Pipes meet their nodes anew also at the same zoom: others in between may have moved the nodes
  // by their rounding.
  QSet<int> pipes;
  for (int id : ids) {
    if (id < 0) {
      pipes.insert(id);
      continue;
    }
    if (zoom.ScalePercent != FZoom.ScalePercent) RescaleElement(Row(id), zoom);
    for (int pipe : GetAttachedPipeNumbers(id)) pipes.insert(pipe);
  }
  for (int pipe : pipes) RefreshPipeConnectionPoints(Row(pipe));
}

TFlowsheetExtents TNetwork::GetFlowsheetExtents() const {
  TFlowsheetExtents extents{FlowsheetBounds, {}};
  TElementRect& all = extents.Elements;
  bool isFirst = true;
  for (TRow row : FData.Rows()) {
    const TElementRow element = PeekRow(row);
    if (element.Id() < 1) continue;
    const TElementRect bounds = element.Rect();
    if (isFirst) all = bounds;
    isFirst = false;
    all = {std::min(all.X1, bounds.X1), std::min(all.Y1, bounds.Y1), std::max(all.X2, bounds.X2),
           std::max(all.Y2, bounds.Y2)};
  }
  // The first grid line from 0 on that is not before the value.
  const auto gridLine = [](int value, int grid) {
    return value <= 0 ? 0 : int((qint64(value) + grid - 1) / grid * grid);
  };
  extents.Grid = {gridLine(all.X1 - FZoom.GridWidth, FZoom.GridWidth),
                  gridLine(all.Y1 - FZoom.GridHeight, FZoom.GridHeight),
                  gridLine(all.X2, FZoom.GridWidth), gridLine(all.Y2, FZoom.GridHeight)};
  all.X1 = std::max(all.X1, 0);
  all.Y1 = std::max(all.Y1, 0);
  return extents;
}

// --- Order and filter

void TNetwork::SortBy(TNetworkSortOrder order) {
  FData.SetIndexFieldNames(order == TNetworkSortOrder::soNumber ? QStringLiteral("ComponentNumber")
                           : order == TNetworkSortOrder::soDescription ? QStringLiteral("M1")
                                                                       : QStringLiteral("I2;I3"));
}

void TNetwork::ApplyFilterState(TFilterState state) {
  const auto textOf = [state] {
    switch (state) {
      case TFilterState::fsNodes:
        return "(ComponentNumber > 0) and (ComponentNumber < 20000)";
      case TFilterState::fsPipes:
        return "ComponentNumber < 0";
      case TFilterState::fsText:
        return "(ComponentNumber > 19999) and (ComponentNumber < 30000)";
      case TFilterState::fsSelectedPipes:
        return "(ComponentNumber < 0) and ((Selected = True) or (InternallySelected = True))";
      case TFilterState::fsSelectedElements:
        return "Selected = True";
      case TFilterState::fsPositiveElements:
        return "ComponentNumber > 0";
      case TFilterState::fsPositiveSelectedElements:
        return "(ComponentNumber > 0) and (Selected = True)";
      case TFilterState::fsVisibleNodes:
        return "ElementVisibility = 2";
      case TFilterState::fsVisiblePipes:
        return "ElementVisibility = 1";
      case TFilterState::fsVisibleTexts:
        return "ElementVisibility = 3";
      case TFilterState::fsVisibleElements:
        return "ElementVisibility > 0";
      case TFilterState::fsNone:
        break;
    }
    return "";
  };
  const QString text = QString::fromLatin1(textOf());
  if (text.isEmpty() && !FData.Filtered()) return;
  FData.SetFilter(text);
  FData.SetFiltered(!text.isEmpty());
}
