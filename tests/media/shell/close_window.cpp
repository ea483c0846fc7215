/*
 * Finds the visible top-level windows of a process through X11 and sends each a request to close.
 * The process is recognised by the number its windows carry as a property, and the return value
 * tells whether at least one was asked. The request is a message and not a kill, so the program
 * may still answer it in its own way, and a caller can try again while the result is false.
 */
#include "tests/media/shell/close_window.h"

#include <X11/Xatom.h>
#include <X11/Xlib.h>

static bool belongs_to(Display *display, Window window, long pid)
{
    Atom type;
    int format;
    // Count and value start empty because a failed call may leave them untouched; the number is
    // then not read.
    unsigned long count = 0, rest;
    unsigned char *value = nullptr;
    XGetWindowProperty(display, window, XInternAtom(display, "_NET_WM_PID", False), 0, 1, False, XA_CARDINAL,
                       &type, &format, &count, &rest, &value);
    // Xlib delivers 32-bit properties as an array of long, also where long has 64 bits.
    const bool same = count && *reinterpret_cast<const long *>(value) == pid;
    if (value)
        XFree(value);
    return same;
}

static bool is_shown(Display *display, Window window)
{
    XWindowAttributes attributes;
    return XGetWindowAttributes(display, window, &attributes) && attributes.map_state == IsViewable;
}

static void ask_to_close(Display *display, Window window)
{
    XEvent event = {};
    event.xclient.type = ClientMessage;
    event.xclient.window = window;
    event.xclient.message_type = XInternAtom(display, "WM_PROTOCOLS", False);
    event.xclient.format = 32;
    event.xclient.data.l[0] = long(XInternAtom(display, "WM_DELETE_WINDOW", False));
    // Without an event mask the message goes to the client that created the window.
    XSendEvent(display, window, False, NoEventMask, &event);
}

bool close_windows_of(long pid)
{
    Display *display = XOpenDisplay(nullptr);
    if (!display)
        return false;
    // A window of another test may go at any time.
    XSetErrorHandler([](Display *, XErrorEvent *) { return 0; });
    Window root, parent, *windows = nullptr;
    unsigned count = 0;
    // Looks at direct children of the root only, so a window counts as long as no window manager
    // has put it into a frame.
    XQueryTree(display, DefaultRootWindow(display), &root, &parent, &windows, &count);
    bool found = false;
    for (unsigned i = 0; i < count; ++i)
        if (belongs_to(display, windows[i], pid) && is_shown(display, windows[i])) {
            ask_to_close(display, windows[i]);
            found = true;
        }
    if (windows)
        XFree(windows);
    // Closing the connection also sends the requests still waiting in its buffer.
    XCloseDisplay(display);
    return found;
}
