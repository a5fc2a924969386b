#include "app/panels/RowDialogsU.h"

#include "app/shell/MainWindowU.h"
#include "dictionary/InputRowU.h"
#include "program/AppObjectsU.h"
#include "program/LanguageDM.h"

namespace {

// Turns the element to its next pipe.
void Turn(TDocument& document, int (TNetwork::*turn)(int)) {
  const TSelectedElementsArray selected = document.Network().GetSelected();
  if (selected.size() != 1)
    return LanguageMgr().ErrorMessage(
        250, "You can only change orientation on one component at a time.");
  document.Edit(TUndoOp::uoTrackChanges,
                [&](TNetwork& network) { (network.*turn)(selected[0].Id); });
}

}  // namespace

bool EditRowWithDialog(TRVMain&, TDocument& document, TRVInputRow& row) {
  switch (row.PropertyId) {
    case fmDirectionalExitPipeNumber:
      Turn(document, &TNetwork::ChangeElementOrientationById);
      return false;
    case fmCrossStraightPipeExitNumber:
      Turn(document, &TNetwork::ChangeCrossStraightOrientation);
      return false;
    default:
      return false;
  }
}
