// The export to the Hytran surge-analysis program.
#include <QFileInfo>

#include "app/dialogs/HytranOptionsF.h"
#include "app/shell/MainWindowU.h"
#include "document/BusyGuardU.h"
#include "exchange/HytranExportU.h"
#include "foundation/TextsU.h"
#include "program/AppObjectsU.h"
#include "program/LanguageDM.h"
#include "program/RVSettingsU.h"

// Writes the active document to a file for a surge analysis and lets the user set the options for
// it. The export asks up to two questions, whether to go on without current results and where to
// save, and a refusal of either ends it before anything is written. Both commands work on the same
// HytranSettings, so changed options count from the next export.
static void ExportToHytran(TDocument& document) {
  // Nobody sees from the file that its steady state is none.
  if (!document.IsCalculated() && !LanguageMgr().ConfirmDialog(MultilineText(
                                      "_HytranOldResults",
                                      "Warning: Recalculation Required!\nThe surge analysis would "
                                      "start from old results or none. Continue?")))
    return;
  const QFileInfo file(document.FileName());
  // completeBaseName drops just the last suffix: "nets/pump.old.RV3" proposes "nets/pump.old.DAT".
  // A new document has no folder to offer, so it gets a bare name.
  const QString proposal = document.IsNewFile()
                               ? QStringLiteral("HYTRAN.DAT")
                               : file.path() + u'/' + file.completeBaseName() + ".DAT";
  const QString fileName = LanguageMgr().GetSaveFilename(TSaveFileKind::sfkHytran, proposal);
  if (!fileName.isEmpty()) ExportHytranFile(document, AppSettings().HytranSettings, fileName);
}

void AddHytranCommands(TRVMain& main) {
  // Run takes the active document as given and relies on IsEnabled.
  main.Commands().Add({.Id = "mExportHytran",
                       .Caption = Text("_mExportHytran", "Export to H&ytran..."),
                       .Run = [&main] { ExportToHytran(*main.ActiveDocument()); },
                       .IsEnabled = [&main] { return main.HasElements(); }});
  main.Commands().Add({.Id = "mHytranOptions",
                       .Caption = Text("_mHytranOptions", "Hytran Options..."),
                       .Run =
                           [&main] {
                             // The ini file is written only when the dialog returns true.
                             if (ShowHytranOptions(AppSettings().HytranSettings, &main))
                               AppSettings().SaveHytranToIni();
                           },
                       .IsEnabled = [] { return !TBusyGuard::IsHeld(); }});
}
