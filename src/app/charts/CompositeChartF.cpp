#include "app/charts/CompositeChartF.h"

#include <QBuffer>
#include <QClipboard>
#include <QFileInfo>
#include <QGuiApplication>
#include <QLabel>
#include <QPushButton>
#include <QVBoxLayout>

#include "app/controls/DialogU.h"
#include "app/databases/CurveChartU.h"
#include "document/PathChartsU.h"
#include "foundation/TextsU.h"
#include "foundation/UnitServerU.h"
#include "platform/FilesU.h"
#include "program/AppObjectsU.h"
#include "program/LanguageDM.h"

namespace {

QString WithUnit(const QString& caption, int unit) {
  return caption + " (" + AppUnitServer().GetUnitName(unit) + u')';
}

class TCompositeChartForm : public TDialog, public TDocumentListener {
 public:
  TCompositeChartForm(TDocument& document, QWidget* parent)
      : TDialog({}, {"CompositeChartPos"}, parent), FDocument(&document) {
    setAttribute(Qt::WA_DeleteOnClose);
    FChart->setObjectName("Chart");
    FHint->setWordWrap(true);
    Content().addWidget(FChart, 1);
    Content().addWidget(FHint);
    resize(720, 480);
    SetButtons({}, Text("_Close", "&Close"));
    AddAtLeft(Text("_ChartCopy", "C&opy"),
              [this] { QGuiApplication::clipboard()->setPixmap(FChart->Picture()); });
    AddAtLeft(Text("_ChartSave", "&Save..."), [this] { Save(); });
    document.AddListener(*this);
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
    const bool isNew = change == Content || (change == Calculation && IsCalculated());
    try {
      // What was calculated last stays until there is something newer.
      if (isNew) return Refresh();
      ShowHint();
    } catch (const TError& error) {
      FChart->ShowCurves({}, {});
      FHint->setText(LanguageMgr().GetMessage(error));
      FHint->show();
    }
  }
  void DocumentCloses(TDocument&) override {
    FDocument = nullptr;
    close();
  }

 private:
  bool IsCalculated() const { return FDocument->CalculationStatus() == csCalculationOK; }

  void ShowHint() {
    FHint->setText(Text("_ChartIsOld", "Calculate the flowsheet to bring this chart up to date."));
    FHint->setVisible(!IsCalculated());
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
    FChart->ShowCurves({.X = WithUnit(Text("_ChartLength", "Length"), chart.LengthUnit),
                        .Left = WithUnit(Text("_ChartHead", "Head"), chart.HeadUnit),
                        .Right = {},
                        .IsFromZero = chart.ShowElevationScaleFromZero},
                       curves, {}, labels);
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
    FChart->ShowCurves({.X = WithUnit(Text("_ChartFlow", "Flow"), chart.BoosterFlowUnit),
                        .Left = WithUnit(Text("_ChartHead", "Head"), chart.BoosterHeadUnit),
                        .Right = {}},
                       curves);
  }

  void Save() {
    const QString fileName =
        LanguageMgr().GetSaveFilename(TSaveFileKind::sfkPicture, FDocument->FreeFileName("PNG"));
    if (fileName.isEmpty()) return;
    QByteArray png;
    QBuffer buffer(&png);
    FChart->Picture().save(&buffer, "PNG");
    try {
      ReplaceFile(fileName, png);
    } catch (const TError& error) {
      LanguageMgr().ErrorMessage(error);
    }
  }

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

void ShowCompositeChart(TDocument& document, QWidget* parent) {
  TCompositeChartForm* form = WindowOf(document, *parent);
  std::unique_ptr<TCompositeChartForm> made;
  if (!form) {
    made = std::make_unique<TCompositeChartForm>(document, parent);
    form = made.get();
  }
  form->Refresh();
  made.release();  // it ends when it is closed
  form->show();
  form->raise();
  form->activateWindow();
}
