/*
 * Forks children that do the work, kills them after varying delays and checks in the parent what
 * they left. One full run is timed first, because the delays are fractions and multiples of it.
 */
#include "tests/support/kills.h"

#include <QElapsedTimer>
#include <csignal>
#include <sys/wait.h>
#include <unistd.h>

static pid_t start(const std::function<void()> &work)
{
    const pid_t child = fork();
    if (!child) {
        work();
        // Leaves without the exit handlers and static destructors inherited from the parent.
        _exit(0);
    }
    return child;
}

void kill_at_any_moment(const std::function<void(int turn)> &work, const std::function<void()> &check)
{
    // How long it takes depends on the machine, and a process takes longest for its first time.
    QElapsedTimer timer;
    timer.start();
    waitpid(start([&] { work(0); }), nullptr, 0);
    const qint64 once = timer.nsecsElapsed() / 1000;

    constexpr int kills = 40, moments = 20;
    for (int i = 0; i < kills; ++i) {
        const pid_t child = start([&] {
            for (int turn = i;; ++turn)
                work(turn);
        });
        // When one run takes 1000 µs, the delays go from 100 to 2000 µs in steps of 100, and each
        // comes up twice in the 40 kills.
        usleep(useconds_t(once * (1 + i % moments) / (moments / 2)));
        kill(child, SIGKILL);
        waitpid(child, nullptr, 0);
        check();
    }
}
