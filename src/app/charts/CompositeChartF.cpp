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
#include "document/ResultChartsU.h"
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
              [this] { FChart->Save(FDocument->FreeFileName("PNG")); });
    AddAtLeft(Text("_ChartInsert", "&Insert in Flowsheet"), [this] { Insert(); });
    FDocument->AddListener(*this);
  }
  ~TCompositeChartForm() override {
    if (FDocument) FDocument->RemoveListener(*this);
  }

  bool IsOf(const TDocument& document) const { return FDocument == &document; }

  void Refresh() {
    const TCompositeChartObject& chart = FDocument->CompositeChart();
    const bool isBoosters = chart.ChartType == ccBoosters;
    isBoosters ? ShowBoosters(chart) : ShowGradeLines(chart);
    const QString caption = isBoosters ? Text("_CompositeBoosterPlot", "Composite Booster Plot")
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
      FShown = {};
      FChart->Show(FShown);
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

  // Short, as there is little room in a chart.
  QString NameOf(int id) const {
    const QString name = FDocument->Network().Row(id).Text(fmUniqueName);
    return name.isEmpty() ? QString("[%1]").arg(id) : name;
  }

  void ShowGradeLines(const TCompositeChartObject& chart) {
    const TGradeLines lines = FindGradeLines(*FDocument);
    std::vector<TChartCurve> curves;
    const auto add = [&](bool isShown, const QString& name, const TPtsArray& line) {
      if (isShown && !line.empty()) curves.push_back({.Name = name, .Points = {}, .Line = line});
    };
    add(chart.ShowEGL, Text("_ChartShowEGL", "Energy grade line"), lines.Energy);
    add(chart.ShowHGL, Text("_ChartShowHGL", "Hydraulic grade line"), lines.Hydraulic);
    add(chart.ShowElevation, Text("_ChartShowElevation", "Elevation"), lines.Elevation);

    std::vector<TChartLabel> labels;
    if (chart.ShowNodeLabel)
      for (const auto& node : lines.Nodes) labels.push_back({node.At, NameOf(node.ElementId)});
    if (chart.ShowPipeLabel)
      for (const auto& pipe : lines.Pipes) labels.push_back({pipe.At, NameOf(pipe.ElementId)});
    Show({.Axes = {.X = AxisCaption(Text("_ChartLength", "Length"), chart.LengthUnit),
                   .Left = AxisCaption(Text("_ChartHead", "Head"), chart.HeadUnit),
                   .IsFromZero = chart.ShowElevationScaleFromZero},
          .Curves = curves,
          .Labels = labels});
  }

  void ShowBoosters(const TCompositeChartObject& chart) {
    const TCombinedBoosters boosters = CombineBoosters(*FDocument);
    std::vector<TChartCurve> curves;
    const auto add = [&](const QString& name, const TPtsArray& line,
                         const std::optional<TXYData>& duty) {
      TPtsArray points;
      if (duty && chart.ShowDutyPoint) points = {*duty};
      curves.push_back({.Name = name, .Points = points, .Line = line});
    };
    if (chart.ShowCompositeCurve)
      add(Text("_ChartShowComposite", "Composite curve"), boosters.Heads, boosters.Duty);
    if (chart.ShowSystemCurve && !boosters.System.empty())
      add(Text("_ChartShowSystem", "System curve"), boosters.System, {});
    if (chart.ShowIndividualCurves)
      for (const TBoosterCurve& booster : boosters.Boosters)
        add(NameOf(booster.BoosterId), booster.Heads, booster.Duty);
    Show({.Axes = {.X = AxisCaption(Text("_ChartFlow", "Flow"), chart.BoosterFlowUnit),
                   .Left = AxisCaption(Text("_ChartHead", "Head"), chart.BoosterHeadUnit)},
          .Curves = curves});
  }

  void Show(TChart chart) {
    FShown = std::move(chart);
    FChart->Show(FShown);
  }

  // As it is now: what it shows is set up for this window alone.
  void Insert() {
    TChartObject object;
    object.Chart = FShown;
    InsertChartInFlowsheet(FFlowsheet, object);
  }

  TFlowsheet& FFlowsheet;
  TDocument* FDocument;  // null when it has closed
  TChart FShown;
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
