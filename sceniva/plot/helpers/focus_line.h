#pragma once
// The point or line that the selected heads are focused on. Dragging its handles changes Vis::FocusLineData,
// and it is drawn anew when that tells of the change. While one lives, the data stay active.

#include <array>

#include <QGraphicsLineItem>
#include <QObject>
#include <QVector3D>

#include "sceniva/plot/helpers/drag_handle.h"

class PlotProjection;

namespace Plot
{
class FocusLine;
}

class FocusLineHandle : public DragHandle
{
public:
    enum Kind { FIRST_END, SECOND_END, POSITION, ROTATION };

    FocusLineHandle(Kind kind, Plot::FocusLine *line);
    const Kind kind;

protected:
    void mousePressEvent(QGraphicsSceneMouseEvent *event) override;
    void dragged(const QPointF &delta) override;

private:
    Plot::FocusLine *const line;
};

namespace Plot
{

class FocusLine : public QObject, public QGraphicsLineItem
{
    Q_OBJECT

public:
    explicit FocusLine(QObject *parent = nullptr);
    ~FocusLine() override;

    int type() const override { return TYPE_FOCUS_LINE; }
    void applyProjection(const PlotProjection &projection);
    void beginTurn();
    void moveHandle(FocusLineHandle::Kind kind, const QPointF &delta);

public slots:
    void updatePos();
    void updateIsLine(bool isLine); // a point has only the first handle
    void updateActive(bool active);

private:
    void turn(const PlotProjection &projection, const QPointF &pixels);

    std::array<FocusLineHandle *, 4> handles{}; // by kind
    qreal rotationAtPress = 0;
    QVector3D end1AtPress, end2AtPress;
};

} // namespace Plot
