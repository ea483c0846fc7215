#include "engine/foundation/host/desktop_session.h"

#include <QtGlobal>

void prefer_x11()
{
    if (!qEnvironmentVariableIsEmpty("DISPLAY") && qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM"))
        qputenv("QT_QPA_PLATFORM", "xcb");
}

bool is_wayland_session()
{
    return !qEnvironmentVariableIsEmpty("WAYLAND_DISPLAY");
}
