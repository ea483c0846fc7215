// Pixel mapping: sends the colours of areas of the output to LED fixtures, by Art-Net. For the GUI thread.
#pragma once

#include "media/src/render/pixelmap/pixmap_layout.h"

#include <cstdint>
#include <set>
#include <vector>

class Pixmap
{
public:
    void loadSettings(); // reads "pixmaps.csv" in the working directory. If any areas overlap, none is used
    void clear();
    void output(); // every universe that has pixels, whole
    // For the end of the program, on any thread. LED strips keep the last levels that came: each universe
    // that was sent gets a dark packet, and none after it.
    void end();

    QList<PixmapUser *> users; // none of these is owned
    PixmapImageSource *source = nullptr;

private:
    void apply(const QList<PixmapArea> &areas) const;
    bool sample(std::vector<QImage> &images) const;
    void send(unsigned universe, const uint8_t *levels);

    PixmapLayout layout;
    std::set<unsigned> litUniverses; // enginePassMutex guards this and hasEnded
    bool hasEnded = false;
};
