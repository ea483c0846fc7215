/*
 * Cuts each area into segments, one for each universe it reaches, and finds out whether two
 * segments claim the same channel.
 */
#include "media/src/render/pixelmap/pixmap_layout.h"

#include "engine/show/settings/universes.h"

#include <algorithm>

void PixmapLayout::add(const PixmapArea &area)
{
    const unsigned pixels = unsigned(area.fixtureWidth * area.fixtureHeight);
    unsigned universe = area.universe;
    unsigned first = area.channelOffset;
    for (unsigned done = 0; done < pixels; ++universe, first = 0) {
        // With 512 slots and three channels a pixel, offset 500 leaves room for 12 / 3 = 4 pixels;
        // the fifth starts the next universe at channel 0.
        const unsigned count = std::min(pixels - done, (UNIVERSE_SLOTS - first) / area.channelsPerPixel);
        if (count > 0) // the last two channels have no room for a pixel
            segments[universe].append({areas.size(), done, first, first + count * area.channelsPerPixel - 1});
        done += count;
    }
    // Appended last, because the segments above use the old size of the list as this area's index.
    areas.append(area);
}

bool PixmapLayout::hasOverlap() const
{
    using Segment = const PixmapSegment &;
    for (QList<PixmapSegment> list : segments) {
        std::sort(list.begin(), list.end(),
                  [](Segment a, Segment b) { return a.firstChannel < b.firstChannel; });
        // In sorted order, if any two overlap, then some two neighbours do.
        const auto overlap = [](Segment a, Segment b) { return b.firstChannel <= a.lastChannel; };
        if (std::adjacent_find(list.begin(), list.end(), overlap) != list.end())
            return true;
    }
    return false;
}
