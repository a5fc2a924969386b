// "Set Result Units": the unit and the decimals in which the results of each quantity are shown.
#pragma once

#include <optional>

#include "dictionary/ResultUnitsU.h"

class QWidget;

// Nothing when cancelled or when nothing changed. TRVEnvironmentDataSet::SetResultUnits takes it.
std::optional<TResultUnitsRecord> EditResultUnits(const TResultUnitsRecord& units, QWidget* parent);
