/*
 * Formats a value into a 64-byte buffer and returns the length kept there, or 0 when formatting
 * fails.
 */
#include "engine/foundation/text/value_text.h"

#include <algorithm>
#include <cstdarg>
#include <cstdio>

int value_text_printf(char *buffer, const char *format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    // vsnprintf reports the length the full text would have had, so a cut text must be counted as
    // 63.
    const int length = vsnprintf(buffer, VALUE_TEXT_SIZE, format, arguments);
    va_end(arguments);
    return std::clamp(length, 0, VALUE_TEXT_SIZE - 1);
}
