#include "program/UpdateCheckU.h"

#include "platform/ErrorU.h"
#include "platform/FilesU.h"
#include "platform/IniFileU.h"
#include "program/DownloadU.h"

TUpdateInformation ReadUpdateInformation(const QString& fileName, const QUrl& download) {
  const TIniFile file(fileName);
  const QUrl named(file.ReadString("Rivulet", "DownloadURL"));
  const bool isPage = named.isValid() && (named.scheme() == "https" || named.scheme() == "http");
  return {file.ReadInteger("Rivulet", "LatestVersion"),
          file.ReadString("Rivulet", "LatestVersionString"), isPage ? named : download};
}

void GetUpdateInformation(const QUrl& address, const QString& fileName, const QUrl& download,
                          std::function<void(std::optional<TUpdateInformation>)> done) {
  constexpr qint64 largest = 65536;
  Download(address, largest, [=, done = std::move(done)](const auto& content) {
    std::optional<TUpdateInformation> information;
    if (content) {
      try {
        ReplaceFile(fileName, *content);
        information = ReadUpdateInformation(fileName, download);
      } catch (const TError&) {
        // A full disk leaves nothing to compare.
      }
    }
    done(information);
  });
}
