// Printing, preview and export of reports.
#include "app/dialogs/ExportPropertiesF.h"
#include "app/printing/BillOfMaterialsF.h"
#include "app/printing/PrintContentF.h"
#include "app/printing/PrintingU.h"
#include "app/shell/MainWindowU.h"
#include "document/BusyGuardU.h"
#include "foundation/TextsU.h"
#include "program/AppObjectsU.h"
#include "program/LanguageDM.h"
#include "program/RVSettingsU.h"

namespace {

void RunPrintAction(TRVMain& main, TPrintAction action) {
  const TRVPrintSettings& settings = AppSettings().PrintSettings;
  if (!settings.CanPrint()) {
    LanguageMgr().InfoMessage(104,
                              "Nothing selected to Preview. Please see the 'File - Print "
                              "Content...' menu item.");
    return;
  }
  TDocument& document = *main.ActiveDocument();
  TReport report(document, main.ActiveFlowsheet()->Painter(), settings);
  if (action == TPrintAction::Print && !document.IsCalculated() &&
      !LanguageMgr().ConfirmDialog(MultilineText(
          "_PrintOldResults", "Warning: Recalculation Required!\nContinue with Printing?")))
    return;
  RunPrintAction(report, document, action, &main);
}

}  // namespace

void AddPrintCommands(TRVMain& main) {
  TCommands& commands = main.Commands();
  const auto hasElements = [&main] { return main.HasElements(); };
  const auto add = [&](const char* id, const QString& caption, const char* icon,
                       const QKeySequence& shortcut, TPrintAction action) {
    commands.Add({.Id = id,
                  .Caption = caption,
                  .Icon = icon,
                  .Shortcut = shortcut,
                  .Run = [&main, action] { RunPrintAction(main, action); },
                  .IsEnabled = hasElements});
  };
  add("mFilePrintPreview", Text("_mFilePrintPreview", "Print Pre&view..."),
      "document-print-preview", {}, TPrintAction::Preview);
  add("mFilePrint", Text("_mFilePrint", "&Print"), "document-print", QKeySequence::Print,
      TPrintAction::Print);
  add("mFileExportToHTML", Text("_mFileExportToHTML", "Export to &HTML"), "", {},
      TPrintAction::ExportToHtml);
  add("mFileExportToWord", Text("_mFileExportToWord", "Export to &Word"), "", {},
      TPrintAction::ExportToWord);
  commands.Add({.Id = "mFilePrintContent",
                .Caption = Text("_mFilePrintContent", "Print Content..."),
                .Run =
                    [&main] {
                      TRVSettings& settings = AppSettings();
                      const auto editColumns = [&main](QWidget* parent) {
                        if (ShowExportPropertiesForm(TExportMode::emPrint, -1, parent))
                          main.RefreshDocuments();
                      };
                      const auto action =
                          EditPrintContent(settings.PrintSettings, editColumns, &main);
                      if (!action) return;
                      settings.SavePrintToIni();
                      if (*action != TPrintAction::None) RunPrintAction(main, *action);
                    },
                .IsEnabled = [&main] { return main.ActiveDocument() && !TBusyGuard::IsHeld(); }});
  commands.Add({.Id = "mFileBillOfMaterials",
                .Caption = Text("_mFileBillOfMaterials", "&Bill of Materials..."),
                .Run = [&main] { ShowBillOfMaterialsForm(*main.ActiveFlowsheet(), &main); },
                .IsEnabled = hasElements});
}
