#include "engine/foundation/host/crash_signals.h"

#include <csignal>
#include <iterator>

namespace
{

constexpr int crash_signals[] = {SIGSEGV, SIGABRT, SIGBUS, SIGFPE, SIGILL, SIGTRAP, SIGSYS, SIGQUIT};
// What these signals did before: a sanitizer's report, or the program's end.
struct sigaction previous[std::size(crash_signals)];
void (*say_last_words)();

// Whether the signal comes again when its handler returns. A fault does, and ends the program where it is. A
// signal that was sent doesn't, nor do a breakpoint and the terminal's key for quitting, although these come
// from the kernel, too.
bool happens_again(int signal, const siginfo_t &info)
{
    const bool fault = signal == SIGSEGV || signal == SIGBUS || signal == SIGFPE || signal == SIGILL;
    return fault && info.si_code > 0;
}

void crash(int signal, siginfo_t *info, void *)
{
    say_last_words();
    for (size_t i = 0; i < std::size(crash_signals); ++i)
        sigaction(crash_signals[i], &previous[i], nullptr);
    if (!happens_again(signal, *info))
        raise(signal);
}

} // namespace

void on_crash(void (*last_words)())
{
    const bool installed = say_last_words;
    say_last_words = last_words;
    if (installed)
        return;
    struct sigaction action = {};
    action.sa_sigaction = crash;
    // The handler runs on the thread's alternative signal stack if it has one. Sanitizers set that up, to
    // report stack overflows.
    action.sa_flags = SA_SIGINFO | SA_ONSTACK;
    for (size_t i = 0; i < std::size(crash_signals); ++i)
        sigaction(crash_signals[i], &action, &previous[i]);
}
