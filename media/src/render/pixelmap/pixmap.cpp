/*
 * Reads the areas to be mapped, asks the source for a small image of each, and broadcasts the
 * colours as DMX levels by Art-Net. loadSettings replaces the layout and tells the users about it.
 * output then samples all areas before it fills and sends one buffer for each universe. send and
 * end share a lock, since end may come from another thread while output is running.
 */
#include "media/src/render/pixelmap/pixmap.h"

#include "engine/dmxnet/artnet/artnet.h"
#include "engine/dmxnet/input_stats.h"
#include "engine/show/settings/interfaces.h"
#include "engine/show/settings/universes.h"
#include "engine/foundation/host/logger.h"
#include "media/src/render/pixelmap/pixmap_file.h"
#include "media/src/base/engine_setup.h"

#include <utility>

void Pixmap::loadSettings()
{
    // The old areas go first, so a refused file leaves none in use, neither here nor with the
    // users.
    clear();
    PixmapLayout wanted;
    for (const PixmapArea &area : readPixmapFile("pixmaps.csv"))
        wanted.add(area);
    // Two areas on one channel would overwrite each other's levels.
    if (wanted.hasOverlap()) {
        log_printf(LEVEL_ERROR, "Pixmaps overlapped. Rejecting new settings");
        return;
    }
    layout = wanted;
    apply(layout.areas);
}

void Pixmap::clear()
{
    apply({});
    layout = {};
}

void Pixmap::apply(const QList<PixmapArea> &areas) const
{
    if (Logger::isEnabled(LEVEL_INFO)) {
        for (const PixmapArea &a : areas)
            log_printf(LEVEL_INFO, "Pixmap uni %d[%d] pix %dx%d pos (%.3f,%.3f %.3fx%.3f)", a.universe,
                       a.channelOffset, a.fixtureWidth, a.fixtureHeight, a.left, a.top, a.width, a.height);
    }
    for (PixmapUser *user : users)
        user->setPixmaps(areas);
}

// ---- Sending ---------------------------------------------------------------------------------------------

static const char *image_format_name(QImage::Format format)
{
    // Indexed by the value of QImage::Format, so the order has to stay that of Qt's enum. Formats
    // behind the last name come out as "?".
    constexpr const char *names[] = {"Format_Invalid",
                                     "Format_Mono",
                                     "Format_MonoLSB",
                                     "Format_Indexed8",
                                     "Format_RGB32",
                                     "Format_ARGB32",
                                     "Format_ARGB32_Premultiplied",
                                     "Format_RGB16",
                                     "Format_ARGB8565_Premultiplied",
                                     "Format_RGB666",
                                     "Format_ARGB6666_Premultiplied",
                                     "Format_RGB555",
                                     "Format_ARGB8555_Premultiplied",
                                     "Format_RGB888",
                                     "Format_RGB444",
                                     "Format_ARGB4444_Premultiplied"};
    return size_t(format) < std::size(names) ? names[format] : "?";
}

// An image of another size counts as none: its pixels would be read past its end.
static QImage::Format sampled_format(const QImage &image, const PixmapArea &area)
{
    return image.size() == QSize(area.fixtureWidth, area.fixtureHeight) ? image.format()
                                                                        : QImage::Format_Invalid;
}

// Adds one image for each area in the order of the layout, so that a segment's area number finds
// its image too. One bad image makes output skip the whole frame.
bool Pixmap::sample(std::vector<QImage> &images) const
{
    for (const PixmapArea &area : layout.areas) {
        images.push_back(source->pixmapImage(area));
        const QImage::Format format = sampled_format(images.back(), area);
        // These three hold a pixel as one 32-bit QRgb, which is how copy_pixels reads it.
        if (format != QImage::Format_RGB32 && format != QImage::Format_ARGB32 &&
            format != QImage::Format_ARGB32_Premultiplied) {
            log_printf(LEVEL_ERROR, "Wrong pixmap image format %s", image_format_name(format));
            return false;
        }
    }
    return true;
}

static void copy_pixels(const PixmapSegment &segment, const PixmapArea &area, const QImage &image,
                        uint8_t *levels)
{
    // Rows of 32-bit pixels have no padding, so the image can be read as one run: in an image 10
    // wide, pixel 23 is the fourth of the third row.
    const QRgb *pixel = reinterpret_cast<const QRgb *>(image.constBits()) + segment.firstPixel;
    // lastChannel belongs to the last pixel: two pixels of three channels from 0 on end at 5, so
    // the loop takes 0 and 3 and stops at 6.
    for (unsigned at = segment.firstChannel; at < segment.lastChannel; at += area.channelsPerPixel, ++pixel) {
        levels[at + area.redOffset] = uint8_t(qRed(*pixel));
        levels[at + area.greenOffset] = uint8_t(qGreen(*pixel));
        levels[at + area.blueOffset] = uint8_t(qBlue(*pixel));
    }
}

static void broadcast_universe(unsigned universe, const uint8_t *levels)
{
    // Setting all host bits of the interface's own address gives the broadcast address of its
    // network.
    const NetIface &primary = net_iface_table[NET_IFACE_PRIMARY];
    if (artnet_send_dmx(levels, primary.address | ~primary.mask, int(universe), 0, false) <= 0)
        ++dmx_send_errors;
    ++dmx_packets_sent;
}

void Pixmap::send(unsigned universe, const uint8_t *levels)
{
    // Held over the check, the sending and the note in litUniverses. Otherwise end could run in
    // between, and a lit packet would follow its dark one.
    const QMutexLocker lock(&enginePassMutex);
    if (hasEnded)
        return;
    broadcast_universe(universe, levels);
    litUniverses.insert(universe);
}

void Pixmap::end()
{
    constexpr uint8_t dark[UNIVERSE_SLOTS] = {};
    const QMutexLocker lock(&enginePassMutex);
    hasEnded = true;
    // The set still holds universes that were dropped by a later loadSettings, so these go dark as
    // well. It is emptied here, and a second call sends nothing.
    for (const unsigned universe : std::exchange(litUniverses, {}))
        broadcast_universe(universe, dark);
}

void Pixmap::output()
{
    std::vector<QImage> images;
    if (layout.areas.isEmpty() || !source || !sample(images))
        return;
    for (auto universe = layout.segments.cbegin(); universe != layout.segments.cend(); ++universe) {
        // Starts at zero for each universe, so channels without a pixel are sent as 0.
        uint8_t levels[UNIVERSE_SLOTS] = {};
        for (const PixmapSegment &segment : universe.value())
            copy_pixels(segment, layout.areas.at(segment.area), images[size_t(segment.area)], levels);
        send(universe.key(), levels);
    }
}
