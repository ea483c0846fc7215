/*
 * Formats a printf-style message and writes it to the debug log with the personality's file stem,
 * and with the element number where there is one.
 */
#include "engine/personality/controllers/person_reports.h"

#include <cstdarg>
#include <cstdio>

#include "engine/foundation/host/host.h"
#include "engine/show/heads/personality.h"

constexpr int MESSAGE_SIZE = 1000;

void pers_error_report(const Personality &personality, const char *format, ...)
{
    char message[MESSAGE_SIZE];
    va_list arguments;
    va_start(arguments, format);
    // A longer message is cut to 999 characters and its terminating null, so the log line can lack
    // its end.
    vsnprintf(message, sizeof message, format, arguments);
    va_end(arguments);
    host_log_debug("Personality Error in %s: %s", personality.file_stem, message);
}

void pers_element_error_report(const Personality &personality, int element, const char *format, ...)
{
    char message[MESSAGE_SIZE];
    va_list arguments;
    va_start(arguments, format);
    vsnprintf(message, sizeof message, format, arguments);
    va_end(arguments);
    host_log_debug("Personality Error in %s, element %d: %s", personality.file_stem, element, message);
}
