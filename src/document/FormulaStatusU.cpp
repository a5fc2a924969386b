#include "document/FormulaStatusU.h"

#include <span>

#include "dictionary/InputRowU.h"
#include "foundation/CalculationSettingsU.h"
#include "foundation/SlurryMethodsU.h"

namespace {

constexpr int SlurryCorrelationList = 74;
constexpr int DepositionCorrelationList = 66;
constexpr int DepositionDefault = 2;  // a former number of the last one on the list
constexpr int DepositionGIW = 4;

constexpr const char* GasVolumes[] = {"NTP: Duxbury", "STP: Duxbury"};
constexpr const char* PulpCorrelations[] = {"TAPPI", "Moller"};
constexpr const char* VerticalPipes[] = {
    "Vertical Pipe WASC Loss Correlation", "4CM",
    "Spelay, Gillies, Hashemi and Sanders 2017 Collisional Stress Model"};
constexpr const char* InclinedPipes[] = {"Wilson - Tse 1984 Chart",
                                         "Extended Wilson - Tse 1984 Chart"};
constexpr const char* Sources[] = {"Calculated", "User-Defined Scale-Up Test Data"};
constexpr const char* TwoPhase[] = {"Mechanistic",
                                    "Whalley Criteria",
                                    "Drift Flux",
                                    "Beggs Brill",
                                    "Friedel",
                                    "Muller",
                                    "Chisholm",
                                    "Lockhart",
                                    "HEM",
                                    "Hagedorn Brown",
                                    "Moreno-Quibén and Thome",
                                    "Harrison"};

QString NameOf(std::span<const char* const> names, int index) {
  return index >= 0 && index < int(names.size()) ? QString::fromUtf8(names[index]) : QString();
}

}  // namespace

TFormulaStatus GetFormulaStatus(const TRVCalculationSettings& settings) {
  const int deposition = settings.DepositionVelocityCorrelation;
  const bool isV50 = settings.HeterogeneousSettlingSlurryCorrelation == smV50;
  TFormulaStatus status;
  status.GasVolumeFlowUnits = NameOf(GasVolumes, settings.GasVolumeFlowUnits);
  status.SettlingSlurryCorrelation = TranslatedPickListLabel(
      SlurryCorrelationList, settings.HeterogeneousSettlingSlurryCorrelation);
  status.PulpPaperLossCorrelation = NameOf(PulpCorrelations, settings.PulpPaperLossCorrelation);
  status.DepositionVelocityCorrelation = TranslatedPickListLabel(
      DepositionCorrelationList, deposition == DepositionDefault ? DepositionGIW : deposition);
  status.VerticalPipeFrictionLossCorrelation =
      NameOf(VerticalPipes, settings.SlurryVerticalPipeFrictionLossCorrelation);
  status.InclinedPipeCorrelation =
      NameOf(InclinedPipes, settings.SlurryInclinedPipeCorrelationSelection);
  if (isV50) {
    status.StratificationRatioExponentMStatus =
        NameOf(Sources, settings.SlurryStratificationRatioExponentMSource);
    status.V50Status = NameOf(Sources, settings.SlurryV50Source);
  }
  status.TwoPhaseCorrelation = NameOf(TwoPhase, settings.TwoPhaseCorrelation);
  return status;
}
