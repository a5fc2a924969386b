// The panels around the flowsheets: where each lies at first, and what it is called.
#include <QDockWidget>
#include <QTabWidget>
#include <utility>

#include "app/panels/DocumentPanelU.h"
#include "app/panels/PanelsU.h"
#include "app/scripting/ScriptPanelU.h"
#include "app/shell/MainWindowU.h"
#include "foundation/TextsU.h"

namespace {

// Builds the docks and data pages of the main window, then names and sizes them. AddPanels runs
// first, because NamePanels and SizePanels find the docks again by the names given there and
// dereference or resize what they find. Those two create nothing, so they can be called again
// later.
constexpr int SideWidth = 370;
constexpr int ReportHeight = 200;

}  // namespace

void AddPanels(TRVMain& main) {
  TDocumentPanel* editor = NewInputEditorPanel(main);
  main.AddPanel("DockPanelInputEditor", editor, Qt::RightDockWidgetArea);
  main.AddPanel("DockPanelDataPalette", &main.DataPalette(), Qt::RightDockWidgetArea);
  TDocumentPanel* report = NewDataReport(main);
  QDockWidget& reportPanel = main.AddPanel("DockPanelDataReport", report, Qt::BottomDockWidgetArea);
  const TScriptPanelParts scripting = NewScriptPanel(main);
  QDockWidget& scriptPanel =
      main.AddPanel("DockPanelScripting", scripting.Widget, Qt::BottomDockWidgetArea);
  // Puts scripting behind the report as a tab in the same place, so both share one height.
  main.tabifyDockWidget(&reportPanel, &scriptPanel);
  TDocumentPanel* messages = NewMessagesPage(main);
  TDocumentPanel* results = NewResultsPage(main);
  TDocumentPanel* chart = NewChartPage(main);
  TDocumentPanel* elements = NewElementsPage(main);
  TDocumentPanel* watch = NewWatchPage(main);
  main.AddDataPage(dpMessages, messages);
  main.AddDataPage(dpResults, results);
  main.AddDataPage(dpChart, chart);
  main.AddDataPage(dpList, elements);
  main.AddDataPage(dpWatch, watch);
  // Comes after every AddPanel and AddDataPage above, since it looks up docks by name and pages by
  // index.
  NamePanels(main);
  main.ShowDataPage(dpResults);
  // The pages are views like the docked panels; scripting follows by itself, because its view is a
  // separate part of what NewScriptPanel returns.
  for (TDocumentPanel* panel : {editor, report, messages, results, chart, elements, watch})
    main.AddView(*panel);
  main.AddView(*scripting.View);
  SizePanels(main);
}

void SizePanels(TRVMain& main) {
  // Finds a dock by its object name, so these strings must match those in AddPanels.
  const auto panel = [&main](const char* name) { return main.findChild<QDockWidget*>(name); };
  const QList<QDockWidget*> side{panel("DockPanelInputEditor"), panel("DockPanelDataPalette")};
  // The two docks share the right side, so both get the same width.
  main.resizeDocks(side, {SideWidth, SideWidth}, Qt::Horizontal);
  // These work as shares, not pixels: Qt scales sizes in proportion to the room there is, so 1000
  // pixels give about 450 and 550.
  main.resizeDocks(side, {45, 55}, Qt::Vertical);
  main.resizeDocks({panel("DockPanelDataReport")}, {ReportHeight}, Qt::Vertical);
}

void NamePanels(TRVMain& main) {
  const std::pair<const char*, QString> panels[] = {
      {"DockPanelInputEditor", Text("_InputEditor", "Input Editor")},
      {"DockPanelDataPalette", Text("_DataPalette", "Data Palette")},
      {"DockPanelDataReport", Text("_DataReport", "Data Report")},
      {"DockPanelScripting", Text("_Scripting", "Scripting")}};
  for (const auto& [name, title] : panels)
    main.findChild<QDockWidget*>(name)->setWindowTitle(title);
  const std::pair<TDataPage, QString> pages[] = {{dpMessages, Text("_PageMessages", "Messages")},
                                                 {dpResults, Text("_PageResults", "Results")},
                                                 {dpChart, Text("_PageChart", "Chart")},
                                                 {dpList, Text("_PageList", "List")},
                                                 {dpWatch, Text("_PageWatch", "Watch")}};
  // The tab is found through DataPageIndex, so the order of this list need not match that of the
  // tabs.
  for (const auto& [page, title] : pages)
    main.DataPalette().setTabText(main.DataPageIndex(page), title);
}
