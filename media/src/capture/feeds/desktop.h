// The pictures of the machine's screens.
#pragma once

#include <QPixmap>
#include <functional>

class QScreen;

namespace ScreenCapture
{

QScreen *screenAt(int index); // null when there is none

// Grabs a part of a screen. `area` is in device pixels from the screen's top left corner. Null when the
// system gives no picture, as Wayland does. Tests replace this function.
extern std::function<QPixmap(QScreen *screen, const QRect &area)> grabDesktop;

QSize pixelSize(const QScreen *screen); // in device pixels; invalid without a screen

} // namespace ScreenCapture
