/*
 * Joins a folder of numbered BMP pictures into one film of raw frames. openNextFile() picks the
 * output, createTemporaryDirectory() makes the folder, and the pictures must lie there under the
 * names of framePattern() before writeFrames() runs. The first good picture also supplies the
 * film's header, and `hasHeader` records that. The destructor goes by this flag: an open output
 * without a header is deleted.
 */
#include "media/src/convert/zmv_writer.h"

#include "engine/foundation/host/logger.h"
#include "media/src/library/media_names.h"

#include <QDataStream>
#include <QDateTime>
#include <QDir>

namespace
{

constexpr char MOVIES_FOLDER[] = "show/movies";
constexpr int LAST_NUMBER = 254; // the highest number of a folder, and of a film in it
constexpr uint32_t LARGEST_SIZE = 2047;
// The 14 bytes of the file header and these 40 make the 54 that BmpHeader covers.
constexpr int BASIC_INFO_SIZE = 40;
constexpr int LARGEST_INFO_SIZE = 124;
constexpr int LEAST_BITS = 24;
constexpr qint64 BLOCK_SIZE = 1024 * 1024;

// Grouped by size and not in the order of the file, and the compiler may pad it. So it has to be
// read and written field by field, never as a block of memory.
struct BmpHeader {
    int16_t type, reserved1, reserved2, planes, bitsPerPixel;
    int32_t fileSize, pixelOffset, infoSize, width, height, compression, dataSize, horizontalResolution,
        verticalResolution, coloursUsed, importantColours;
};

// Visits the header's fields in the order of the file.
template <class Header, class Field> void for_each_field(Header &h, Field field)
{
    field(h.type), field(h.fileSize), field(h.reserved1), field(h.reserved2), field(h.pixelOffset);
    field(h.infoSize), field(h.width), field(h.height), field(h.planes), field(h.bitsPerPixel);
    field(h.compression), field(h.dataSize), field(h.horizontalResolution), field(h.verticalResolution);
    field(h.coloursUsed), field(h.importantColours);
}

void readBmpHeader(QDataStream &stream, BmpHeader &header)
{
    for_each_field(header, [&stream](auto &value) { stream >> value; });
}

void writeBmpHeader(QDataStream &stream, const BmpHeader &header)
{
    for_each_field(header, [&stream](auto value) { stream << value; });
}

// An empty block can mean the end or a read error, so the caller has to check the size.
QByteArray read_pixels(QFile &file)
{
    QByteArray pixels;
    pixels.reserve(int(file.size()));
    for (QByteArray block = file.read(BLOCK_SIZE); !block.isEmpty(); block = file.read(BLOCK_SIZE))
        pixels += block;
    return pixels;
}

// BMP keeps blue first: the bytes B G R A become R G B A.
void swap_red_and_blue(QByteArray &pixels)
{
    for (int i = 0; i + 2 < pixels.size(); i += 4)
        std::swap(pixels.data()[i], pixels.data()[i + 2]);
}

} // namespace

ZmvWriter::~ZmvWriter()
{
    if (output.isOpen() && !hasHeader)
        output.remove();
}

bool ZmvWriter::isTooLarge() const
{
    return info.width > LARGEST_SIZE || info.height > LARGEST_SIZE;
}

QString ZmvWriter::outputDirectory()
{
    return dataFilePath(MOVIES_FOLDER, {});
}

// Takes the lowest free number: i = 0 gives folder 1 and film 1, 253 gives 1 and 254, and 254
// gives 2 and 1.
QFile &ZmvWriter::openNextFile()
{
    const QDir folder(outputDirectory());
    for (int i = 0; i < LAST_NUMBER * LAST_NUMBER; ++i) {
        const QString name = QStringLiteral("movie%1-%2.zmv")
                                 .arg(threeDigitNumber(uint32_t(i / LAST_NUMBER + 1)),
                                      threeDigitNumber(uint32_t(i % LAST_NUMBER + 1)));
        if (folder.exists(name))
            continue;
        output.setFileName(folder.absoluteFilePath(name));
        log.printf(LEVEL_INFO, "Creating file: %s", output.fileName().toUtf8().constData());
        // NewOnly fails rather than overwrite a file that has appeared since the check above.
        output.open(QIODevice::WriteOnly | QIODevice::NewOnly);
        break;
    }
    return output;
}

bool ZmvWriter::createTemporaryDirectory()
{
    const QString name = QStringLiteral("Ardova_ZMV_%1").arg(QDateTime::currentMSecsSinceEpoch());
    // The folder and its pictures are deleted together with this object.
    frames = std::make_unique<QTemporaryDir>(QDir::temp().filePath(name));
    if (frames->isValid())
        log.printf(LEVEL_INFO, "Using temporary directory %s", frames->path().toUtf8().constData());
    else
        log.printf(LEVEL_ERROR, "Could not create temporary directory %s", name.toUtf8().constData());
    return frames->isValid();
}

QString ZmvWriter::framePattern() const
{
    return frames->filePath("img%06d.bmp");
}

size_t ZmvWriter::writeFrames(const Progress &progress)
{
    const QDir folder(frames->path());
    // The numbers are padded to six digits, so the order by name is the order of the frames.
    const QStringList names = folder.entryList({"img??????.bmp"}, QDir::Files, QDir::Name);
    size_t failures = 0;
    for (int i = 0; i < names.size(); ++i) {
        if (!progress(size_t(i), size_t(names.size()))) {
            // Makes hasFrames() false and has the destructor delete what was written so far.
            hasHeader = false;
            break;
        }
        log.printf(LEVEL_DEBUG, "Adding bmp file %s", names[i].toUtf8().constData());
        failures += !writeFrame(folder.filePath(names[i]), uint32_t(names.size()));
    }
    return failures;
}

bool ZmvWriter::writeFrame(const QString &path, uint32_t count)
{
    const auto fail = [this](const char *reason) {
        log.printf(LEVEL_ERROR, "%s", reason);
        return false;
    };
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        return fail(("Could not open " + path.toUtf8()).constData());
    QDataStream in(&file), out(&output);
    in.setByteOrder(QDataStream::LittleEndian);
    out.setByteOrder(QDataStream::LittleEndian);
    BmpHeader header;
    readBmpHeader(in, header);
    if (in.status() != QDataStream::Ok || header.infoSize > LARGEST_INFO_SIZE)
        return fail("Failed to read BMP header");
    if (header.height != int32_t(info.height) || header.width != int32_t(info.width))
        return fail("BMP has wrong dimensions");
    if (header.bitsPerPixel < LEAST_BITS)
        return fail("BMP bit depth should be 24bit");

    // Goes on after the 54 bytes that the stream took from the same file. An info size of 124
    // leaves 84 bytes to read here, and 40 leaves none.
    const QByteArray moreHeader = file.read(qMax(header.infoSize - BASIC_INFO_SIZE, 0));
    QByteArray pixels = read_pixels(file);
    if (pixels.size() != header.dataSize)
        return fail("Reading data failed"); // half a frame would shift all later ones
    swap_red_and_blue(pixels);
    if (!hasHeader) {
        header.horizontalResolution = int32_t(count);
        writeBmpHeader(out, header);
        output.write(moreHeader);
        hasHeader = true;
    }
    // Without flush(), a full disk could go unnoticed until after this frame was counted as
    // written.
    return (output.write(pixels) == pixels.size() && output.flush()) || fail("Writing data failed");
}
