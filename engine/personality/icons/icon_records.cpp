// The older icon files (".aic"): record files that hold the pixels one by one.

#include "engine/personality/icons/icons.h"

#include "engine/foundation/files/replace_file.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/records/record_file.h"

#include <QFile>
#include <QImage>
#include <algorithm>
#include <cstring>
#include <memory>

constexpr int written_size = 64;
constexpr int largest_size = 1024; // no icon comes near it; a damaged file may say 65535
constexpr int pixels_a_line = 20;

using File = std::unique_ptr<FILE, int (*)(FILE *)>;

static File open_record_file(const char *path)
{
    // These settings are global and may still be those of another file. The version stays 0 until
    // a "V" record sets it.
    rf_set_version(0, 0);
    rf_scrambled_in = false;
    rf_bytewise = false;
    File file(fopen(path, "r"), fclose);
    if (file)
        rf_begin_read(file.get(), path);
    return file;
}

// The pixels hold no usable alpha: what is nearly black becomes transparent.
static QRgb pixel_of(uint32_t value)
{
    // Red is in the lowest byte, unlike in QRgb; the top byte is ignored. Alpha rises with the
    // brightest channel: 10 gives 100, 25 gives 250, and from 26 on the pixel is opaque.
    const int red = value & 0xff, green = value >> 8 & 0xff, blue = value >> 16 & 0xff;
    const int brightest = std::max({red, green, blue});
    return qRgba(red, green, blue, 5 * brightest <= 127 ? 10 * brightest : 255);
}

// Reads the fields in their fixed order: id, name, width, height, a field that goes unused, then
// the pixels row by row.
int icon_read_record(FILE *file)
{
    const uint32_t id = rf_read_hex32(file);
    rf_read_text(file, nullptr, 0);
    const int width = rf_read_hex16(file);
    const int height = rf_read_hex16(file);
    rf_read_hex16(file);
    QImage image;
    // The size is checked before memory is taken for it. An image too large, or with a side of 0,
    // stays null and is refused below.
    if (width <= largest_size && height <= largest_size)
        image = QImage(width, height, QImage::Format_ARGB32);
    if (image.isNull()) {
        host_log_debug("Icon %08x can't be %i x %i pixels large", id, width, height);
        return 0;
    }
    // A record that ends early leaves the remaining pixels transparent.
    image.fill(Qt::transparent);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width && !rf_record_ended; ++x)
            image.setPixel(x, y, pixel_of(rf_read_hex32(file)));

    // Taken only now, so that other threads needn't wait while the pixels are read.
    const IconLock lock = icon_cache_lock();
    IconCacheEntry *entry = icon_get(id);
    // The picture is added to those the entry already has, so several records with one id can give
    // an icon several sizes.
    entry->image.addPixmap(QPixmap::fromImage(image));
    entry->circular = icon_is_circular(id);
    entry->colour = icon_is_colour(id);
    return 1;
}

int icon_read_record_file(const char *path)
{
    const File file = open_record_file(path);
    if (!file)
        return 0;
    char token[rf_field_size];
    // A "V" record has to be handled before the icons that follow it. At an icon that can't be
    // read the loop gives up, but icons read before it stay in the cache.
    while (rf_read_token(file.get(), token)) {
        if (!strcmp(token, "V"))
            rf_set_version(rf_read_hex16(file.get()), 0);
        else if (token[0] == 'I' && !icon_read_record(file.get()))
            return 0;
    }
    return 1;
}

// `name` needs room for ICON_LEGACY_NAME_SIZE bytes. It is empty when the file can't be opened or
// holds no icon; with several icons the last name stays.
int icon_read_legacy_name(const char *path, char *name)
{
    name[0] = 0;
    const File file = open_record_file(path);
    if (!file)
        return 0;
    char token[rf_field_size];
    while (rf_read_token(file.get(), token)) {
        if (!strcmp(token, "V")) {
            rf_set_version(rf_read_hex16(file.get()), 0);
        } else if (token[0] == 'I') {
            // The id stands before the name and must be read to get past it.
            rf_read_hex32(file.get());
            rf_read_text(file.get(), name, ICON_LEGACY_NAME_SIZE);
        }
    }
    return 1;
}

int icon_write_record_file(const char *path, const IconCacheEntry *entry)
{
    if (!entry || entry->image.isNull())
        return 0;
    // QIcon doesn't enlarge, so a small picture stays below 64 x 64. That is why the record gets
    // the size of the image and not the constant.
    const QImage image =
        entry->image.pixmap(written_size, written_size).toImage().convertToFormat(QImage::Format_ARGB32);
    ReplaceFile target(QFile::decodeName(path));
    FILE *file = target.stream();
    if (!file)
        return 0;

    // Scrambling is a global switch for record output. It is turned on only once the stream is
    // open, so the early returns above can't leave it on, and it is turned off again before the
    // end.
    rf_scrambled_out = true;
    rf_restart_key_out();
    rf_printf(file, "\\ Ardova icon file. The older form, read by every release.\n");
    rf_printf(file, "\\ Icon file for icon id %08x\n", entry->id);
    rf_printf(file, "V,%04x,\"Ardova 1\";\n", rf_format_version);
    rf_printf(file, "I,%08x,\"%s\",%04x,%04x,0000,\n", entry->id, rf_quote_ascii(entry->name.toUtf8()),
              image.width(), image.height());
    int written = 0;
    for (int y = 0; y < image.height(); ++y)
        for (int x = 0; x < image.width(); ++x) {
            const QRgb pixel = image.pixel(x, y);
            // Swaps red and blue to get the order that pixel_of reads. The QRgb ffff8000 is
            // written as ff0080ff: its low byte ff is red again, then 80 for green and 00 for
            // blue.
            rf_printf(file, "%08x,", qRgba(qBlue(pixel), qGreen(pixel), qRed(pixel), qAlpha(pixel)));
            if (++written % pixels_a_line == 0)
                rf_printf(file, "\n");
        }
    rf_printf(file, ";\n");
    rf_scrambled_out = false;
    return target.finish();
}
