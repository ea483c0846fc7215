/*
 * Draws the frame of the area and its handles, and turns drags on them into requests to change it.
 * A drag moves nothing here: it goes to the scene's adjustArea, and the items follow once the
 * scene lays them out anew. One table, looked up by index, decides both where a handle sits and
 * which edges it drags.
 */
#include "media/src/capture/windows/screen_geometry_handle.h"

#include "media/src/capture/windows/screen_geometry_scene.h"

#include <QGraphicsSceneMouseEvent>

namespace
{
struct MovedEdges {
    bool left, top, right, bottom;
};
// The rows follow the index. Row 0 moves all four edges, so dragging the frame shifts the area
// without resizing it.
constexpr MovedEdges MOVED_EDGES[ScreenGeometryHandle::COUNT] = {
    {1, 1, 1, 1}, {1, 1, 0, 0}, {0, 1, 0, 0}, {0, 1, 1, 0}, {0, 0, 1, 0},
    {0, 0, 1, 1}, {0, 0, 0, 1}, {1, 0, 0, 1}, {1, 0, 0, 0},
};
} // namespace

ScreenGeometryHandle::ScreenGeometryHandle(int index, QGraphicsItem *frame)
    : QGraphicsRectItem(frame), index(index),
      normalPen(index ? QColor(200, 0, 0) : QColor(Qt::white), 0, index ? Qt::SolidLine : Qt::DashLine),
      hoverPen(index ? QColor(255, 64, 64) : QColor(Qt::white), 0)
{
    setPen(normalPen);
    setZValue(index ? 1 : 0);
    setAcceptedMouseButtons(Qt::LeftButton);
    setAcceptHoverEvents(true);
}

void ScreenGeometryHandle::place(const QSizeF &area, qreal size)
{
    // Centres a corner handle on its corner: with size 6 and width 100, x is -3 on the left and 97
    // on the right.
    const qreal offset = -size / 2;
    const auto along = [offset](bool atStart, bool atEnd, qreal length) {
        return offset + (atStart ? 0 : atEnd ? length : (length + offset) / 2);
    };
    const MovedEdges &edges = MOVED_EDGES[index];
    setRect(0, 0, size, size);
    setPos(along(edges.left, edges.right, area.width()), along(edges.top, edges.bottom, area.height()));
}

void ScreenGeometryHandle::hoverEnterEvent(QGraphicsSceneHoverEvent *)
{
    setPen(hoverPen);
}

void ScreenGeometryHandle::hoverLeaveEvent(QGraphicsSceneHoverEvent *)
{
    setPen(normalPen);
}

void ScreenGeometryHandle::mousePressEvent(QGraphicsSceneMouseEvent *event)
{
    // Only the item that accepts the press receives the moves that follow.
    event->accept();
}

void ScreenGeometryHandle::mouseMoveEvent(QGraphicsSceneMouseEvent *event)
{
    if (event->buttons() != Qt::LeftButton)
        return;
    // The move is counted between whole pixels, so that lost fractions don't leave the handle behind the
    // pointer.
    const QPoint move = event->scenePos().toPoint() - event->lastScenePos().toPoint();
    const MovedEdges &edges = MOVED_EDGES[index];
    // A drag by (5, -3) gives (5, -3, 0, 0) from the top left handle. The cast needs the item to
    // be in a ScreenGeometryScene.
    static_cast<ScreenGeometryScene *>(scene())->adjustArea(edges.left * move.x(), edges.top * move.y(),
                                                            edges.right * move.x(), edges.bottom * move.y());
}
