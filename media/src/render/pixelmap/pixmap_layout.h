// Which pixels of which area go to which channels. An area runs on through as many universes as it needs; a
// pixel is never split between two.
#pragma once

#include "media/src/render/output/pixmap_user.h"

#include <QMap>

// The part of an area that falls into one universe.
struct PixmapSegment {
    int area;            // in the layout's list
    unsigned firstPixel; // row by row from the area's top left corner
    unsigned firstChannel;
    unsigned lastChannel; // included
};

struct PixmapLayout {
    void add(const PixmapArea &area);
    bool hasOverlap() const;

    QList<PixmapArea> areas;
    QMap<unsigned, QList<PixmapSegment>> segments; // by universe
};
