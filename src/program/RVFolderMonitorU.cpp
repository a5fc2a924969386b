#include "program/RVFolderMonitorU.h"

#include <QFileInfo>
#include <QTimer>

#include "foundation/ExtIniFilesU.h"
#include "platform/ErrorU.h"
#include "platform/FilesU.h"

TRVFolderMonitor::TRVFolderMonitor() : FTimer(std::make_unique<QTimer>()) {
  FTimer->setInterval(60000);
  QObject::connect(FTimer.get(), &QTimer::timeout, FTimer.get(),
                   [this] { CheckForFolderChanges(); });
}

TRVFolderMonitor::~TRVFolderMonitor() = default;

void TRVFolderMonitor::SetInterval(int milliseconds) {
  // An interval of 0 would make the timer run without a pause.
  if (milliseconds <= 0) FTimer->stop();
  FTimer->setInterval(milliseconds);
}

TRVFolderMonitor::TFiles TRVFolderMonitor::ReadFolder() const {
  TFiles files;
  const QString folder = FindPath(Folder);
  const QStringList names = ListFiles(folder, FileSpec);
  for (const QString& name : names) {
    const QFileInfo file(folder + u'/' + name);
    files.insert(name.toLower(), {name, file.lastModified(), file.size()});
  }
  return files;
}

bool TRVFolderMonitor::Start(bool paused) {
  FFiles = ReadFolder();
  if (!FFiles.isEmpty() && !paused) Resume();
  return !FFiles.isEmpty();
}

void TRVFolderMonitor::Stop() {
  FTimer->stop();
  FFiles.clear();
}

void TRVFolderMonitor::Pause() {
  FTimer->stop();
}

void TRVFolderMonitor::Resume() {
  if (FTimer->interval() > 0) FTimer->start();
}

bool TRVFolderMonitor::Suspended() const {
  return !FTimer->isActive();
}

void TRVFolderMonitor::CheckForFolderChanges() {
  if (!QFileInfo(FindPath(Folder)).isDir()) return;
  // The new state counts before anybody is told: a handler may start a check itself.
  const TFiles before = std::exchange(FFiles, ReadFolder());
  const TFiles now = FFiles;
  for (auto file = now.cbegin(); file != now.cend(); ++file) {
    const auto old = before.constFind(file.key());
    if (old == before.cend()) {
      Report(TFolderMonitorAction::fmaFileAdded, file->Name);
    } else if (old->Modified != file->Modified || old->Size != file->Size) {
      Report(TFolderMonitorAction::fmaFileModified, file->Name);
    }
  }
  for (auto file = before.cbegin(); file != before.cend(); ++file)
    if (!now.contains(file.key())) Report(TFolderMonitorAction::fmaFileDeleted, file->Name);
}

void TRVFolderMonitor::Report(TFolderMonitorAction action, const QString& fileName) {
  if (OnGetChange) OnGetChange(action, fileName, {});
}

TRVDataFolderMonitor::TRVDataFolderMonitor() {
  FileSpec = "*.RDB";
}

TRVDataFolderMonitor::~TRVDataFolderMonitor() = default;

QString TRVDataFolderMonitor::LogFilename() const {
  return FLogFile ? FLogFile->FileName() : QString();
}

void TRVDataFolderMonitor::SetLogFilename(const QString& fileName) {
  if (fileName.compare(LogFilename(), Qt::CaseInsensitive) == 0) return;
  FLogFile = fileName.isEmpty() ? nullptr : std::make_unique<TExtIniFile>(fileName);
}

QString DataFolderLog(const QString& folder) {
  return FindPathIn(folder, "FILELOG.INI");
}

void NoteTableWriter(TExtIniFile& log, const QString& tableFileName, const QString& user) {
  try {
    log.WriteString(tableFileName, "User", user);
  } catch (const TError&) {
    // Others then take the change for somebody else's and offer to read it again.
  }
}

void TRVDataFolderMonitor::UpdateLogFile(const QString& tableFileName) {
  if (FLogFile) NoteTableWriter(*FLogFile, tableFileName, UserName);
}

QString TRVDataFolderMonitor::GetLogFileEntry(const QString& tableFileName) const {
  try {
    return FLogFile ? FLogFile->ReadString(tableFileName, "User") : QString();
  } catch (const TError&) {
    return {};
  }
}

void TRVDataFolderMonitor::Report(TFolderMonitorAction action, const QString& fileName) {
  if (Suspended() || action != TFolderMonitorAction::fmaFileModified) return;
  const QString user = GetLogFileEntry(fileName);
  if (user != UserName && OnGetChange) OnGetChange(action, fileName, user);
}
