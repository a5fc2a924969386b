#include "program/UpdateCheckU.h"

#include <QCoreApplication>
#include <QNetworkAccessManager>
#include <QNetworkReply>

#include "platform/ErrorU.h"
#include "platform/FilesU.h"
#include "platform/IniFileU.h"

TUpdateInformation ReadUpdateInformation(const QString& fileName, const QUrl& download) {
  const TIniFile file(fileName);
  const QUrl named(file.ReadString("Rivulet", "DownloadURL"));
  const bool isPage = named.isValid() && (named.scheme() == "https" || named.scheme() == "http");
  return {file.ReadInteger("Rivulet", "LatestVersion"),
          file.ReadString("Rivulet", "LatestVersionString"), isPage ? named : download};
}

void GetUpdateInformation(const QUrl& address, const QString& fileName, const QUrl& download,
                          std::function<void(std::optional<TUpdateInformation>)> done) {
  constexpr int timeout = 10000;  // ms
  constexpr qint64 largest = 65536;
  auto* network = new QNetworkAccessManager(QCoreApplication::instance());
  network->setTransferTimeout(timeout);
  QNetworkReply* reply = network->get(QNetworkRequest(address));
  QObject::connect(reply, &QNetworkReply::finished, network, [=, done = std::move(done)] {
    network->deleteLater();
    std::optional<TUpdateInformation> information;
    if (reply->error() == QNetworkReply::NoError) {
      try {
        ReplaceFile(fileName, reply->read(largest));
        information = ReadUpdateInformation(fileName, download);
      } catch (const TError&) {
        // A full disk leaves nothing to compare.
      }
    }
    done(information);
  });
}
