// Which elements of a network are selected, and moving these on the flowsheet. The order of
// selecting is kept: the last one selected is the one whose values are shown. Selecting does not
// count as a change of the document.
#pragma once

#include <QHash>
#include <QPolygon>
#include <QVector>

#include "network/FlowsheetLayoutU.h"

enum class TMoveResult : int { Moved = 0, MovedTexts = 1, Nothing = 2, Refused = 3 };

class TNetworkSelection {
 public:
  TNetworkSelection(TCDSRivuletFile& data, TFlowsheetLayout& layout)
      : FData(data), FLayout(layout) {}
  TNetworkSelection(const TNetworkSelection&) = delete;
  TNetworkSelection& operator=(const TNetworkSelection&) = delete;

  void UpdateElementSelectionStatus(int id, TSelectAction action);
  void ClearSelections();
  void SelectAllElements() { SelectRange(INT_MIN, INT_MAX); }
  void SelectAllNodes() { SelectRange(1, MaxNodeId); }
  void SelectAllPipes() { SelectRange(INT_MIN, -1); }
  void SelectAllText() { SelectRange(FirstGraphicId - 1, MaxGraphicId); }
  // Selects what lies in the area and returns how many elements do. Kind 0 selects all, 1 nodes
  // and 2 pipes.
  int SelectArea(const TElementRect& area, int selectionKind);
  // The same for a polygon of less than 500 corners.
  void SelectRegion(const QPolygon& region);
  // Puts a new element behind all others, when its row says that it is selected.
  void TakeIn(const TElementRow& newElement);

  bool isElementSelectedById(int id) const;
  bool isElementSelected() const { return SelectedCount() > 0; }
  int SelectedCount() const;
  TSelectedElementsArray GetSelected() const;                  // in the order of selecting
  QVector<int> GetSelectedKinds() const;                       // each once, in the same order
  QVector<int> GetSelectedElementNumbers(int kind = 0) const;  // ascending; 0 for all kinds

  // Moves what is selected; it is snapped to the grid by ResetDrag, at the end of the dragging.
  TMoveResult MoveSelected(int xShift, int yShift);
  void ResetDrag();
  // Ends the dragging and leaves everything where it is.
  void ForgetDrag();

 private:
  using TRow = TClientDataSet::TRow;

  TElementRow Row(int id) const { return {FData, id}; }
  TElementRow EditRow(int id) const { return {FData, id, true}; }
  TElementRow AtRow(TRow row) const { return TElementRow::AtRow(FData, row, false); }
  void SetSelected(const TElementRow& row, bool selected);
  void SelectRange(int first, int last);
  void CollectDragPipes();

  TCDSRivuletFile& FData;
  TFlowsheetLayout& FLayout;
  QHash<int, int> FSelectionOrder;  // by id; higher is later
  int FSelections = 0;
  QVector<int> FDragNodes;
  QVector<int> FDragPipes;
  bool FDragInitialized = false;
};
