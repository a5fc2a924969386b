// The pointers over a flowsheet: an arrow with a small picture of what a click will do.
#pragma once

#include <QCursor>

enum TFlowsheetCursor : int {
  fcPipe = 2,
  fcBoundary = 3,
  fcJunction = 4,
  fcBooster = 5,
  fcValve = 6,
  fcController = 7,
  fcCheckValve = 8,
  fcResistance = 9,
  fcSizeChange = 10,
  fcReliefValve = 11,
  fcHeatExchanger = 12,
  fcAutoSelect = 13,
  fcSplitPipe = 14,
  fcText = 15,
  fcPan = 16,
  fcPaste = 17,
  fcConnect = 18,
  fcInsertTemplate = 19,
  fcGraphicObject = 20
};

QCursor FlowsheetCursor(int number);
// That of the tool which places elements of the kind.
QCursor PlacingCursor(int kind);
