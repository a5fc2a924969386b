// The tools for drawing, and the calculation.

#include <QCoreApplication>
#include <QElapsedTimer>

#include "app/scripting/ScriptWindowsU.h"
#include "app/shell/MainWindowU.h"
#include "document/BusyGuardU.h"
#include "foundation/TextsU.h"
#include "program/AppObjectsU.h"
#include "program/LanguageDM.h"

namespace {

// Shows how far a calculation is and stops it when asked to.
class TProgress : public TCalculationObserver {
 public:
  TProgress(TRVMain& main, const bool& stopRequested) : FMain(main), FStop(stopRequested) {}
  bool OnIteration(int iteration) override {
    // Painting each of hundreds of short iterations would take longer than they do.
    if (FLastShown.isValid() && FLastShown.elapsed() < 50) return FStop;
    FLastShown.start();
    FMain.SetStatus(spCalculation, Text("_StatusIteration", "Calculating... %1").arg(iteration));
    FMain.Commands().Refresh();
    QCoreApplication::processEvents();
    return FStop;
  }
  bool OnScriptRuns() override {
    QCoreApplication::processEvents();
    return FStop;
  }
  void OnStage(int stage, int value) override {
    if (FMain.CalculationWatch()) FMain.CalculationWatch()->OnStage(stage, value);
  }
  void OnError(const TSolveError& error) override {
    if (FMain.CalculationWatch()) FMain.CalculationWatch()->OnError(error);
  }

 private:
  QElapsedTimer FLastShown;
  TRVMain& FMain;
  const bool& FStop;
};

void Calculate(TRVMain& main, const bool& stopRequested) {
  TDocument& document = *main.ActiveDocument();
  main.SetStatus(spCalculation, Text("_StatusCalculating", "Calculating..."));
  TProgress progress(main, stopRequested);
  const int result = document.Calculate(&progress);
  main.ShowCalculationStatus(document.CalculationSettings().ConvergenceCount);
  if (result == crSolved) return;
  main.ShowDataPage(dpMessages);
  const QString text = CalculationResultText(document, result);
  if (!text.isEmpty()) LanguageMgr().ErrorMessage(text);
}

}  // namespace

void AddToolCommands(TRVMain& main) {
  TCommands& commands = main.Commands();
  struct TTool {
    int Code;
    const char* Id;
    QString Caption;
    const char* Icon;
  };
  const TTool tools[] = {
      {tcSelector, "mToolSelector", Text("_mToolSelector", "Selector"), "edit-select"},
      {tcMarkRectangle, "mToolMarkRectangle", Text("_mToolMarkRectangle", "Mark Rectangular Area"),
       "select-rectangular"},
      {tcMarkAnyArea, "mToolMarkAnyArea", Text("_mToolMarkAnyArea", "Mark Any Area"),
       "edit-select-lasso"},
      {tcResize, "mToolResize", Text("_mToolResize", "Resize"), "transform-scale"},
      {tcText, "mToolText", Text("_mToolText", "Text"), "draw-text"},
      {tcImage, "mToolImage", Text("_mToolImage", "Image"), "insert-image"},
      {tcChart, "mToolChart", Text("_mToolChart", "Chart"), "office-chart-line"},
      {tcTable, "mToolTable", Text("_mToolTable", "Table"), "insert-table"},
      {tcRectangle, "mToolRectangle", Text("_mToolRectangle", "Rectangle"), "draw-rectangle"},
      {tcRoundRectangle, "mToolRoundRectangle", Text("_mToolRoundRectangle", "Round Rectangle"),
       "draw-rectangle-rounded"},
      {tcEllipse, "mToolEllipse", Text("_mToolEllipse", "Circle"), "draw-ellipse"},
  };
  for (const TTool& tool : tools)
    commands.Add({.Id = tool.Id,
                  .Caption = tool.Caption,
                  .Icon = tool.Icon,
                  .Run = [&main, code = tool.Code] { main.SetCurrentTool(code); },
                  .IsEnabled = [&main] { return main.ActiveDocument() != nullptr; },
                  .IsChecked = [&main, code = tool.Code] { return main.CurrentTool() == code; }});

  auto stopRequested = std::make_shared<bool>(false);
  commands.Add({.Id = "mToolsCalculate",
                .Caption = Text("_mToolsCalculate", "&Calculate"),
                .Icon = "media-playback-start",
                .Shortcut = Qt::Key_F9,
                .Run =
                    [&main, stopRequested] {
                      *stopRequested = false;
                      Calculate(main, *stopRequested);
                    },
                .IsEnabled = [&main] { return main.ActiveDocument() && !TBusyGuard::IsHeld(); }});
  commands.Add(
      {.Id = "mToolsCalculateStop",
       .Caption = Text("_mToolsCalculateStop", "&Stop Calculation"),
       .Icon = "media-playback-stop",
       .Run =
           [&main, stopRequested] {
             *stopRequested = true;
             main.ScriptWindows().StopScript();
           },
       .IsEnabled =
           [&main] { return TBusyGuard::IsHeld() || main.ScriptWindows().IsScriptRunning(); }});
}
