#include "engine/services/online/http_unpacker.h"

#include <QNetworkReply>
#include <utility>
#include <zlib.h>

static void end_unpacking(z_stream *stream)
{
    inflateEnd(stream);
    delete stream;
}

HttpUnpacker::HttpUnpacker(const QNetworkReply *reply) : stream(nullptr, end_unpacking)
{
    constexpr int GZIP_OR_ZLIB = 32;
    const QByteArray packing = reply->rawHeader("Content-Encoding").toLower();
    if (packing != "gzip" && packing != "deflate")
        return;
    stream.reset(new z_stream());
    whole = false;
    inflateInit2(stream.get(), MAX_WBITS + GZIP_OR_ZLIB);
}

void HttpUnpacker::add(const QByteArray &bytes)
{
    waiting = bytes;
    if (!stream)
        return;
    stream->next_in = reinterpret_cast<Bytef *>(waiting.data());
    stream->avail_in = uInt(waiting.size());
}

QByteArray HttpUnpacker::take()
{
    constexpr int PIECE_BYTES = 64 * 1024;
    if (!stream)
        return std::exchange(waiting, {});
    if (whole)
        return {};
    QByteArray piece(PIECE_BYTES, Qt::Uninitialized);
    stream->next_out = reinterpret_cast<Bytef *>(piece.data());
    stream->avail_out = PIECE_BYTES;
    whole = inflate(stream.get(), Z_NO_FLUSH) == Z_STREAM_END;
    piece.truncate(PIECE_BYTES - int(stream->avail_out));
    return piece;
}
