/*
 * Collects what the engine reports through its host error hook and hands the list over, leaving it
 * empty for the next call.
 */
#include "tests/support/messages.h"

#include <cstdarg>
#include <cstdio>

#include "engine/foundation/host/host.h"

static std::vector<std::string> messages;

static int keep_message(const char *format, ...)
{
    // Text beyond 199 characters is cut off.
    char text[200];
    va_list arguments;
    va_start(arguments, format);
    vsnprintf(text, sizeof text, format, arguments);
    va_end(arguments);
    messages.push_back(text);
    return 0;
}

static const bool listening = (host_error_message = keep_message, true);

std::vector<std::string> take_messages()
{
    return std::exchange(messages, {});
}
