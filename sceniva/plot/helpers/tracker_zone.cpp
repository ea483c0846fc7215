/*
 * Draws a zone as one simple flat shape, an ellipse or a rectangle, instead of projecting its real
 * outline. updatePos() reduces the sphere, cylinder or box to a length, a width and an angle, then
 * moves and turns the whole item. Its two child paths only hold the outlines round the origin and
 * follow the item.
 */
#include "sceniva/plot/helpers/tracker_zone.h"

#include <algorithm>
#include <array>

#include "engine/show/items/placement.h"
#include "sceniva/plot/geometry.h"
#include "sceniva/plot/scene/scene.h"
#include "sceniva/scene/objects/room_objects.h"
#include "sceniva/scene/objects/tracker_zone.h"

namespace Plot
{

namespace
{

struct Silhouette {
    bool round;
    qreal length, width;
    qreal angle; // of its length

    QPainterPath path(qreal inset) const
    {
        // The inset counts on both sides: a length of 2 with 0.25 leaves 1.5. Walls thicker than
        // half the zone leave 0, not a negative size.
        const QRectF rect = centredRect(std::max(length - 2 * inset, 0.0), std::max(width - 2 * inset, 0.0));
        QPainterPath outline;
        if (round)
            outline.addEllipse(rect);
        else
            outline.addRect(rect);
        return outline;
    }
};

// The side that looks shortest points at the viewer.
Silhouette boxSilhouette(const QMatrix4x4 &toPlot, const QVector3D &size)
{
    std::array<QPointF, 3> sides;
    // Each column is where one of the box's axes points in the plot, so this gives the edges as
    // they are seen. A box of 3 by 2 by 1 with its shortest edge along the view gives 3, 2 and 0,
    // thus a rectangle of 3 by 2.
    for (int i = 0; i < 3; ++i)
        sides[size_t(i)] = toPlot.column(i).toPointF() * size[i];
    std::ranges::sort(sides, std::greater(), lengthOf);
    return {false, lengthOf(sides[0]), lengthOf(sides[1]), directionOf(sides[0])};
}

Silhouette cylinderSilhouette(const QMatrix4x4 &toPlot, const QVector3D &size)
{
    const QVector4D axis = toPlot.column(1);
    const qreal diameter = size.x(), length = lengthOf(axis.toPointF()) * size.y();
    // The lid keeps its full diameter across and is foreshortened along the axis. With diameter 2
    // and height 3, a view along the axis gives length 0 and lid 2, a circle; from the side it is
    // 3 and 0, a rectangle of 3 by 2.
    const qreal lid = diameter * std::fabs(axis.z());
    return {length <= lid, std::max(length, lid), diameter, directionOf(axis.toPointF())};
}

} // namespace

TrackerZone::TrackerZone() : inner(new QGraphicsPathItem(this)), outer(new QGraphicsPathItem(this))
{
    inner->setPen(hairline({0, 255, 128}));
    outer->setPen(hairline({0, 128, 255}));
}

void TrackerZone::updatePos(const TrackerZoneShape &tzd)
{
    const auto *plot = qobject_cast<Scene *>(scene());
    setVisible(isDrawable(tzd.position) && isDrawable(tzd.rotation) && isDrawable(tzd.size) &&
               isDrawable(tzd.wallThickness));
    if (!plot || !isVisible())
        return;
    const QMatrix4x4 toPlot = plot->projection().toPlot() * item_rotation(tzd.rotation);
    // Any other type code is drawn as a box.
    const Silhouette shape = tzd.typeCode == FORM_SPHERE     ? Silhouette{true, tzd.size.x(), tzd.size.x(), 0}
                             : tzd.typeCode == FORM_CYLINDER ? cylinderSilhouette(toPlot, tzd.size)
                                                             : boxSilhouette(toPlot, tzd.size);
    setPos(plot->projection().plotPoint(tzd.position));
    setRotation(shape.angle);
    inner->setPath(shape.path(tzd.wallThickness));
    outer->setPath(shape.path(0));
    // Without a wall both outlines would coincide.
    outer->setVisible(tzd.wallThickness > 0);
}

QRectF TrackerZone::extent() const
{
    // The outer path is set even if it is hidden for want of a wall, so it always gives the full
    // size.
    return isVisible() ? outer->sceneBoundingRect() : QRectF();
}

} // namespace Plot
