#include "engine/foundation/host/quit_signals.h"

#include <QCoreApplication>
#include <QSocketNotifier>
#include <cerrno>
#include <csignal>
#include <sys/eventfd.h>

static int quit_request = -1;

static void note_quit_signal(int)
{
    const int error = errno;
    eventfd_write(quit_request, 1);
    errno = error;
}

void quit_on_signals(const std::function<void()> &quit)
{
    quit_request = eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK);
    if (quit_request < 0)
        return;
    // The request is never read, so it stays: after it has ended a dialog of the start, it ends the main loop
    // too.
    auto *notifier = new QSocketNotifier(quit_request, QSocketNotifier::Read, qApp);
    QObject::connect(notifier, &QSocketNotifier::activated, notifier, quit);
    QObject::connect(qApp, &QCoreApplication::aboutToQuit, notifier,
                     [notifier] { notifier->setEnabled(false); });

    struct sigaction action = {}, hangup = {};
    action.sa_handler = note_quit_signal;
    action.sa_flags = SA_RESTART;
    sigaction(SIGTERM, &action, nullptr);
    sigaction(SIGINT, &action, nullptr);
    sigaction(SIGHUP, nullptr, &hangup);
    if (hangup.sa_handler != SIG_IGN) // otherwise the program was started to outlive its terminal
        sigaction(SIGHUP, &action, nullptr);
}
