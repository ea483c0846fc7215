/*
 * Finds an image's size from its first 2048 bytes if it is a JPEG, and otherwise through Qt.
 */
#include "media/src/library/image_size.h"

#include <QFile>
#include <QImageReader>
#include <fcntl.h>
#include <unistd.h>

namespace
{

// Qt's reader takes ten times as long, and a library has thousands of thumbnails.
QSize jpeg_size(const QByteArray &data)
{
    const auto byte = [&data](int at) { return uint8_t(data[at]); };
    const auto word = [&byte](int at) { return byte(at) * 256 + byte(at + 1); };
    if (!data.startsWith("\xFF\xD8"))
        return {};
    // A segment's length counts its own two bytes but not the marker: length 16 at 2 leads to 20.
    // The bound covers the last byte read, at + 8.
    for (int at = 2; at + 9 <= data.size() && byte(at) == 0xFF; at += 2 + word(at + 2)) {
        const int marker = byte(at + 1);
        const bool isFrameHeader =
            marker >= 0xC0 && marker <= 0xCF && marker != 0xC4 && marker != 0xC8 && marker != 0xCC;
        if (isFrameHeader)
            return {word(at + 7), word(at + 5)};
    }
    return {};
}

} // namespace

QSize imageFileSize(const QString &path)
{
    const int file = open(QFile::encodeName(path), O_RDONLY | O_CLOEXEC);
    if (file < 0)
        return {0, 0};
    QByteArray header(2048, Qt::Uninitialized);
    header.resize(int(qMax(read(file, header.data(), size_t(header.size())), ssize_t(0))));
    close(file);
    QSize size = jpeg_size(header);
    // Also reached by a JPEG whose frame header lies beyond the bytes read.
    if (!size.isValid())
        size = QImageReader(path).size();
    return size.isValid() ? size : QSize(0, 0);
}
