#include "program/UpdateCheckU.h"

#include <gtest/gtest.h>

#include <QTcpServer>
#include <QTcpSocket>
#include <QTemporaryDir>
#include <QtTest/QTest>

#include "platform/FilesU.h"
#include "program/DownloadU.h"

namespace {

TEST(UpdateCheck, ReadsWhatTheSiteAnswers) {
  const QTemporaryDir folder;
  const QString answer = folder.filePath("answer.txt"), kept = folder.filePath("RVVERSION.TXT");
  const QUrl preset("https://tarnwick.example/download");
  const auto ask = [&](const QByteArray& content) {
    ReplaceFile(answer, content);
    bool isDone = false;
    std::optional<TUpdateInformation> found;
    GetUpdateInformation(QUrl::fromLocalFile(answer), kept, preset, [&](auto information) {
      found = information;
      isDone = true;
    });
    EXPECT_TRUE(QTest::qWaitFor([&] { return isDone; }));
    return found.value();
  };
  const TUpdateInformation newer =
      ask("[Rivulet]\r\nLatestVersion=3541\r\nLatestVersionString=3.54.1\r\n"
          "DownloadURL=https://tarnwick.example/3541\r\n");
  EXPECT_TRUE(newer.IsUpdateRequired(3540));
  EXPECT_FALSE(newer.IsUpdateRequired(3541));
  EXPECT_EQ(newer.LatestVersionText, "3.54.1");
  EXPECT_EQ(newer.DownloadAddress, QUrl("https://tarnwick.example/3541"));
  // No version, and an address that would start something else than a browser.
  const TUpdateInformation damaged = ask("[Rivulet]\r\nDownloadURL=file:///usr/bin/env\r\n");
  EXPECT_FALSE(damaged.IsUpdateRequired(3540));
  EXPECT_EQ(damaged.DownloadAddress, preset);

  std::optional<bool> hasAnswer;
  GetUpdateInformation(QUrl::fromLocalFile(folder.filePath("gone")), kept, preset,
                       [&](const auto& information) { hasAnswer = information.has_value(); });
  EXPECT_TRUE(QTest::qWaitFor([&] { return hasAnswer.has_value(); }));
  EXPECT_EQ(hasAnswer, false);
}

TEST(UpdateCheck, EndsAnAnswerWithoutEnd) {
  QTcpServer server;
  ASSERT_TRUE(server.listen(QHostAddress::LocalHost));
  qint64 sent = 0;
  QObject::connect(&server, &QTcpServer::newConnection, &server, [&] {
    QTcpSocket* socket = server.nextPendingConnection();
    const auto send = [socket, &sent] { sent += socket->write(QByteArray(1 << 16, 'x')); };
    QObject::connect(socket, &QTcpSocket::bytesWritten, socket, send);
    socket->write("HTTP/1.1 200 OK\r\n\r\n");
  });
  std::optional<bool> hasAnswer;
  Download(QUrl(QString("http://127.0.0.1:%1/").arg(server.serverPort())), 1 << 16,
           [&](const auto& content) { hasAnswer = content.has_value(); });
  EXPECT_TRUE(QTest::qWaitFor([&] { return hasAnswer.has_value(); }));
  EXPECT_EQ(hasAnswer, false);
  EXPECT_LT(sent, 1 << 25);
}

}  // namespace
