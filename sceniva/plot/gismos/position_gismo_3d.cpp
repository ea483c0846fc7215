/*
 * Moves the targets along the axis of the dragged arrow, step by step. Each dragTo sends a step in
 * proportion to the pointer's distance from where it took the arrow, as seen from the gizmo. A
 * timer repeats this with the remembered pointer until the steps get tiny or the drag ends.
 */
#include "sceniva/scene/engine/item_edits.h"
#include "sceniva/plot/gismos/position_gismo_3d.h"

#include "sceniva/plot/geometry.h"
#include "sceniva/plot/scene/scene.h"

static QVector3D unitVector(int axis)
{
    QVector3D unit;
    unit[axis] = 1;
    return unit;
}

GismoArrow::GismoArrow(int axis, Plot::Gismo3D *gismo) : GismoHandle(axis, unitVector(axis), gismo) {}

void GismoArrow::orient(const QMatrix4x4 &axes)
{
    constexpr qreal length = 100, head = 15;
    const QRectF tail(head / 4, -head / 2, head, head);
    // The half circle ends at y -7.5, where the first corner carries on along the shaft.
    QPainterPath arrow;
    arrow.arcMoveTo(tail, -90);
    arrow.arcTo(tail, -90, -180);
    for (const QPointF &corner :
         {QPointF(length - head, -head / 2), QPointF(length - head, -head), QPointF(length, 0),
          QPointF(length - head, head), QPointF(length - head, head / 2)})
        arrow.lineTo(corner);
    arrow.closeSubpath();
    const QPointF seen = axes.column(axis).toPointF();
    // The scale applies before the rotation, so it shortens only the length: an axis seen at half
    // length gives an arrow of 50 pixels, as thick as ever.
    showFlat(arrow, QTransform().rotate(Plot::directionOf(seen)).scale(Plot::lengthOf(seen), 1));
}

namespace Plot
{

positionGismo3D::positionGismo3D(int frame, QObject *parent) : Gismo3D(frame, parent)
{
    constexpr int repeat_ms = 200;
    for (int axis = 0; axis < 3; ++axis)
        handles.push_back(new GismoArrow(axis, this));
    repeat.setSingleShot(true);
    repeat.setInterval(repeat_ms);
    connect(&repeat, &QTimer::timeout, this, &positionGismo3D::timedFakeMouseClick);
}

qreal positionGismo3D::axisCoordinate(const QPointF &point) const
{
    constexpr qreal at_the_viewer = 1e-4;
    const QPointF seen = axes.column(dragAxis).toPointF();
    const qreal square = QPointF::dotProduct(seen, seen);
    // For an axis seen as (0.5, 0), a point at (50, 0) and 100 pixels per metre, this gives 25 /
    // 0.25 / 100 = 1 metre. An axis that points almost at the viewer would blow the result up, so
    // it counts as 0.
    return square < at_the_viewer ? 0 : QPointF::dotProduct(point, seen) / square / plotScene()->viewScale();
}

void positionGismo3D::rememberPointer(const QPointF &point)
{
    // Kept in scene coordinates, so the distance shrinks as the gizmo follows its items.
    pointerInScene = scenePos() + QPointF(point.x(), -point.y()) / plotScene()->viewScale();
}

void positionGismo3D::beginDrag(int axis, const QPointF &point)
{
    if (!plotScene())
        return;
    dragging = true;
    dragAxis = axis;
    distance = 0;
    startCoordinate = axisCoordinate(point);
    rememberPointer(point);
    showReadout("0.0");
}

void positionGismo3D::dragTo(int axis, const QPointF &point)
{
    constexpr qreal steps_to_pointer = 40, at_rest = 0.005;
    if (!dragging || !plotScene())
        return;
    // 2 metres away makes a step of 0.05; the timer stops being restarted within 0.2 metres.
    const qreal step = (axisCoordinate(point) - startCoordinate) / steps_to_pointer;
    distance += step;
    showReadout(QString::number(distance, 'f', 2));
    const int frame = sentFrame();
    ++vis_edit_count;
    for (const uint32_t id : movedIds())
        vis_move_item(id, unitVector(axis) * float(step), true, false, frame);
    rememberPointer(point);
    if (std::fabs(step) > at_rest)
        repeat.start();
}

void positionGismo3D::timedFakeMouseClick()
{
    if (!plotScene())
        return;
    const QPointF pixels = (pointerInScene - scenePos()) * plotScene()->viewScale();
    dragTo(dragAxis, {pixels.x(), -pixels.y()});
}

void positionGismo3D::endDrag()
{
    // A timer that is still running then ends in dragTo without moving anything.
    dragging = false;
    Gismo3D::endDrag();
}

} // namespace Plot
