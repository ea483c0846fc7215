/*
 * Works out how many universes a run of pixels takes, and writes the pixels' levels into a buffer.
 * writeRun() moves on by the spacing from pixel to pixel, and write_pixel() fills the channels by
 * the letters of the layout.
 */
#include "media/src/capture/output/pixel_run.h"

#include "engine/show/settings/universes.h"

#include <algorithm>

namespace ScreenCapture
{

bool isPixelLayout(const QString &layout)
{
    return !layout.isEmpty() && std::ranges::all_of(layout, [](QChar letter) {
        return QLatin1String("RGBWADSX").contains(letter);
    });
}

// The number of universes, counted by pixels. Each universe counts with one pixel more than fits into it.
static int universes_by_pixels(const DmxSettings &settings, int letters, int pixels)
{
    const auto fitting = [&](int address) {
        const int room = UNIVERSE_SLOTS - letters - address;
        // Spacing 0 puts all pixels on the same channels, so if one fits, they all do.
        return room < 0 ? 0 : settings.spacing > 0 ? room / settings.spacing + 1 : pixels;
    };
    const int rest = pixels - fitting(settings.startAddress);
    return rest > 0 ? 2 + (rest - 1) / (fitting(0) + 1) : 1;
}

int runUniverses(const DmxSettings &settings, int letters)
{
    const int pixels = settings.width * settings.height;
    if (pixels <= 0 || letters <= 0)
        return 0;
    // Counts up to the end of the last pixel: with 512 slots, 171 pixels of 3 letters, spacing 3
    // and start address 1 take 170 * 3 + 0 + 3 = 513 channels, so 2 universes.
    const int channels = (pixels - 1) * settings.spacing + settings.startAddress - 1 + letters;
    return std::max(universes_by_pixels(settings, letters, pixels),
                    (channels + UNIVERSE_SLOTS - 1) / UNIVERSE_SLOTS);
}

static void write_pixel(std::string_view layout, bool dimmerOnly, PixelLevels levels, int first,
                        std::span<uint8_t> buffer)
{
    const int end = std::min(first + int(layout.size()), int(buffer.size()));
    // With start address 0 the first pixel begins at -1, so its first letter is skipped and its
    // second goes to the start of the buffer.
    for (int at = std::max(first, 0); at < end; ++at) {
        uint8_t &channel = buffer[size_t(at)];
        switch (layout[size_t(at - first)]) {
        case 'R':
            channel = levels.red;
            break;
        case 'G':
            channel = levels.green;
            break;
        case 'B':
            channel = levels.blue;
            break;
        case 'D':
            // Beside colours the dimmer is full, because the colours already carry the intensity;
            // without them it carries their mean.
            channel = dimmerOnly ? levels.mean() : UINT8_MAX;
            if (dimmerOnly)
                return;
        }
    }
}

void writeRun(const DmxSettings &settings, const QByteArray &layout, const QImage &frame, float intensity,
              std::span<uint8_t> buffer)
{
    const std::string_view letters(layout.constData(), size_t(layout.size()));
    const bool dimmerOnly = letters.find_first_of("RGB") == letters.npos;
    int first = settings.startAddress - 1;
    for (int y = 0; y < frame.height() && first < int(buffer.size()); ++y) {
        const std::span row(reinterpret_cast<const QRgb *>(frame.constScanLine(y)), size_t(frame.width()));
        for (const QRgb colour : row) {
            write_pixel(letters, dimmerOnly, {colour, intensity}, first, buffer);
            first += settings.spacing;
        }
    }
}

} // namespace ScreenCapture
