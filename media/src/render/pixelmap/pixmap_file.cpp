/*
 * Reads the areas of a pixel map from a text file with one area a line. The whole file is checked
 * for size and binary data, then each line with the right number of fields goes through
 * PixmapLine, which takes the fields in order and remembers whether one was out of range. A bad
 * line costs only itself, but too many of them, or too much to draw, refuse the file and give an
 * empty list.
 */
#include "media/src/render/pixelmap/pixmap_file.h"

#include "engine/foundation/host/logger.h"

#include <QFile>
#include <optional>

namespace
{
constexpr qint64 MAX_PIXMAP_FILE_BYTES = 1 << 20;
constexpr int MAX_BAD_LINES = 100;
constexpr int PIXMAP_FIELDS = 8;
constexpr unsigned LAST_PIXMAP_UNIVERSE = 10000;
constexpr unsigned LAST_PIXMAP_OFFSET = 510;

// Takes the fields of a line one after the other. One that is no number counts as 0.
class PixmapLine
{
public:
    PixmapLine(const QStringList &fields, int number) : fields(fields), number(number) {}

    unsigned integer(const char *name, unsigned least, unsigned most)
    {
        // toUInt gives 0 for text and for negative numbers. That is refused where the least value
        // is 1, but passes as universe 0 or offset 0.
        const unsigned value = fields[next++].toUInt();
        if (value < least || value > most)
            complain(name, QString::number(value), QString("%1 <= x <= %2").arg(least).arg(most));
        return value;
    }

    float side(const char *name)
    {
        const float value = fields[next++].toFloat();
        // Written as a negation because each comparison with "nan" is false.
        if (!(value >= 0 && value < 1)) // also "nan"
            complain(name, QString::number(double(value)), "0 <= x < 1");
        return value;
    }

    float length(const char *name)
    {
        const float value = fields[next++].toFloat();
        if (!(value > 0 && value <= 1))
            complain(name, QString::number(double(value)), "0 < x <= 1");
        return value;
    }

    bool ok = true;

private:
    void complain(const char *name, const QString &value, const QString &range)
    {
        // Stays false for the rest of the line. The reading goes on, so that one pass logs each
        // bad field.
        ok = false;
        if (Logger::isEnabled(LEVEL_ERROR))
            log_printf(LEVEL_ERROR, "line %d: %s %s outside the valid range %s", number, name,
                       qPrintable(value), qPrintable(range));
    }

    const QStringList fields;
    const int number;
    int next = 0;
};

// Each call takes the next field, so the order of these statements is the order of the columns.
std::optional<PixmapArea> parse_area(PixmapLine line)
{
    PixmapArea area;
    area.universe = line.integer("universe", 0, LAST_PIXMAP_UNIVERSE);
    area.channelOffset = line.integer("channel offset", 0, LAST_PIXMAP_OFFSET);
    area.fixtureWidth = int(line.integer("pixmap fixture width", 1, MAX_PIXMAP_SIDE));
    area.fixtureHeight = int(line.integer("pixmap fixture height", 1, MAX_PIXMAP_SIDE));
    area.left = double(line.side("pixmap left side"));
    area.top = double(line.side("pixmap top side"));
    area.width = double(line.length("pixmap width"));
    area.height = double(line.length("pixmap height"));
    return line.ok ? std::optional(area) : std::nullopt;
}

QList<PixmapArea> refuse_pixmap_file(const QString &path, const QString &reason)
{
    log_printf(LEVEL_ERROR, "%s %s. Rejecting new settings", qUtf8Printable(path), qPrintable(reason));
    return {};
}
} // namespace

QList<PixmapArea> readPixmapFile(const QString &path)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly | QIODevice::Text))
        return {};
    if (file.size() > MAX_PIXMAP_FILE_BYTES)
        return refuse_pixmap_file(path, "is too large");
    // The read has its own limit, since the file can have grown after the check of its size.
    const QByteArray bytes = file.read(MAX_PIXMAP_FILE_BYTES);
    if (bytes.contains('\0'))
        return refuse_pixmap_file(path, "is no text");

    QList<PixmapArea> areas;
    unsigned pixels = 0;
    int number = 0, bad_lines = 0;
    for (const QString &line : QString::fromUtf8(bytes).split('\n')) {
        // Skipped lines count too, so that the number in the log is the one an editor shows.
        ++number;
        const QStringList fields = line.split(',');
        // Lines with more or fewer fields, such as blank ones, are passed over without a message
        // and don't count as bad.
        if (line.startsWith('#') || fields.size() != PIXMAP_FIELDS)
            continue;
        if (const auto area = parse_area({fields, number})) {
            areas.append(*area);
            // Can't overflow: one area has at most 8192 x 8192 = 67108864 pixels, and the sum is
            // checked against the limit after each line.
            pixels += unsigned(area->fixtureWidth * area->fixtureHeight);
        } else if (++bad_lines > MAX_BAD_LINES) {
            // The first 100 bad lines are only left out; the 101st refuses the file.
            return refuse_pixmap_file(path, "has too many bad lines");
        }
        if (areas.size() > MAX_PIXMAP_AREAS || pixels > MAX_PIXMAP_PIXELS)
            return refuse_pixmap_file(
                path,
                QString("has more than %1 areas or %2 pixels").arg(MAX_PIXMAP_AREAS).arg(MAX_PIXMAP_PIXELS));
    }
    return areas;
}
