#include "app/scripting/ScriptWindowsU.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <QScopeGuard>
#include <algorithm>
#include <utility>

#include "app/shell/ApplicationU.h"
#include "app/shell/MainWindowU.h"
#include "foundation/TextsU.h"
#include "program/AppObjectsU.h"
#include "program/LanguageDM.h"

// All views listen to the document and show what has changed when they are painted next.
void TMainScriptWindows::Refresh(TDocument& document, bool) {
  if (!TDocument::IsBusy()) document.Changed(TDocumentChange::Elements);
}

bool TMainScriptWindows::SaveFlowsheetPicture(TDocument& document, const QString& fileName) {
  TFlowsheet* flowsheet = FMain.FlowsheetOf(document);
  const QRect area = flowsheet ? flowsheet->Painter().Extents() : QRect();
  if (area.isEmpty()) return false;
  flowsheet->Painter().Picture(area).SaveToFile(fileName);
  return true;
}

void TMainScriptWindows::RefreshScriptResults(TDocument& document) {
  TScriptWorkbench& workbench = FMain.Workbench();
  if (workbench.OnChanged && workbench.Document() == &document)
    workbench.OnChanged(TWorkbenchChange::Results);
}

void TMainScriptWindows::OnScriptRuns(TScripter&) {
  const bool isInner = std::exchange(FIsPainting, true);
  const auto atEnd = qScopeGuard([=, this] { FIsPainting = isInner; });
  if (!isInner) {
    FMain.Commands().Refresh();
    FMain.SetStatus(spHint, Text("_StatusScriptRuns", "A script is running. Esc stops it."));
  }
  const TInputGuard guard;
  QCoreApplication::processEvents();
}

void TMainScriptWindows::OnScriptRunningChanged(TScripter& scripter) {
  if (scripter.IsRunning())
    FRunning.push_back(&scripter);
  else
    std::erase(FRunning, &scripter);
  if (scripter.Tag == TScripter::Silent) return;  // an element's, thousands of times
  FMain.SetStatus(spHint, {});
  if (FMain.Workbench().OnChanged) FMain.Workbench().OnChanged(TWorkbenchChange::State);
}

bool TMainScriptWindows::IsScriptRunning() const {
  return !std::ranges::all_of(FRunning, &TScripter::IsPaused);
}

void TMainScriptWindows::StopScript() {
  for (TScripter* scripter : FRunning)
    if (!scripter->IsPaused()) scripter->Halt();
}

void TMainScriptWindows::StopWork() {
  FMain.Commands().Run("mToolsCalculateStop");
}

TUserDialogs* TMainScriptWindows::Dialogs() {
  return &LanguageMgr().Dialogs();
}

bool TMainScriptWindows::MayRunScripts(TDocument& document) {
  if (document.MayRunScripts()) return true;
  const QString question = MultilineText(
      "_AskRunScripts",
      "%1 came with scripts. They can change this network and files on your computer, so run "
      "them only if you trust where the file comes from.\n\nRun its scripts?");
  if (LanguageMgr().ConfirmDialog(question.arg(QFileInfo(document.FileName()).fileName())))
    document.AllowScripts();
  return document.MayRunScripts();
}
