// Finding, selecting and moving elements on the flowsheet.
#include <QRegion>
#include <QSet>
#include <algorithm>
#include <climits>

#include "network/ElementValuesU.h"
#include "network/Flowsheet.Graphic.Node.h"
#include "network/NetworkIntf.h"
#include "network/PipeGeometryU.h"

namespace {

constexpr int LongestRegion = 500;
constexpr int DefaultTextBoxWidth = 145;

QPoint Start(const TElementRow& pipe) {
  return {pipe.Integer(fmX1), pipe.Integer(fmY1)};
}

QPoint End(const TElementRow& pipe) {
  return {pipe.Integer(fmX2), pipe.Integer(fmY2)};
}

bool IsHit(const TElementRow& element, QPoint point) {
  return element.Id() < 0 ? IsOnPipe(Start(element), End(element), point)
                          : element.Rect().Contains(point);
}

}  // namespace

// --- Finding

int TNetwork::LocateElement(const TElementLocator& locator) const {
  if (const int* id = std::get_if<int>(&locator)) return *id != 0 && Peek(*id) ? *id : 0;
  if (const QPoint* point = std::get_if<QPoint>(&locator)) {
    for (int id : ElementIds(INT_MIN, INT_MAX))
      if (IsHit(Peek(id), *point)) return id;
    return FData.PipeBetween(point->x(), point->y());
  }
  const QString& name = std::get<QString>(locator);
  if (name.isEmpty()) return 0;
  for (TRow row : FData.Rows())
    if (PeekRow(row).Text(fmUniqueName) == name) return PeekRow(row).Id();
  return 0;
}

TElementRow TNetwork::GetElementByUniqueName(const QString& name) {
  for (TRow row : FData.Rows()) {
    const TElementRow element = PeekRow(row);
    if (!name.isEmpty() && element.Id() != 0 &&
        element.Text(fmUniqueName).compare(name, Qt::CaseInsensitive) == 0)
      return EditRow(element.Id());
  }
  return {};
}

TElementHit TNetwork::isElementById(int id) const {
  const TElementRow element = Peek(id);
  if (!element) return {};
  return {ClassifyElementId(id), id, element.Kind()};
}

int TNetwork::GetPipeByPosition(QPoint point, int ignorePipe) const {
  for (int id : GetPipeNumbers())
    if (id != ignorePipe && IsHit(Peek(id), point)) return id;
  return 0;
}

int TNetwork::GetNodeByPosition(QPoint point, int ignoreNode) const {
  for (int id : ElementIds(1, INT_MAX))
    if (id != ignoreNode && IsHit(Peek(id), point)) return id;
  return 0;
}

TElementHit TNetwork::isElementByPosition(QPoint point, int ignoreNode,
                                          bool hasPipePrecedence) const {
  const auto findNode = [&] {
    for (int id : GetNodeNumbers())
      if (id != ignoreNode && IsNodeKind(Peek(id).Kind()) && IsHit(Peek(id), point)) return id;
    return 0;
  };
  int id = hasPipePrecedence ? GetPipeByPosition(point) : findNode();
  if (id == 0) id = hasPipePrecedence ? findNode() : GetPipeByPosition(point);
  if (id == 0) {
    const std::vector<TGraphNode>& items = FGraphicItems->Items;
    const auto item = std::find_if(items.rbegin(), items.rend(), [&](const TGraphNode& drawn) {
      return drawn.Id != ignoreNode && Peek(drawn.Id).Rect().Contains(point);
    });
    if (item != items.rend()) id = item->Id;
  }
  return isElementById(id);
}

// --- Selecting

void TNetwork::SetSelected(const TElementRow& row, bool selected) {
  if (row.Boolean(fmSelected) == selected) return;
  row.SetValue(fmSelected, selected);
  if (selected)
    FSelectionOrder[row.Id()] = ++FSelections;
  else
    FSelectionOrder.remove(row.Id());
}

void TNetwork::UpdateElementSelectionStatus(int id, TSelectAction action) {
  const TElementRow row = Row(id);
  if (!row || action == TSelectAction::Keep) return;
  const TViewChange viewChange(FData);
  SetSelected(row, action == TSelectAction::Toggle ? !row.Boolean(fmSelected)
                                                   : action == TSelectAction::Select);
}

bool TNetwork::isElementSelectedById(int id) const {
  return Peek(id).Boolean(fmSelected);
}

int TNetwork::SelectedCount() const {
  int count = 0;
  for (TRow row : FData.Rows())
    if (PeekRow(row).Boolean(fmSelected)) ++count;
  return count;
}

TSelectedElementsArray TNetwork::GetSelected() const {
  TSelectedElementsArray elements;
  for (int id : GetSelectedElementNumbers()) {
    const TElementRow element = Peek(id);
    if (element.Kind() != 0) elements.append({id, element.Kind(), element.Rect()});
  }
  std::stable_sort(elements.begin(), elements.end(), [this](const auto& a, const auto& b) {
    return FSelectionOrder.value(a.Id) < FSelectionOrder.value(b.Id);
  });
  return elements;
}

void TNetwork::ClearSelections() {
  const TViewChange viewChange(FData);
  for (TRow row : FData.Rows())
    if (PeekRow(row).Boolean(fmSelected)) PeekRow(row).SetValue(fmSelected, false);
  FSelectionOrder.clear();
  FSelections = 0;
}

void TNetwork::SelectRange(int first, int last) {
  const TViewChange viewChange(FData);
  ClearSelections();
  for (int id : ElementIds(first, last)) SetSelected(Row(id), true);
}

int TNetwork::SelectArea(const TElementRect& area, bool showingText, int selectionKind) {
  const TViewChange viewChange(FData);
  ClearSelections();
  const auto isCornerInside = [&](int x, int y) {
    return area.X1 <= x && x <= area.X2 && area.Y1 <= y && y <= area.Y2;
  };
  int count = 0;
  for (int id : ElementIds(INT_MIN, INT_MAX)) {
    const TElementRow element = Row(id);
    const TElementRect bounds = element.Rect();
    if (id < 0 ? !IsPipeInArea(Start(element), End(element), area)
               : !isCornerInside(bounds.X1, bounds.Y1) && !isCornerInside(bounds.X2, bounds.Y2))
      continue;
    ++count;
    const int kind = element.Kind();
    const bool wanted = selectionKind == 0 || (selectionKind == 1 && IsNodeKind(kind)) ||
                        (selectionKind == 2 && IsPipeKind(kind));
    if (wanted && (showingText || kind != ekText)) SetSelected(element, true);
  }
  return count;
}

void TNetwork::SelectRegion(const QPolygon& region, bool showingText) {
  const TViewChange viewChange(FData);
  ClearSelections();
  if (region.size() >= LongestRegion) return;
  const QRegion inside(region, Qt::WindingFill);
  for (int id : ElementIds(INT_MIN, INT_MAX)) {
    const TElementRow element = Row(id);
    const TElementRect bounds = element.Rect();
    const bool hit = id < 0 ? inside.contains(Start(element)) || inside.contains(End(element))
                            : inside.intersects(ToQRect(bounds));
    if (hit && (showingText || element.Kind() != ekText)) SetSelected(element, true);
  }
}

// --- Lists

QVector<int> TNetwork::GetElementKinds() const {
  QVector<int> kinds;
  QSet<int> known;
  for (int id : ElementIds(INT_MIN, INT_MAX)) {
    const int kind = Peek(id).Kind();
    if (known.contains(kind)) continue;
    known.insert(kind);
    kinds.append(kind);
  }
  return kinds;
}

QVector<int> TNetwork::GetElementNumbers(int kind) const {
  QVector<int> ids = ElementIds(INT_MIN, INT_MAX);
  if (kind != 0) ids.removeIf([&](int id) { return Peek(id).Kind() != kind; });
  return ids;
}

QVector<int> TNetwork::GetSelectedElementNumbers(int kind) const {
  QVector<int> ids;
  for (TRow row : FData.Rows()) {
    const TElementRow element = PeekRow(row);
    const int id = element.Id();
    if (id != 0 && element.Boolean(fmSelected) && (kind == 0 || element.Kind() == kind))
      ids.append(id);
  }
  std::sort(ids.begin(), ids.end());
  return ids;
}

QVector<int> TNetwork::GetSelectedKinds() const {
  QVector<int> kinds;
  for (const TSelectedElement& element : GetSelected())
    if (!kinds.contains(element.Kind)) kinds.append(element.Kind);
  return kinds;
}

QVector<int> TNetwork::GetElementNumbersFilter(const QString& expression) {
  QString filter = expression;
  const QVector<TPropertyReference> references = ParsePropertyReferences(expression);
  // From the last one on, so that the places of the others stay true.
  for (auto reference = references.rbegin(); reference != references.rend(); ++reference)
    if (const int column = PropertyColumn(reference->PropertyId); column >= 0)
      filter.replace(reference->Position, reference->Length, FData.Field(column).Name);

  const TCursorKeeper keeper(FData);
  QVector<int> ids;
  try {
    FData.SetFilter(filter);
    FData.SetFiltered(true);
    for (FData.First(); !FData.Eof(); FData.Next())
      if (const int id = FData.AsInteger(0); id != 0) ids.append(id);
  } catch (const std::exception&) {
    return {};
  }
  return ids;
}

// --- Place and size

TElementRect TNetwork::GetElementBoundsById(int id) const {
  return Peek(id).Rect();
}

void TNetwork::RefreshPipesOf(const QVector<int>& nodes) {
  QSet<int> done;
  for (int node : nodes)
    for (int pipe : GetAttachedPipeNumbers(node)) {
      if (done.contains(pipe)) continue;
      done.insert(pipe);
      RefreshPipeConnectionPoints(pipe);
    }
}

void TNetwork::SetElementBoundsById(int id, const TElementRect& bounds, bool updateRescaleFactor) {
  const TElementRow element = EditRow(id);
  if (!element || id < 1) return;
  const bool isResized = bounds.Width() != element.Rect().Width();
  element.SetRect(bounds);
  if (ClassifyElementId(id) == TElementClass::Graphic) {
    if (!isResized) return;
    if (element.Integer(fmTextBoxWidth) == 0)
      element.SetInteger(fmTextBoxWidth, DefaultTextBoxWidth);
    element.SetFloat(fmComponentXRescaleFactor,
                     double(bounds.Width()) / element.Integer(fmTextBoxWidth));
    return;
  }
  if (updateRescaleFactor) {
    // Relative to the icon at this zoom, so that the size survives the next one.
    const QSize icon = GetFlowsheetIconSize(element.Kind());
    element.SetFloat(fmComponentXRescaleFactor, double(bounds.Width()) / icon.width());
    element.SetFloat(fmComponentYRescaleFactor, double(bounds.Height()) / icon.height());
  }
  RefreshPipesOf({id});
}

void TNetwork::CollectDragPipes() {
  FDragNodes.clear();
  FDragPipes.clear();
  QSet<int> pipes;
  for (int id : GetSelectedElementNumbers()) {
    if (id < 1) continue;
    FDragNodes.append(id);
    for (int pipe : GetAttachedPipeNumbers(id)) pipes.insert(pipe);
  }
  FDragPipes = QVector<int>(pipes.begin(), pipes.end());
  std::sort(FDragPipes.begin(), FDragPipes.end());
  FDragInitialized = true;
}

bool TNetwork::IsOnSheet(const TElementRect& bounds, QPoint shift) const {
  return qint64(bounds.X1) + shift.x() >= 0 && qint64(bounds.X2) + shift.x() <= FMaxGridWidth &&
         qint64(bounds.Y1) + shift.y() >= 0 && qint64(bounds.Y2) + shift.y() <= FMaxGridHeight;
}

TMoveResult TNetwork::MoveSelected(int xShift, int yShift) {
  if (xShift == 0 && yShift == 0) return TMoveResult::Nothing;
  // A drag begins with its first move: before that the selection may still change.
  const bool begins = !FDragInitialized;
  if (begins) CollectDragPipes();
  for (int id : FDragNodes) {
    if (!IsOnSheet(Peek(id).Rect(), {xShift, yShift})) {
      FDragInitialized = !begins;
      return TMoveResult::Refused;
    }
  }
  for (int id : FDragNodes) {
    const TElementRow element = EditRow(id);
    element.SetRect(element.Rect().Moved(xShift, yShift));
  }
  for (int pipe : FDragPipes) RefreshPipeConnectionPoints(pipe);
  const bool onlyTexts = !FDragNodes.isEmpty() && FDragNodes.first() >= FirstGraphicId - 1;
  return onlyTexts ? TMoveResult::MovedTexts : TMoveResult::Moved;
}

void TNetwork::ResetDrag() {
  if (FSnap != TSnapMode::None && FDragInitialized) {
    for (int id : FDragNodes) {
      const TElementRow element = EditRow(id);
      if (!element) continue;
      const TElementRect bounds = element.Rect();
      const QPoint corner = GetNodeSnapPoints(bounds.Center(), bounds.Width(), bounds.Height());
      element.SetRect(
          {corner.x(), corner.y(), corner.x() + bounds.Width(), corner.y() + bounds.Height()});
    }
    for (int pipe : FDragPipes) RefreshPipeConnectionPoints(pipe);
  }
  FDragNodes.clear();
  FDragPipes.clear();
  FDragInitialized = false;
}

double TNetwork::NodeNormalisationElevation() const {
  std::optional<double> lowest;
  for (int id : GetNodeNumbers()) {
    const double elevation = GetElevationInMetres(Peek(id));
    lowest = std::min(lowest.value_or(elevation), elevation);
  }
  return lowest.value_or(0);
}

// --- Drawing

int TNetwork::UpdateElementVisibility(const TElementRect& area) {
  const TViewChange viewChange(FData);
  FVisibility = area;
  int count = 0;
  for (TRow row : FData.Rows()) {
    const TElementRow element = PeekRow(row);
    const int id = element.Id();
    if (id == 0) continue;
    int mark = evHidden;
    if (id < 0) {
      if (IsPipeInArea(Start(element), End(element), area)) mark = evPipe;
    } else {
      const TElementRect bounds = element.Rect();
      if (bounds.X1 <= area.X2 && bounds.X2 >= area.X1 && bounds.Y1 <= area.Y2 &&
          bounds.Y2 >= area.Y1)
        mark = id <= MaxNodeId ? evNode : evText;
    }
    if (mark != evHidden) ++count;
    if (element.Integer(fmVisibility, -1) != mark) element.SetInteger(fmVisibility, mark);
  }
  return count;
}

namespace {

TVisibleElementFlags FlagsOf(const TElementRow& element) {
  TVisibleElementFlags flags;
  flags.setFlag(vfSelected, element.Boolean(fmSelected));
  flags.setFlag(vfWarnings, !element.Text(fmComponentWarnings).isEmpty());
  flags.setFlag(vfShowElementText, element.Integer(fmShowElementText) == 1);
  flags.setFlag(vfStatusOff, element.Integer(fmStatus) == 0);
  flags.setFlag(vfStatusIgnore, element.Integer(fmStatus) == 2);
  return flags;
}

}  // namespace

QVector<TVisibleNode> TNetwork::GetVisibleNodes(bool isScrolling) const {
  QVector<TVisibleNode> nodes;
  for (int id : GetNodeNumbers()) {
    const TElementRow element = Peek(id);
    if (element.Integer(fmVisibility) != evNode) continue;
    TVisibleNode node;
    node.R = element.Rect();
    node.Kind = element.Kind();
    node.Id = id;
    node.BackgroundColor = element.Integer(fmBackgroundColor);
    node.RotationIndex = element.Integer(fmndRotationIndex);
    node.Flags = FlagsOf(element);
    if (!isScrolling) node.Name = element.Text(fmUniqueName);
    nodes.append(std::move(node));
  }
  return nodes;
}

QVector<TVisiblePipe> TNetwork::GetVisiblePipes(bool isScrolling) const {
  QVector<TVisiblePipe> pipes;
  for (int id : GetPipeNumbers()) {
    const TElementRow element = Peek(id);
    if (element.Integer(fmVisibility) != evPipe) continue;
    TVisiblePipe pipe;
    pipe.P1 = Start(element);
    pipe.P2 = End(element);
    pipe.N1 = element.Integer(fmPipeNode1);
    pipe.N2 = element.Integer(fmPipeNode2);
    pipe.Id = id;
    pipe.Kind = element.Kind();
    pipe.pSlope = element.Integer(fmPipeSlope);
    pipe.DrawWidth = element.Integer(fmPipeVisualThickness);
    pipe.Color = element.Integer(fmPipeVisualColor);
    pipe.MassFlow = pipe.Flow = element.Float(fmInternalFlow);
    pipe.BackgroundColor = element.Integer(fmBackgroundColor);
    pipe.Flags = FlagsOf(element);
    pipe.CalculatedDensity = element.Float(fmCalculatedDensity);
    pipe.Pressure = element.Float(fmStagnationPressure);
    pipe.Velocity = element.Float(fmVelocity);
    if (pipe.MassFlow != 0) {
      const bool towardsP2 = element.Integer(fmCalculatedExitNodeNumber) != pipe.N1;
      const TFlowArrow arrow = PipeFlowArrow(pipe.P1, pipe.P2, pipe.pSlope, pipe.DrawWidth,
                                             towardsP2, {FZoom.ScalePercent, FScalePipeEnds});
      pipe.A1 = arrow.Tip;
      pipe.A2 = arrow.Left;
      pipe.A3 = arrow.Right;
    }
    if (!isScrolling) {
      pipe.Name = element.Text(fmUniqueName);
      pipe.P1Fill = GetPipeEndFill(id, pipe.N1);
      pipe.P2Fill = GetPipeEndFill(id, pipe.N2);
    }
    pipes.append(std::move(pipe));
  }
  return pipes;
}

int TNetwork::GetPipeTerminatorWidth() const {
  return PipeTerminatorWidth({FZoom.ScalePercent, FScalePipeEnds});
}

int TNetwork::GetPipeEndFill(int pipeNo, int nodeNo) const {
  constexpr int red = 255, yellow = 65535, white = 16777215;
  const TElementRow node = Peek(nodeNo);
  const int kind = node.Kind();
  if (HasExitPipe(kind) && node.Integer(fmDirectionalExitPipeNumber) == pipeNo) return red;
  if (HasStraightExit(kind) && node.Integer(fmCrossStraightPipeExitNumber) == pipeNo) return yellow;
  return white;
}
