#include "app/shell/PCFCommandsU.h"

#include <QApplication>
#include <QMainWindow>

#include "app/dialogs/PCFOptionsF.h"
#include "document/DocumentObjectsU.h"
#include "exchange/PCFImportU.h"
#include "platform/FilesU.h"
#include "scripting/ScriptFilesU.h"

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

void PostProcessPCF(TDocument& document) {
  const TPCFSettings settings = ReadPCFSettings();
  if (!settings.CanRunPostProcessScriptFile()) return;
  TScriptWindows windows;
  TScriptOutput output;
  RunScriptFile(FindPath(settings.PostProcessScriptFilename), &document, windows, output);
}
