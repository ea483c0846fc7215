// The frame of the capture area in the chooser, or one of its eight handles.
#pragma once

#include <QGraphicsRectItem>
#include <QPen>

class ScreenGeometryHandle : public QGraphicsRectItem
{
public:
    static constexpr int COUNT = 9;

    // 0 is the frame; 1 to 8 go clockwise from the top left corner.
    explicit ScreenGeometryHandle(int index, QGraphicsItem *frame = nullptr);

    void place(const QSizeF &area, qreal size); // a handle, on its frame

protected:
    void hoverEnterEvent(QGraphicsSceneHoverEvent *event) override;
    void hoverLeaveEvent(QGraphicsSceneHoverEvent *event) override;
    void mousePressEvent(QGraphicsSceneMouseEvent *event) override;
    void mouseMoveEvent(QGraphicsSceneMouseEvent *event) override;

private:
    const int index;
    const QPen normalPen;
    const QPen hoverPen;
};
