// The bytes of an answer, also of one that came packed although nobody asked: small devices often hold their
// pages packed, and send them so to everyone. The reader takes a piece at a time, and so can stop an answer
// that grows a thousandfold.
#pragma once

#include <QByteArray>
#include <memory>

class QNetworkReply;
struct z_stream_s;

class HttpUnpacker
{
public:
    explicit HttpUnpacker(const QNetworkReply *reply); // the reply's headers have to be there

    void add(const QByteArray &bytes);     // only when take has given everything
    QByteArray take();                     // empty until more is added
    bool isWhole() const { return whole; } // not when a packed answer was cut off or damaged

private:
    std::unique_ptr<z_stream_s, void (*)(z_stream_s *)> stream; // null for plain bytes
    QByteArray waiting;
    bool whole = true;
};
