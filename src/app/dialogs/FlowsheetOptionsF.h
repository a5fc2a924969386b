// "Flowsheet Options": how a flowsheet is drawn and behaves, or new ones when none is open.
#pragma once

#include <QString>
#include <optional>

#include "foundation/FlowsheetSettingsU.h"

class QWidget;
class TDocument;

struct TFlowsheetChoice {
  TRVFlowsheetSettings Settings;
  bool ForAll = false;            // open flowsheets
  bool SortOrderChanged = false;  // of inputs and results, which holds for the whole program
};
// Nothing when cancelled. The document stays as it is. Without one the program's defaults are
// edited and stored.
std::optional<TFlowsheetChoice> ShowFlowsheetOptionsForm(TDocument* document, QWidget* parent);
