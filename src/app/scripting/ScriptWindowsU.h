// What the main window does for scripts. All scripters of the program work with these windows and
// write to one output:
//
//   TProgramScripter program(TScriptLanguage::Pascal, main.ScriptWindows(),
//   main.Workbench().Output); main.Workbench().ListErrorsOf(program.Scripter);
//   program.Context.Bind(main.ActiveDocument());
#pragma once

#include "scripting/ScriptWorkbenchU.h"

class TRVMain;

class TMainScriptWindows final : public TScriptWindows {
 public:
  explicit TMainScriptWindows(TRVMain& main) : FMain(main) {}

  void Refresh(TDocument& document, bool repaint) override;
  bool SaveFlowsheetPicture(TDocument& document, const QString& fileName) override;
  void RefreshScriptResults(TDocument& document) override;
  void OnScriptRuns(TScripter& scripter) override;
  TUserDialogs* Dialogs() override;
  bool MayRunScripts(TDocument& document) override;

  // While a script runs that is not held, the user can only stop it.
  bool IsScriptRunning() const { return FScripter != nullptr; }
  void StopScript();

 private:
  TRVMain& FMain;
  TScripter* FScripter = nullptr;  // that lets the program paint just now
};
