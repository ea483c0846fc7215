// What the clients of servers and of devices have in common.
#pragma once

#include <QNetworkRequest>

class QNetworkReply;

// How long a server may stay silent before its request fails.
extern int http_stall_timeout_ms;

// Not "file:" or the like, which Qt would fetch as well.
bool http_is_web_address(const QUrl &url);

// The request asks for bytes that aren't compressed. Qt would unpack others by itself: an answer could grow a
// thousandfold before anybody counts it, and look whole when it was cut off half-way.
QNetworkRequest http_request(const QUrl &url);

// The body also stays with the request, for whoever has to tell of a failure or try again.
QNetworkRequest http_json_request(const QUrl &url, const QByteArray &body);
QByteArray http_request_body(const QNetworkReply *reply);

// What went wrong, without a password that stands in the address.
QString http_error_text(const QNetworkReply *reply);

// Limits an answer that is read whole: it fails when it stalls or grows beyond any sensible size.
void http_limit_answer(QNetworkReply *reply);
// The whole answer, unpacked. Empty when it is damaged or too large.
QByteArray http_read_answer(QNetworkReply *reply);
