/*
 * Puts a window on all desktops, or back on one, by messages to the window manager over an X
 * connection that lasts for one call. To take it back, the desktop is read from the companion, or
 * else from the root window. The window manager decides whether to follow the requests.
 */
#include "media/src/shell/windows/all_desktops.h"

#include <X11/Xatom.h>
#include <X11/Xlib.h>
#include <algorithm>
#include <array>

constexpr long ALL = 0xFFFFFFFF;

static long desktop_in(Display *display, WId window, const char *property)
{
    Atom type = None;
    int format = 0;
    unsigned long count = 0, rest = 0;
    unsigned char *data = nullptr;
    // With format 32 Xlib hands out longs, even where a long has 64 bits.
    XGetWindowProperty(display, window, XInternAtom(display, property, False), 0, 1, False, XA_CARDINAL,
                       &type, &format, &count, &rest, &data);
    const long desktop = format == 32 && count ? *reinterpret_cast<const long *>(data) : ALL;
    if (data)
        XFree(data);
    // Keeps the low 32 bits, so that a sign-extended -1 equals ALL too.
    return desktop & ALL;
}

static long desktop_beside(Display *display, WId companion)
{
    const long desktop = companion ? desktop_in(display, companion, "_NET_WM_DESKTOP") : ALL;
    // A companion that is itself on all desktops names no single one, so the present desktop
    // counts.
    return desktop != ALL ? desktop : desktop_in(display, DefaultRootWindow(display), "_NET_CURRENT_DESKTOP");
}

static void ask_desktop(Display *display, WId window, const char *message, std::array<long, 4> values)
{
    XEvent event{};
    event.xclient.type = ClientMessage;
    event.xclient.window = window;
    event.xclient.message_type = XInternAtom(display, message, False);
    event.xclient.format = 32;
    std::ranges::copy(values, event.xclient.data.l);
    XSendEvent(display, DefaultRootWindow(display), False, SubstructureNotifyMask | SubstructureRedirectMask,
               &event);
}

void showOnAllDesktops(WId window, bool on, WId companion)
{
    constexpr long BY_PROGRAM = 1;
    Display *display = XOpenDisplay(nullptr);
    if (!display)
        return;
    ask_desktop(display, window, "_NET_WM_DESKTOP",
                {on ? ALL : desktop_beside(display, companion), BY_PROGRAM});
    // Else XFCE gives it the keyboard at each change, in place of the window that the operator works with.
    const long apart = long(XInternAtom(display, "_NET_WM_STATE_SKIP_PAGER", False));
    ask_desktop(display, window, "_NET_WM_STATE", {on, apart, 0, BY_PROGRAM});
    // Closing also sends the requests that are still in Xlib's buffer.
    XCloseDisplay(display);
}
