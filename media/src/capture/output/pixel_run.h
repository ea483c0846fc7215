// The simple set-up: pixels row after row in one run of channels, which goes on across universes.
#pragma once

#include "media/src/capture/output/dmx_settings.h"

#include <QImage>
#include <span>

namespace ScreenCapture
{

// A pixel's colour under the master intensity.
struct PixelLevels {
    PixelLevels(QRgb colour, float intensity)
        : red(uint8_t(float(qRed(colour)) * intensity)), green(uint8_t(float(qGreen(colour)) * intensity)),
          blue(uint8_t(float(qBlue(colour)) * intensity))
    {
    }
    uint8_t mean() const { return uint8_t((red + green + blue) / 3); }

    uint8_t red;
    uint8_t green;
    uint8_t blue;
};

// A layout has a letter for each channel of a pixel: R, G, B, D for a dimmer, and W, A, S, X for channels
// that are left alone.
bool isPixelLayout(const QString &layout);

int runUniverses(const DmxSettings &settings, int letters);

// `frame` has 32 bits a pixel. Channels outside the buffer are left out.
void writeRun(const DmxSettings &settings, const QByteArray &layout, const QImage &frame, float intensity,
              std::span<uint8_t> buffer);

} // namespace ScreenCapture
