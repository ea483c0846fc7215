#include "media/src/download/zip.h"

#include "engine/foundation/files/replace_file.h"
#include "engine/foundation/host/logger.h"

#include <QScopeGuard>
#include <functional>
#include <memory>
#include <zlib.h>

namespace
{

constexpr uInt ZIP_BLOCK = 16384;

// Feeds the source through `step`, which is zlib's deflate or inflate, until the stream ends.
int pump_stream(z_stream &stream, FILE *source, FILE *dest, const std::function<int()> &step)
{
    Bytef in[ZIP_BLOCK], out[ZIP_BLOCK];
    int result = Z_OK;
    while (result != Z_STREAM_END) {
        if (stream.avail_in == 0) {
            stream.next_in = in;
            stream.avail_in = uInt(fread(in, 1, ZIP_BLOCK, source));
            if (ferror(source))
                return Z_ERRNO;
        }
        stream.next_out = out;
        stream.avail_out = ZIP_BLOCK;
        result = step();
        // With room for output, only the end of the source can keep it from moving on.
        if (result == Z_BUF_ERROR || result == Z_NEED_DICT)
            return Z_DATA_ERROR;
        if (result < 0)
            return result;
        const size_t made = ZIP_BLOCK - stream.avail_out;
        if (fwrite(out, 1, made, dest) != made)
            return Z_ERRNO;
    }
    return fflush(dest) == 0 ? Z_OK : Z_ERRNO;
}

QString zip_error_text(int code, FILE *source, FILE *dest)
{
    switch (code) {
    case Z_VERSION_ERROR:
        return "zlib version mismatch";
    case Z_MEM_ERROR:
        return "out of memory";
    case Z_DATA_ERROR:
        return "invalid or incomplete deflate data";
    case Z_STREAM_ERROR:
        return "invalid compression level";
    case Z_ERRNO:
        break;
    default:
        return QString("Unknown zlib error %1").arg(code);
    }
    QStringList texts;
    if (ferror(source))
        texts += QString("Input error %1").arg(ferror(source));
    if (ferror(dest))
        texts += QString("Output error %1").arg(ferror(dest));
    return texts.join(' ');
}

bool convert_whole_file(const QString &input, const QString &output, int (*convert)(FILE *, FILE *))
{
    const std::unique_ptr<FILE, int (*)(FILE *)> source(fopen(QFile::encodeName(input).constData(), "rb"),
                                                        fclose);
    if (!source) {
        log_printf(LEVEL_ERROR, "Couldn't read %s", qUtf8Printable(input));
        return false;
    }
    ReplaceFile dest(output);
    if (const int result = dest.stream() ? convert(source.get(), dest.stream()) : Z_OK; result != Z_OK) {
        zip_report_error(result, source.get(), dest.stream());
        return false;
    }
    if (dest.finish())
        return true;
    log_printf(LEVEL_ERROR, "Couldn't write %s", qUtf8Printable(output));
    return false;
}

} // namespace

int def(FILE *source, FILE *dest, int level)
{
    z_stream stream = {};
    if (const int result = deflateInit(&stream, level); result != Z_OK)
        return result;
    const auto release = qScopeGuard([&stream] { deflateEnd(&stream); });
    return pump_stream(stream, source, dest,
                       [&] { return deflate(&stream, feof(source) ? Z_FINISH : Z_NO_FLUSH); });
}

int inf(FILE *source, FILE *dest)
{
    z_stream stream = {};
    if (const int result = inflateInit(&stream); result != Z_OK)
        return result;
    const auto release = qScopeGuard([&stream] { inflateEnd(&stream); });
    return pump_stream(stream, source, dest, [&stream] { return inflate(&stream, Z_NO_FLUSH); });
}

void zip_report_error(int code, FILE *source, FILE *dest)
{
    if (Logger::isEnabled(LEVEL_ERROR))
        log_printf(LEVEL_ERROR, "%s", qUtf8Printable(zip_error_text(code, source, dest)));
}

bool zip_compress_file(const QString &input, const QString &output)
{
    return convert_whole_file(input, output,
                              [](FILE *source, FILE *dest) { return def(source, dest, Z_BEST_COMPRESSION); });
}

bool zip_decompress_file(const QString &input, const QString &output)
{
    return convert_whole_file(input, output, inf);
}

bool zip_unpack_file(const QString &input, const QString &output)
{
    if (!zip_decompress_file(input, output))
        return false;
    QFile::remove(input);
    return true;
}
