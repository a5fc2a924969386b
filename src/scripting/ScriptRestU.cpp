#include "scripting/ScriptRestU.h"

#include <QNetworkAccessManager>
#include <QNetworkReply>
#include <QStringDecoder>
#include <QUrlQuery>

#include "platform/StringListU.h"
#include "scripting/ScriptWaitingU.h"

namespace {

constexpr qint64 LargestContent = 256 << 20;  // bytes

// The numbers that scripts know.
enum TMethod : int { rmPOST, rmPUT, rmGET, rmDELETE, rmPATCH };
constexpr const char* MethodNames[] = {"POST", "PUT", "GET", "DELETE", "PATCH"};
enum TParameterKind : int { pkGETorPOST = 1, pkURLSEGMENT, pkHTTPHEADER, pkQUERY = 6 };

struct TParameter {
  QString Name;
  QString Value;
  int Kind = pkGETorPOST;
};

struct TRESTClient {
  QString BaseURL;
  QString Accept = "application/json, text/plain;q=0.9, text/html;q=0.8";
  QString ContentType;
  QString UserAgent = "Rivulet3";
  std::vector<TParameter> Parameters;
};

struct TRESTResponse {
  int StatusCode = 0;
  QString StatusText;
  QString Content;
  QString ContentType;
  QString Headers;  // one line each, name=value
};

struct TRESTRequest {
  TScriptValue Client;
  TScriptValue Response;
  int Method = rmGET;
  QString Resource;
  int Timeout = 30000;  // ms without a byte
  std::vector<TParameter> Parameters;
  QByteArray Body;
  QString BodyType;
};

// What is sent, put together from a request and the defaults of its client.
struct TMessage {
  QNetworkRequest Request;
  QByteArray Body;
};

void SetHeader(QNetworkRequest& request, const QString& name, const QString& value) {
  if (value.isEmpty()) return;
  // A line break would begin another header.
  if ((name + value).contains(u'\r') || (name + value).contains(u'\n'))
    FailScript("_ScriptRestHeader", "The header %1 of a request must be one line.", {name});
  request.setRawHeader(name.toUtf8(), value.toUtf8());
}

TMessage MessageOf(const TRESTRequest& request, const TRESTClient& client) {
  TMessage message;
  QString resource = request.Resource;
  QUrlQuery query, form;
  const bool hasForm =
      request.Body.isEmpty() && request.Method != rmGET && request.Method != rmDELETE;
  std::vector<TParameter> parameters = client.Parameters;
  parameters.insert(parameters.end(), request.Parameters.begin(), request.Parameters.end());
  for (const TParameter& parameter : parameters) {
    const QString value = QString::fromLatin1(QUrl::toPercentEncoding(parameter.Value));
    const QString name = QString::fromLatin1(QUrl::toPercentEncoding(parameter.Name));
    if (parameter.Kind == pkHTTPHEADER)
      SetHeader(message.Request, parameter.Name, parameter.Value);
    else if (parameter.Kind == pkURLSEGMENT)
      resource.replace(u'{' + parameter.Name + u'}', value);
    else
      (hasForm && parameter.Kind != pkQUERY ? form : query).addQueryItem(name, value);
  }

  QString address = client.BaseURL;
  if (!resource.isEmpty()) {
    while (address.endsWith(u'/')) address.chop(1);
    address += (resource.startsWith(u'/') ? "" : "/") + resource;
  }
  QUrl url(address);
  if ((url.scheme() != "http" && url.scheme() != "https") || url.host().isEmpty())
    FailScript("_ScriptRestAddress", "\"%1\" is no address of a web service.", {address});
  if (!query.isEmpty()) {
    const QString own = url.query(QUrl::FullyEncoded);
    url.setQuery(own + (own.isEmpty() ? "" : "&") + query.query(QUrl::FullyEncoded));
  }
  message.Request.setUrl(url);

  message.Body = request.Body;
  QString type = request.BodyType.isEmpty() ? client.ContentType : request.BodyType;
  if (hasForm && (type.isEmpty() || !form.isEmpty())) type = "application/x-www-form-urlencoded";
  if (hasForm) message.Body = form.query(QUrl::FullyEncoded).toLatin1();
  if (request.Method != rmGET) SetHeader(message.Request, "Content-Type", type);
  SetHeader(message.Request, "Accept", client.Accept);
  SetHeader(message.Request, "User-Agent", client.UserAgent);
  message.Request.setTransferTimeout(request.Timeout);
  return message;
}

void ReadReply(QNetworkReply& reply, TRESTResponse& response) {
  response.StatusCode = reply.attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt();
  response.StatusText = reply.attribute(QNetworkRequest::HttpReasonPhraseAttribute).toString();
  response.ContentType = reply.header(QNetworkRequest::ContentTypeHeader).toString();
  QStringList headers;
  for (const auto& [name, value] : reply.rawHeaderPairs())
    headers += QString::fromUtf8(name) + u'=' + QString::fromUtf8(value);
  response.Headers = JoinLines(headers);
  const QString charset = response.ContentType.section("charset=", 1, 1, QString::SectionDefault)
                              .section(u';', 0, 0)
                              .remove(u'"')
                              .trimmed();
  QStringDecoder decoder(charset.toLatin1().constData());
  const QByteArray content = reply.isOpen() ? reply.readAll() : QByteArray();
  response.Content = decoder.isValid() ? decoder(content) : QString::fromUtf8(content);
}

void ExecuteRequest(TScriptCall& call) {
  auto& request = call.Self<TRESTRequest>();
  const auto* client = ObjectIn<TRESTClient>(request.Client);
  if (!client) FailScript("_ScriptRestClient", "Give the request a client first.");
  if (!ObjectIn<TRESTResponse>(request.Response))
    request.Response = call.Scripter().Owned(std::make_unique<TRESTResponse>());
  const TMessage message = MessageOf(request, *client);
  auto& response = *ObjectIn<TRESTResponse>(request.Response);
  response = {};

  QNetworkAccessManager network;
  const std::unique_ptr<QNetworkReply> reply(
      request.Method == rmGET
          ? network.get(message.Request)
          : network.sendCustomRequest(message.Request, MethodNames[request.Method], message.Body));
  const QString host = message.Request.url().host();
  const auto isDone = [&] {
    if (reply->bytesAvailable() > LargestContent)
      FailScript("_ScriptRestSize", "%1 sends more than a script can take.", {host});
    return reply->isFinished();
  };
  // Painting goes on; what the user may do is up to the program, as between two statements.
  WaitUntil(call.Scripter(), isDone, QEventLoop::ExcludeUserInputEvents);
  ReadReply(*reply, response);
  if (response.StatusCode >= 400)
    FailScript("_ScriptRestStatus", "%1 answered: %2 %3",
               {host, QString::number(response.StatusCode), response.StatusText});
  if (reply->error() == QNetworkReply::OperationCanceledError)
    FailScript("_ScriptRestTimeout", "%1 did not answer in time.", {host});
  if (reply->error() != QNetworkReply::NoError)
    FailScript("_ScriptRestFailed", "The request to %1 failed: %2", {host, reply->errorString()});
}

void AddBody(TScriptCall& call) {
  auto& request = call.Self<TRESTRequest>();
  request.Body += call.Text(0).toUtf8();
  request.BodyType = call.Count() > 1 ? call.Text(1) : "application/json";
}

template <class T>
void AddText(TScriptClass& type, const char* name, QString T::*member, bool canSet = true) {
  TScriptHandler set;
  if (canSet) set = [member](TScriptCall& call) { call.Self<T>().*member = call.Value().ToText(); };
  type.Property(
      QString(name) + ": String",
      [member](TScriptCall& call) { call.SetResult(call.Self<T>().*member); }, std::move(set));
}

void AddClient(TScripter& scripter) {
  auto& type = scripter.AddClass<TRESTClient>("TRESTClient");
  type.ClassMethod("Create(BaseURL?): TRESTClient", [](TScriptCall& call) {
    auto client = std::make_unique<TRESTClient>();
    client->BaseURL = call.Text(0);
    call.SetResult(call.Scripter().Owned(std::move(client)));
  });
  AddText(type, "BaseURL", &TRESTClient::BaseURL);
  AddText(type, "Accept", &TRESTClient::Accept);
  AddText(type, "ContentType", &TRESTClient::ContentType);
  AddText(type, "UserAgent", &TRESTClient::UserAgent);
  // Existing scripts pass two more arguments, which have never meant anything.
  type.Method("AddParameter(Name, Value, Kind?, Options?)", [](TScriptCall& call) {
    call.Self<TRESTClient>().Parameters.push_back({call.Text(0), call.Text(1)});
  });
}

void AddResponse(TScripter& scripter) {
  auto& type = scripter.AddClass<TRESTResponse>("TRESTResponse");
  type.ClassMethod("Create(Owner?): TRESTResponse", [](TScriptCall& call) {
    call.SetResult(call.Scripter().Owned(std::make_unique<TRESTResponse>()));
  });
  type.Property("StatusCode: Integer",
                [](TScriptCall& call) { call.SetResult(call.Self<TRESTResponse>().StatusCode); });
  AddText(type, "StatusText", &TRESTResponse::StatusText, false);
  AddText(type, "Content", &TRESTResponse::Content, false);
  AddText(type, "ContentType", &TRESTResponse::ContentType, false);
  AddText(type, "Headers", &TRESTResponse::Headers, false);
}

void AddRequest(TScripter& scripter) {
  auto& type = scripter.AddClass<TRESTRequest>("TRESTRequest");
  type.ClassMethod("Create(Owner?): TRESTRequest", [](TScriptCall& call) {
    call.SetResult(call.Scripter().Owned(std::make_unique<TRESTRequest>()));
  });
  type.Property(
      "Client: TRESTClient",
      [](TScriptCall& call) { call.SetResult(call.Self<TRESTRequest>().Client); },
      [](TScriptCall& call) { call.Self<TRESTRequest>().Client = call.Value(); });
  type.Property(
      "Response: TRESTResponse",
      [](TScriptCall& call) { call.SetResult(call.Self<TRESTRequest>().Response); },
      [](TScriptCall& call) { call.Self<TRESTRequest>().Response = call.Value(); });
  type.Property(
      "Method: Integer",
      [](TScriptCall& call) { call.SetResult(call.Self<TRESTRequest>().Method); },
      [](TScriptCall& call) {
        const std::int64_t method = call.Value().ToInteger();
        if (method < rmPOST || method > rmPATCH)
          FailScript("_ScriptRestMethod", "A request needs rmGET or a method like it.");
        call.Self<TRESTRequest>().Method = int(method);
      });
  AddText(type, "Resource", &TRESTRequest::Resource);
  type.Property(
      "Timeout: Integer",
      [](TScriptCall& call) { call.SetResult(call.Self<TRESTRequest>().Timeout); },
      [](TScriptCall& call) {
        call.Self<TRESTRequest>().Timeout =
            int(std::clamp<std::int64_t>(call.Value().ToInteger(), 0, 3600000));
      });
  type.Method("AddParameter(Name, Value, Kind?)", [](TScriptCall& call) {
    call.Self<TRESTRequest>().Parameters.push_back(
        {call.Text(0), call.Text(1), call.Count() > 2 ? call.Integer(2) : pkGETorPOST});
  });
  type.Method("AddBody(Content?, ContentType?)", AddBody);
  type.Method("ClearBody()", [](TScriptCall& call) {
    call.Self<TRESTRequest>().Body.clear();
    call.Self<TRESTRequest>().BodyType.clear();
  });
  type.Method("Execute()", ExecuteRequest);
}

}  // namespace

void TScriptRestLibrary::Init(TScripter& scripter) {
  AddClient(scripter);
  AddResponse(scripter);
  AddRequest(scripter);
  const std::pair<const char*, int> constants[] = {{"rmPOST", rmPOST},
                                                   {"rmPUT", rmPUT},
                                                   {"rmGET", rmGET},
                                                   {"rmDELETE", rmDELETE},
                                                   {"rmPATCH", rmPATCH},
                                                   {"pkGETorPOST", pkGETorPOST},
                                                   {"pkURLSEGMENT", pkURLSEGMENT},
                                                   {"pkHTTPHEADER", pkHTTPHEADER},
                                                   {"pkQUERY", pkQUERY}};
  for (const auto& [name, value] : constants) scripter.SetConstant(name, TScriptValue(value));
}
