/*
 * Gives a handle its drawn form and a larger area to grab, and turns Qt's attempts to move it into
 * calls of dragged(). itemChange() passes on the distance and refuses the move, so the handle
 * stays until its owner calls place().
 */
#include "sceniva/plot/helpers/drag_handle.h"

#include "sceniva/plot/geometry.h"

using namespace Plot;

static constexpr qreal FINGER_MARGIN = 30;

DragHandle::DragHandle(const QColor &colour, QGraphicsItem *parent) : QGraphicsPathItem(parent)
{
    setFlags(ItemIgnoresTransformations | ItemIsMovable | ItemSendsGeometryChanges);
    setPen(QPen(colour, 1)); // it is drawn in pixels
}

void DragHandle::setKnob(bool round)
{
    QPainterPath form;
    if (round)
        form.addEllipse(centredRect(KNOB, KNOB));
    else
        form.addRect(centredRect(KNOB, KNOB));
    setPath(form);
    // A square of 75 pixels round a knob of 15.
    reach = centredRect(KNOB + 2 * FINGER_MARGIN, KNOB + 2 * FINGER_MARGIN);
}

void DragHandle::setArm(qreal length)
{
    QPainterPath arm;
    arm.lineTo(0, length - KNOB / 2);
    arm.addEllipse({0, length}, KNOB / 2, KNOB / 2);
    arm.addEllipse({0, length}, KNOB / 3, KNOB / 3);
    setPath(arm);
    knob = {0, length};
    const qreal aside = KNOB / 2 + FINGER_MARGIN;
    // Starts beyond the centre, which leaves that free for a knob there. An arm of 60 catches y
    // from 7.5 to 135.
    reach = QRectF(QPointF(-aside, KNOB / 2), QPointF(aside, length + 2 * aside));
}

QPainterPath DragHandle::shape() const
{
    QPainterPath path;
    path.addRect(reach);
    return path;
}

bool DragHandle::isOnKnob(const QPointF &point) const
{
    return lengthOf(point - knob) <= KNOB / 2;
}

void DragHandle::place(const QPointF &position, qreal degrees)
{
    // With the flag on, itemChange() would refuse this position and report it as a drag.
    setFlag(ItemSendsGeometryChanges, false);
    setPos(position);
    setRotation(degrees);
    setFlag(ItemSendsGeometryChanges);
}

QVariant DragHandle::itemChange(GraphicsItemChange change, const QVariant &value)
{
    if (change != ItemPositionChange)
        return QGraphicsPathItem::itemChange(change, value);
    if (parentItem())
        dragged(value.toPointF() - pos());
    return pos();
}

qreal draggedArmRotation(qreal startRotation, qreal length, const QPointF &pixels)
{
    // An unturned arm points along y, which is direction 90, hence the subtraction.
    return directionOf(QTransform().rotate(startRotation).map(QPointF(0, length)) + pixels) - 90;
}
