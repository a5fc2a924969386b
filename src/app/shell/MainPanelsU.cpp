#include <QDockWidget>
#include <QTabWidget>

#include "app/panels/DocumentPanelU.h"
#include "app/panels/PanelsU.h"
#include "app/scripting/ScriptPanelU.h"
#include "app/shell/MainWindowU.h"
#include "foundation/TextsU.h"

namespace {

constexpr int SideWidth = 370;
constexpr int ReportHeight = 200;

}  // namespace

void AddPanels(TRVMain& main) {
  TDocumentPanel* editor = NewInputEditorPanel(main);
  QDockWidget& editorPanel =
      main.AddPanel("DockPanelInputEditor", Text("_InputEditor", "Input Editor"), editor,
                    Qt::RightDockWidgetArea);
  QDockWidget& palette = main.AddPanel("DockPanelDataPalette", Text("_DataPalette", "Data Palette"),
                                       &main.DataPalette(), Qt::RightDockWidgetArea);
  TDocumentPanel* report = NewDataReport(main);
  QDockWidget& reportPanel = main.AddPanel(
      "DockPanelDataReport", Text("_DataReport", "Data Report"), report, Qt::BottomDockWidgetArea);
  const TScriptPanelParts scripting = NewScriptPanel(main);
  QDockWidget& scriptPanel = main.AddPanel("DockPanelScripting", Text("_Scripting", "Scripting"),
                                           scripting.Widget, Qt::BottomDockWidgetArea);
  main.tabifyDockWidget(&reportPanel, &scriptPanel);
  TDocumentPanel* messages = NewMessagesPage(main);
  TDocumentPanel* results = NewResultsPage(main);
  TDocumentPanel* chart = NewChartPage(main);
  TDocumentPanel* elements = NewElementsPage(main);
  TDocumentPanel* watch = NewWatchPage(main);
  main.AddDataPage(dpMessages, Text("_PageMessages", "Messages"), messages);
  main.AddDataPage(dpResults, Text("_PageResults", "Results"), results);
  main.AddDataPage(dpChart, Text("_PageChart", "Chart"), chart);
  main.AddDataPage(dpList, Text("_PageList", "List"), elements);
  main.AddDataPage(dpWatch, Text("_PageWatch", "Watch"), watch);
  main.ShowDataPage(dpResults);
  for (TDocumentPanel* panel : {editor, report, messages, results, chart, elements, watch})
    main.AddView(*panel);
  main.AddView(*scripting.View);

  main.resizeDocks({&editorPanel, &palette}, {SideWidth, SideWidth}, Qt::Horizontal);
  main.resizeDocks({&editorPanel, &palette}, {45, 55}, Qt::Vertical);
  main.resizeDocks({&reportPanel}, {ReportHeight}, Qt::Vertical);
}
