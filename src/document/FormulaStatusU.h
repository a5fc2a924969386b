// The names of the correlations that calculation settings choose, for the status bar, the results
// list and the title page of reports.
#pragma once

#include <QString>

class TRVCalculationSettings;

struct TFormulaStatus {
  QString GasVolumeFlowUnits;
  QString SettlingSlurryCorrelation;
  QString PulpPaperLossCorrelation;
  QString DepositionVelocityCorrelation;
  QString VerticalPipeFrictionLossCorrelation;
  QString InclinedPipeCorrelation;
  // Only for the correlation that needs them.
  QString StratificationRatioExponentMStatus;
  QString V50Status;
  QString TwoPhaseCorrelation;
};

TFormulaStatus GetFormulaStatus(const TRVCalculationSettings& settings);
