#include <gtest/gtest.h>

#include <QTcpServer>
#include <QTcpSocket>
#include <QTimer>

#include "ScriptLibraryFixture.h"

namespace {

// Answers every request, or nothing at all.
struct TWebServer {
  QTcpServer Server;
  QByteArray Request;
  QByteArray Answer;

  TWebServer() {
    Server.listen(QHostAddress::LocalHost);
    QObject::connect(&Server, &QTcpServer::newConnection, [this] {
      QTcpSocket* socket = Server.nextPendingConnection();
      QObject::connect(socket, &QTcpSocket::readyRead, [this, socket] {
        Request += socket->readAll();
        const qsizetype body = Request.indexOf("\r\n\r\n") + 4;
        const qsizetype length = Request.toLower().indexOf("content-length: ");
        const int expected =
            length < 0 ? 0 : Request.mid(length + 16, 9).split('\r').first().toInt();
        if (body < 4 || Request.size() < body + expected || Answer.isEmpty()) return;
        socket->write(Answer);
        socket->disconnectFromHost();
      });
    });
  }
};

QByteArray AnswerOf(const char* status, const QByteArray& type, const QByteArray& content) {
  return QByteArray("HTTP/1.1 ") + status + "\r\nContent-Type: " + type +
         "\r\nConnection: close\r\nContent-Length: " + QByteArray::number(content.size()) +
         "\r\n\r\n" + content;
}

struct TRestFixture : TScriptLibraryFixture {
  TWebServer Web;

  QString Request(const QString& statements) {
    Web.Request.clear();
    Program.Scripter.SetSource(QString("uses RESTClient; var C, R; begin "
                                       "C := TRESTClient.Create('http://127.0.0.1:%1/api/'); "
                                       "R := TRESTRequest.Create(nil); R.Client := C; %2 end.")
                                   .arg(Web.Server.serverPort())
                                   .arg(statements));
    return TScripter::Display(Program.Scripter.Execute());
  }
};

}  // namespace

TEST(ScriptRest, SendsRequests) {
  TRestFixture fixture;
  TWebServer& web = fixture.Web;
  web.Answer = AnswerOf("200 OK", "text/plain; charset=iso-8859-1", "gr\xFCn");
  EXPECT_EQ(fixture.Request("R.Resource := 'items/{id}'; R.AddParameter('id', 'a/b', pkURLSEGMENT);"
                            "R.AddParameter('X-Key', 'k', pkHTTPHEADER); "
                            "C.AddParameter('q', '1&2=3', 0, 0); R.Execute; "
                            "Result := IntToStr(R.Response.StatusCode) + R.Response.Content;"),
            QString::fromUtf8("200grün"));
  EXPECT_TRUE(web.Request.startsWith("GET /api/items/a%2Fb?q=1%262%3D3 HTTP"))
      << web.Request.data();
  EXPECT_TRUE(web.Request.contains("X-Key: k\r\n"));

  fixture.Request("R.Method := rmPOST; R.AddBody('{\"a\":1}'); R.Execute;");
  EXPECT_TRUE(web.Request.startsWith("POST /api/ HTTP"));
  EXPECT_TRUE(web.Request.contains("Content-Type: application/json\r\n"));
  EXPECT_TRUE(web.Request.endsWith("\r\n\r\n{\"a\":1}"));

  fixture.Request("R.Method := rmPUT; R.AddParameter('a', 'b c+d'); R.Execute;");
  EXPECT_TRUE(web.Request.contains("Content-Type: application/x-www-form-urlencoded\r\n"));
  EXPECT_TRUE(web.Request.endsWith("\r\n\r\na=b%20c%2Bd")) << web.Request.data();
}

TEST(ScriptRest, TellsWhatFailed) {
  TRestFixture fixture;
  fixture.Web.Answer = AnswerOf("404 Not Found", "text/plain", "no such item");
  EXPECT_EQ(fixture.Request("try R.Execute; except Result := R.Response.Content; end;"),
            "no such item");
  EXPECT_ANY_THROW(fixture.Request("R.Execute;"));
  EXPECT_ANY_THROW(fixture.Request("C.BaseURL := 'file:///etc'; R.Execute;"));
  EXPECT_ANY_THROW(
      fixture.Request("R.AddParameter('A', 'b'#13#10'C: d', pkHTTPHEADER); R.Execute;"));
  fixture.Web.Answer.clear();
  EXPECT_ANY_THROW(fixture.Request("R.Timeout := 100; R.Execute;"));
  // Only who names the library has it.
  TProgramScripter other(TScriptLanguage::Pascal, fixture.Windows, fixture.Output);
  other.Scripter.SetSource("var C; begin C := TRESTClient.Create('x'); end.");
  EXPECT_ANY_THROW(other.Scripter.Execute());
}

TEST(ScriptRest, CanBeHaltedWhileItWaits) {
  TRestFixture fixture;
  QTimer::singleShot(50, [&] { fixture.Program.Scripter.Halt(); });
  EXPECT_NE(fixture.Request("R.Execute; Result := 1;"), "1");
}
