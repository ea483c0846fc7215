/*
 * Shows three rings round the selection, each made of four quarter handles, and turns pointer
 * drags on them into rotations of the selected items. A press freezes the axes and the pointer's
 * angle, each move works out the whole turn since then but sends just what is new, and the release
 * lets the rings follow their target again. A new step rebuilds the flat outlines with their
 * notches, which orient() later projects to the screen.
 */
#include "sceniva/scene/engine/item_edits.h"
#include "sceniva/plot/gismos/rotation_gismo_3d.h"

#include "sceniva/plot/geometry.h"
#include "sceniva/plot/scene/scene.h"

namespace
{

constexpr qreal RING_DIAMETER = 240, RING_WIDTH = 20;

// From the flat ring to the screen: the two other axes, in the order in which a positive turn passes them.
QTransform ringPlane(const QMatrix4x4 &axes, int axis)
{
    const QVector4D u = axes.column((axis + 1) % 3), v = axes.column((axis + 2) % 3);
    return {u.x(), u.y(), v.x(), v.y(), 0, 0};
}

// A path's arcs run towards negative y.
QVector3D middleOfQuarter(int axis, int quarter)
{
    QVector3D middle;
    // Quarter 0 covers 0 to 90 degrees of the path, so its middle lies at plus the first axis and
    // minus the second.
    middle[(axis + 1) % 3] = quarter == 0 || quarter == 3 ? 1 : -1;
    middle[(axis + 2) % 3] = quarter < 2 ? -1 : 1;
    return middle;
}

} // namespace

GismoRing::GismoRing(int axis, int quarter, Plot::Gismo3D *gismo)
    : GismoHandle(axis, middleOfQuarter(axis, quarter), gismo), quarter(quarter)
{
}

void GismoRing::setTick(float degrees)
{
    constexpr qreal closest_notches = 5;
    const auto circle = [](qreal inset) {
        return Plot::centredRect(RING_DIAMETER - inset, RING_DIAMETER - inset);
    };
    const qreal start = quarter * 90, end = start + 90, step = std::max<qreal>(degrees, closest_notches);
    flat = {};
    flat.setFillRule(Qt::WindingFill);
    flat.arcMoveTo(circle(0), start);
    qreal reached = start;
    // Notches lie at multiples of the step, at least 5 degrees apart, and reach half-way across
    // the ring. With 45 degrees quarter 1 has them at 90 and 135, while 180 is left to quarter 2.
    for (qreal notch = std::ceil(start / step) * step; degrees != 0 && notch < end; notch += step) {
        flat.arcTo(circle(0), reached, notch - reached);
        flat.arcTo(circle(RING_WIDTH), notch, 0);
        reached = notch;
    }
    flat.arcTo(circle(0), reached, end - reached);
    flat.arcTo(circle(2 * RING_WIDTH), end, -90);
    flat.closeSubpath();
}

void GismoRing::orient(const QMatrix4x4 &axes)
{
    showFlat(flat, ringPlane(axes, axis));
}

namespace Plot
{

rotationGismo3D::rotationGismo3D(int frame, QObject *parent, float tick) : Gismo3D(frame, parent)
{
    for (int axis = 0; axis < 3; ++axis)
        for (int quarter = 0; quarter < 4; ++quarter)
            handles.push_back(new GismoRing(axis, quarter, this));
    // Builds the outlines, which the new rings lack until now.
    setTick(tick);
}

void rotationGismo3D::setTick(float degrees)
{
    tick = degrees;
    for (GismoHandle *handle : handles)
        static_cast<GismoRing *>(handle)->setTick(degrees);
    updateFromScene();
}

// A ring that is seen almost edge-on is rolled like a wheel: its diameter is half a turn.
qreal rotationGismo3D::angleAt(int axis, const QPointF &point) const
{
    constexpr qreal edge_on = 0.1;
    const QTransform plane = ringPlane(axesAtPress, axis);
    // The determinant goes to 0 as the ring turns edge-on, and the plane then has no inverse.
    if (std::fabs(plane.determinant()) >= edge_on)
        return directionOf(plane.inverted().map(point));
    const QVector4D seen = axesAtPress.column(axis);
    return (seen.y() * point.x() - seen.x() * point.y()) * 180 / RING_DIAMETER;
}

void rotationGismo3D::beginDrag(int axis, const QPointF &point)
{
    followTarget = false;
    // Kept for the whole drag, so that angles are measured on the same ring while the items turn.
    // angleAt() reads it, so it has to be set before startAngle.
    axesAtPress = axes;
    startAngle = angleAt(axis, point);
    turned = 0;
    showReadout("0.0");
}

void rotationGismo3D::dragTo(int axis, const QPointF &point)
{
    if (followTarget || !plotScene())
        return;
    qreal total = std::remainder(angleAt(axis, point) - startAngle, 360);
    if (tick != 0)
        total = std::round(total / tick) * tick + 0.0; // never "-0.0"
    QVector3D angles;
    // The remainder takes the short way past the half turn: from 179 to -179 is 2 degrees, not
    // -358.
    angles[axis] = float(std::remainder(total - std::exchange(turned, total), 360));
    showReadout(QString::number(total, 'f', 1) + "°");
    if (angles.isNull())
        return;
    const int frame = sentFrame();
    for (const uint32_t id : movedIds())
        vis_rotate_item(id, angles, true, frame, true);
}

void rotationGismo3D::endDrag()
{
    followTarget = true;
    Gismo3D::endDrag();
    updateFromScene();
}

} // namespace Plot
