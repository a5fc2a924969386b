#include "app/charts/CompositeChartF.h"

#include <QFileInfo>
#include <QLabel>
#include <QPushButton>
#include <QVBoxLayout>

#include "app/charts/FlowsheetChartU.h"
#include "app/controls/CurveChartU.h"
#include "app/controls/DialogU.h"
#include "app/flowsheet/FlowsheetU.h"
#include "document/PathChartsU.h"
#include "foundation/TextsU.h"
#include "program/AppObjectsU.h"
#include "program/LanguageDM.h"

namespace {

class TCompositeChartForm : public TDialog, public TDocumentListener {
 public:
  TCompositeChartForm(TFlowsheet& flowsheet, QWidget* parent)
      : TDialog({}, {"CompositeChartPos", 52600}, parent),
        FFlowsheet(flowsheet),
        FDocument(&flowsheet.Document()) {
    setAttribute(Qt::WA_DeleteOnClose);
    FChart->setObjectName("Chart");
    FHint->setWordWrap(true);
    Content().addWidget(FChart, 1);
    Content().addWidget(FHint);
    resize(720, 480);
    SetButtons({}, Text("_Close", "&Close"));
    AddAtLeft(Text("_ChartCopy", "C&opy"), [this] { FChart->Copy(); });
    AddAtLeft(Text("_ChartCopyValues", "Copy &Values"), [this] { FChart->CopyValues(); });
    AddAtLeft(Text("_ChartSave", "&Save..."),
              [this] { FChart->Save(FDocument->ProposedFileName("PNG")); });
    AddAtLeft(Text("_ChartInsert", "&Insert in Flowsheet"), [this] { Insert(); });
    FDocument->AddListener(*this);
  }
  ~TCompositeChartForm() override {
    if (FDocument) FDocument->RemoveListener(*this);
  }

  bool IsOf(const TDocument& document) const { return FDocument == &document; }

  void Refresh() {
    const TCompositeChartObject& chart = FDocument->CompositeChart();
    FChart->Show(FindCompositeChart(*FDocument, chart));
    const QString caption = chart.ChartType == ccBoosters
                                ? Text("_CompositeBoosterPlot", "Composite Booster Plot")
                                : Text("_EGLPlot", "EGL/HGL Plot");
    setWindowTitle(caption + " - " + QFileInfo(FDocument->FileName()).fileName());
    ShowHint();
  }

  void DocumentChanged(TDocument&, TDocumentChange change) override {
    using enum TDocumentChange;
    const bool isNew = change == Content || (change == Calculation && FDocument->IsCalculated());
    try {
      // What was calculated last stays until there is something newer.
      if (isNew) return Refresh();
      ShowHint();
    } catch (const TError& error) {
      FChart->Show({});
      FHint->setText(LanguageMgr().GetMessage(error));
      FHint->show();
    }
  }
  void DocumentCloses(TDocument&) override {
    FDocument = nullptr;
    close();
  }

 private:
  void ShowHint() {
    FHint->setText(Text("_ChartIsOld", "Calculate the flowsheet to bring this chart up to date."));
    FHint->setVisible(!FDocument->IsCalculated());
  }

  // It follows the network from then on, set up as it is now.
  void Insert() {
    TChartObject object;
    object.Source = TChartObject::Composite;
    object.CompositeSetUp = FDocument->CompositeChart();
    InsertChartInFlowsheet(FFlowsheet, object);
    close();  // it would hide the chart there
  }

  TFlowsheet& FFlowsheet;
  TDocument* FDocument;  // null when it has closed
  TCurveChart* FChart = new TCurveChart;
  QLabel* FHint = new QLabel;
};

TCompositeChartForm* WindowOf(const TDocument& document, const QWidget& parent) {
  for (QDialog* dialog : parent.findChildren<QDialog*>(QString(), Qt::FindDirectChildrenOnly))
    if (auto* form = dynamic_cast<TCompositeChartForm*>(dialog); form && form->IsOf(document))
      return form;
  return nullptr;
}

}  // namespace

void ShowCompositeChart(TFlowsheet& flowsheet, QWidget* parent) {
  TCompositeChartForm* form = WindowOf(flowsheet.Document(), *parent);
  std::unique_ptr<TCompositeChartForm> made;
  if (!form) {
    made = std::make_unique<TCompositeChartForm>(flowsheet, parent);
    form = made.get();
  }
  form->Refresh();
  made.release();  // it ends when it is closed
  form->show();
  form->raise();
  form->activateWindow();
}
