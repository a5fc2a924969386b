// Names that the user's preferences keep for menus, the last used first.
#pragma once

#include <QString>
#include <QStringList>

class TRVSettings;

class TRecentFiles {
 public:
  static constexpr int MaxDisplayCount = 10;  // menus show the first ones, the file keeps all

  TRecentFiles(const TRVSettings& settings, const QString& section)
      : FSettings(settings), FSection(section) {}

  QStringList Items() const;
  // To the top; the same name in any case goes. A list that cannot be written stays as it is.
  void Add(const QString& name);
  void Clear();

 private:
  const TRVSettings& FSettings;
  QString FSection;
};

// Files opened and saved.
TRecentFiles RecentNetworks(const TRVSettings& settings);
// Those of the templates folder by their bare names. The first time these are all it holds.
TRecentFiles RecentTemplates(const TRVSettings& settings);
QString TemplateFileName(const TRVSettings& settings, const QString& item);
QString TemplateItem(const TRVSettings& settings, const QString& fileName);
// The networks that ship with the program, by their names without folder and extension.
QStringList ExampleNames(const TRVSettings& settings);
