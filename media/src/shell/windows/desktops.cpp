/*
 * Reads and changes the state of windows through EWMH properties and messages, past Qt. Each
 * static method opens its own X connection for the length of the call, and does nothing, or gives
 * a state with both flags false, if there is none. The object itself only keeps whether KDE shows
 * the bare desktop, which arrives over D-Bus.
 */
#include "media/src/shell/windows/desktops.h"

#include <QGuiApplication>
#include <QtDBus/QDBusConnection>
#include <X11/Xatom.h>
#include <X11/Xlib.h>
#include <algorithm>
#include <array>
#include <vector>

namespace
{

constexpr long ALL = 0xFFFFFFFF, BY_PROGRAM = 1;

// Holds a connection for one scope. Test it with operator bool first: the other methods use the
// display without a check.
class X11
{
public:
    // On another platform than xcb, such as Wayland, no connection is opened, even if an X server
    // could be reached.
    X11() : display(QGuiApplication::platformName() == "xcb" ? XOpenDisplay(nullptr) : nullptr) {}
    ~X11()
    {
        if (display)
            XCloseDisplay(display);
    }
    // A copy would close the same display a second time.
    X11(const X11 &) = delete;
    explicit operator bool() const { return display; }

    long atom(const char *name) const { return long(XInternAtom(display, name, False)); }

    std::vector<long> property(WId window, const char *name, Atom type) const
    {
        // Counted in 32-bit units; a longer list is cut off here.
        constexpr long most = 64;
        Atom found = None;
        int format = 0;
        unsigned long count = 0, rest = 0;
        unsigned char *data = nullptr;
        XGetWindowProperty(display, window, Atom(atom(name)), 0, most, False, type, &found, &format, &count,
                           &rest, &data);
        std::vector<long> values;
        if (data && format == 32)
            values.assign(reinterpret_cast<long *>(data), reinterpret_cast<long *>(data) + count);
        if (data)
            XFree(data);
        // Empty if the window lacks the property or has it with another type.
        return values;
    }

    bool hasState(WId window, const char *state) const
    {
        const std::vector<long> states = property(window, "_NET_WM_STATE", XA_ATOM);
        return std::find(states.begin(), states.end(), atom(state)) != states.end();
    }

    long workspace(WId window, const char *name) const
    {
        const std::vector<long> numbers = property(window, name, XA_CARDINAL);
        // The mask makes a sign-extended -1 equal to ALL. A missing property gives ALL too, so
        // callers can't tell the two apart.
        return numbers.empty() ? ALL : numbers[0] & ALL;
    }

    void ask(WId window, const char *message, std::array<long, 4> values) const
    {
        XEvent event{};
        event.xclient.type = ClientMessage;
        event.xclient.window = window;
        event.xclient.message_type = Atom(atom(message));
        event.xclient.format = 32;
        std::ranges::copy(values, event.xclient.data.l);
        // EWMH wants such requests sent to the root window with these two masks, which is where
        // the window manager listens.
        XSendEvent(display, root(), False, SubstructureNotifyMask | SubstructureRedirectMask, &event);
    }

    WId root() const { return DefaultRootWindow(display); }

    Display *const display;
};

} // namespace

Desktops::Desktops(QObject *parent) : QObject(parent)
{
    if (!qEnvironmentVariableIsEmpty("KDE_FULL_SESSION"))
        QDBusConnection::sessionBus().connect({}, "/KWin", "org.kde.KWin", "showingDesktopChanged", this,
                                              SLOT(setDeskShown(bool)));
}

void Desktops::setDeskShown(bool shown)
{
    deskShown = shown;
    emit deskShownChanged();
}

Desktops::Window Desktops::look(WId window)
{
    const X11 x11;
    if (!x11)
        return {};
    // SKIP_PAGER marks windows that this program has put on all workspaces; others were put there by the
    // user.
    const bool isMarked = x11.hasState(window, "_NET_WM_STATE_SKIP_PAGER");
    return {x11.hasState(window, "_NET_WM_STATE_HIDDEN"),
            isMarked && x11.workspace(window, "_NET_WM_DESKTOP") == ALL};
}

void Desktops::bringBack(WId window)
{
    // Its destructor closes the display at the end of the method, and that sends the request still
    // in the buffer.
    const X11 x11;
    if (!x11)
        return;
    // GNOME only brings back a window that becomes active.
    if (qgetenv("XDG_CURRENT_DESKTOP").contains("GNOME"))
        x11.ask(window, "_NET_ACTIVE_WINDOW", {BY_PROGRAM});
    else
        XMapWindow(x11.display, window);
}

void Desktops::showOnAllWorkspaces(WId window, bool on, WId companion)
{
    const X11 x11;
    if (!x11)
        return;
    long workspace = ALL;
    if (!on && companion)
        workspace = x11.workspace(companion, "_NET_WM_DESKTOP");
    // Reached without a companion, or when the companion has no workspace of its own because it is
    // on all of them.
    if (!on && workspace == ALL)
        workspace = x11.workspace(x11.root(), "_NET_CURRENT_DESKTOP");
    x11.ask(window, "_NET_WM_DESKTOP", {workspace, BY_PROGRAM});
    // SKIP_PAGER keeps XFCE from giving the output the keyboard at each change of workspace, in place of the
    // window that the operator works with.
    x11.ask(window, "_NET_WM_STATE", {on, x11.atom("_NET_WM_STATE_SKIP_PAGER"), 0, BY_PROGRAM});
}
