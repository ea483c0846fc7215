#include "media/src/shell/windows/all_desktops.h"

#include <X11/Xatom.h>
#include <X11/Xlib.h>

static long present_desktop(Display *display)
{
    const Atom name = XInternAtom(display, "_NET_CURRENT_DESKTOP", False);
    Atom type = None;
    int format = 0;
    unsigned long count = 0, rest = 0;
    unsigned char *data = nullptr;
    XGetWindowProperty(display, DefaultRootWindow(display), name, 0, 1, False, XA_CARDINAL, &type, &format,
                       &count, &rest, &data);
    const long desktop = format == 32 && count ? *reinterpret_cast<const long *>(data) : 0;
    if (data)
        XFree(data);
    return desktop;
}

void showOnAllDesktops(WId window, bool on)
{
    constexpr long ALL = 0xFFFFFFFF, BY_PROGRAM = 1;
    Display *display = XOpenDisplay(nullptr);
    if (!display)
        return;
    XEvent event{};
    event.xclient.type = ClientMessage;
    event.xclient.window = window;
    event.xclient.message_type = XInternAtom(display, "_NET_WM_DESKTOP", False);
    event.xclient.format = 32;
    event.xclient.data.l[0] = on ? ALL : present_desktop(display);
    event.xclient.data.l[1] = BY_PROGRAM;
    XSendEvent(display, DefaultRootWindow(display), False, SubstructureNotifyMask | SubstructureRedirectMask,
               &event);
    XCloseDisplay(display);
}
