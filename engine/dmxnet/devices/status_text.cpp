#include "engine/dmxnet/devices/status_text.h"

#include <cstdarg>
#include <cstdio>

char net_status_text[200];

void net_set_status(const char *format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    vsnprintf(net_status_text, sizeof net_status_text, format, arguments);
    va_end(arguments);
}
