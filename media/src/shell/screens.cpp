#include "media/src/shell/screens.h"

#include "engine/foundation/host/logger.h"

#include <QGuiApplication>
#include <QScreen>
#include <cmath>

QScreen *Screens::selectScreen()
{
    QScreen *primary = QGuiApplication::primaryScreen();
    const QList<QScreen *> screens = QGuiApplication::screens();
    const auto other =
        std::find_if(screens.begin(), screens.end(), [primary](QScreen *s) { return s != primary; });
    QScreen *screen = other == screens.end() ? primary : *other;
    if (!screen) {
        log_printf(LEVEL_FATAL, "Couldn't find a screen!");
        return nullptr;
    }
    if (Logger::isEnabled(LEVEL_INFO)) {
        const QRect area = screen->geometry();
        log_printf(LEVEL_INFO, "Found %d screens: using screen %s: geometry: (%d,%d) %dx%d", screens.size(),
                   qPrintable(screen->name()), area.left(), area.top(), area.width(), area.height());
    }
    return screen;
}

static int distance_to_centre(const QPoint &point, const QRect &area)
{
    const int dx = (area.left() + area.right()) / 2 - point.x();
    const int dy = (area.top() + area.bottom()) / 2 - point.y();
    return int(std::hypot(dx, dy));
}

QRect Screens::placeWindowRect(const QRect &rect, bool useDefault)
{
    if (useDefault) {
        const QScreen *screen = selectScreen();
        const QPoint corner = screen ? screen->geometry().topLeft() : QPoint();
        return QRect(corner + QPoint(20, 30), QSize(600, 440));
    }
    QPoint nearest;
    int least = INT_MAX;
    for (const QScreen *screen : QGuiApplication::screens()) {
        const QRect area = screen->availableGeometry();
        if (area.contains(rect.topLeft()))
            return rect;
        const int distance = distance_to_centre(rect.topLeft(), area);
        if (distance < least) {
            least = distance;
            nearest = area.topLeft();
        }
    }
    return QRect(nearest + QPoint(100, 100), rect.size());
}
