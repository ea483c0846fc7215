/*
 * Steers Qt's platform and dialogs by environment variables, where an empty one counts as unset.
 */
#include "engine/foundation/host/desktop_session.h"

#include <QCoreApplication>

void prefer_x11()
{
    if (!qEnvironmentVariableIsEmpty("DISPLAY") && qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM"))
        qputenv("QT_QPA_PLATFORM", "xcb");
}

void avoid_gtk_dialogs()
{
    const QByteArray desktop = qgetenv("XDG_CURRENT_DESKTOP").toUpper();
    // The variable can hold a list such as "ubuntu:GNOME", so a part of it is enough.
    const bool hasOthers = desktop.contains("KDE") || desktop.contains("LXQT");
    QCoreApplication::setAttribute(Qt::AA_DontUseNativeDialogs, !hasOthers);
}

bool is_wayland_session()
{
    return !qEnvironmentVariableIsEmpty("WAYLAND_DISPLAY");
}
