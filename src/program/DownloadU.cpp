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
  // An address may send without end, and faster than the program looks.
  reply->setReadBufferSize(2 * largest);
  QObject::connect(reply, &QNetworkReply::readyRead, network, [=] {
    if (reply->bytesAvailable() > largest) reply->abort();
  });
  QObject::connect(reply, &QNetworkReply::finished, network, [=, done = std::move(done)] {
    network->deleteLater();
    std::optional<QByteArray> content;
    // Local files are closed by abort, without an error.
    if (reply->error() == QNetworkReply::NoError && reply->isOpen() &&
        reply->bytesAvailable() <= largest)
      content = reply->readAll();
    done(content);
  });
}
