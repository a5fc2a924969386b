#include "network/NetworkIntf.h"

#include <algorithm>

#include "network/ElementTableU.h"
#include "network/Flowsheet.Graphic.Node.h"

namespace {

// Every text of a new element is empty rather than null.
void ClearTexts(TClientDataSet& data) {
  static const QVector<int> columns = [] {
    QVector<int> result;
    for (int i = 0; i < ElementColumnCount; ++i)
      if (ElementColumns()[i].Type == TFieldType::Memo) result.append(i);
    return result;
  }();
  for (int column : columns) data.SetString(column, QString());
}

}  // namespace

int IndexOfMarkedPipe(int pipeId, const TMarkedPipes& pipes) {
  for (int i = 0; i < pipes.size(); ++i)
    if (pipes[i].pipeNo == pipeId) return i;
  return -1;
}

bool HasExitPipe(int kind) {
  return IsDirectionalElementKind(kind) || IsJunctionWithExitKind(kind) || HasStraightExit(kind);
}

bool HasStraightExit(int kind) {
  return kind == 408 || kind == 1206;
}

TNetwork::TNetwork(const QString& filename, TRVCallbackProc callback)
    : FFilename(filename),
      FCallbackProc(std::move(callback)),
      FElement(FData),
      FUndo(FData),
      FGraphicItems(std::make_unique<TGraphNodeList>()) {
  FData.AfterInsert = [this] { ClearTexts(FData); };
  FData.BeforePost = [this] { FUndo.BeforePost(); };
  FData.BeforeDelete = [this] { FUndo.BeforeDelete(); };
  FData.Recorder = &FUndo;
  FUndo.OnBoundsRestored = [this](const QVector<int>& ids, const TFlowsheetZoom& zoom) {
    AdoptRestoredBounds(ids, zoom);
  };
  FData.SetIndexFieldNames(QStringLiteral("ComponentNumber"));
}

TNetwork::~TNetwork() = default;

void TNetwork::Clear() {
  FUndo.Clear();
  ClearSelections();
  ResetDrag();
  FGraphicItems->Items.clear();
  FilterReset();
  FData.EmptyDataSet();
  FData.RebuildPipeEnds();
  FElement.FValid = false;
  FNodeId = 0;
  FPipeId = 0;
  FTextId = FirstGraphicId - 1;
}

void TNetwork::UpdateNodePipeTextIdsFromData() {
  FNodeId = 0;
  FPipeId = 0;
  FTextId = FirstGraphicId - 1;
  for (TRow row : FData.Rows()) {
    const int id = FData.RowInteger(row, 0);
    int& last = id < 0 ? FPipeId : id <= MaxNodeId ? FNodeId : FTextId;
    last = id < 0 ? std::min(last, id) : std::max(last, id);
  }
}

TElement& TNetwork::GetElementById(int id) {
  const TClientDataSet::TRow row = FData.RowOf(id);
  FElement.FValid = row != TClientDataSet::NoRow && FData.GoToRow(row);
  return FElement;
}

QVector<int> TNetwork::ElementIds(int first, int last) const {
  QVector<int> ids;
  for (TClientDataSet::TRow row : FData.Rows()) {
    const int id = FData.RowInteger(row, 0);
    if (id >= first && id <= last && id != 0) ids.append(id);
  }
  std::sort(ids.begin(), ids.end());
  return ids;
}

int TNetwork::CountIds(int first, int last) const {
  int count = 0;
  for (TClientDataSet::TRow row : FData.Rows()) {
    const int id = FData.RowInteger(row, 0);
    if (id >= first && id <= last && id != 0) ++count;
  }
  return count;
}

int TNetwork::NodeCount() const {
  return CountIds(1, MaxNodeId);
}

int TNetwork::PipeCount() const {
  return CountIds(INT_MIN, -1);
}

int TNetwork::ElementCount() const {
  return CountIds(INT_MIN, INT_MAX);
}

bool TNetwork::Undo() {
  FElement.FValid = false;
  return FUndo.Undo();
}
