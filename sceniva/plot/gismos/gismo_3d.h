#pragma once
// What the two gizmos with three axes share. The axes are those of the stage, of the last target, or of the
// item that carries that target. Here x runs to the right, y up the screen and z towards the viewer; handles
// are in pixels.

#include <QMatrix4x4>
#include <QPen>

#include "sceniva/plot/gismos/gismo.h"

class RenderObject;

namespace Plot
{
class Gismo3D;
}

// A handle in the colour of its axis, which passes drags on to its gizmo.
class GismoHandle : public QGraphicsPathItem
{
public:
    const int axis;            // 0 x, 1 y, 2 z
    const QVector3D direction; // in which it lies from the middle: tells which handle is on top

    GismoHandle(int axis, const QVector3D &direction, Plot::Gismo3D *gismo);
    virtual void orient(const QMatrix4x4 &axes) = 0;
    void setLit(bool lit);

protected:
    void showFlat(const QPainterPath &flat, const QTransform &transform); // both with y up
    void hoverEnterEvent(QGraphicsSceneHoverEvent *) override;
    void hoverLeaveEvent(QGraphicsSceneHoverEvent *) override;
    void mousePressEvent(QGraphicsSceneMouseEvent *event) override;
    void mouseMoveEvent(QGraphicsSceneMouseEvent *event) override;
    void mouseReleaseEvent(QGraphicsSceneMouseEvent *) override;

private:
    Plot::Gismo3D *const gismo;
};

namespace Plot
{

class Gismo3D : public Gismo
{
    Q_OBJECT

public:
    void updateFromScene() override;
    void lightAxis(int axis, bool lit);
    QString readoutText() const; // empty between drags

    // Points are pixels from the gizmo's middle.
    virtual void beginDrag(int axis, const QPointF &point) = 0;
    virtual void dragTo(int axis, const QPointF &point) = 0;
    virtual void endDrag();

public slots:
    void setTransformMode(int frame); // an ItemFrame

protected:
    Gismo3D(int frame, QObject *parent);

    // The targets' ids. Of a carrier and an item on it only one is in the list, or the item would move twice.
    std::vector<uint32_t> movedIds() const;
    int sentFrame() const;
    void showReadout(const QString &text);

    std::vector<GismoHandle *> handles;
    QMatrix4x4 axes; // its columns are the gizmo's x, y and z as directions on the screen
    bool followTarget = true;

private:
    std::vector<PlotObjectSymbol *> moveList() const;
    const RenderObject *lastItem() const;
    QMatrix4x4 axesInRoom() const;
    void setAxes(const QMatrix4x4 &axes);

    int frame;
    QGraphicsSimpleTextItem *readout = nullptr;
};

} // namespace Plot
