/*
 * Passes printf-style messages to the logger under LEVEL_WINDOWS, and returns before it touches
 * the arguments when that level is off.
 */
#include "media/src/base/window_log.h"

#include "engine/foundation/host/logger.h"

#include <cstdarg>

void log_windows(const char *format, ...)
{
    if (!Logger::isEnabled(LEVEL_WINDOWS))
        return;
    va_list arguments;
    va_start(arguments, format);
    Logger::vprintf(LEVEL_WINDOWS, format, arguments);
    va_end(arguments);
}
