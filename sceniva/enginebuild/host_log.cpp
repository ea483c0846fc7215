// Sceniva's log lines of the engine. They are written whether or not their level is on.
#include "engine/foundation/host/host.h"

void host_log_debug(const char *format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    Logger::vprintf(LEVEL_DEBUG, format, arguments);
    va_end(arguments);
}

void host_log_error(int, int, uint32_t, const char *format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    Logger::vprintf(LEVEL_ERROR, format, arguments);
    va_end(arguments);
}
