#include "engine/foundation/host/lost_display.h"

#include "engine/foundation/host/log_writer.h"

#include <QCoreApplication>
#include <cstdlib>

static void leave_at_once(int status, void *)
{
    if (QCoreApplication::instance()) {
        log_settle();
        std::_Exit(status);
    }
}

void leave_at_once_without_display()
{
    on_exit(leave_at_once, nullptr);
}
