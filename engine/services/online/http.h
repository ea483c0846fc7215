// What the clients of servers and of devices have in common.
#pragma once

#include <QNetworkRequest>

class QNetworkReply;

// How long a server may stay silent before its request fails.
extern int http_stall_timeout_ms;

// Not "file:" or the like, which Qt would fetch as well.
bool http_is_web_address(const QUrl &url);

// It asks for the bytes as they are. Else Qt unpacks what comes packed: it can grow a thousandfold before
// anybody counts it, and one that was cut off half-way looks whole.
QNetworkRequest http_request(const QUrl &url);

// The body also stays with the request, for whoever has to tell of a failure or try again.
QNetworkRequest http_json_request(const QUrl &url, const QByteArray &body);
QByteArray http_request_body(const QNetworkReply *reply);

// What went wrong, without a password that stands in the address.
QString http_error_text(const QNetworkReply *reply);

// For an answer that is read whole: it fails when it stalls or grows beyond any that makes sense.
void http_limit_answer(QNetworkReply *reply);
// All of it, unpacked. Empty when it is damaged or too large.
QByteArray http_read_answer(QNetworkReply *reply);
