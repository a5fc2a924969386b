#include "program/DownloadU.h"

#include <QCoreApplication>
#include <QNetworkAccessManager>
#include <QNetworkReply>

void Download(const QUrl& address, qint64 largest,
              std::function<void(const std::optional<QByteArray>& content)> done) {
  constexpr int timeout = 10000;  // ms
  auto* network = new QNetworkAccessManager(QCoreApplication::instance());
  network->setTransferTimeout(timeout);
  QNetworkReply* reply = network->get(QNetworkRequest(address));
  QObject::connect(reply, &QNetworkReply::finished, network, [=, done = std::move(done)] {
    network->deleteLater();
    std::optional<QByteArray> content;
    if (reply->error() == QNetworkReply::NoError) content = reply->read(largest);
    done(content);
  });
}
