#include "scripting/ScriptFilesU.h"

#include <QDir>
#include <QScopeGuard>

#include "platform/FilesU.h"
#include "platform/TextCodecU.h"
#include "program/AppObjectsU.h"
#include "program/RVSettingsU.h"

bool IsBasicScriptFile(const QString& fileName) {
  return HasExtension(fileName, {"BSC", "BCU"});
}

bool IsCompiledScriptFile(const QString& fileName) {
  return HasExtension(fileName, {"PCU", "BCU"});
}

void RunScriptFile(const QString& fileName, TDocument* document, TScriptWindows& windows,
                   TScriptOutput& output, const std::function<void(TScripter&)>& prepare) {
  const QByteArray content = ReadWholeFile(fileName);
  TProgramScripter program(
      IsBasicScriptFile(fileName) ? TScriptLanguage::Basic : TScriptLanguage::Pascal, windows,
      output);
  program.Context.Bind(document);
  if (prepare) prepare(program.Scripter);
  // What a script set and collected is shown when it has ended, also when it failed.
  const auto atEnd = qScopeGuard([&] {
    if (!program.Context.Document()) return;
    if (!TDocument::IsBusy()) windows.Refresh(*program.Context.Document(), false);
    windows.RefreshScriptResults(*program.Context.Document());
  });
  if (IsCompiledScriptFile(fileName))
    program.Scripter.LoadCode(content);
  else
    program.Scripter.SetSource(DecodeText(content));
  program.Scripter.Execute();
}

QFileInfoList GetListedScripts() {
  QFileInfoList files =
      QDir(AppSettings().GetScriptsListFolder()).entryInfoList(QDir::Files, QDir::Name);
  erase_if(files, [](const QFileInfo& file) {
    return !HasExtension(file.filePath(), {"PSC", "BSC"}) || file.fileName().startsWith(u'_');
  });
  return files;
}
