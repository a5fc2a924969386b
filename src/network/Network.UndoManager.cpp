#include "network/Network.UndoManager.h"

#include <algorithm>

#include "foundation/PropertyIdsU.h"

namespace {

constexpr int IdColumn = 0;
const int X1Column = PropertyColumn(fmX1);
const int Y2Column = PropertyColumn(fmY2);
const int Node1Column = PropertyColumn(fmPipeNode1);
const int SlopeColumn = PropertyColumn(fmPipeSlope);

// What the user sees and has selected is no part of an edit.
bool IsViewColumn(int column) {
  return column == PropertyColumn(fmVisibility) || column == PropertyColumn(fmSelected) ||
         column == PropertyColumn(fmInternallySelected);
}

bool IsBoundsColumn(int column) {
  return column >= X1Column && column <= Y2Column;
}

// Bounds mean something only together, since the zoom may have changed before the undo, and so do
// the ends of a pipe, which a zoom may have swapped.
std::pair<int, int> ColumnsTogetherWith(int column, bool isPipe) {
  if (IsBoundsColumn(column)) return {X1Column, Y2Column};
  if (isPipe && column >= Node1Column && column <= SlopeColumn) return {Node1Column, SlopeColumn};
  return {column, column};
}

}  // namespace

void TNetworkUndoManager::StartRecordingUndo(TUndoOp op, const TFlowsheetZoom& zoom) {
  if (!FAvailable || FRecording) return;
  FRecording = true;
  FSteps.push_back({op, zoom, {}});
}

void TNetworkUndoManager::StopRecordingUndo() {
  FRecording = false;
  FRecorded = {};
}

void TNetworkUndoManager::Clear() {
  StopRecordingUndo();
  FSteps.clear();
}

QSet<int> TNetworkUndoManager::ElementIds() const {
  QSet<int> ids;
  for (const TStep& step : FSteps)
    for (const TEntry& entry : step.Entries) {
      ids.insert(entry.Id);
      if (entry.Column == IdColumn) ids.insert(entry.OldValue.toInt());
    }
  return ids;
}

void TNetworkUndoManager::RecordWrite(TClientDataSet::TRow row, int column) {
  if (!RecordingUndo() || IsViewColumn(column) || column == IdColumn) return;
  if (row >= int(FRecorded.size())) FRecorded.resize(row + 1);
  auto& recorded = FRecorded[row];
  if (recorded[column]) return;
  const int id = FData.RowInteger(row, IdColumn);
  const auto [first, last] = ColumnsTogetherWith(column, id < 0);
  for (int i = first; i <= last; ++i) {
    recorded.set(i);
    FSteps.back().Entries.push_back(
        {id, i, FData.RowIsNull(row, i) ? QVariant() : FData.RowValue(row, i)});
  }
}

void TNetworkUndoManager::RecordRenumbering(int oldId, int newId) {
  // Found by its new id, so that what was recorded before finds it by the old one.
  if (RecordingUndo() && oldId != newId) FSteps.back().Entries.push_back({newId, IdColumn, oldId});
}

void TNetworkUndoManager::RecordAddition(int id) {
  if (RecordingUndo()) FSteps.back().Entries.push_back({id, TEntry::Added, {}});
}

void TNetworkUndoManager::RecordDelete(TClientDataSet::TRow row) {
  if (!RecordingUndo() || row == TClientDataSet::NoRow) return;
  FSteps.back().Entries.push_back(
      {FData.RowInteger(row, IdColumn), TEntry::Deleted, FData.RowValues(row)});
  // The table may use the row again for another element.
  if (row < int(FRecorded.size())) FRecorded[row].reset();
}

void TNetworkUndoManager::TakeBack(const TStep& step) {
  QSet<int> moved;
  for (auto entry = step.Entries.rbegin(); entry != step.Entries.rend(); ++entry) {
    if (entry->Column == TEntry::Added) {
      if (FData.GoToRow(FData.RowOf(entry->Id))) FData.Delete();
    } else if (entry->Column == TEntry::Deleted) {
      const QVariantList values = entry->OldValue.toList();
      FData.AppendRecord(std::span<const QVariant>(values.data(), values.size()));
      moved.insert(entry->Id);
    } else if (const TClientDataSet::TRow row = FData.RowOf(entry->Id);
               row != TClientDataSet::NoRow) {
      FData.SetRowValue(row, entry->Column, entry->OldValue);
      if (IsBoundsColumn(entry->Column)) moved.insert(entry->Id);
      if (entry->Id < 0) FData.UpdatePipeEnds(row);
    }
  }
  if (OnBoundsRestored && !moved.isEmpty())
    OnBoundsRestored(QVector<int>(moved.begin(), moved.end()), step.Zoom);
}

bool TNetworkUndoManager::UndoOne() {
  if (!CanUndo()) return false;
  const TStep step = std::move(FSteps.back());
  FSteps.pop_back();
  try {
    TakeBack(step);
  } catch (const std::exception&) {
    return false;
  }
  return true;
}

bool TNetworkUndoManager::Undo() {
  StopRecordingUndo();
  const TUndoOp op = GetLastOp();
  bool done = UndoOne();
  const auto undoFollowing = [&](int count) {
    for (int i = 0; i < count && CanUndo(); ++i) done = UndoOne() && done;
  };
  if (op == TUndoOp::uoDragConnect) {
    undoFollowing(2);
    if (GetLastOp() == TUndoOp::uoMove) undoFollowing(1);
  } else if (op == TUndoOp::uoDragConnectWithInsertNodeInPipe) {
    if (GetLastOp() == TUndoOp::uoTrackChanges) undoFollowing(1);
    undoFollowing(3);
    if (GetLastOp() == TUndoOp::uoMove) undoFollowing(1);
  }
  return done;
}
