/*
 * Draws a desktop rectangle on a small scale and turns mouse actions on the drawing back into
 * desktop pixels. The setters for the window and its anchors store their value and apply the
 * anchors, and windowRectChanged follows only if that moved the window. Dragging and the wheel
 * change windowRect themselves and report it by windowRectMoved, so a listener can tell the two
 * causes apart. A new screen rectangle is only painted at first: anchors use it at the next of
 * those setters.
 */
#include "media/src/shell/windows/screen_layout_widget.h"

#include "engine/foundation/host/logger.h"

#include <QMouseEvent>
#include <QPainter>
#include <QWheelEvent>
#include <cmath>

static void log_signal(const char *cause, const char *signal, const QRect &rect)
{
    if (Logger::isEnabled(LEVEL_DEBUG))
        log_printf(LEVEL_DEBUG, "%s - Emitting %s(%dx%d %d,%d)", cause, signal, rect.width(), rect.height(),
                   rect.left(), rect.top());
}

ScreenLayoutWidget::ScreenLayoutWidget(QWidget *parent)
    : QWidget(parent), image(":img/Vendrel_200x58_green.png")
{
}

void ScreenLayoutWidget::setScreenRect(const QRect &boundary)
{
    screenRect = boundary;
    update();
}

void ScreenLayoutWidget::setImage(const QImage &picture)
{
    image = picture;
    update();
}

void ScreenLayoutWidget::setWindowRect(const QRect &rect)
{
    windowRect = rect;
    if (Logger::isEnabled(LEVEL_DEBUG))
        log_printf(LEVEL_DEBUG, "windowRect: %dx%d %d,%d", rect.width(), rect.height(), rect.left(),
                   rect.top());
    followAnchors("windowRect");
}

void ScreenLayoutWidget::setHorizontalAnchor(int anchor)
{
    horizontalAnchor = anchor;
    followAnchors("horizontalAnchor");
}

void ScreenLayoutWidget::setVerticalAnchor(int anchor)
{
    verticalAnchor = anchor;
    followAnchors("verticalAnchor");
}

void ScreenLayoutWidget::clearAnchors()
{
    noHorizontalAnchor();
    noVerticalAnchor();
}

void ScreenLayoutWidget::followAnchors(const char *cause)
{
    update();
    if (!applyAnchors())
        return;
    log_signal(cause, "windowRectChanged", windowRect);
    emit windowRectChanged(windowRect);
}

void ScreenLayoutWidget::tellMove(const char *cause)
{
    update();
    log_signal(cause, "windowRectMoved", windowRect);
    emit windowRectMoved(windowRect);
}

bool ScreenLayoutWidget::applyAnchors()
{
    const QRect before = windowRect;
    const QSize room = screenRect.size() - windowRect.size();
    // Left, Centre and Right are 0, 1 and 2, and so take none, half or all of the spare room. On a
    // screen 1920 wide from 0, a window of 800 leaves 1120 and starts at 0, 560 or 1120. Other
    // values match no case and leave the window alone.
    switch (horizontalAnchor) {
    case Left:
    case Centre:
    case Right:
        windowRect.moveLeft(screenRect.left() + room.width() * horizontalAnchor / 2);
    }
    switch (verticalAnchor) {
    case Top:
    case Middle:
    case Bottom:
        windowRect.moveTop(screenRect.top() + room.height() * (verticalAnchor - Top) / 2);
    }
    return windowRect != before;
}

// Moves the window into the screen, and tells whether that was needed. A window that is too large starts at
// the edge.
bool ScreenLayoutWidget::keepInside()
{
    const QRect before = windowRect;
    // QRect::right() is left + width - 1, hence the + 1 below. On a screen from 0 to 1919, a
    // window of 800 at 1500 ends at 2299 and is moved to 1919 - 800 + 1 = 1120.
    if (windowRect.left() < screenRect.left())
        windowRect.moveLeft(screenRect.left());
    else if (windowRect.right() > screenRect.right())
        windowRect.moveLeft(std::max(screenRect.left(), screenRect.right() - windowRect.width() + 1));
    if (windowRect.top() < screenRect.top())
        windowRect.moveTop(screenRect.top());
    else if (windowRect.bottom() > screenRect.bottom())
        windowRect.moveTop(std::max(screenRect.top(), screenRect.bottom() - windowRect.height() + 1));
    return windowRect != before;
}

// ---- The user --------------------------------------------------------------------------------------------

void ScreenLayoutWidget::mousePressEvent(QMouseEvent *event)
{
    // In pixels of the widget, so that a window drawn very small can still be caught.
    constexpr int reach = 10;
    if (!drawnRect().adjusted(-reach, -reach, reach, reach).contains(event->pos()))
        return;
    dragging = true;
    pressPos = event->pos();
    pressTopLeft = windowRect.topLeft();
    update();
}

void ScreenLayoutWidget::mouseMoveEvent(QMouseEvent *event)
{
    if (!dragging)
        return;
    // An anchor left in place would pull the window back at the next setter call.
    clearAnchors();
    // Measured from the press, not from the last event, so that rounding errors don't add up. In a
    // widget 200 wide, a screen of 1920 has a scale of 9.6, and 10 pixels of the mouse are 96 of
    // the desktop.
    const QPoint way = event->pos() - pressPos;
    windowRect.moveTopLeft(pressTopLeft + QPoint(qRound(way.x() * scaleX()), qRound(way.y() * scaleY())));
    tellMove("Move");
}

void ScreenLayoutWidget::mouseReleaseEvent(QMouseEvent *)
{
    if (!std::exchange(dragging, false))
        return;
    update();
    // A drag may lead out of the screen. The window is pulled back only here, and a second signal
    // follows only if it had to be.
    if (keepInside())
        tellMove("Release");
}

void ScreenLayoutWidget::wheelEvent(QWheelEvent *event)
{
    const int turn = event->angleDelta().y();
    if (!turn)
        return;
    // 800 becomes 880 or 720. Growth starts from at least 10, as 5 * 1.1 is cut to 5 again and
    // would never grow. The inner min keeps the lower bound from passing the limit, which
    // std::clamp requires.
    const auto resized = [turn](int length, int limit) {
        return std::clamp(int(length * (turn > 0 ? 1.1 : 0.9)), std::min(turn > 0 ? 10 : 1, limit), limit);
    };
    const QSize size(resized(windowRect.width(), screenRect.width()),
                     resized(windowRect.height(), screenRect.height()));
    const QPoint centre((windowRect.left() + windowRect.right()) / 2,
                        (windowRect.top() + windowRect.bottom()) / 2);
    // The window grows and shrinks about its centre, until keepInside() has to shift it.
    windowRect = QRect(centre - QPoint((size.width() - 1) / 2, (size.height() - 1) / 2), size);
    keepInside();
    tellMove("Wheel");
}

// ---- The picture -----------------------------------------------------------------------------------------

QRect ScreenLayoutWidget::drawnRect() const
{
    // An empty screen would give a scale of 0 to divide by.
    if (screenRect.isEmpty())
        return {};
    const QPointF corner = windowRect.topLeft() - screenRect.topLeft();
    const auto length = [](int pixels, qreal scale) { return std::max(1, int((pixels - 1) / scale)); };
    return {int(corner.x() / scaleX()), int(corner.y() / scaleY()), length(windowRect.width(), scaleX()),
            length(windowRect.height(), scaleY())};
}

void ScreenLayoutWidget::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    painter.fillRect(rect(), QColor(32, 32, 32));
    const QRect window = drawnRect();
    painter.drawImage(window, image);
    painter.setPen(dragging ? Qt::red : Qt::green);
    // A thin pen draws one pixel beyond the rectangle's width and height.
    painter.drawRect(window.adjusted(0, 0, -1, -1));
}
