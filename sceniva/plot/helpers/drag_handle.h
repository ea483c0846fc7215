#pragma once
// A grip that keeps its size at any zoom. It never moves by itself: a drag goes to its owner, who decides
// where the grip then belongs.

#include <QGraphicsPathItem>

#include "sceniva/plot/vocabulary.h"

class DragHandle : public QGraphicsPathItem
{
public:
    static constexpr qreal KNOB = 15; // pixels across

    DragHandle(const QColor &colour, QGraphicsItem *parent);

    int type() const override { return Plot::TYPE_LABEL_OR_HANDLE; }
    QRectF boundingRect() const override { return reach; }
    QPainterPath shape() const override;
    void place(const QPointF &position, qreal degrees = 0); // which doesn't count as a drag
    bool isOnKnob(const QPointF &point) const;              // its drawn part, without the reach round it

protected:
    void setKnob(bool round);
    void setArm(qreal length); // along its y axis, with a knob that far out
    // From where it stands to where the pointer wants it, in the plot.
    virtual void dragged(const QPointF &delta) = 0;
    QVariant itemChange(GraphicsItemChange change, const QVariant &value) override;

private:
    QRectF reach; // what catches the pointer: more than it shows, for fingers
    QPointF knob;
};

// Where the knob of an arm is after a drag, as the rotation that would put it there.
qreal draggedArmRotation(qreal startRotation, qreal length, const QPointF &pixels);
