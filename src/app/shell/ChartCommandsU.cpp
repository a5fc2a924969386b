// Charts and studies of the Tools menu.
#include <utility>

#include "app/charts/CompositeChartF.h"
#include "app/shell/MainWindowU.h"
#include "app/studies/StudiesF.h"
#include "document/BusyGuardU.h"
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
    if (EditCompositeChartSetUp(*main.ActiveDocument(), &main)) ShowChart(main);
  });
  const auto show = [&main](TCompositeChartType type) {
    return [&main, type] {
      // A window that is open goes on with the other chart when there is none of this type.
      int& current = main.ActiveDocument()->CompositeChart().ChartType;
      const int before = std::exchange(current, type);
      if (!ShowChart(main)) current = before;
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
           Text("_mToolsBackCalculateInput", "&Back-Calculate Input..."), ShowBackCalcInputForm);
}
