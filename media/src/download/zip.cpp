/*
 * Compresses or decompresses whole files with zlib, block by block, so that large files need
 * little memory. The functions for paths hand def() or inf() to convert_whole_file(), which opens
 * both files and turns a failure into text. def() and inf() set up the zlib stream and leave the
 * loop to pump_stream(). Its result is a code of zlib, where Z_ERRNO stands for trouble with the
 * files and Z_BUF_ERROR for output beyond the limit.
 */
#include "media/src/download/zip.h"

#include "engine/foundation/files/replace_file.h"
#include "engine/foundation/host/logger.h"

#include <QScopeGuard>
#include <cerrno>
#include <functional>
#include <memory>
#include <zlib.h>

namespace
{

constexpr uInt ZIP_BLOCK = 16384;

// Feeds the source through `step`, which is zlib's deflate or inflate, until the stream ends.
int pump_stream(z_stream &stream, FILE *source, FILE *dest, int64_t most, const std::function<int()> &step)
{
    Bytef in[ZIP_BLOCK], out[ZIP_BLOCK];
    int result = Z_OK;
    while (result != Z_STREAM_END) {
        // Input is left over when the output block filled up first. Reading then would overwrite
        // it.
        if (stream.avail_in == 0) {
            stream.next_in = in;
            stream.avail_in = uInt(fread(in, 1, ZIP_BLOCK, source));
            if (ferror(source))
                return Z_ERRNO;
        }
        stream.next_out = out;
        stream.avail_out = ZIP_BLOCK;
        result = step();
        // Z_BUF_ERROR says that zlib can't go on. There is room for output, so the source has ended too
        // early.
        if (result == Z_BUF_ERROR || result == Z_NEED_DICT)
            return Z_DATA_ERROR;
        // Z_NEED_DICT is positive and would pass this test, so it is caught above.
        if (result < 0)
            return result;
        const size_t made = ZIP_BLOCK - stream.avail_out;
        // Checked before writing, so the output never exceeds the limit. With 20000 allowed, a
        // first full block leaves 3616; a second makes it negative, and only 16384 bytes were
        // written.
        if ((most -= int64_t(made)) < 0)
            return Z_BUF_ERROR;
        if (fwrite(out, 1, made, dest) != made)
            return Z_ERRNO;
    }
    // The last bytes may still be in the buffer, and a full disk shows only when they are written.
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
    case Z_BUF_ERROR:
        return "far more data than expected";
    case Z_STREAM_ERROR:
        return "invalid compression level";
    case Z_ERRNO:
        break;
    default:
        return QString("Unknown zlib error %1").arg(code);
    }
    // Z_ERRNO doesn't say which file failed, but the error flags of the two do.
    QStringList texts;
    if (ferror(source))
        texts += QString("Input error %1").arg(ferror(source));
    if (ferror(dest))
        texts += QString("Output error %1").arg(ferror(dest));
    return texts.join(' ');
}

QString report_file_error(const char *what, const QString &path)
{
    // Taken first, since logging could change errno.
    const QString reason = qt_error_string(errno);
    log_printf(LEVEL_ERROR, "%s %s: %s", what, qUtf8Printable(path), qUtf8Printable(reason));
    return reason;
}

// Gives what went wrong; empty when nothing did.
QString convert_whole_file(const QString &input, const QString &output,
                           const std::function<int(FILE *, FILE *)> &convert)
{
    const std::unique_ptr<FILE, int (*)(FILE *)> source(fopen(QFile::encodeName(input).constData(), "rb"),
                                                        fclose);
    if (!source)
        return report_file_error("Couldn't read", input);
    ReplaceFile dest(output);
    if (const int result = dest.stream() ? convert(source.get(), dest.stream()) : Z_OK; result != Z_OK) {
        // Saved before the report for the same reason. It has a meaning for Z_ERRNO alone.
        const QString reason = qt_error_string(errno);
        zip_report_error(result, source.get(), dest.stream());
        if (result == Z_DATA_ERROR) // a word about deflate helps no user
            return "what arrived is damaged, or another file";
        return result == Z_ERRNO ? reason : zip_error_text(result, source.get(), dest.stream());
    }
    // Reached only when the conversion gave no error, so half an output isn't finished.
    return dest.finish() ? QString() : report_file_error("Couldn't write", output);
}

} // namespace

int def(FILE *source, FILE *dest, int level)
{
    z_stream stream = {};
    if (const int result = deflateInit(&stream, level); result != Z_OK)
        return result;
    const auto release = qScopeGuard([&stream] { deflateEnd(&stream); });
    // feof() turns true only when a read meets the end: a source of exactly 16384 bytes takes a
    // second, empty read before Z_FINISH is passed.
    return pump_stream(stream, source, dest, INT64_MAX,
                       [&] { return deflate(&stream, feof(source) ? Z_FINISH : Z_NO_FLUSH); });
}

int inf(FILE *source, FILE *dest, int64_t most)
{
    z_stream stream = {};
    if (const int result = inflateInit(&stream); result != Z_OK)
        return result;
    const auto release = qScopeGuard([&stream] { inflateEnd(&stream); });
    // The loop stops at the end of the zlib stream, and bytes after it are ignored.
    return pump_stream(stream, source, dest, most, [&stream] { return inflate(&stream, Z_NO_FLUSH); });
}

void zip_report_error(int code, FILE *source, FILE *dest)
{
    if (Logger::isEnabled(LEVEL_ERROR))
        log_printf(LEVEL_ERROR, "%s", qUtf8Printable(zip_error_text(code, source, dest)));
}

bool zip_compress_file(const QString &input, const QString &output)
{
    const auto pack = [](FILE *source, FILE *dest) { return def(source, dest, Z_BEST_COMPRESSION); };
    return convert_whole_file(input, output, pack).isEmpty();
}

bool zip_decompress_file(const QString &input, const QString &output)
{
    const auto unpack = [](FILE *source, FILE *dest) { return inf(source, dest); };
    return convert_whole_file(input, output, unpack).isEmpty();
}

bool zip_unpack_file(const QString &input, const QString &output, int64_t most, QString *problem)
{
    const auto unpack = [most](FILE *source, FILE *dest) { return inf(source, dest, most); };
    const QString reason = convert_whole_file(input, output, unpack);
    if (problem)
        *problem = reason;
    // The input is deleted only after a success. If just the deleting fails, the result is false
    // although the output is in place and `problem` is empty.
    return reason.isEmpty() && QFile::remove(input);
}
