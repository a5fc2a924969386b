#include "program/DataLogU.h"

#include <QDateTime>
#include <QFile>
#include <QLockFile>

#include "platform/ErrorU.h"
#include "platform/FilesU.h"
#include "platform/NumberFormatU.h"
#include "program/RVSettingsU.h"

void AppendDataLog(const TRVSettings& settings, const QString& area) {
  if (!settings.UpdateDataLogFile) return;
  const QString fileName = FindPathIn(settings.GetByIndex(siDataPath), "DATALOG.CSV");
  const QDateTime now = QDateTime::currentDateTime();
  const QString line =
      QString("\"%1\",\"%2\",\"%3\",\"%4\"\r\n")
          .arg(settings.Username(), area, now.date().toString(UserFormat().ShortDate),
               now.time().toString(UserFormat().LongTime));
  // The folder may be shared: lines are appended, one user at a time.
  QLockFile lock(fileName + ".lock");
  lock.tryLock(5000);
  QFile file(fileName);
  const bool isNew = file.size() == 0;
  const QByteArray text =
      (isNew ? "sep=,\r\n\"Username\",\"Area\",\"Date\",\"Time\"\r\n" : "") + line.toUtf8();
  if (!file.open(QIODevice::Append) || file.write(text) != text.size())
    throw TError("_ErrDataLog",
                 "The change of %1 could not be noted in %2 (%3). Check that you may write in the "
                 "data folder.",
                 {area, fileName, file.errorString()});
}
