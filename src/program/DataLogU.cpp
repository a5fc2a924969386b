#include "program/DataLogU.h"

#include <QDateTime>
#include <QFileInfo>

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
  try {
    // The folder may be shared: lines are appended, one user at a time.
    const TFileLock lock(fileName);
    const bool isNew = QFileInfo(fileName).size() == 0;
    AppendToFile(fileName, (isNew ? "sep=,\r\n\"Username\",\"Area\",\"Date\",\"Time\"\r\n" : "") +
                               line.toUtf8());
  } catch (const TError& error) {
    throw TError("_ErrDataLog", "The change of %1 could not be noted. %2", {area, error.Message()});
  }
}
