// Vendrel's log lines of the engine: debug lines while their level is on, and no errors with a number.
#include "engine/foundation/host/host.h"

void host_log_debug(const char *format, ...)
{
    if (!Logger::isEnabled(LEVEL_DEBUG))
        return;
    va_list arguments;
    va_start(arguments, format);
    Logger::vprintf(LEVEL_DEBUG, format, arguments);
    va_end(arguments);
}

void host_log_error(int, int, uint32_t, const char *, ...) {}
