/*
 * Files each rectangle under every tile it touches, so that a test for overlap reads just the
 * tiles under the new one.
 */
#include "sceniva/plot/taken_places.h"

namespace Plot
{

QRect TakenPlaces::tilesOf(const QRectF &place) const
{
    // Rounds outwards to whole tiles: with tiles of 100, a place from 150 to 230 lies in tiles 1
    // and 2. Places that merely share an edge don't intersect.
    return QRectF(place.topLeft() / tile, place.size() / tile).toAlignedRect();
}

bool TakenPlaces::isFree(const QRectF &place) const
{
    const QRect tiles = tilesOf(place);
    for (int x = tiles.left(); x <= tiles.right(); ++x)
        for (int y = tiles.top(); y <= tiles.bottom(); ++y)
            for (auto other = taken.find({x, y}); other != taken.end() && other.key() == QPair(x, y); ++other)
                if (other->intersects(place))
                    return false;
    return true;
}

void TakenPlaces::add(const QRectF &place)
{
    const QRect tiles = tilesOf(place);
    for (int x = tiles.left(); x <= tiles.right(); ++x)
        for (int y = tiles.top(); y <= tiles.bottom(); ++y)
            taken.insert({x, y}, place);
}

bool TakenPlaces::take(const QRectF &place)
{
    const bool wasFree = isFree(place);
    if (wasFree)
        add(place);
    return wasFree;
}

} // namespace Plot
