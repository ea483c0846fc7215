/*
 * Ends the process from an exit handler while the application object still exists, after a last
 * act and the log's remaining lines. _Exit skips the destructors and handlers that would follow.
 */
#include "engine/foundation/host/lost_display.h"

#include "engine/foundation/host/log_writer.h"

#include <QCoreApplication>
#include <cstdlib>

static std::function<void()> last_act;

static void leave_at_once(int status, void *)
{
    if (QCoreApplication::instance()) {
        if (last_act)
            last_act();
        log_settle();
        std::_Exit(status);
    }
}

void leave_at_once_without_display(const std::function<void()> &act)
{
    last_act = act;
    on_exit(leave_at_once, nullptr);
}
