#include "program/RecentFilesU.h"

#include <QDir>
#include <QFileInfo>

#include "platform/ErrorU.h"
#include "platform/FilesU.h"
#include "program/RVSettingsU.h"

namespace {

QStringList BaseNames(const QString& folder, const QString& mask) {
  QStringList names;
  for (const QFileInfo& file : QDir(folder).entryInfoList(QDir::Files, QDir::Name))
    if (QDir::match(mask, file.fileName())) names += file.completeBaseName();
  return names;
}

}  // namespace

QStringList TRecentFiles::Items() const {
  return FSettings.GetIniFile().ReadStrings(FSection);
}

void TRecentFiles::Add(const QString& name) {
  QStringList items = Items();
  items.removeIf([&](const QString& item) { return item.compare(name, Qt::CaseInsensitive) == 0; });
  items.prepend(name);
  try {
    FSettings.GetIniFile().WriteSection(FSection, items);
  } catch (const TError&) {
    // The file itself was opened or saved; a menu that forgets it is no reason for a message.
  }
}

void TRecentFiles::Clear() {
  FSettings.GetIniFile().WriteSection(FSection, {});
}

TRecentFiles RecentNetworks(const TRVSettings& settings) {
  return {settings, "MRUFiles"};
}

TRecentFiles RecentTemplates(const TRVSettings& settings) {
  TExtIniFile& ini = settings.GetIniFile();
  if (!ini.SectionExists("Templates")) try {
      ini.WriteSection("Templates", BaseNames(settings.GetTemplatesPath(), "*.RVT"));
    } catch (const TError&) {
    }
  return {settings, "Templates"};
}

QString TemplateFileName(const TRVSettings& settings, const QString& item) {
  return QDir::isAbsolutePath(item) || item.contains(".RVT", Qt::CaseInsensitive)
             ? item
             : FindPathIn(settings.GetTemplatesPath(), item + ".RVT");
}

QString TemplateItem(const TRVSettings& settings, const QString& fileName) {
  const QFileInfo file(fileName);
  return QDir(file.path()) == QDir(settings.GetTemplatesPath()) ? file.completeBaseName()
                                                                : fileName;
}

QStringList ExampleNames(const TRVSettings& settings) {
  return BaseNames(settings.GetExamplesPath(), "*.RV3");
}
