#pragma once
// Three rings that turn the selection about an axis, freely or in steps.

#include "sceniva/plot/gismos/gismo_3d.h"

// A quarter of a ring: quarters are stacked one by one, so that the rings seem to pass through one another.
class GismoRing : public GismoHandle
{
public:
    GismoRing(int axis, int quarter, Plot::Gismo3D *gismo);
    void setTick(float degrees); // between its notches, 0 = none
    void orient(const QMatrix4x4 &axes) override;

private:
    const int quarter;
    QPainterPath flat;
};

namespace Plot
{

class rotationGismo3D : public Gismo3D
{
    Q_OBJECT

public:
    rotationGismo3D(int frame, QObject *parent, float tick);

    void beginDrag(int axis, const QPointF &point) override;
    void dragTo(int axis, const QPointF &point) override;
    void endDrag() override;

public slots:
    void setTick(float degrees); // 0 = no steps

private:
    qreal angleAt(int axis, const QPointF &point) const;

    float tick = 0;
    QMatrix4x4 axesAtPress;
    qreal startAngle = 0, turned = 0;
};

} // namespace Plot
