#include "program/DataConnectionU.h"

#include <QDate>
#include <QDir>
#include <QFile>
#include <QFileInfo>

#include "foundation/FileUtilsU.h"
#include "foundation/TextUtilsU.h"
#include "platform/FilesU.h"
#include "platform/ZipU.h"
#include "program/RVSettingsU.h"

namespace {

const char HistorySection[] = "DataConnectionPaths";
const char UpdatesFile[] = "Updates3XX.INI";

bool HoldsOneOf(const QString& folder, std::initializer_list<const char*> names) {
  for (const char* name : names)
    if (QFileInfo::exists(FindPathIn(folder, name))) return true;
  return false;
}

QStringList FullNames(const QString& folder, const QStringList& names) {
  QStringList result;
  for (const QString& name : names) result += folder + u'/' + name;
  return result;
}

}  // namespace

TDataConnection::TDataConnection(const TRVSettings& settings)
    : History(settings.GetIniFile().ReadStrings(HistorySection)),
      Folder(settings.GetByIndex(siDataPath)),
      BackupDataDays(settings.GetIniFile().ReadInteger("DataBackup", "BackupDataDays", 30)),
      ReadOnly(settings.GetReadOnlyData()),
      FDefaultDataFolder(settings.GetDefaultDataPath()) {
  if (History.isEmpty() && !Folder.isEmpty()) History += Folder;
}

std::optional<TError> TDataConnection::Check() const {
  const QString folder = WithoutDelimiter(Folder.trimmed());
  if (folder.isEmpty()) return TError("_Error101", "You must enter a valid Data Directory.");
  if (!QFileInfo(FindPath(folder)).isDir())
    return TError("_Error102", "The specified Data Directory does not exist.");
  if (!CanWriteToFolder(FindPath(folder)))
    return TError("_Error103",
                  "Invalid access rights (Create/Read/Write/Delete) to Data "
                  "Directory.#13#10#13#10Please contact your System Administrator to have these "
                  "rights applied to your user account.");
  if (!HoldsOneOf(folder, {"COMPONENTS.DAT", "PALETTE.DAT", "PALETTE.RDB"}))
    return TError("_Error104", "Invalid Data Directory: Cannot find PALETTE.RDB.");
  return std::nullopt;
}

bool TDataConnection::IsDefaultFolder() const {
  return FindPath(WithoutDelimiter(Folder)).compare(FDefaultDataFolder, Qt::CaseInsensitive) == 0;
}

void TDataConnection::Store(TRVSettings& settings) const {
  settings.SetByIndex(siDataPath, WithoutDelimiter(Folder.trimmed()));
  settings.GetIniFile().WriteSection(HistorySection, History);
  settings.GetIniFile().WriteInteger("DataBackup", "BackupDataDays", BackupDataDays);
  settings.SetReadOnlyData(ReadOnly);
}

bool IsDataFolder(const QString& folder) {
  return HoldsOneOf(folder, {"PALETTE.RDB", "COMPONENTS.DAT"});
}

QString MakeBackupFileName(const QString& folder, const QString& prefix) {
  EnsureFolderExists(folder);
  const QString base = WithoutDelimiter(FindPath(folder)) + u'/' + prefix +
                       QDate::currentDate().toString("dd-MM-yyyy");
  QString name = base + ".ZIP";
  for (int i = 2; QFileInfo::exists(name); ++i) name = base + u'-' + QString::number(i) + ".ZIP";
  return name;
}

void ZipFileList(const QStringList& fileNames, const QString& zipName) {
  TZipWriter zip(zipName);
  for (const QString& fileName : fileNames) zip.AddFile(fileName);
  zip.Save();
}

void ZipFolderFiles(const QString& folder, const QString& zipName) {
  const QString found = FindPath(folder);
  ZipFileList(FullNames(found, ListFiles(found, "*.*")), zipName);
}

void ZipRDBFiles(const QString& folder, const QString& zipName) {
  const QString found = FindPath(folder);
  ZipFileList(FullNames(found, ListFiles(found, "*.rdb") + ListFiles(found, "*.rdz") +
                                   ListFiles(found, UpdatesFile)),
              zipName);
}

QStringList UnzipToFolder(const QString& zipName, const QString& folder) {
  const TZipReader zip(zipName);
  EnsureFolderExists(folder);
  // Everything is unpacked beside the files first: a damaged archive must not leave old and new
  // tables mixed.
  const QString target = FindPath(folder);
  const QString aside = CreateTempFile(target) + ".restore";
  const auto cleanUp = [&] {
    QDir(aside).removeRecursively();
    QFile::remove(aside.chopped(8));
  };
  QStringList names;
  try {
    CreateFolder(aside);
    for (const TZipEntry& entry : zip.Entries()) {
      if (entry.Name.endsWith(u'/')) continue;
      names += QFileInfo(zip.ExtractTo(entry.Name, aside)).fileName();
    }
    for (const QString& name : names) {
      const QString newName = FindPathIn(target, name);
      ReplaceFile(newName, ReadWholeFile(aside + u'/' + name));
    }
  } catch (const TError&) {
    cleanUp();
    throw;
  }
  cleanUp();
  return names;
}

void RestoreDataFolder(const QString& zipName, const QString& folder) {
  QStringList names;
  try {
    names = UnzipToFolder(zipName, folder);
  } catch (const TError& error) {
    throw TError(
        "_ErrRestoreData",
        "Please ensure that this is a valid ZIP file, and that you have full access rights "
        "to the data folder - %1 - before attempting to restore data.#13#10#13#10%2",
        {folder, error.Message()});
  }
  if (!names.contains(UpdatesFile, Qt::CaseInsensitive))
    QFile::remove(FindPathIn(folder, UpdatesFile));
}

std::optional<TError> BackupDataIfDue(TRVSettings& settings) {
  try {
    if (!settings.DataBackupRequired()) return std::nullopt;
    const QString data = settings.GetByIndex(siDataPath);
    // A disk that is not there today must not count as backed up. Data that this user may only read
    // is backed up by those who may write it.
    if (!IsDataFolder(data) || !IsFolderWriteable(data)) return std::nullopt;
    ZipRDBFiles(data, MakeBackupFileName(FindPathIn(data, "BACKUP"), "DATA-"));
    settings.ResetDataBackupDate();
    return std::nullopt;
  } catch (const TError& error) {
    return error;
  }
}
