// Copying elements out of a network and pasting them into one, with everything they say of each
// other.
#include <algorithm>
#include <climits>

#include "network/ElementColumnsU.h"
#include "network/Network.Clipboard.h"
#include "network/NetworkIntf.h"
#include "platform/ErrorU.h"

namespace {

// In their order: pipes count downwards.
QVector<int> IdsOf(const TCDSRivuletFile& source, TElementClass elementClass) {
  QVector<int> ids;
  for (const TClientDataSet::TRow row : source.Rows())
    if (const int id = source.RowInteger(row, 0); ClassifyElementId(id) == elementClass)
      ids.append(id);
  std::ranges::sort(ids, {}, [](int id) { return std::abs(id); });
  return ids;
}

// A reference to something that was not pasted would later mean another element.
void RenumberReferences(const TElementRow& element, const QHash<int, int>& newIds) {
  const auto follow = [&](int property) {
    element.SetInteger(property, newIds.value(element.Integer(property)));
  };
  if (element.Id() < 0) {
    // A template made by other means may lack a node: the pipe then keeps what it names.
    for (const int end : {fmPipeNode1, fmPipeNode2})
      element.SetInteger(end, newIds.value(element.Integer(end), element.Integer(end)));
    follow(fmCalculatedExitNodeNumber);
  } else if (element.Id() <= MaxNodeId) {
    if (HasExitPipe(element.Kind())) follow(fmDirectionalExitPipeNumber);
    if (HasStraightExit(element.Kind())) follow(fmCrossStraightPipeExitNumber);
  }
}

}  // namespace

void TNetworkClipboard::Clear() {
  FMayRunScripts = false;
  Source.reset();
  FData.EmptyDataSet();
  FData.RebuildPipeEnds();
  for (int block : {fbFluidData, fbSolidData}) FData.SetPropertiesV(block, {});
}

void TNetworkClipboard::LoadFromFile(const QString& fileName) {
  TClientDataSet file;
  file.LoadFromFile(fileName, LargestElementTable(fileName));
  UpgradeElementTable(file);
  if (const auto id = CheckElements(file)) ThrowDamagedElement(*id);
  Clear();
  file.SetFilter("ComponentNumber <> 0");
  file.SetFiltered(true);
  FData.CopyRowsFrom(file, false);
  FData.RebuildPipeEnds();
  for (const QString& name : file.OptionalParamNames())
    FData.SetOptionalParam(name, file.OptionalParam(name));
}

void TNetwork::InternalGetClipDataEx(TNetworkClipboard& holder, bool selectedOnly) {
  const TViewChange viewChange(FData);
  const QVector<int> chosen =
      selectedOnly ? FSelection.GetSelectedElementNumbers() : GetElementNumbers();
  const auto unmark = [](TCDSRivuletFile& data) {
    for (TRow row : data.Rows())
      TElementRow::AtRow(data, row, false).SetValue(fmInternallySelected, false);
  };
  unmark(FData);
  for (int id : chosen) {
    Row(id).SetValue(fmInternallySelected, true);
    // A pipe is nothing without its nodes.
    if (id < 0)
      for (int node : GetAttachedNodeNumbers(id)) Row(node).SetValue(fmInternallySelected, true);
  }
  holder.Clear();
  holder.Source = FIdentity;
  holder.Data().SetZoom(FLayout.Zoom());
  // Sources may have fluids and solids that only this file knows.
  for (int block : {fbFluidData, fbSolidData})
    holder.Data().SetPropertiesV(block, FData.GetPropertiesV(block));
  {
    const TCursorKeeper keeper(FData);
    FData.SetFilter("InternallySelected");
    FData.SetFiltered(true);
    holder.Data().CopyRowsFrom(FData, false);
  }
  unmark(FData);
  unmark(holder.Data());
}

bool TNetwork::IsSourceOf(const TNetworkClipboard& holder) const {
  return holder.Source.lock() == FIdentity;
}

QVector<int> TNetwork::InternalPasteClipDataEx(TNetworkClipboard& holder, QPoint pastePoint) {
  FSelection.ClearSelections();
  const TCDSRivuletFile& source = holder.Data();
  const TFlowsheetZoom zoom = source.GetZoom();
  QHash<int, int> newIds;
  for (const TElementClass elementClass :
       {TElementClass::Node, TElementClass::Pipe, TElementClass::Graphic}) {
    const QVector<int> ids = IdsOf(source, elementClass);
    const QVector<int> free = TakeIds(elementClass, int(ids.size()));
    if (free.size() < ids.size())
      throw TError("strNetworkFull",
                   "The elements cannot be pasted: the network has no room for so "
                   "many nodes or pipes.");
    for (qsizetype i = 0; i < ids.size(); ++i) newIds[ids[i]] = free[i];
  }

  const qsizetype before = FData.Rows().size();
  FData.CopyRowsFrom(source, false);
  const QVector<TRow> rows = FData.Rows().mid(before);
  QVector<int> pasted;
  QPoint corner(INT_MAX, INT_MAX);
  TElementRow firstNode;
  for (TRow row : rows) {
    const TElementRow element = PeekRow(row);
    const int id = newIds[element.Id()];
    FData.SetRowInteger(row, 0, id);
    FUndo.RecordAddition(id);
    pasted.append(id);
    RenumberReferences(element, newIds);
    if (id < 0) continue;
    if (zoom.ScalePercent != FLayout.ScalePercent()) FLayout.RescaleElement(element, zoom);
    corner = {std::min(corner.x(), element.Integer(fmX1)),
              std::min(corner.y(), element.Integer(fmY1))};
    if (id > MaxNodeId) continue;
    if (!firstNode) firstNode = element;
    if (element.Kind() == ekAccumulator)
      RenumberAccumulatorPipes(id, [&](int pipe) { return newIds.value(pipe); });
  }
  QPoint shift = pastePoint - corner;
  if (firstNode) {
    // One node snaps to the grid and takes the others along.
    const TElementRect bounds = firstNode.Rect();
    shift = FLayout.GetNodeSnapPoints(bounds.Center() + shift, bounds.Width(), bounds.Height()) -
            QPoint(bounds.X1, bounds.Y1);
  }
  for (TRow row : rows) {
    const TElementRow element = PeekRow(row);
    const int id = element.Id();
    if (id > 0) element.SetRect(element.Rect().Moved(shift.x(), shift.y()));
    if (id > 0 && id <= MaxNodeId) {
      const int pipes = GetAttachedPipesCount(id);
      // A fitting that was chosen for more pipes may change with those that came along.
      if (pipes < element.Integer(fmConnections)) element.SetValue(fmCanChange, true);
      element.SetInteger(fmConnections, pipes);
    }
    element.SetValue(fmSelected, true);
    FSelection.TakeIn(element);
  }
  for (int id : pasted)
    if (id < 0) FLayout.RefreshPipeConnectionPoints(Row(id));
  return pasted;
}
