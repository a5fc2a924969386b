// The main window: menus and bars, one window for each open document, panels around them and the
// status bar.
//
// What it can do stands in files of their own, one for each menu (FileCommandsU.cpp and so on),
// which add their commands here. Panels are views of the active document: they are told when it is
// another one, and listen to it themselves.
#pragma once

#include <QMainWindow>
#include <functional>
#include <map>
#include <vector>

#include "app/controls/CommandsU.h"
#include "app/controls/PanelHostU.h"
#include "app/flowsheet/FlowsheetU.h"
#include "document/ElementTextsU.h"

class QDockWidget;
class QLabel;
class QMdiArea;
class QMdiSubWindow;
class QTabWidget;
class TComponentPalette;
class TMainScriptWindows;
class TScriptWorkbench;
class TNetworkElementScripts;

// Pages of the data palette, by the numbers that settings know.
enum TDataPage : int { dpMessages = 0, dpResults = 2, dpChart = 3, dpList = 4, dpWatch = 5 };

class TRVMain : public QMainWindow,
                public TFlowsheetHost,
                public TPanelHost,
                public TDocumentListener {
 public:
  TRVMain();
  ~TRVMain() override;

  // --- Documents
  TDocumentList& Documents() { return FDocuments; }
  TDocument* ActiveDocument() const override;
  // For commands that have nothing to do in an empty document, or while the program is busy.
  bool HasElements() const;
  TFlowsheet* ActiveFlowsheet() const override;
  TFlowsheet* FlowsheetOf(const TDocument& document) const override;
  // Opens a window for the document, or brings the one it has to the front.
  TFlowsheet& ShowDocument(TDocument& document);
  // Without any question.
  void CloseDocument(TDocument& document);
  // Asked before a document or the program is closed; false keeps it open.
  std::function<bool(TDocument&)> OnMayClose;
  bool CloseAll();

  QMdiArea& Area() const { return *FArea; }

  // --- Commands
  TCommands& Commands() override { return FCommands; }
  void BuildMenus();  // after commands were added
  void BuildBars();   // after the user chose what stands on them
  void ResetBars();
  // All of them, the palette and the titles of panels, after the language or the data folder
  // changed.
  void Renew();
  // Open documents, after a change that holds for the whole program, such as units or columns.
  void RefreshDocuments();

  // --- Places and sizes of bars and panels, as the user left them
  void RestoreLayout();
  void StoreLayout() const;
  void ResetLayout();

  // --- Panels
  QDockWidget& AddPanel(const QString& name, QWidget* content, Qt::DockWidgetArea area);
  void AddDataPage(TDataPage page, QWidget* content);
  QTabWidget& DataPalette() { return *FDataPalette; }
  void ShowDataPage(TDataPage page);
  int DataPageIndex(int page) const;  // in the palette, of a TDataPage; -1 for none
  void AddView(TDocumentView& view) override;
  void SetCalculationWatch(TCalculationObserver* watch) override { FCalculationWatch = watch; }
  TCalculationObserver* CalculationWatch() const { return FCalculationWatch; }

  QWidget& Window() override { return *this; }

  // --- Scripts
  TMainScriptWindows& ScriptWindows() override { return *FScriptWindows; }
  TScriptWorkbench& Workbench() override { return *FWorkbench; }

  // --- Status bar
  void SetStatus(TStatusPanel panel, const QString& text) override;
  void ShowCalculationStatus(int iterations = -1);  // of the active document; -1 shows none

  // --- For flowsheets
  int CurrentTool() const override { return FCurrentTool; }
  void SetCurrentTool(int tool) override;
  void ShowCoordinates(const QString& text) override { SetStatus(spCoordinates, text); }
  void ShowHint(const QString& text) override { SetStatus(spHint, text); }
  bool PassFocusOn(bool forwards) override;
  void ShowFlowsheetMenu(TFlowsheet& flowsheet, QPoint onScreen) override;
  void ShowResultsPage() override { ShowDataPage(dpResults); }
  void StepZoom(int steps) override;
  QVector<TFlyByRow> FlyByRows(TDocument& document, int elementId) override;
  TElementPropertyBoxes PropertyBoxes(TDocument& document, int elementId) override;
  TPicture ChartPicture(TDocument& document, const QString& properties, QSize size) override;

  QMenu* createPopupMenu() override;

  void DocumentChanged(TDocument& document, TDocumentChange change) override;

 protected:
  void closeEvent(QCloseEvent* event) override;
  void keyPressEvent(QKeyEvent* event) override;
  void dragEnterEvent(QDragEnterEvent* event) override;
  void dropEvent(QDropEvent* event) override;
  bool event(QEvent* event) override;
  bool eventFilter(QObject* object, QEvent* event) override;

 private:
  void AddCommands();
  void ShowDocumentMenus();
  void ShowFormulaStatus();
  void CreateStatusBar();
  void CreateBars();
  void ActivateWindow(QMdiSubWindow* window);
  void SetActive(TFlowsheet* flowsheet);  // null for none
  void UpdateCaption(const TDocument& document);

  TCommands FCommands{*this};
  TDocumentList FDocuments;
  QMdiArea* FArea = nullptr;
  QTabWidget* FDataPalette = nullptr;
  std::vector<TDocumentView*> FViews;
  TDocument* FActive = nullptr;
  std::map<const TDocument*, TElementReader> FReaders;  // of texts on the flowsheets
  TCalculationObserver* FCalculationWatch = nullptr;
  QLabel* FStatus[StatusPanelCount] = {};
  QString FHint;  // what is to be done, also while the status bar explains a command
  int FCurrentTool = tcSelector;
  TComponentPalette* FPalette = nullptr;
  QByteArray FStandardLayout;
  std::unique_ptr<TMainScriptWindows> FScriptWindows;
  std::unique_ptr<TScriptWorkbench> FWorkbench;
  std::unique_ptr<TNetworkElementScripts> FElementScripts;
};

// Each adds the commands of its menu, and what they need.
void AddFileCommands(TRVMain& main);
void AddPrintCommands(TRVMain& main);
void AddWorkbookCommands(TRVMain& main);
void AddEditCommands(TRVMain& main);
void AddToolCommands(TRVMain& main);
void AddExternalCommands(TRVMain& main);
void AddViewCommands(TRVMain& main);
void AddOptionCommands(TRVMain& main);

void AddChartCommands(TRVMain& main);
void AddDatabaseCommands(TRVMain& main);
void AddHelpCommands(TRVMain& main);
void AddHytranCommands(TRVMain& main);
void AddScriptCommands(TRVMain& main);

// Gives the window its panels.
void AddPanels(TRVMain& main);
void SizePanels(TRVMain& main);  // as they are at first
void NamePanels(TRVMain& main);  // and the pages of the data palette, in the language in force

// Shows and hides bars, panels and pages as the user's settings say.
void ApplyViewSettings(TRVMain& main);
// The user closed a panel by its own button; the next start leaves it closed too.
void PanelClosed(const QString& name);
// Tells of a newer version; when the user asked, also that there is none.
void CheckForUpdates(TRVMain& main, bool isAsked);
