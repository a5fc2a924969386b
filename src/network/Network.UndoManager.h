// Undo of editing steps. A step remembers the old value of each column that it writes, the ids of
// the rows that it adds and the whole of the rows that it deletes; taking it back restores just
// that, so that results calculated since then stay.
#pragma once

#include <QSet>
#include <bitset>
#include <functional>
#include <vector>

#include "network/CDSRivuletFileU.h"
#include "network/ElementTableU.h"
#include "network/Network.Types.h"

// What a step does. The order is that of the numbers that scripts use.
enum class TUndoOp : int {
  uoNone,
  uoMove,
  uoResize,
  uoAddNode,
  uoAddPipe,
  uoAddGraphicObject,
  uoDelete,
  uoCut,
  uoPaste,
  uoChangeComponent,
  uoInsertNodeInPipe,
  uoInsertTemplate,
  uoTrackChanges,
  // Markers behind the steps that connect an element by dragging; undone together with them.
  uoDragConnect,
  uoDragConnectWithInsertNodeInPipe
};

class TNetworkUndoManager final : public TCDSRivuletFile::TRecorder {
 public:
  explicit TNetworkUndoManager(TCDSRivuletFile& data) : FData(data) {}

  // When false, nothing is recorded and nothing can be undone.
  bool Available() const { return FAvailable; }
  void SetAvailable(bool available) { FAvailable = available; }

  // Ignored while a step is open, so that an outer step takes in everything.
  void StartRecordingUndo(TUndoOp op, const TFlowsheetZoom& zoom);
  void StopRecordingUndo();
  bool RecordingUndo() const { return FAvailable && FRecording; }

  bool CanUndo() const { return FAvailable && !FSteps.empty(); }
  // Takes back the last step, a marker together with the steps before it. False when there is none
  // or when it failed.
  bool Undo();
  // The last step's operation, uoNone when there is none.
  TUndoOp GetLastOp() const { return FSteps.empty() ? TUndoOp::uoNone : FSteps.back().Op; }
  void Clear();
  // Those that undoing may bring back or change.
  QSet<int> ElementIds() const;

  // Called after a step was taken back, with the elements whose bounds it restored and the zoom in
  // which these are meant.
  std::function<void(const QVector<int>& ids, const TFlowsheetZoom& zoom)> OnBoundsRestored;

  // What an edit does. Writes and renumberings are reported by the rows.
  void RecordWrite(TClientDataSet::TRow row, int column) override;
  void RecordRenumbering(int oldId, int newId) override;
  void RecordAddition(int id);
  void RecordDelete(TClientDataSet::TRow row);

 private:
  // A change of one column, or the addition or deletion of a row.
  struct TEntry {
    static constexpr int Added = -1;
    static constexpr int Deleted = -2;

    int Id;
    int Column;
    QVariant OldValue;  // of a deleted row the list of its values
  };
  struct TStep {
    TUndoOp Op;
    TFlowsheetZoom Zoom;
    std::vector<TEntry> Entries;
  };

  bool UndoOne();
  void TakeBack(const TStep& step);

  TCDSRivuletFile& FData;
  std::vector<TStep> FSteps;
  // By row: the columns whose old value the open step holds already.
  std::vector<std::bitset<ElementColumnCount>> FRecorded;
  bool FAvailable = true;
  bool FRecording = false;
};
