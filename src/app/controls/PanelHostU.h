// What panels, studies and scripts ask of the main window.
#pragma once

#include <QString>

class QWidget;
class TCalculationObserver;
class TCommands;
class TDocument;
class TFlowsheet;
class TMainScriptWindows;
class TScriptWorkbench;

// A panel or a bar that shows the active document.
class TDocumentView {
 public:
  // Null when no document is open. The view listens to it as long as it shows it.
  virtual void ShowDocument(TDocument* document) = 0;

 protected:
  ~TDocumentView() = default;
};

enum TStatusPanel : int {
  spCoordinates,
  spGasVolume,
  spSlurry,
  spPulp,
  spTwoPhase,
  spCalculation,
  spHint,
  StatusPanelCount
};

class TPanelHost {
 public:
  virtual TDocument* ActiveDocument() const = 0;  // null when none is open
  virtual TFlowsheet* ActiveFlowsheet() const = 0;
  virtual TFlowsheet* FlowsheetOf(const TDocument& document) const = 0;
  virtual void AddView(TDocumentView& view) = 0;
  // Told of every calculation that the user starts; null for nobody. Part of this window.
  virtual void SetCalculationWatch(TCalculationObserver* watch) = 0;

  virtual TCommands& Commands() = 0;
  virtual void SetStatus(TStatusPanel panel, const QString& text) = 0;
  virtual QWidget& Window() = 0;  // dialogs open over it

  // All scripts that the program runs share these windows, and the output of the workbench.
  virtual TMainScriptWindows& ScriptWindows() = 0;
  virtual TScriptWorkbench& Workbench() = 0;

 protected:
  ~TPanelHost() = default;
};
