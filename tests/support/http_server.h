// A web server on the other host. It notes each request, and answers as the test says.
#pragma once

#include "tests/support/two_hosts.h"

#include <QMap>
#include <QTcpServer>
#include <QTcpSocket>
#include <functional>
#include <memory>
#include <zlib.h>

inline QByteArray gzipped(const QByteArray &bytes)
{
    z_stream stream = {};
    // 15 is zlib's largest window, and adding 16 asks for a gzip header and trailer instead of
    // zlib's own.
    constexpr int GZIP_WINDOW = 15 + 16;
    deflateInit2(&stream, Z_BEST_SPEED, Z_DEFLATED, GZIP_WINDOW, 8, Z_DEFAULT_STRATEGY);
    // deflateBound() gives room for the worst case, so a single call with Z_FINISH is enough. The
    // rest is cut off afterwards.
    QByteArray packed(int(deflateBound(&stream, uLong(bytes.size()))), 0);
    stream.next_in = reinterpret_cast<Bytef *>(const_cast<char *>(bytes.data()));
    stream.avail_in = uInt(bytes.size());
    stream.next_out = reinterpret_cast<Bytef *>(packed.data());
    stream.avail_out = uInt(packed.size());
    deflate(&stream, Z_FINISH);
    packed.truncate(int(stream.total_out));
    deflateEnd(&stream);
    return packed;
}

// Lives on the test's own event loop, so requests are read and answered only while the test
// processes events. Each readable socket goes through read(), which collects a whole request, lets
// admit() check its login and sends what `answer` returns.
class HttpServer
{
public:
    struct Request {
        QByteArray line;                      // "GET /page"
        QMap<QByteArray, QByteArray> headers; // names in lower case
        QByteArray body;
    };
    struct Answer {
        QByteArray bytes;
        bool stalls = false; // the connection stays open after them
    };

    static Answer file(const QByteArray &body, const QByteArray &status = "200 OK",
                       const QByteArray &more = "")
    {
        return {"HTTP/1.1 " + status + "\r\nConnection: close\r\n" + more +
                "Content-Length: " + QByteArray::number(body.size()) + "\r\n\r\n" + body};
    }
    // Announces the full length but leaves out the end: of a body of 10 bytes 5 are sent. Then the
    // connection closes or, with `stalls`, stays open.
    static Answer half(const QByteArray &body, bool stalls)
    {
        return {file(body).bytes.chopped(body.size() / 2), stalls};
    }

    HttpServer(const TwoHosts &hosts, const char *ip, int port = 80)
    {
        // The socket already listens on the other host. The server only takes its descriptor over.
        server.setSocketDescriptor(hosts.listenerThere(ip, port));
        QObject::connect(&server, &QTcpServer::newConnection, [this] {
            QTcpSocket *socket = server.nextPendingConnection();
            QObject::connect(socket, &QIODevice::readyRead, [this, socket] { read(socket); });
        });
    }

    QList<QByteArray> takeRequests() // each as its line and its body
    {
        QList<QByteArray> texts;
        // Empties the list as it reads it, so the next call returns only newer requests.
        for (const Request &request : std::exchange(requests, {}))
            texts += (request.line + ' ' + request.body).trimmed();
        return texts;
    }

    std::function<Answer(const Request &)> answer = [](const Request &) { return file(""); };
    QByteArray login; // "user:password"; requests without it are turned away and not noted
    int refusals = 0;
    QList<QByteArray> loginsSeen;
    QList<Request> requests;

private:
    void read(QTcpSocket *socket)
    {
        // Only peeks, because a request can arrive in pieces. The bytes stay in the socket until
        // all are there, and the next signal starts again from the beginning.
        const QByteArray bytes = socket->peek(socket->bytesAvailable());
        const int end = bytes.indexOf("\r\n\r\n");
        if (end < 0)
            return;
        const QList<QByteArray> lines = bytes.left(end).split('\n');
        // Cuts off the protocol version, so "GET /page HTTP/1.1" is noted as "GET /page". The body
        // starts behind the four bytes of the blank line.
        Request request = {lines[0].left(lines[0].lastIndexOf(' ')), {}, bytes.mid(end + 4)};
        for (const QByteArray &line : lines.mid(1))
            request.headers[line.left(line.indexOf(':')).toLower()] =
                line.mid(line.indexOf(':') + 1).trimmed();
        // Without a content-length header this is 0, and the request counts as whole.
        if (request.body.size() < request.headers.value("content-length").toInt())
            return;
        socket->readAll();
        const Answer given = admit(request)
                                 ? answer(request)
                                 : file("", "401 Unauthorized", "WWW-Authenticate: Basic realm=\"x\"\r\n");
        socket->write(given.bytes);
        // Data still waiting to be written goes out before the connection closes.
        if (!given.stalls)
            socket->disconnectFromHost();
    }

    bool admit(const Request &request)
    {
        // Skips the six characters of "Basic " before the encoded login.
        const QByteArray given = QByteArray::fromBase64(request.headers.value("authorization").mid(6));
        if (!given.isEmpty())
            loginsSeen += given;
        if (given != login) {
            ++refusals;
            return false;
        }
        requests += request;
        return true;
    }

    QTcpServer server;
};
