#include "platform/ZipU.h"

#include <zip.h>

#include <QFile>
#include <QFileInfo>

#include "platform/ErrorU.h"
#include "platform/FilesU.h"

namespace {

[[noreturn]] void ThrowWrite(const QString& fileName, const QString& why) {
  throw TError("_ErrZipWrite",
               "The archive %1 cannot be written (%2). Check that there is room on the disk and "
               "that you may write in its folder.",
               {fileName, why});
}

QString ErrorText(int code) {
  zip_error_t error;
  zip_error_init_with_code(&error, code);
  const QString text = QString::fromUtf8(zip_error_strerror(&error));
  zip_error_fini(&error);
  return text;
}

}  // namespace

TError DamagedArchive(const QString& fileName, const QString& why) {
  return TError("_ErrZipRead", "The archive %1 cannot be read: %2.", {fileName, why});
}

struct TZipReader::THandle {
  QByteArray Content = {};  // of an archive in memory
  zip_t* Archive = nullptr;
  ~THandle() {
    if (Archive) zip_discard(Archive);
  }
};

TZipReader::TZipReader(const QString& fileName, const QString& password)
    : FHandle(std::make_unique<THandle>()),
      FFileName(FindPath(fileName)),
      FDamaged(DamagedArchive) {
  int code = 0;
  FHandle->Archive = zip_open(QFile::encodeName(FFileName).constData(), ZIP_RDONLY, &code);
  if (!FHandle->Archive) Fail(ErrorText(code));
  if (!password.isEmpty())
    zip_set_default_password(FHandle->Archive, password.toUtf8().constData());
  ReadEntries();
}

TZipReader::TZipReader(const QByteArray& archive, const QString& name, TZipError damaged)
    : FHandle(std::make_unique<THandle>()), FFileName(name), FDamaged(damaged) {
  FHandle->Content = archive;
  zip_error_t error;
  zip_error_init(&error);
  zip_source_t* source = zip_source_buffer_create(
      FHandle->Content.constData(), static_cast<zip_uint64_t>(FHandle->Content.size()), 0, &error);
  if (source) FHandle->Archive = zip_open_from_source(source, ZIP_RDONLY, &error);
  const QString why = QString::fromUtf8(zip_error_strerror(&error));
  zip_error_fini(&error);
  if (!FHandle->Archive) {
    if (source) zip_source_free(source);
    Fail(why);
  }
  ReadEntries();
}

void TZipReader::ReadEntries() {
  const zip_int64_t count = zip_get_num_entries(FHandle->Archive, 0);
  for (zip_int64_t i = 0; i < count; ++i) {
    zip_stat_t stat;
    if (zip_stat_index(FHandle->Archive, static_cast<zip_uint64_t>(i), 0, &stat) != 0)
      Fail(QString::fromUtf8(zip_strerror(FHandle->Archive)));
    FEntries.append({QString::fromUtf8(stat.name).replace(u'\\', u'/'),
                     static_cast<qint64>(stat.size), QDateTime::fromSecsSinceEpoch(stat.mtime),
                     stat.encryption_method != ZIP_EM_NONE});
  }
}

TZipReader::~TZipReader() = default;

QByteArray TZipReader::Read(const QString& name, qint64 maximumSize, bool* isCut) const {
  for (int i = 0; i < FEntries.size(); ++i) {
    if (FEntries[i].Name.compare(name, Qt::CaseInsensitive) != 0) continue;
    zip_file_t* file = zip_fopen_index(FHandle->Archive, static_cast<zip_uint64_t>(i), 0);
    if (!file) Fail(name + ": " + QString::fromUtf8(zip_strerror(FHandle->Archive)));
    // The size is only what the archive says, so it is not reserved in advance.
    QByteArray content;
    QByteArray buffer(1 << 16, Qt::Uninitialized);
    zip_int64_t read = 0;
    while ((read = zip_fread(file, buffer.data(), static_cast<zip_uint64_t>(buffer.size()))) > 0 &&
           content.size() + read <= maximumSize)
      content.append(buffer.constData(), static_cast<qsizetype>(read));
    if (isCut) *isCut = read > 0;
    const QString why = read > 0   ? QString(isCut ? "" : "it is too large")
                        : read < 0 ? QString::fromUtf8(zip_error_strerror(zip_file_get_error(file)))
                                   : QString();
    const int closed = zip_fclose(file);
    if (!why.isEmpty()) Fail(name + ": " + why);
    if (closed != 0) Fail(name + ": " + ErrorText(closed));
    return content;
  }
  Fail("it has no entry " + name);
}

QString TZipReader::BareName(const QString& entry) const {
  const QString bare = QString(entry).replace(u'\\', u'/').section(u'/', -1);
  if (bare.isEmpty() || bare == "." || bare == "..") Fail("its entry \"" + entry + "\" is no file");
  return bare;
}

void TZipWriter::Add(const QString& name, const QByteArray& content, const QDateTime& modified) {
  FItems.append({name, content, modified.isValid() ? modified : QDateTime::currentDateTime()});
}

void TZipWriter::AddFile(const QString& fileName) {
  const QFileInfo file(fileName);
  Add(file.fileName(), ReadWholeFile(fileName), file.lastModified());
}

void TZipWriter::Save() {
  // libzip would delete the older archive and call that a success.
  if (FItems.isEmpty())
    throw TError("_ErrZipEmpty", "The archive %1 is not written: there are no files to put in it.",
                 {FFileName});
  // The archive is made in memory, so that it is written as every other file is.
  zip_error_t error;
  zip_error_init(&error);
  zip_source_t* target = zip_source_buffer_create(nullptr, 0, 0, &error);
  zip_t* archive = target ? zip_open_from_source(target, ZIP_TRUNCATE, &error) : nullptr;
  const auto failed = [&](const char* why) {
    const QString text = QString::fromUtf8(why);
    if (archive) zip_discard(archive);
    zip_source_free(target);
    zip_error_fini(&error);
    ThrowWrite(FFileName, text);
  };
  if (!archive) failed(zip_error_strerror(&error));
  zip_source_keep(target);  // closing the archive lets go of it
  const QByteArray password = FPassword.toUtf8();
  for (const TItem& item : FItems) {
    zip_source_t* source = zip_source_buffer(archive, item.Content.constData(),
                                             static_cast<zip_uint64_t>(item.Content.size()), 0);
    if (!source) failed(zip_strerror(archive));
    const zip_int64_t index =
        zip_file_add(archive, item.Name.toUtf8().constData(), source, ZIP_FL_ENC_UTF_8);
    if (index < 0) {
      zip_source_free(source);
      failed(zip_strerror(archive));
    }
    const auto entry = static_cast<zip_uint64_t>(index);
    zip_file_set_mtime(archive, entry, item.Modified.toSecsSinceEpoch(), 0);
    if (!password.isEmpty() &&
        zip_file_set_encryption(archive, entry, ZIP_EM_TRAD_PKWARE, password.constData()) != 0)
      failed(zip_strerror(archive));
  }
  if (zip_close(archive) != 0) failed(zip_strerror(archive));
  archive = nullptr;
  zip_stat_t state;
  zip_stat_init(&state);
  if (zip_source_open(target) != 0 || zip_source_stat(target, &state) != 0)
    failed(zip_error_strerror(zip_source_error(target)));
  QByteArray content(static_cast<qsizetype>(state.size), Qt::Uninitialized);
  const zip_int64_t read = zip_source_read(target, content.data(), state.size);
  zip_source_close(target);
  if (read != content.size()) failed(zip_error_strerror(zip_source_error(target)));
  zip_source_free(target);
  zip_error_fini(&error);
  ReplaceFile(FFileName, content);
}

void ReplaceInZip(const QString& fileName, const std::map<QString, QByteArray>& contents) {
  int code = 0;
  zip_t* archive = zip_open(QFile::encodeName(FindPath(fileName)).constData(), 0, &code);
  if (!archive) ThrowWrite(fileName, ErrorText(code));
  const auto failed = [&] {
    const QString why = QString::fromUtf8(zip_strerror(archive));
    zip_discard(archive);
    ThrowWrite(fileName, why);
  };
  for (const auto& [name, content] : contents) {
    const zip_int64_t entry = zip_name_locate(archive, name.toUtf8().constData(), 0);
    if (entry < 0) failed();
    zip_source_t* source = zip_source_buffer(archive, content.constData(),
                                             static_cast<zip_uint64_t>(content.size()), 0);
    if (!source) failed();
    if (zip_file_replace(archive, static_cast<zip_uint64_t>(entry), source, 0) != 0) {
      zip_source_free(source);
      failed();
    }
  }
  if (zip_close(archive) != 0) failed();
}
