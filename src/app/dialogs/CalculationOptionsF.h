// "Calculation Options": convergence, surroundings and correlations of a network, or of new ones
// when none is open.
#pragma once

#include <QString>
#include <optional>

#include "foundation/CalculationSettingsU.h"

class QWidget;
class TDocument;

struct TCalculationChoice {
  TRVCalculationSettings Settings;
  bool ForAll = false;  // open networks
};
// Nothing when cancelled. The document stays as it is: TDocument::SetCalculationOptions takes the
// choice. Without one the program's defaults are edited and stored.
std::optional<TCalculationChoice> ShowCalculationOptionsForm(TDocument* document, QWidget* parent);
