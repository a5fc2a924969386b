// Scripts that are kept in files, and those that the command line asks for.
#pragma once

#include <QStringList>

class TRVMain;

// On the active document. False when something is wrong with it, which is shown, also in the
// messages of the workbench. `showsNews` brings the pages forward on which it has written.
bool RunScriptFile(TRVMain& main, const QString& fileName, bool showsNews = true);

// The switches "/RUN" and "/RUNQUIT", alone for the script of the document that was opened or
// followed by "=" and the file of a script. After the latter the program ends by itself, with 1 if
// there was an error.
struct TRunRequest {
  bool Runs = false;
  bool Quits = false;
  QString ScriptFile;

  explicit TRunRequest(const QStringList& arguments);
  bool Execute(TRVMain& main) const;  // false when the script could not do its work
};
