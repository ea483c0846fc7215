// Writes a line of the log that names its layer. Ask Logger::isEnabled first, so that no line is built in
// vain.
#pragma once

#include "engine/foundation/host/logger.h"

void logPrintf(LogLevel level, char tag, const char *format, ...) __attribute__((format(printf, 3, 4)));

// TRACE_LAYER asks Logger::isEnabled by itself, so a trace costs nothing while nobody reads it.
#define TRACE_LAYER(level, tag, ...)                                                                         \
    do {                                                                                                     \
        if (Logger::isEnabled(level))                                                                        \
            logPrintf(level, tag, __VA_ARGS__);                                                              \
    } while (false)
