// The Options menu: the dialogs in which the user adapts the program, and what becomes of their
// choices.

#include "app/dialogs/CalculationOptionsF.h"
#include "app/dialogs/FlowsheetOptionsF.h"
#include "app/dialogs/ResultUnitsF.h"
#include "app/dialogs/WarningAndHintsF.h"
#include "app/shell/MainWindowU.h"
#include "dictionary/EnvironmentSetsU.h"
#include "document/BusyGuardU.h"
#include "document/DocumentObjectsU.h"
#include "foundation/TextsU.h"
#include "program/AppObjectsU.h"
#include "program/RVSettingsU.h"

namespace {

// After a change that holds for the whole program.
void RefreshDocuments(TRVMain& main) {
  for (const auto& document : main.Documents().Items()) document->Changed(TDocumentChange::View);
}

void SetFlowsheetSettings(TRVMain& main, TDocument& document, TRVFlowsheetSettings settings) {
  TFlowsheet* flowsheet = main.FlowsheetOf(document);
  if (!flowsheet) return;
  // The elements lie in the coordinates of the old zoom until the sheet is scaled.
  const int scale = std::exchange(settings.ScalePercent, flowsheet->Settings().ScalePercent);
  flowsheet->Settings() = settings;
  flowsheet->ApplySettings();
  flowsheet->ReScale(scale);
  document.Changed(TDocumentChange::Settings);
}

void EditFlowsheetOptions(TRVMain& main) {
  TDocument* active = main.ActiveDocument();
  const auto choice = ShowFlowsheetOptionsForm(active, &main);
  if (!choice) return;
  if (active)
    for (const auto& document : main.Documents().Items())
      if (document.get() == active || choice->ForAll)
        SetFlowsheetSettings(main, *document, choice->Settings);
  if (choice->SortOrderChanged) RefreshDocuments(main);
}

void EditCalculationOptions(TRVMain& main) {
  TDocument* active = main.ActiveDocument();
  const auto choice = ShowCalculationOptionsForm(active, &main);
  if (!choice || !active) return;
  for (const auto& document : main.Documents().Items())
    if (document.get() == active || choice->ForAll)
      document->SetCalculationOptions(choice->Settings);
  active->Activate();
}

void EditWarnings(TRVMain& main) {
  if (!ShowWarningsHintsForm(&main)) return;
  AppSettings().SaveEnvironmentToIni();
  for (const auto& document : main.Documents().Items()) document->RefreshMessages();
}

void EditUnitsOfResults(TRVMain& main) {
  TRVEnvironmentDataSet& set = AppEnvironmentSet();
  const auto units = EditResultUnits(
      set.GetResultUnits().value_or(TResultUnitsRecord::Defaults(TUnitSystem::SI)), &main);
  if (!units) return;
  set.SetResultUnits(*units);
  SaveEnvironmentSet(AppSettings().Environment, set, AppSettings().GetPreferencesPathWithVersion());
  RefreshDocuments(main);
}

}  // namespace

void AddOptionCommands(TRVMain& main) {
  TCommands& commands = main.Commands();
  const auto add = [&](const char* id, const QString& caption, const char* icon,
                       const QKeySequence& shortcut, void (*run)(TRVMain&)) {
    commands.Add({.Id = id,
                  .Caption = caption,
                  .Icon = icon,
                  .Shortcut = shortcut,
                  .Run = [&main, run] { run(main); },
                  .IsEnabled = [] { return !TBusyGuard::IsHeld(); }});
  };
  add("mOptionsCalculation", Text("_mOptionsCalculation", "&Calculation..."), "configure",
      Qt::Key_F2, EditCalculationOptions);
  add("mOptionsFlowsheet", Text("_mOptionsFlowsheet", "&Flowsheet..."), "document-properties",
      Qt::Key_F3, EditFlowsheetOptions);
  add("mOptionsWarnings", Text("_mOptionsWarnings", "&Warning and Hints..."), "dialog-messages", {},
      EditWarnings);
  add("mOptionsResultUnits", Text("_mOptionsResultUnits", "&Result Units..."), "measure", {},
      EditUnitsOfResults);
}
