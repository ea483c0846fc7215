// Works a plot's view as a user's mouse does. Places are points of the scene, in metres.
#pragma once

#include <QApplication>
#include <QGraphicsView>
#include <QMouseEvent>

// Keeps the pointer's pixel and the held button between calls, as each event has to report both.
// Events are sent, not posted, so the view has handled one when the call returns.
class PlotMouse
{
public:
    explicit PlotMouse(QGraphicsView &view) : view(view) {}

    void press(const QPointF &place, Qt::KeyboardModifiers keys = {})
    {
        moveTo(place);
        // Set before the event goes out: Qt counts the button among those held in its press, but
        // no longer in its release.
        held = Qt::LeftButton;
        send(QEvent::MouseButtonPress, Qt::LeftButton, keys);
    }

    // Mapped afresh each time, so it stays right if the view has scrolled or zoomed. The place is
    // rounded to a whole pixel.
    void moveTo(const QPointF &place) { moveBy(view.mapFromScene(place) - pixel); }

    void moveBy(const QPoint &pixels)
    {
        pixel += pixels;
        send(QEvent::MouseMove, Qt::NoButton);
    }

    void release()
    {
        held = Qt::NoButton;
        send(QEvent::MouseButtonRelease, Qt::LeftButton);
    }

    void click(const QPointF &place, Qt::KeyboardModifiers keys = {})
    {
        press(place, keys);
        moveBy({1, 1}); // no hand is quite still
        moveBy({-1, -1});
        release();
    }

    // From 0 to 10 in five steps the moves go to 2, 4, 6, 8 and 10. With no steps it is a press
    // and a release at the start.
    void drag(const QPointF &from, const QPointF &to, int steps = 5)
    {
        press(from);
        for (int step = 1; step <= steps; ++step)
            moveTo(from + (to - from) * step / steps);
        release();
    }

    QPointF place() const { return view.mapToScene(pixel); } // where the last whole pixel is

private:
    void send(QEvent::Type type, Qt::MouseButton button, Qt::KeyboardModifiers keys = {})
    {
        QMouseEvent event(type, pixel, pixel, view.viewport()->mapToGlobal(pixel), button, held, keys);
        QApplication::sendEvent(view.viewport(), &event);
    }

    QGraphicsView &view;
    // In the viewport's coordinates, beginning at its top left corner.
    QPoint pixel;
    Qt::MouseButton held = Qt::NoButton;
};
