#include "engine/services/online/http.h"

#include <QNetworkReply>
#include <QTimer>

#include "engine/services/online/http_unpacker.h"

int http_stall_timeout_ms = 30000;

static constexpr qint64 LARGEST_ANSWER = 16 * 1024 * 1024;

bool http_is_web_address(const QUrl &url)
{
    return url.isValid() && !url.host().isEmpty() && (url.scheme() == "http" || url.scheme() == "https");
}

QNetworkRequest http_request(const QUrl &url)
{
    QNetworkRequest request(url);
    request.setRawHeader("Accept-Encoding", "identity");
    return request;
}

QNetworkRequest http_json_request(const QUrl &url, const QByteArray &body)
{
    QNetworkRequest request = http_request(url);
    request.setHeader(QNetworkRequest::ContentTypeHeader, "application/json");
    request.setHeader(QNetworkRequest::ContentLengthHeader, body.size());
    request.setAttribute(QNetworkRequest::User, body);
    return request;
}

QByteArray http_request_body(const QNetworkReply *reply)
{
    return reply->request().attribute(QNetworkRequest::User).toByteArray();
}

QString http_error_text(const QNetworkReply *reply)
{
    const QUrl url = reply->url();
    return reply->errorString().replace(url.toString(), url.toDisplayString());
}

void http_limit_answer(QNetworkReply *reply)
{
    auto *silence = new QTimer(reply);
    silence->start(http_stall_timeout_ms);
    QObject::connect(silence, &QTimer::timeout, reply, &QNetworkReply::abort);
    QObject::connect(reply, &QNetworkReply::uploadProgress, silence, qOverload<>(&QTimer::start));
    QObject::connect(reply, &QNetworkReply::readyRead, silence, [reply, silence] {
        silence->start(reply->bytesAvailable() > LARGEST_ANSWER ? 0 : http_stall_timeout_ms);
    });
    reply->setReadBufferSize(2 * LARGEST_ANSWER);
}

QByteArray http_read_answer(QNetworkReply *reply)
{
    HttpUnpacker unpacker(reply);
    unpacker.add(reply->readAll());
    QByteArray answer;
    for (QByteArray piece; !(piece = unpacker.take()).isEmpty() && answer.size() <= LARGEST_ANSWER;)
        answer += piece;
    return unpacker.isWhole() && answer.size() <= LARGEST_ANSWER ? answer : QByteArray();
}
