// Interface for objects that handle the areas of the output whose colours are sent as DMX.
#pragma once

#include "media/src/render/output/pixmap_geometry.h"

#include <QImage>
#include <QList>
#include <QObject>

struct PixmapArea : PixmapGeometry {
    unsigned universe = 0;
    unsigned channelOffset = 0; // of the first pixel in the universe, from 0
    unsigned channelsPerPixel = 3;
    bool splitPixels = false; // across two universes
    unsigned redOffset = 0;   // within a pixel's channels
    unsigned greenOffset = 1;
    unsigned blueOffset = 2;
};

class PixmapUser
{
public:
    virtual ~PixmapUser() = default;
    virtual void setPixmaps(const QList<PixmapArea> &areas) = 0;
};
Q_DECLARE_INTERFACE(PixmapUser, "PixmapUser")

class PixmapImageSource
{
public:
    virtual ~PixmapImageSource() = default;
    virtual QImage pixmapImage(const PixmapArea &area) = 0; // a null one for an area that isn't drawn
};
Q_DECLARE_INTERFACE(PixmapImageSource, "PixmapImageSource")
