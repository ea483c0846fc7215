#pragma once
// Three arrows that move the selection along an axis. They work like a joystick: the items keep creeping
// towards the pointer for as long as it is held away from where it took the arrow.

#include <QTimer>

#include "sceniva/plot/gismos/gismo_3d.h"

class GismoArrow : public GismoHandle
{
public:
    GismoArrow(int axis, Plot::Gismo3D *gismo);
    void orient(const QMatrix4x4 &axes) override;
};

namespace Plot
{

class positionGismo3D : public Gismo3D
{
    Q_OBJECT

public:
    positionGismo3D(int frame, QObject *parent);

    void beginDrag(int axis, const QPointF &point) override;
    void dragTo(int axis, const QPointF &point) override;
    void endDrag() override;

public slots:
    void timedFakeMouseClick(); // one more step towards a pointer that is held still

private:
    qreal axisCoordinate(const QPointF &point) const; // metres along the dragged axis
    void rememberPointer(const QPointF &point);

    bool dragging = false;
    int dragAxis = 0;
    qreal startCoordinate = 0, distance = 0;
    QPointF pointerInScene;
    QTimer repeat;
};

} // namespace Plot
