// The dialog that sets up the composite chart: what its grade lines and boosters show.
#include <QTabWidget>
#include <QVBoxLayout>
#include <array>

#include "app/charts/CompositeChartF.h"
#include "app/controls/CheckTreeU.h"
#include "app/controls/DialogU.h"
#include "app/controls/OptionTableU.h"
#include "document/PathChartsU.h"
#include "foundation/TextsU.h"
#include "foundation/UnitIdsU.h"
#include "network/ElementCaptionsU.h"
#include "program/AppObjectsU.h"
#include "program/LanguageDM.h"

namespace {

// The form works on a copy: Chosen() builds a whole new set-up from the controls, and FChart, the
// caller's own object, is written at one place, in accept(). Leaving the dialog by Cancel
// therefore keeps what FChart held when the form was made.
class TCompositeChartSetUpForm : public TDialog {
 public:
  TCompositeChartSetUpForm(TDocument& document, TCompositeChartObject& chart, QWidget* parent)
      : TDialog(Text("_CompositeChartSetUp", "Composite Chart"), {"CompositeChartSetUpPos", 52600},
                parent),
        FDocument(document),
        FChart(chart) {
    // In the order of TCompositeChartType.
    FPages->addTab(MakeGradeLinesPage(document.Network()), Text("_ChartGradeLines", "EGL/HGL"));
    FPages->addTab(MakeBoostersPage(document.Network()), Text("_ChartBoosters", "Boosters"));
    Content().addWidget(FPages);
    // Has to follow the making of both pages, since it is there that the controls are bound to
    // their fields in FOptions.
    FOptions.Load(chart);
    // The type doubles as the index of the tab, and Chosen() reads it back the same way. Another
    // order of the tabs would give stored charts another type.
    FPages->setCurrentIndex(chart.ChartType);
  }

  void accept() override {
    // A trial run: the chart found here is dropped, and what counts is whether finding it throws.
    // After a TError the dialog stays open, because the return comes before TDialog::accept(), and
    // FChart is still as it was.
    const TCompositeChartObject chart = Chosen();
    try {
      FindCompositeChart(FDocument, chart);
    } catch (const TError& error) {
      return LanguageMgr().ErrorMessage(error);  // the user goes on choosing
    }
    FChart = chart;
    TDialog::accept();
  }

 private:
  // Who only changes how the chart looks still has it follow the selection and the user's units.
  TCompositeChartObject Chosen() const {
    // Starting from the old set-up keeps the fields that have no control in this dialog.
    TCompositeChartObject chart = FChart;
    FOptions.Save(chart);
    chart.ChartType = FPages->currentIndex();
    // Group 0 is the one that MakeBoostersPage adds. A stored number without a row in the tree
    // can't be ticked, so it is gone after OK.
    chart.BoosterNodeNumbers = FBoosters->CheckedIds(0);
    // The flags below can be cleared here but not set. With a path from 3 to 7, choosing 9 as its
    // end makes the chart keep 3 and 9 from now on; a flag that was already false stays false even
    // when the nodes are the same.
    chart.IsPathSelected &= chart.StartNode == FChart.StartNode && chart.EndNode == FChart.EndNode;
    chart.AreBoostersSelected &= chart.BoosterNodeNumbers == FChart.BoosterNodeNumbers;
    const auto units = [](const TChart& of) {
      return std::array{of.LengthUnit, of.HeadUnit, of.BoosterFlowUnit, of.BoosterHeadUnit};
    };
    // One flag covers all four units, so choosing another head unit alone also stops the length
    // and flow units from following the results.
    chart.HasUnitsOfResults &= units(chart) == units(FChart);
    return chart;
  }

  using TChart = TCompositeChartObject;

  QWidget* MakeGradeLinesPage(TNetwork& network) {
    TStringIntList nodes;
    // Each name is paired with its id, so that StartNode and EndNode hold ids of nodes and not
    // positions in the list.
    for (const int id : network.GetNodeNumbers()) nodes.Add(GetNameWithNumber(network.Row(id)), id);
    auto* path = new TOptionGroup(Text("_ChartPath", "Flow Path"));
    FOptions.List(*path, Text("_ChartStartNode", "Start Node:"), &TChart::StartNode, nodes);
    FOptions.List(*path, Text("_ChartEndNode", "End Node:"), &TChart::EndNode, nodes);
    AddUnits(*path, Text("_ChartLengthUnit", "Length Unit:"), &TChart::LengthUnit, ugLength);
    AddUnits(*path, Text("_ChartHeadUnit", "Head Unit:"), &TChart::HeadUnit, ugHeadGauge);

    auto* show = new TOptionGroup(Text("_ChartShow", "Show"));
    FOptions.Check(*show, Text("_ChartShowEGL", "Energy grade line"), &TChart::ShowEGL);
    FOptions.Check(*show, Text("_ChartShowHGL", "Hydraulic grade line"), &TChart::ShowHGL);
    FOptions.Check(*show, Text("_ChartShowElevation", "Elevation"), &TChart::ShowElevation);
    show->NextColumn();
    FOptions.Check(*show, Text("_ChartShowNodeLabel", "Names of nodes"), &TChart::ShowNodeLabel);
    FOptions.Check(*show, Text("_ChartShowPipeLabel", "Names of pipes"), &TChart::ShowPipeLabel);
    FOptions.Check(*show, Text("_ChartFromZero", "Scale from zero"),
                   &TChart::ShowElevationScaleFromZero);
    // The empty widget takes the spare height, which keeps the two groups together at the top.
    return MakePage({path, show, new QWidget});
  }

  QWidget* MakeBoostersPage(TNetwork& network) {
    std::vector<TCheckItem> boosters;
    // The ticks come straight from FChart and not through FOptions, which is why Chosen() has to
    // collect them itself.
    for (const int id : network.GetCentrifugalBoosterIds(false))
      boosters.push_back(
          {id, GetNameWithNumber(network.Row(id)), FChart.BoosterNodeNumbers.contains(id)});
    FBoosters->AddGroup(Text("_ChartBoosters", "Boosters"), boosters);
    FBoosters->expandAll();
    FBoosters->setMinimumHeight(120);

    auto* combine = new TOptionGroup(Text("_ChartCombine", "Combine"));
    FOptions.Radios(*combine,
                    {Text("_ChartInSeries", "In series"), Text("_ChartInParallel", "In parallel")},
                    &TChart::BoosterCombineType);
    combine->NextColumn();
    AddUnits(*combine, Text("_ChartFlowUnit", "Flow Unit:"), &TChart::BoosterFlowUnit,
             ugVolumeFlow);
    AddUnits(*combine, Text("_ChartHeadUnit", "Head Unit:"), &TChart::BoosterHeadUnit,
             ugPressureHeadDrop);

    auto* show = new TOptionGroup(Text("_ChartShow", "Show"));
    FOptions.Check(*show, Text("_ChartShowComposite", "Composite curve"),
                   &TChart::ShowCompositeCurve);
    FOptions.Check(*show, Text("_ChartShowIndividual", "Curve of each booster"),
                   &TChart::ShowIndividualCurves);
    show->NextColumn();
    FOptions.Check(*show, Text("_ChartShowDuty", "Duty points"), &TChart::ShowDutyPoint);
    FOptions.Check(*show, Text("_ChartShowSystem", "System curve"), &TChart::ShowSystemCurve);
    return MakePage({FBoosters, combine, show});
  }

  // The pointer to a member lets one function serve the unit fields of both pages. The unit group
  // decides what the list offers, so it must suit the quantity that the field measures.
  void AddUnits(TOptionGroup& group, const QString& caption, int TChart::*member, int unitGroup) {
    QComboBox* units = OptionControls::MakeUnitList(unitGroup);
    group.AddRow(caption, units);
    FOptions.Bind(*units, member);
  }

  static QWidget* MakePage(std::initializer_list<QWidget*> parts) {
    auto* page = new QWidget;
    // Parts that are no option group share the spare height with a stretch of 1: the blank widget
    // on the first page, the tree of boosters on the second.
    auto* layout = new QVBoxLayout(page);
    // Groups keep their height.
    for (QWidget* part : parts) layout->addWidget(part, dynamic_cast<TOptionGroup*>(part) ? 0 : 1);
    return page;
  }

  TDocument& FDocument;
  // Belongs to the caller and must outlive the dialog. Until accept() it also serves as the old
  // state with which Chosen() compares.
  TCompositeChartObject& FChart;
  // This and the tree are made by their initializers, before the body of the constructor fills
  // them; the layouts they are put in then give them a parent.
  QTabWidget* FPages = new QTabWidget;
  TCheckTree* FBoosters = new TCheckTree;
  TOptionTable<TCompositeChartObject> FOptions;
};

}  // namespace

// Units and path are prepared on the caller's chart before the form reads it, so the controls
// start from them and Cancel does not take them back. The result is true only after an OK whose
// trial run succeeded.
bool EditCompositeChartSetUp(TDocument& document, TCompositeChartObject& chart, QWidget* parent) {
  TakeUnitsOfResults(document.Network(), chart);
  TurnSelectedPath(document.Network(), chart);
  return TCompositeChartSetUpForm(document, chart, parent).exec() == QDialog::Accepted;
}
