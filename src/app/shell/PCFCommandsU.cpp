#include "app/shell/PCFCommandsU.h"

#include <QApplication>
#include <QMainWindow>

#include "app/dialogs/PCFOptionsF.h"
#include "app/shell/ScriptCommandsU.h"
#include "document/DocumentObjectsU.h"
#include "exchange/PCFImportU.h"
#include "platform/FilesU.h"

void RegisterPCFFormat(TDocumentObjects& objects) {
  objects.AddFileFormat(PCFFileFormat([](TPCFImport& import) {
    QWidget* window = QApplication::activeWindow();
    if (const auto* main = qobject_cast<QMainWindow*>(window))
      import.Window = main->centralWidget()->size();
    // The program is at work, but now it waits for the user.
    QApplication::setOverrideCursor(Qt::ArrowCursor);
    const bool isChosen = ShowPCFOptions(import, window);
    QApplication::restoreOverrideCursor();
    return isChosen;
  }));
}

void PostProcessPCF(TRVMain& main) {
  const TPCFSettings settings = ReadPCFSettings();
  if (!settings.CanRunPostProcessScriptFile()) return;
  RunScriptFile(main, FindPath(settings.PostProcessScriptFilename));
}
