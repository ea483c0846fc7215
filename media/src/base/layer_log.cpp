#include "media/src/base/layer_log.h"

void logPrintf(LogLevel level, char tag, const char *format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    Logger::vprintfWithFlag(level, tag, format, arguments);
    va_end(arguments);
}
