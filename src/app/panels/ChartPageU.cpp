// The Chart page: the curves of the selected element's equipment, and where it works on them.
#include <QLabel>
#include <QStackedLayout>

#include "app/databases/RowChartU.h"
#include "app/panels/DocumentPanelU.h"
#include "app/panels/PanelsU.h"
#include "foundation/ElementKindsU.h"
#include "foundation/JsonValueU.h"
#include "foundation/TextsU.h"

namespace {

class TChartPage : public TDocumentPanel {
 public:
  explicit TChartPage(TRVMain& main);

 private:
  void Renew(const TPendingChanges& changes) override;
  bool ShowSelected();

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

}  // namespace

TDocumentPanel* NewChartPage(TRVMain& main) {
  return new TChartPage(main);
}
