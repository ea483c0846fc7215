#pragma once
// A zone of a tracking system: its silhouette in green, and in blue round that where its soft edge ends.

#include <QGraphicsPolygonItem>

#include "sceniva/plot/vocabulary.h"

struct TrackerZoneShape;

namespace Plot
{

class TrackerZone : public QGraphicsPolygonItem
{
public:
    TrackerZone();

    int type() const override { return TYPE_TRACKER_ZONE; }
    void updatePos(const TrackerZoneShape &tzd);
    QRectF extent() const; // in the scene

private:
    QGraphicsPathItem *const inner, *const outer;
};

} // namespace Plot
