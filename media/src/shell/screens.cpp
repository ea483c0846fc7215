/*
 * Follows the screens that Qt reports and works out where windows belong on them. Screens coming,
 * going or changing their geometry all end in the one signal changed, so listeners needn't tell
 * them apart. The placement methods ask Qt for the current list at each call and keep no copy that
 * could grow stale. The last part fits one widget to the primary screen or to the whole virtual
 * desktop, depending on the stored spanned flag.
 */
#include "media/src/shell/screens.h"

#include "engine/foundation/host/logger.h"
#include "media/src/base/window_log.h"

#include <QGuiApplication>
#include <QScreen>
#include <cmath>

static void log_screen_count()
{
    const QList<QScreen *> screens = QGuiApplication::screens();
    if (Logger::isEnabled(LEVEL_INFO))
        log_printf(LEVEL_INFO, "Screen count changed: %d", screens.size());
    if (!Logger::isEnabled(LEVEL_DEBUG))
        return;
    for (const QScreen *screen : screens)
        log_printf(LEVEL_DEBUG, " Screen %s %c", qPrintable(screen->name()),
                   screen == QGuiApplication::primaryScreen() ? '*' : ' ');
}

Screens::Screens(QObject *parent) : QObject(parent)
{
    connect(qApp, &QGuiApplication::screenAdded, this, log_screen_count);
    connect(qApp, &QGuiApplication::screenRemoved, this, log_screen_count);
    connect(qApp, &QGuiApplication::screenAdded, this, &Screens::watch);
    connect(qApp, &QGuiApplication::screenAdded, this, &Screens::changed);
    connect(qApp, &QGuiApplication::screenRemoved, this, &Screens::changed);
    // The virtual geometry covers all the screens of one desktop, so watching a single screen is
    // enough. There may be no primary screen at all, hence the test.
    if (const QScreen *primary = QGuiApplication::primaryScreen()) {
        connect(primary, &QScreen::virtualGeometryChanged, this, [](const QRect &area) {
            log_windows("Virtual geometry changed: %d,%d %dx%d", area.left(), area.top(), area.width(),
                        area.height());
        });
    }
    // screenAdded tells of later screens only; those already present have to be watched from here.
    for (QScreen *screen : QGuiApplication::screens())
        watch(screen);
}

// Runs once per screen, from the constructor or from screenAdded. The lambdas hold a bare screen
// pointer, but the screen is also the sender, so Qt drops the connections when it is destroyed.
void Screens::watch(QScreen *screen)
{
    connect(screen, &QScreen::geometryChanged, this, [screen](const QRect &area) {
        log_windows("%s geometry changed: %d,%d %dx%d", qPrintable(screen->name()), area.left(), area.top(),
                    area.width(), area.height());
    });
    connect(screen, &QScreen::geometryChanged, this, &Screens::changed);
    connect(screen, &QScreen::physicalSizeChanged, this, [screen](const QSizeF &size) {
        log_windows("%s phys size changed: %fx%f", qPrintable(screen->name()), size.width(), size.height());
    });
}

// ---- Where windows go ------------------------------------------------------------------------------------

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
    // QRect's right() is left + width - 1, so a screen 1920 wide at 0 has its centre at 1919 / 2 =
    // 959.
    const int dx = (area.left() + area.right()) / 2 - point.x();
    const int dy = (area.top() + area.bottom()) / 2 - point.y();
    return int(std::hypot(dx, dy));
}

// Keeps a remembered window position if its top left corner still lies on some screen, and
// otherwise moves the window without changing its size. Only that corner counts: the rest may hang
// over the edge.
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
    // With one screen of 1920x1080 at 0,0, a window remembered at 3000,200 lands at 100,100.
    // Without any screen, nearest is still 0,0 and the result is the same.
    return QRect(nearest + QPoint(100, 100), rect.size());
}

QScreen *Screens::screenForRect(const QRect &rect)
{
    const QList<QScreen *> screens = QGuiApplication::screens();
    const QPoint centre((rect.left() + rect.right()) / 2, (rect.top() + rect.bottom()) / 2);
    for (QScreen *screen : screens) {
        if (screen->geometry().contains(centre))
            return screen;
    }
    // A centre that lies on no screen gives the first one; value() returns null for an empty list
    // instead of failing.
    return screens.value(0);
}

ScreenAreas Screens::areas()
{
    ScreenAreas areas;
    for (const QScreen *screen : QGuiApplication::screens()) // the primary one comes first
        areas.append({screen->name(), screen->geometry()});
    return areas;
}

QPoint Screens::centredPosition(const QScreen *screen, const QRect &rect)
{
    if (!screen)
        return {};
    const QRect area = screen->geometry();
    // Only the size of rect matters, not its position. A 600x440 rect on a 1920x1080 screen at 0,0
    // goes to 959 - 299 = 660 and 539 - 219 = 320.
    return {(area.left() + area.right()) / 2 - (rect.right() - rect.left()) / 2,
            (area.top() + area.bottom()) / 2 - (rect.bottom() - rect.top()) / 2};
}

// ---- The window that covers a screen ---------------------------------------------------------------------

void Screens::setWidgetSize()
{
    const QScreen *screen = QGuiApplication::primaryScreen();
    // The widget may not be set yet. setSpanned() then just stores its flag, which applies at the
    // next call that finds a widget.
    if (!widget || !screen)
        return;
    const QRect area = spanned ? screen->virtualGeometry() : screen->geometry();
    log_windows("Screens::setWidgetSize: %d,%d %dx%d", area.left(), area.top(), area.width(), area.height());
    widget->move(area.topLeft());
    widget->resize(area.size());
}

void Screens::setSpanned(bool on)
{
    log_windows("Screens::setSpanned(%d)", on);
    // Stored before the call below, which reads the flag to choose between one screen and the
    // whole desktop.
    spanned = on;
    setWidgetSize();
}

void Screens::setVideoMode(const TimingMode &mode)
{
    log_windows("Screens::setVideoMode %dx%d@%d", mode.width, mode.height, mode.rate);
}
