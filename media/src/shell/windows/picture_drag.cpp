/*
 * Moves the window by the way the mouse has gone between two events, from a press to its release,
 * and lets the events pass on.
 */
#include "media/src/shell/windows/picture_drag.h"

#include <QMouseEvent>
#include <QWidget>
#include <utility>

PictureDrag::PictureDrag(QWidget *window) : QObject(window), window(window) {}

bool PictureDrag::eventFilter(QObject *, QEvent *event)
{
    if (event->type() == QEvent::MouseButtonPress) {
        last = static_cast<QMouseEvent *>(event)->globalPos();
        isDragging = !window->isFullScreen() && !window->isMaximized();
    } else if (event->type() == QEvent::MouseButtonRelease) {
        isDragging = false;
    } else if (event->type() == QEvent::MouseMove && isDragging) {
        const QPoint now = static_cast<QMouseEvent *>(event)->globalPos();
        // Global positions hold while the window moves. From 100,100 to 103,98, it goes 3 right
        // and 2 up.
        window->move(window->pos() + now - std::exchange(last, now));
    }
    return false;
}
