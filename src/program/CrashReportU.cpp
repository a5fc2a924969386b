#include "program/CrashReportU.h"

#include <QDir>
#include <QFileInfo>
#include <QTemporaryDir>

#include "foundation/FileUtilsU.h"
#include "foundation/ProgramVersionU.h"
#include "platform/ErrorU.h"
#include "platform/FilesU.h"
#include "platform/IniFileU.h"
#include "platform/NumberFormatU.h"
#include "program/RVSettingsU.h"

QStringList InstallationLines(const TRVSettings& settings, const QString& networkFile) {
  QStringList lines = {QString("Version=") + VersionText, QString("VersionDate=") + ReleaseDateText,
                       "Username=" + settings.Username()};
  if (!networkFile.isEmpty()) lines += "RV3Filename=" + networkFile;
  lines += "ApplicationPath=" + settings.ApplicationPath();
  lines += "DataPath=" + settings.GetByIndex(siDataPath);
  lines += "PreferencesPath=" + settings.GetPreferencesPathWithVersion();
  lines += "PreferencesFile=" + settings.Environment.EnvironmentSetName + ".RVS";
  lines += QString("DecimalSeparator=") + UserFormat().DecimalSeparator;
  if (!QFileInfo(settings.CWRVINIFilename()).isFile()) return lines += "CWRV_INI=Not Used";
  try {
    const QStringList options = TIniFile(settings.CWRVINIFilename()).ReadSectionValues("Options");
    for (const QString& option : options)
      if (!option.section(u'=', 0, 0).contains("Password", Qt::CaseInsensitive))
        lines += "CWRV_INI_" + option;
  } catch (const TError& error) {
    lines += "CWRV_INI=" + error.Message();
  }
  return lines;
}

TMailWithFiles CrashReport(const TRVSettings& settings, const TCrash& crash) {
  TMailWithFiles mail = {
      .Files = {},
      .Address = settings.SupportEMailAddress,
      .Subject =
          QStringLiteral("Rivulet3 (%1) Bug Report - %2").arg(VersionText, settings.Username())};
  QTemporaryDir folder(QDir::tempPath() + "/Rivulet-Report-XXXXXX");
  folder.setAutoRemove(false);
  const auto attach = [&](const QString& name, const std::function<void(const QString&)>& write) {
    const QString copy = folder.filePath(QFileInfo(name).fileName());
    try {
      write(copy);
      mail.Files += copy;
    } catch (const std::exception&) {
      // The others may still tell what happened.
    }
  };
  for (const QString& file : {settings.GetEnvironmentDatasetFilename(), settings.GetIniFilename(),
                              settings.GetToolbarFilename(), settings.GetLayoutFilename()})
    if (QFileInfo(file).isFile())
      attach(file, [&](const QString& copy) { ReplaceFile(copy, ReadWholeFile(file)); });
  if (crash.IncludesData) {
    const QString data = settings.GetByIndex(siDataPath);
    for (const char* mask : {"*.rdb", "*.dat", "*.idx", "*.blb"})
      for (const QString& name : ListFiles(data, mask)) mail.Files += data + u'/' + name;
  }
  if (crash.SaveNetwork)
    attach(QFileInfo(crash.NetworkFile).completeBaseName() + ".RV3", crash.SaveNetwork);

  mail.Body = crash.Problem + "\n\n" + InstallationLines(settings, crash.NetworkFile).join(u'\n') +
              "\n\n" + mail.Files.join(u'\n');
  return mail;
}
