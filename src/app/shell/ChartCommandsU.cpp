// Charts and studies of the Tools menu.
#include <utility>

#include "app/charts/CompositeChartF.h"
#include "app/shell/MainWindowU.h"
#include "app/studies/StudiesF.h"
#include "document/BusyGuardU.h"
#include "document/PathChartsU.h"
#include "foundation/TextsU.h"
#include "program/AppObjectsU.h"
#include "program/LanguageDM.h"

static bool ShowChart(TRVMain& main) {
  try {
    ShowCompositeChart(*main.ActiveFlowsheet(), &main);
    return true;
  } catch (const TError& error) {
    LanguageMgr().ErrorMessage(error);
    return false;
  }
}

// What the user has selected, unless a chart of this type was set up. False when there is nothing
// to show.
static bool TakeSelection(TNetwork& network, TCompositeChartObject& chart, int type) {
  TakeUnitsOfResults(network, chart);
  const bool isBoosters = type == ccBoosters;
  bool& isSelected = isBoosters ? chart.AreBoostersSelected : chart.IsPathSelected;
  QVector<int> shown =
      isBoosters ? chart.BoosterNodeNumbers : QVector<int>{chart.StartNode, chart.EndNode};
  shown.removeIf([&](int id) { return !network.Row(id); });
  const bool hasChart = shown.size() >= 2;
  if (hasChart && !isSelected) return true;
  const QVector<int> usable =
      isBoosters ? network.GetCentrifugalBoosterIds(false) : network.GetNodeNumbers();
  QVector<int> chosen = network.Selection().GetSelectedElementNumbers();
  chosen.removeIf([&](int id) { return !usable.contains(id); });
  if (chosen.size() < 2 || (!isBoosters && chosen.size() > 2)) return hasChart;
  isSelected = true;
  if (isBoosters) {
    chart.BoosterCombineType = StandInSeries(network, chosen[0], chosen[1]) ? bcSeries : bcParallel;
    chart.BoosterNodeNumbers = chosen;
    return true;
  }
  chart.StartNode = chosen[0];
  chart.EndNode = chosen[1];
  return true;
}

// Both pages begin with what is selected.
static bool SetUpChart(TRVMain& main) {
  TDocument& document = *main.ActiveDocument();
  TCompositeChartObject chart = document.CompositeChart();
  for (const int page : {ccGradeLines, ccBoosters}) TakeSelection(document.Network(), chart, page);
  if (!EditCompositeChartSetUp(document, chart, &main)) return false;
  document.CompositeChart() = chart;
  return ShowChart(main);
}

void AddChartCommands(TRVMain& main) {
  const auto add = [&](const char* id, const QString& caption, std::function<void()> run) {
    main.Commands().Add(
        {.Id = id,
         .Caption = caption,
         .Icon = "office-chart-line-stacked",
         .Run = std::move(run),
         .IsEnabled = [&main] { return main.ActiveDocument() && !TBusyGuard::IsHeld(); }});
  };
  add("mSetUpCompositePlot", Text("_mSetUpCompositePlot", "Composite C&hart..."),
      [&main] { SetUpChart(main); });
  const auto show = [&main](TCompositeChartType type) {
    return [&main, type] {
      // A window that is open goes on with the other chart when there is none of this type.
      TNetwork& network = main.ActiveDocument()->Network();
      TCompositeChartObject& chart = main.ActiveDocument()->CompositeChart();
      const TCompositeChartObject before = chart;
      chart.ChartType = type;
      const bool isShown = TakeSelection(network, chart, type) ? ShowChart(main) : SetUpChart(main);
      if (!isShown) chart = before;
    };
  };
  add("mShowEGLPlot", Text("_mShowEGLPlot", "Show &EGL/HGL Plot"), show(ccGradeLines));
  add("mShowBoosterPlot", Text("_mShowBoosterPlot", "Show Composite &Booster Plot"),
      show(ccBoosters));
  const auto addStudy = [&](const char* id, const QString& caption,
                            void (*open)(TFlowsheet&, TPanelHost&)) {
    main.Commands().Add(
        {.Id = id,
         .Caption = caption,
         .Run = [&main, open] { open(*main.ActiveFlowsheet(), main); },
         .IsEnabled = [&main] { return main.ActiveFlowsheet() && !TBusyGuard::IsHeld(); }});
  };
  addStudy("mToolsMultiCalc", Text("_mToolsMultiCalc", "&Multi-Calc..."), ShowMultiCalcForm);
  addStudy("mToolsBackCalculateInput",
           Text("_mToolsBackCalculateInput", "Bac&k-Calculate Input..."), ShowBackCalcInputForm);
}
