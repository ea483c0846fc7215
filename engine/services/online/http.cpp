#include "engine/services/online/http.h"

#include <QNetworkReply>
#include <QTimer>

int http_stall_timeout_ms = 30000;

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

bool http_came_packed(const QNetworkReply *reply)
{
    const QByteArray packing = reply->rawHeader("Content-Encoding").toLower();
    return !packing.isEmpty() && packing != "identity";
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
    constexpr qint64 LARGEST_ANSWER = 16 * 1024 * 1024;
    auto *silence = new QTimer(reply);
    silence->start(http_stall_timeout_ms);
    QObject::connect(silence, &QTimer::timeout, reply, &QNetworkReply::abort);
    QObject::connect(reply, &QNetworkReply::uploadProgress, silence, qOverload<>(&QTimer::start));
    QObject::connect(reply, &QNetworkReply::readyRead, silence, [reply, silence] {
        const bool isRefused = http_came_packed(reply) || reply->bytesAvailable() > LARGEST_ANSWER;
        silence->start(isRefused ? 0 : http_stall_timeout_ms);
    });
    reply->setReadBufferSize(2 * LARGEST_ANSWER);
}
