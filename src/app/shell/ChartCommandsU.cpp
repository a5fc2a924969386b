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

// What the user has selected, where the chart is not set up. False when that makes no chart.
static bool TakeSelection(TNetwork& network, TCompositeChartObject& chart) {
  const bool isBoosters = chart.ChartType == ccBoosters;
  QVector<int> chosen =
      isBoosters ? chart.BoosterNodeNumbers : QVector<int>{chart.StartNode, chart.EndNode};
  chosen.removeIf([&](int id) { return !network.Row(id); });
  if (chosen.size() >= 2) return true;
  const QVector<int> usable =
      isBoosters ? network.GetCentrifugalBoosterIds(false) : network.GetNodeNumbers();
  chosen = network.Selection().GetSelectedElementNumbers();
  chosen.removeIf([&](int id) { return !usable.contains(id); });
  if (chosen.size() < 2 || (!isBoosters && chosen.size() > 2)) return false;
  // A path follows the flow, in whatever order its ends were selected.
  const bool isReversed = !network.ChartPath(chosen[0], chosen[1]);
  if (isBoosters) {
    const bool isSeries = !isReversed || network.ChartPath(chosen[1], chosen[0]);
    chart.BoosterCombineType = isSeries ? bcSeries : bcParallel;
    chart.BoosterNodeNumbers = chosen;
    return true;
  }
  chart.StartNode = chosen[isReversed ? 1 : 0];
  chart.EndNode = chosen[isReversed ? 0 : 1];
  return true;
}

// The chart of a document, at first in the units of the results.
static TCompositeChartObject& ChartOf(TDocument& document) {
  TCompositeChartObject& chart = document.CompositeChart();
  const bool isNew = chart.StartNode == 0 && chart.EndNode == 0 && chart.BoosterNodeNumbers.empty();
  if (!isNew) return chart;
  const TPathUnits units = PathUnitsOfResults();
  chart.LengthUnit = units.Length;
  chart.HeadUnit = units.GaugeHead;
  chart.BoosterFlowUnit = units.Flow;
  chart.BoosterHeadUnit = units.Head;
  return chart;
}

void AddChartCommands(TRVMain& main) {
  const auto add = [&](const char* id, const QString& caption, std::function<void()> run) {
    main.Commands().Add(
        {.Id = id,
         .Caption = caption,
         .Icon = "office-chart-line",
         .Run = std::move(run),
         .IsEnabled = [&main] { return main.ActiveDocument() && !TBusyGuard::IsHeld(); }});
  };
  add("mSetUpCompositePlot", Text("_mSetUpCompositePlot", "Composite C&hart..."), [&main] {
    ChartOf(*main.ActiveDocument());
    if (EditCompositeChartSetUp(*main.ActiveDocument(), &main)) ShowChart(main);
  });
  const auto show = [&main](TCompositeChartType type) {
    return [&main, type] {
      // A window that is open goes on with the other chart when there is none of this type.
      TDocument& document = *main.ActiveDocument();
      int& current = ChartOf(document).ChartType;
      const int before = std::exchange(current, type);
      const bool isSetUp = TakeSelection(document.Network(), document.CompositeChart()) ||
                           EditCompositeChartSetUp(document, &main);
      if (!isSetUp || !ShowChart(main)) current = before;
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
