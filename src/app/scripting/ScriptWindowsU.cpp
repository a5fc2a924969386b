#include "app/scripting/ScriptWindowsU.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <QScopeGuard>
#include <algorithm>
#include <utility>

#include "app/controls/CommandsU.h"
#include "app/controls/InputGuardU.h"
#include "app/controls/PanelHostU.h"
#include "app/flowsheet/FlowsheetU.h"
#include "foundation/TextsU.h"
#include "program/AppObjectsU.h"
#include "program/LanguageDM.h"

// All views listen to the document and show what has changed when they are painted next.
void TMainScriptWindows::Refresh(TDocument& document, bool) {
  if (!TDocument::IsBusy()) document.Changed(TDocumentChange::Elements);
}

bool TMainScriptWindows::SaveFlowsheetPicture(TDocument& document, const QString& fileName) {
  TFlowsheet* flowsheet = FHost.FlowsheetOf(document);
  const QRect area = flowsheet ? flowsheet->Painter().Extents() : QRect();
  if (area.isEmpty()) return false;
  flowsheet->Painter().Picture(area).SaveToFile(fileName);
  return true;
}

void TMainScriptWindows::RefreshScriptResults(TDocument& document) {
  TScriptWorkbench& workbench = FHost.Workbench();
  if (workbench.OnChanged && workbench.Document() == &document)
    workbench.OnChanged(TWorkbenchChange::Results);
}

void TMainScriptWindows::OnScriptRuns(TScripter&) {
  const bool isInner = std::exchange(FIsPainting, true);
  const auto atEnd = qScopeGuard([=, this] { FIsPainting = isInner; });
  if (!isInner) {
    FHost.Commands().Refresh();
    FHost.SetStatus(spHint, Text("_StatusScriptRuns", "A script is running. Esc stops it."));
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
  FHost.SetStatus(spHint, {});
  if (FHost.Workbench().OnChanged) FHost.Workbench().OnChanged(TWorkbenchChange::State);
}

bool TMainScriptWindows::IsScriptRunning() const {
  return !std::ranges::all_of(FRunning, &TScripter::IsPaused);
}

void TMainScriptWindows::StopScript() {
  for (TScripter* scripter : FRunning)
    if (!scripter->IsPaused()) scripter->Halt();
}

void TMainScriptWindows::StopWork() {
  FHost.Commands().Run("mToolsCalculateStop");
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
  if (LanguageMgr().ConfirmRisk(question.arg(QFileInfo(document.FileName()).fileName())))
    document.AllowScripts();
  return document.MayRunScripts();
}
