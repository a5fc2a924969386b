// Asks the maker's site whether there is a newer version. It answers with a small INI file.
#pragma once

#include <QString>
#include <QUrl>
#include <functional>
#include <optional>

struct TUpdateInformation {
  int LatestVersion = 0;  // 3541; 0 when the file names none
  QString LatestVersionText;
  QUrl DownloadAddress;

  bool IsUpdateRequired(int currentVersion) const { return currentVersion < LatestVersion; }
};

// `download` holds where the file names no page that a browser may open.
TUpdateInformation ReadUpdateInformation(const QString& fileName, const QUrl& download);

// Returns at once, and calls `done` later: without a value when the site cannot be reached or does
// not answer in time. The answer is kept in the file.
void GetUpdateInformation(const QUrl& address, const QString& fileName, const QUrl& download,
                          std::function<void(std::optional<TUpdateInformation>)> done);
