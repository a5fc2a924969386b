// Watches the files of a folder by looking at them from time to time: that works on network disks,
// where notifications of the system do not. The data-folder monitor tells which tables another user
// has rewritten, by a small log in which everybody notes what they write.
#pragma once

#include <QDateTime>
#include <QHash>
#include <QString>
#include <functional>
#include <memory>

class QTimer;
class TExtIniFile;

enum class TFolderMonitorAction : int {
  fmaFileAdded = 0,
  fmaFileDeleted = 1,
  fmaFileModified = 2,
  fmaFileRenamed = 3,  // reported as deleted and added
  fmaUnknown = 4
};

class TRVFolderMonitor {
 public:
  TRVFolderMonitor();
  virtual ~TRVFolderMonitor();
  TRVFolderMonitor(const TRVFolderMonitor&) = delete;
  TRVFolderMonitor& operator=(const TRVFolderMonitor&) = delete;

  QString Folder;
  QString FileSpec = "*.*";
  // The name is without the folder. The last argument is the user who made the change, if known.
  std::function<void(TFolderMonitorAction, const QString& fileName, const QString& user)>
      OnGetChange;

  void SetInterval(int milliseconds);  // 60000 at first; 0 and less for no looks at all
  // False when there is nothing to watch.
  bool Start(bool paused = false);
  void Stop();
  void Pause();
  void Resume();
  bool Suspended() const;
  // What the timer does: reports what changed since the last look. A folder that cannot be reached
  // for a while reports nothing.
  void CheckForFolderChanges();

 protected:
  virtual void Report(TFolderMonitorAction action, const QString& fileName);

 private:
  struct TFileState {
    QString Name;
    QDateTime Modified;
    qint64 Size = 0;
    bool operator==(const TFileState&) const = default;
  };
  using TFiles = QHash<QString, TFileState>;  // by the name in small letters
  TFiles ReadFolder() const;

  TFiles FFiles;
  std::unique_ptr<QTimer> FTimer;
};

// The log of a data folder.
QString DataFolderLog(const QString& folder);
// Notes in the log of a data folder who writes a table, by the name of its file. To be called
// before the file is written, so that nobody sees the change without its author.
void NoteTableWriter(TExtIniFile& log, const QString& tableFileName, const QString& user);

class TRVDataFolderMonitor : public TRVFolderMonitor {
 public:
  TRVDataFolderMonitor();
  ~TRVDataFolderMonitor() override;

  QString UserName;
  QString LogFilename() const;
  void SetLogFilename(const QString& fileName);

  // NoteTableWriter for this user. Tables saved through the data server are noted already.
  void UpdateLogFile(const QString& tableFileName);
  QString GetLogFileEntry(const QString& tableFileName) const;  // "" when unknown

 protected:
  // Only what others have modified.
  void Report(TFolderMonitorAction action, const QString& fileName) override;

 private:
  std::unique_ptr<TExtIniFile> FLogFile;
};
