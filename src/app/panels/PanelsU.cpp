#include "app/panels/PanelsU.h"

#include <QDockWidget>
#include <QTabWidget>

#include "app/panels/DocumentPanelU.h"
#include "foundation/TextsU.h"

namespace {

constexpr int SideWidth = 370;
constexpr int ReportHeight = 200;

// A command that shows and hides a panel.
void AddSwitch(TRVMain& main, const QString& id, const QString& caption, QDockWidget& panel) {
  main.Commands().Add({.Id = id,
                       .Caption = caption,
                       .Run = [&panel] { panel.setVisible(panel.isHidden()); },
                       .IsChecked = [&panel] { return !panel.isHidden(); }});
}

void AddPage(TRVMain& main, TDataPage page, const QString& id, const QString& caption,
             QWidget* content, QDockWidget& palette) {
  main.AddDataPage(page, caption, content);
  main.Commands().Add(
      {.Id = id,
       .Caption = caption,
       .Run =
           [&main, &palette, page] {
             palette.show();
             palette.raise();
             main.ShowDataPage(page);
           },
       .IsChecked = [&main, &palette,
                     page] { return !palette.isHidden() && main.CurrentDataPage() == page; }});
}

}  // namespace

void AddPanels(TRVMain& main) {
  TDocumentPanel* editor = NewInputEditorPanel(main);
  QDockWidget& editorPanel = main.AddPanel("InputEditorPanel", Text("_InputEditor", "Input Editor"),
                                           editor, Qt::RightDockWidgetArea);
  QDockWidget& palette = main.AddPanel("DataPalettePanel", Text("_DataPalette", "Data Palette"),
                                       &main.DataPalette(), Qt::RightDockWidgetArea);
  TDocumentPanel* report = NewDataReport(main);
  QDockWidget& reportPanel = main.AddPanel("DataReportPanel", Text("_DataReport", "Data Report"),
                                           report, Qt::BottomDockWidgetArea);
  AddSwitch(main, "mViewInputEditor", Text("_mViewInputEditor", "&Input Editor"), editorPanel);
  AddSwitch(main, "mViewDataPalette", Text("_mViewDataPalette", "&Data Palette"), palette);
  AddSwitch(main, "mViewDataReport", Text("_mViewDataReport", "Data &Report"), reportPanel);

  TDocumentPanel* messages = NewMessagesPage(main);
  TDocumentPanel* results = NewResultsPage(main);
  TDocumentPanel* elements = NewElementsPage(main);
  TDocumentPanel* watch = NewWatchPage(main);
  AddPage(main, dpMessages, "mViewMessages", Text("_PageMessages", "Messages"), messages, palette);
  AddPage(main, dpResults, "mViewResults", Text("_PageResults", "Results"), results, palette);
  AddPage(main, dpChart, "mViewGraph", Text("_PageChart", "Chart"), new QWidget, palette);
  AddPage(main, dpList, "mViewComponentsList", Text("_PageList", "List"), elements, palette);
  AddPage(main, dpWatch, "mViewCalculationWatch", Text("_PageWatch", "Watch"), watch, palette);
  main.ShowDataPage(dpResults);
  for (TDocumentPanel* panel : {editor, report, messages, results, elements, watch})
    main.AddView(*panel);

  main.resizeDocks({&editorPanel, &palette}, {SideWidth, SideWidth}, Qt::Horizontal);
  main.resizeDocks({&editorPanel, &palette}, {45, 55}, Qt::Vertical);
  main.resizeDocks({&reportPanel}, {ReportHeight}, Qt::Vertical);
  reportPanel.hide();
}
