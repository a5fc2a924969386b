#include "network/NetworkSelectionU.h"

#include <QRegion>
#include <QSet>
#include <algorithm>
#include <climits>
#include <optional>

#include "network/PipeGeometryU.h"

namespace {

constexpr int LongestRegion = 500;

}  // namespace

void TNetworkSelection::SetSelected(const TElementRow& row, bool selected) {
  if (row.Boolean(fmSelected) == selected) return;
  row.SetValue(fmSelected, selected);
  if (selected)
    FSelectionOrder[row.Id()] = ++FSelections;
  else
    FSelectionOrder.remove(row.Id());
}

void TNetworkSelection::TakeIn(const TElementRow& newElement) {
  if (newElement.Boolean(fmSelected)) FSelectionOrder[newElement.Id()] = ++FSelections;
}

void TNetworkSelection::UpdateElementSelectionStatus(int id, TSelectAction action) {
  const TElementRow row = Row(id);
  if (!row || action == TSelectAction::Keep) return;
  const TViewChange viewChange(FData);
  SetSelected(row, action == TSelectAction::Toggle ? !row.Boolean(fmSelected)
                                                   : action == TSelectAction::Select);
}

bool TNetworkSelection::isElementSelectedById(int id) const {
  return Row(id).Boolean(fmSelected);
}

int TNetworkSelection::SelectedCount() const {
  int count = 0;
  for (TRow row : FData.Rows())
    if (AtRow(row).Boolean(fmSelected)) ++count;
  return count;
}

TSelectedElementsArray TNetworkSelection::GetSelected() const {
  TSelectedElementsArray elements;
  for (int id : GetSelectedElementNumbers()) {
    const TElementRow element = Row(id);
    if (element.Kind() != 0) elements.append({id, element.Kind(), element.Rect()});
  }
  std::stable_sort(elements.begin(), elements.end(), [this](const auto& a, const auto& b) {
    return FSelectionOrder.value(a.Id) < FSelectionOrder.value(b.Id);
  });
  return elements;
}

void TNetworkSelection::ClearSelections() {
  const TViewChange viewChange(FData);
  for (TRow row : FData.Rows())
    if (AtRow(row).Boolean(fmSelected)) AtRow(row).SetValue(fmSelected, false);
  FSelectionOrder.clear();
  FSelections = 0;
}

void TNetworkSelection::SelectRange(int first, int last) {
  const TViewChange viewChange(FData);
  ClearSelections();
  for (int id : FData.ElementIds(first, last)) SetSelected(Row(id), true);
}

int TNetworkSelection::SelectArea(const TElementRect& area, int selectionKind) {
  const TViewChange viewChange(FData);
  ClearSelections();
  const auto isCornerInside = [&](int x, int y) {
    return area.X1 <= x && x <= area.X2 && area.Y1 <= y && y <= area.Y2;
  };
  int count = 0;
  for (int id : FData.ElementIds()) {
    const TElementRow element = Row(id);
    const TElementRect bounds = element.Rect();
    if (id < 0 ? !IsPipeInArea(bounds.P1(), bounds.P2(), area)
               : !isCornerInside(bounds.X1, bounds.Y1) && !isCornerInside(bounds.X2, bounds.Y2))
      continue;
    ++count;
    const int kind = element.Kind();
    const bool wanted = selectionKind == 0 || (selectionKind == 1 && IsNodeKind(kind)) ||
                        (selectionKind == 2 && IsPipeKind(kind));
    if (wanted) SetSelected(element, true);
  }
  return count;
}

void TNetworkSelection::SelectRegion(const QPolygon& region) {
  const TViewChange viewChange(FData);
  ClearSelections();
  if (region.size() >= LongestRegion) return;
  const QRegion inside(region, Qt::WindingFill);
  for (int id : FData.ElementIds()) {
    const TElementRow element = Row(id);
    const TElementRect bounds = element.Rect();
    const bool hit = id < 0 ? inside.contains(bounds.P1()) || inside.contains(bounds.P2())
                            : inside.intersects(ToQRect(bounds));
    if (hit) SetSelected(element, true);
  }
}

QVector<int> TNetworkSelection::GetSelectedElementNumbers(int kind) const {
  QVector<int> ids;
  for (TRow row : FData.Rows()) {
    const TElementRow element = AtRow(row);
    const int id = element.Id();
    if (id != 0 && element.Boolean(fmSelected) && (kind == 0 || element.Kind() == kind))
      ids.append(id);
  }
  std::sort(ids.begin(), ids.end());
  return ids;
}

QVector<int> TNetworkSelection::GetSelectedKinds() const {
  QVector<int> kinds;
  for (const TSelectedElement& element : GetSelected())
    if (!kinds.contains(element.Kind)) kinds.append(element.Kind);
  return kinds;
}

// --- Moving

void TNetworkSelection::CollectDragPipes() {
  FDragNodes.clear();
  FDragPipes.clear();
  QSet<int> pipes;
  for (int id : GetSelectedElementNumbers()) {
    if (id < 1) continue;
    FDragNodes.append(id);
    for (int pipe : FData.PipesOf(id)) pipes.insert(pipe);
  }
  FDragPipes = QVector<int>(pipes.begin(), pipes.end());
  std::sort(FDragPipes.begin(), FDragPipes.end());
  FDragInitialized = true;
}

TMoveResult TNetworkSelection::MoveSelected(int xShift, int yShift) {
  if (xShift == 0 && yShift == 0) return TMoveResult::Nothing;
  // A drag begins with its first move: before that the selection may still change.
  const bool begins = !FDragInitialized;
  if (begins) CollectDragPipes();
  for (int id : FDragNodes) {
    if (!FLayout.IsOnSheet(Row(id).Rect(), {xShift, yShift})) {
      FDragInitialized = !begins;
      return TMoveResult::Refused;
    }
  }
  for (int id : FDragNodes) {
    const TElementRow element = EditRow(id);
    element.SetRect(element.Rect().Moved(xShift, yShift));
  }
  for (int pipe : FDragPipes) FLayout.RefreshPipeConnectionPoints(pipe);
  const bool onlyTexts = !FDragNodes.isEmpty() && FDragNodes.first() >= FirstGraphicId - 1;
  return onlyTexts ? TMoveResult::MovedTexts : TMoveResult::Moved;
}

void TNetworkSelection::ResetDrag() {
  if (FLayout.FSnap != TSnapMode::None && FDragInitialized) {
    const auto wayToGrid = [&](const TElementRect& bounds) {
      return FLayout.GetNodeSnapPoints(bounds.Center(), bounds.Width(), bounds.Height()) -
             bounds.P1();
    };
    // What was drawn finer than the grid keeps its shape: nodes would come to lie on each other.
    QSet<std::pair<int, int>> places;
    const bool isFiner = std::ranges::any_of(FDragNodes, [&](int id) {
      if (id > MaxNodeId || !Row(id)) return false;
      const TElementRect bounds = Row(id).Rect();
      const QPoint place = bounds.Center() + wayToGrid(bounds);
      const bool isTaken = places.contains({place.x(), place.y()});
      places.insert({place.x(), place.y()});
      return isTaken;
    });
    std::optional<QPoint> wayOfFirst;
    for (int id : FDragNodes) {
      const TElementRow element = EditRow(id);
      if (!element) continue;
      const TElementRect bounds = element.Rect();
      QPoint way = wayToGrid(bounds);
      // Texts keep their place beside what is moved with them.
      if (wayOfFirst && (id > MaxNodeId || isFiner) && FLayout.IsOnSheet(bounds, *wayOfFirst))
        way = *wayOfFirst;
      if (!wayOfFirst) wayOfFirst = way;
      element.SetRect(bounds.Moved(way.x(), way.y()));
    }
    for (int pipe : FDragPipes) FLayout.RefreshPipeConnectionPoints(pipe);
  }
  ForgetDrag();
}

void TNetworkSelection::ForgetDrag() {
  FDragNodes.clear();
  FDragPipes.clear();
  FDragInitialized = false;
}
