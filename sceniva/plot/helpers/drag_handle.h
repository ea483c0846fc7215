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
    void place(const QPointF &position, qreal degrees = 0); // places the handle without a call of dragged()
    bool isOnKnob(const QPointF &point) const; // `point` is on the drawn part, which is smaller than `reach`

protected:
    void setKnob(bool round);
    void setArm(qreal length); // along its y axis, with a knob that far out
    // The pointer has pulled the handle. `delta` is the way from the handle to the pointer, in the plot.
    virtual void dragged(const QPointF &delta) = 0;
    QVariant itemChange(GraphicsItemChange change, const QVariant &value) override;

private:
    QRectF reach; // catches the pointer: larger than the drawn part, for fingers
    QPointF knob;
};

// Where the knob of an arm is after a drag, as the rotation that would put it there.
qreal draggedArmRotation(qreal startRotation, qreal length, const QPointF &pixels);
