// Zip archives: backups of the data folder and the protected table file. Entries may be encrypted
// with the traditional method, which every zip program opens and which only keeps out the curious.
#pragma once

#include <QByteArray>
#include <QDateTime>
#include <QString>
#include <QVector>
#include <map>
#include <memory>

#include "platform/ErrorU.h"

struct TZipEntry {
  QString Name;  // with "/" between folders
  qint64 Size = 0;
  QDateTime Modified;
  bool Encrypted = false;
};

// What is told of an archive that cannot be read.
using TZipError = TError (*)(const QString& fileName, const QString& why);
TError DamagedArchive(const QString& fileName, const QString& why);

class TZipReader {
 public:
  // Throws for a file that is missing or no archive.
  explicit TZipReader(const QString& fileName, const QString& password = {});
  // One that is in memory already. Errors call it by the name, and by what users know it as.
  TZipReader(const QByteArray& archive, const QString& name, TZipError damaged = DamagedArchive);
  ~TZipReader();
  TZipReader(const TZipReader&) = delete;
  TZipReader& operator=(const TZipReader&) = delete;

  const QVector<TZipEntry>& Entries() const { return FEntries; }
  // Throws for a missing or damaged entry, a wrong password, and one that is larger than
  // `maximumSize` once unpacked; with `isCut` the beginning of that is returned.
  QByteArray Read(const QString& name, qint64 maximumSize = qint64(1) << 30,
                  bool* isCut = nullptr) const;
  // An entry's name without folders. Unpacked under it, no entry can leave the folder, whatever its
  // name says. Throws when nothing is left.
  QString BareName(const QString& entry) const;

 private:
  struct THandle;
  void ReadEntries();
  [[noreturn]] void Fail(const QString& why) const { throw FDamaged(FFileName, why); }
  std::unique_ptr<THandle> FHandle;
  QString FFileName;
  TZipError FDamaged;
  QVector<TZipEntry> FEntries;
};

class TZipWriter {
 public:
  explicit TZipWriter(const QString& fileName, const QString& password = {})
      : FFileName(fileName), FPassword(password) {}
  void Add(const QString& name, const QByteArray& content, const QDateTime& modified = {});
  void AddFile(const QString& fileName);  // under its bare name, with its time
  // Writes the archive and replaces an older one.
  void Save();

 private:
  struct TItem {
    QString Name;
    QByteArray Content;
    QDateTime Modified;
  };
  QString FFileName;
  QString FPassword;
  QVector<TItem> FItems;
};

// Other contents for entries that the archive has. What else it holds is not packed anew.
void ReplaceInZip(const QString& fileName, const std::map<QString, QByteArray>& contents);
