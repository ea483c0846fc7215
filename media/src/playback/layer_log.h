// One line of the log that names its layer. Ask Logger::isEnabled first, and build nothing when it says no.
#pragma once

#include "engine/foundation/host/logger.h"

void logPrintf(LogLevel level, char tag, const char *format, ...) __attribute__((format(printf, 3, 4)));
