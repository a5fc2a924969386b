// What the main window does for scripts. All scripters of the program work with these windows and
// write to one output:
//
//   TProgramScripter program(TScriptLanguage::Pascal, host.ScriptWindows(),
//   host.Workbench().Output); host.Workbench().ListErrorsOf(program.Scripter);
//   program.Context.Bind(host.ActiveDocument());
#pragma once

#include "scripting/ScriptWorkbenchU.h"

class TPanelHost;

class TMainScriptWindows final : public TScriptWindows {
 public:
  explicit TMainScriptWindows(TPanelHost& host) : FHost(host) {}

  void Refresh(TDocument& document, bool repaint) override;
  bool SaveFlowsheetPicture(TDocument& document, const QString& fileName) override;
  void RefreshScriptResults(TDocument& document) override;
  void OnScriptRuns(TScripter& scripter) override;
  void OnScriptRunningChanged(TScripter& scripter) override;
  void StopWork() override;
  TUserDialogs* Dialogs() override;
  bool MayRunScripts(TDocument& document) override;

  // While a script runs that is not held, the user can only stop it, but for the time it sleeps.
  bool IsScriptRunning() const;
  void StopScript();

 private:
  TPanelHost& FHost;
  std::vector<TScripter*> FRunning;  // also those that are held
  bool FIsPainting = false;          // for a script
};
