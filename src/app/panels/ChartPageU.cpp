// The Chart page: the curves of the selected element's equipment, and where it works on them; of a
// pipe the pressure along it.
#include <QLabel>
#include <QStackedLayout>

#include "app/databases/RowChartU.h"
#include "app/panels/DocumentPanelU.h"
#include "app/panels/PanelsU.h"
#include "document/PathChartsU.h"
#include "foundation/ElementKindsU.h"
#include "foundation/JsonValueU.h"
#include "foundation/TextsU.h"
#include "foundation/UnitIdsU.h"
#include "foundation/UnitServerU.h"

namespace {

class TChartPage : public TDocumentPanel {
 public:
  explicit TChartPage(TRVMain& main);

 private:
  void Renew(const TPendingChanges& changes) override;
  bool ShowSelected();
  bool ShowPipe(int id);

  TCurveChart* FChart = new TCurveChart;
  QLabel* FNothing = new QLabel;
  QStackedLayout* FPages = new QStackedLayout(this);
};

TChartPage::TChartPage(TRVMain& main) : TDocumentPanel(main) {
  FNothing->setAlignment(Qt::AlignCenter);
  FNothing->setWordWrap(true);
  FPages->addWidget(FNothing);
  FPages->addWidget(FChart);
}

void TChartPage::Renew(const TPendingChanges& changes) {
  using enum TDocumentChange;
  if (!changes.HasAny(Elements, Selection, Calculation)) return;
  FNothing->setText(Text("_NoChart", "There are no charts for this element type"));
  FPages->setCurrentWidget(ShowSelected() ? static_cast<QWidget*>(FChart) : FNothing);
}

bool TChartPage::ShowSelected() {
  if (!FDocument) return false;
  TNetwork& network = FDocument->Network();
  const QVector<int> selected = network.GetSelectedElementNumbers();
  if (selected.size() != 1) return false;
  const TElementRow element = network.Row(selected[0]);
  if (IsPipeKind(element.Kind())) return ShowPipe(selected[0]);
  const TEquipment equipment = ElementKind(element.Kind()).Equipment;
  const bool isBooster = equipment == TEquipment::Pump || equipment == TEquipment::PDPump;
  // Of pumps that run at another speed, or with another impeller, the curve for these.
  TJson data = isBooster ? network.GetEquipmentDataJson(selected[0], {}, true) : TJson();
  if (!data.is_object() || data.empty()) data = network.GetEquipmentDataJson(selected[0], {});
  if (!data.is_object()) return false;
  std::optional<double> flow;
  if (isBooster && FDocument->CalculationStatus() == csCalculationOK && element.Float(fmInFlow) > 0)
    flow = element.Float(fmInFlow);
  return ShowEquipmentCurves(*FChart, element.Kind(), data, flow);
}

// In the units in which the pipe shows its length and its pressure.
bool TChartPage::ShowPipe(int id) {
  TElementReader reader(*FDocument);
  const TRVResultRow* row = reader.Results(id).FindRow(fmStagnationPressure);
  const int pressureUnit = row ? row->ToUnitId : int(utPascalAbsolute);
  const int lengthUnit = FDocument->Network().Row(id).Integer(fmPipeLengthUnit);
  const TPipePressures pressures = FindPipePressures(*FDocument, id, lengthUnit, pressureUnit);
  if (pressures.Static.empty()) return false;
  const auto withUnit = [](const QString& caption, int unit) {
    return caption + " (" + AppUnitServer().GetUnitName(unit) + u')';
  };
  FChart->ShowCurves(
      {.X = withUnit(Text("_ChartLength", "Length"), lengthUnit),
       .Left = withUnit(Text("_ChartPressure", "Pressure"), pressureUnit),
       .Right = {},
       .IsFromZero = false},
      {{.Name = Text("_ChartStagnation", "Stagnation"), .Points = {}, .Line = pressures.Stagnation},
       {.Name = Text("_ChartStatic", "Static"), .Points = {}, .Line = pressures.Static}});
  return true;
}

}  // namespace

TDocumentPanel* NewChartPage(TRVMain& main) {
  return new TChartPage(main);
}
