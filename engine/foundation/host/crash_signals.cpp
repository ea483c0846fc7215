#include "engine/foundation/host/crash_signals.h"

#include <csignal>
#include <iterator>

namespace
{

constexpr int crash_signals[] = {SIGSEGV, SIGABRT, SIGBUS, SIGFPE, SIGILL, SIGTRAP, SIGSYS, SIGQUIT};
struct sigaction previous[std::size(crash_signals)]; // a sanitizer's report, or the end
void (*say_last_words)();

// A fault does when its handler returns, and ends the program where it is. A signal that was sent doesn't,
// nor do a breakpoint and the keys Ctrl+\\, although those come from the kernel, too.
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
    action.sa_flags = SA_SIGINFO | SA_ONSTACK; // a sanitizer has a stack for when the other is full
    for (size_t i = 0; i < std::size(crash_signals); ++i)
        sigaction(crash_signals[i], &action, &previous[i]);
}
