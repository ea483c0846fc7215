// Pixel mapping: sends the colours of areas of the output to LED fixtures, by Art-Net. For the GUI thread.
#pragma once

#include "media/src/render/pixelmap/pixmap_layout.h"

#include <vector>

class Pixmap
{
public:
    void loadSettings(); // from "pixmaps.csv" in the working directory. Areas that overlap leave none at all
    void clear();
    void output() const; // every universe that has pixels, whole

    QList<PixmapUser *> users; // none of these is owned
    PixmapImageSource *source = nullptr;

private:
    void apply(const QList<PixmapArea> &areas) const;
    bool sample(std::vector<QImage> &images) const;

    PixmapLayout layout;
};
