/*
 * Finds screens and grabs parts of them. Callers count in device pixels while Qt's grabWindow()
 * takes logical ones, so the conversion is done here.
 */
#include "media/src/capture/feeds/desktop.h"

#include "engine/foundation/host/desktop_session.h"

#include <QGuiApplication>
#include <QScreen>

namespace ScreenCapture
{

QScreen *screenAt(int index)
{
    // value() gives null for an index outside the list, such as the -1 of a bare feed.
    return QGuiApplication::screens().value(index);
}

// Grabs a part of one screen. Qt adds the screen's place on the desktop by itself.
static QPixmap grab_screen(QScreen *screen, const QRect &area)
{
    if (is_wayland_session())
        return {};
    const double ratio = screen->devicePixelRatio();
    // Rounds down: with a ratio of 1.5, 300 device pixels become 200.
    const auto logical = [ratio](int pixels) { return int(pixels / ratio); };
    QPixmap picture = screen->grabWindow(0, logical(area.left()), logical(area.top()), logical(area.width()),
                                         logical(area.height()));
    // From here on the picture's size means plain pixels, whatever the screen's ratio.
    picture.setDevicePixelRatio(1);
    return picture;
}

std::function<QPixmap(QScreen *, const QRect &)> grabDesktop = grab_screen;

QSize pixelSize(const QScreen *screen)
{
    return screen ? screen->size() * screen->devicePixelRatio() : QSize();
}

} // namespace ScreenCapture
