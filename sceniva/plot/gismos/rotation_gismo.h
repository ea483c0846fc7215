#pragma once
// The usual gizmo: a knob that drags the selection, and an arm that turns each selected symbol in the plot.

#include "sceniva/plot/gismos/gismo.h"
#include "sceniva/plot/helpers/drag_handle.h"

namespace Plot
{
class RotationGismo;
}

// The centre needs no code: Qt drags the selected items along with any movable item.
class RotationGismoHandle : public DragHandle
{
public:
    enum Kind { CENTRE, ARM };

    RotationGismoHandle(Kind kind, Plot::RotationGismo *gismo);

protected:
    void mousePressEvent(QGraphicsSceneMouseEvent *event) override;
    void mouseReleaseEvent(QGraphicsSceneMouseEvent *event) override;
    void dragged(const QPointF &delta) override;

private:
    const Kind kind;
    Plot::RotationGismo *const gismo;
};

namespace Plot
{

class RotationGismo : public Gismo
{
    Q_OBJECT

public:
    explicit RotationGismo(QObject *parent);

    int type() const override { return TYPE_ROTATION_GISMO; }
    void updateFromScene() override { updatePos(); }

    void beginTurn();
    void turnBy(const QPointF &delta); // the whole drag so far. All targets get the arm's angle
    void endTurn();

public slots:
    void updatePos();

protected:
    void targetLeft(PlotObjectSymbol &symbol) override;

private:
    RotationGismoHandle *const arm;
    qreal startAngle = 0;
    bool turning = false;
};

} // namespace Plot
