#pragma once
// The places that labels or symbols have taken, sorted into tiles so that each label looks only at its
// neighbours.

#include <QMultiHash>
#include <QRectF>

namespace Plot
{

class TakenPlaces
{
public:
    explicit TakenPlaces(qreal tile) : tile(tile) {} // best a few labels wide

    bool isFree(const QRectF &place) const;
    void add(const QRectF &place);
    bool take(const QRectF &place); // false when some of it is taken already

private:
    QRect tilesOf(const QRectF &place) const;

    const qreal tile;
    QMultiHash<QPair<int, int>, QRectF> taken;
};

} // namespace Plot
