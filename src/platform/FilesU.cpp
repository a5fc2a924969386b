#include "platform/FilesU.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QSaveFile>
#include <QTemporaryFile>

#include "platform/ErrorU.h"

QString FindPath(const QString& path) {
  if (path.isEmpty() || QFileInfo::exists(path)) return path;
  const QString wanted = QString(path).replace(u'\\', u'/');
  if (QFileInfo::exists(wanted)) return wanted;
  QString found = wanted.startsWith(u'/') ? QString("/") : QString();
  bool exists = true;
  const QStringList parts = wanted.split(u'/', Qt::SkipEmptyParts);
  for (const QString& part : parts) {
    QString name = part;
    if (exists) {
      const QString folder = found.isEmpty() ? QString(".") : found;
      if (!QFileInfo::exists(folder + u'/' + part)) {
        exists = false;
        const QStringList entries =
            QDir(folder).entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot);
        for (const QString& entry : entries) {
          if (entry.compare(part, Qt::CaseInsensitive) == 0) {
            name = entry;
            exists = true;
            break;
          }
        }
      }
    }
    if (!found.isEmpty() && !found.endsWith(u'/')) found += u'/';
    found += name;
  }
  return wanted.endsWith(u'/') && !found.endsWith(u'/') ? found + u'/' : found;
}

QString FindPathIn(const QString& folder, const QString& name) {
  return FindPath(folder.endsWith(u'/') ? folder + name : folder + u'/' + name);
}

QByteArray ReadWholeFile(const QString& fileName) {
  QFile file(fileName);
  if (!file.open(QIODevice::ReadOnly))
    throw TError("_ErrReadFile",
                 "The file %1 cannot be read (%2). Check that it exists and that you may read it.",
                 {fileName, file.errorString()});
  const QByteArray content = file.readAll();
  if (file.error() != QFileDevice::NoError)
    throw TError("_ErrReadFile",
                 "The file %1 cannot be read (%2). Check that it exists and that you may read it.",
                 {fileName, file.errorString()});
  return content;
}

void ReplaceFile(const QString& fileName, const QByteArray& content) {
  QDir().mkpath(QFileInfo(fileName).absolutePath());
  QSaveFile file(fileName);
  if (!file.open(QIODevice::WriteOnly) || file.write(content) != content.size() || !file.commit())
    throw TError("_ErrWriteFile",
                 "The file %1 cannot be written (%2). Check that there is room on the disk and "
                 "that you may write in its folder.",
                 {fileName, file.errorString()});
}

QString CreateFolder(const QString& folder) {
  const QString path = FindPath(folder);
  if (!QDir().mkpath(path))
    throw TError(
        "_ErrCreateFolder",
        "The folder %1 cannot be created. Check that you may write in the folder above it, "
        "or choose another folder in the options.",
        {folder});
  return path;
}

QString CreateTempFile(const QString& folder, const QString& extension) {
  QTemporaryFile file((folder.isEmpty() ? QDir::tempPath() : folder) + "/rvXXXXXX" + extension);
  file.setAutoRemove(false);
  if (!file.open())
    throw TError("_ErrTempFile", "No temporary file can be created in the folder %1 (%2).",
                 {folder.isEmpty() ? QDir::tempPath() : folder, file.errorString()});
  return file.fileName();
}

QStringList ListFiles(const QString& folder, const QString& mask) {
  QStringList names;
  const QStringList entries = QDir(folder).entryList(QDir::Files | QDir::Hidden, QDir::Name);
  // "*.*" means every file, also one without an extension.
  const QString pattern = mask == "*.*" ? QString("*") : mask;
  for (const QString& name : entries)
    if (QDir::match(pattern, name)) names += name;
  return names;
}
