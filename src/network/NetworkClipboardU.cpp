// Copying elements out of a network and pasting them into one, with everything they say of each
// other.
#include <QSet>
#include <algorithm>
#include <climits>

#include "network/ElementTableU.h"
#include "network/Network.Clipboard.h"
#include "network/NetworkIntf.h"
#include "platform/ErrorU.h"

namespace {
const QString ZoomName = QStringLiteral("Zoom");
}

void TNetworkClipboard::Clear() {
  FData.EmptyDataSet();
  FData.RebuildPipeEnds();
}

void TNetworkClipboard::SaveToFile(const QString& fileName) {
  FData.SetOptionalParam(
      ZoomName,
      QStringLiteral("%1;%2;%3").arg(Zoom.ScalePercent).arg(Zoom.GridWidth).arg(Zoom.GridHeight));
  FData.SaveToFile(fileName);
}

void TNetworkClipboard::LoadFromFile(const QString& fileName) {
  TClientDataSet file;
  file.LoadFromFile(fileName);
  UpgradeElementTable(file);
  Zoom = {};
  const QStringList zoom = file.OptionalParam(ZoomName).toString().split(u';');
  if (zoom.size() == 3 && zoom[0].toInt() > 0 && zoom[1].toInt() > 0 && zoom[2].toInt() > 0)
    Zoom = {zoom[0].toInt(), zoom[1].toInt(), zoom[2].toInt()};
  Clear();
  FData.CopyRowsFrom(file, false);
  FData.RebuildPipeEnds();
}

void TNetwork::InternalGetClipDataEx(TNetworkClipboard& holder, bool selectedOnly) {
  const QVector<int> chosen = selectedOnly ? GetSelectedElementNumbers() : GetElementNumbers();
  QSet<int> ids(chosen.begin(), chosen.end());
  // A pipe is nothing without its nodes.
  for (int id : chosen)
    if (id < 0)
      for (int node : GetAttachedNodeNumbers(id)) ids.insert(node);
  QVector<int> ordered(ids.begin(), ids.end());
  std::sort(ordered.begin(), ordered.end());

  holder.Clear();
  holder.Zoom = FZoom;
  for (int id : ordered)
    if (const TRow row = FData.RowOf(id); row != TClientDataSet::NoRow)
      holder.Data().AppendRecord(FData.RowValues(row));
}

QVector<int> TNetwork::InternalPasteClipDataEx(TNetworkClipboard& holder, QPoint pastePoint) {
  ClearSelections();
  TCDSRivuletFile& source = holder.Data();
  const auto old = [&source](TRow row) { return TElementRow::AtRow(source, row, false); };
  QHash<int, int> newIds;
  for (TRow row : source.Rows()) {
    const int id = old(row).Id();
    if (id == 0) continue;
    newIds[id] = id < 0 ? NextPipeId() : id <= MaxNodeId ? NextNodeId() : NextTextId();
    if (newIds[id] == 0)
      throw TError(QStringLiteral("strNetworkFull"),
                   QStringLiteral("The elements cannot be pasted: the network has no room for so "
                                  "many nodes or pipes."));
  }
  // A reference to something that was not pasted would later mean another element.
  const auto follow = [&newIds](const TElementRow& element, int property) {
    element.SetInteger(property, newIds.value(element.Integer(property)));
  };

  QVector<int> pasted;
  QPoint corner(INT_MAX, INT_MAX);
  for (TRow row : source.Rows()) {
    const int oldId = old(row).Id();
    if (oldId == 0) continue;
    QVector<QVariant> values = source.RowValues(row);
    const int id = newIds[oldId];
    values[PropertyColumn(fmComponentNumber)] = id;
    if (id < 0) {
      // A template made by other means may lack a node: the pipe then keeps what it names.
      for (int end : {fmPipeNode1, fmPipeNode2}) {
        QVariant& node = values[PropertyColumn(end)];
        node = newIds.value(node.toInt(), node.toInt());
      }
    }
    FData.AppendRecord(values);
    pasted.append(id);
    const TElementRow element = EditRow(id);
    if (id < 0) {
      follow(element, fmCalculatedExitNodeNumber);
      continue;
    }
    if (!(holder.Zoom == FZoom)) RescaleElement(element, holder.Zoom);
    corner = {std::min(corner.x(), element.Integer(fmX1)),
              std::min(corner.y(), element.Integer(fmY1))};
    if (id > MaxNodeId) continue;
    const int kind = element.Kind();
    if (HasExitPipe(kind)) follow(element, fmDirectionalExitPipeNumber);
    if (HasStraightExit(kind)) follow(element, fmCrossStraightPipeExitNumber);
    if (kind == 303)
      RenumberAccumulatorPipes(id, [&](int pipe) { return newIds.value(pipe, pipe); });
  }
  const QPoint shift = pastePoint - corner;
  for (int id : pasted)
    if (id > 0) EditRow(id).SetRect(Row(id).Rect().Moved(shift.x(), shift.y()));
  for (int id : pasted) {
    if (id < 0)
      RefreshPipeConnectionPoints(id);
    else if (id <= MaxNodeId)
      FixUpNodeConnectionCount(id);
    SetSelected(Row(id), false);
    SetSelected(Row(id), true);
  }
  return pasted;
}
