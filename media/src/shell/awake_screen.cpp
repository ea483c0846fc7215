#include "media/src/shell/awake_screen.h"

#include <QtDBus/QDBusConnection>
#include <QtDBus/QDBusConnectionInterface>
#include <QtDBus/QDBusMessage>

#include <X11/Xlib.h>
#include <X11/extensions/scrnsaver.h>

namespace
{

// Suspends the display's own screen saver and power saving for as long as its connection to the display
// lasts.
class AwakeDisplay
{
public:
    AwakeDisplay()
    {
        if (display) {
            XScreenSaverSuspend(display, True);
            XFlush(display);
        }
    }
    ~AwakeDisplay()
    {
        if (display)
            XCloseDisplay(display);
    }

private:
    Display *const display = XOpenDisplay(nullptr);
};

// Holds back the screen saver and the lock of a desktop that has its own.
class AwakeDesktop
{
public:
    ~AwakeDesktop()
    {
        if (!service.isEmpty())
            bus.send(message("UnInhibit", {cookie}));
        QDBusConnection::disconnectFromBus(CONNECTION);
    }

    // Asks the desktop's service not to darken the screens. Call this again and again: the service may start
    // later than this program, or anew.
    void ask()
    {
        const QDBusConnectionInterface *names = bus.interface();
        if (!names || (!service.isEmpty() && names->serviceOwner(NAME) == service))
            return;
        const QDBusMessage reply =
            bus.call(message("Inhibit", {"Vendrel", "Its output is shown"}), QDBus::Block, PATIENCE_MS);
        const bool isDone = reply.type() == QDBusMessage::ReplyMessage;
        service = isDone ? reply.service() : QString();
        cookie = reply.arguments().value(0);
    }

private:
    static constexpr char NAME[] = "org.freedesktop.ScreenSaver";
    static constexpr char CONNECTION[] = "awake_screen";
    static constexpr int PATIENCE_MS = 5000;

    static QDBusMessage message(const char *method, const QVariantList &arguments)
    {
        QDBusMessage call =
            QDBusMessage::createMethodCall(NAME, "/org/freedesktop/ScreenSaver", NAME, method);
        call.setArguments(arguments);
        return call;
    }

    QDBusConnection bus = QDBusConnection::connectToBus(QDBusConnection::SessionBus, CONNECTION);
    QString service; // the service that has agreed
    QVariant cookie;
};

} // namespace

void AwakeScreen::keepAwake(bool on)
{
    {
        const std::lock_guard lock(mutex);
        wanted = on;
    }
    changed.notify_one();
}

void AwakeScreen::run(const std::stop_token &end)
{
    std::unique_lock lock(mutex);
    while (changed.wait(lock, end, [this] { return wanted; }) && !end.stop_requested()) {
        lock.unlock();
        hold(end);
        lock.lock();
    }
}

void AwakeScreen::hold(const std::stop_token &end)
{
    constexpr std::chrono::seconds period(30); // shorter than the delay of any desktop's screen saver
    const AwakeDisplay display;
    AwakeDesktop desktop;
    for (bool isOver = false; !isOver && !end.stop_requested();) {
        desktop.ask();
        std::unique_lock lock(mutex);
        isOver = changed.wait_for(lock, end, period, [this] { return !wanted; });
    }
}
