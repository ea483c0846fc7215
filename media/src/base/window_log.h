#pragma once

// Logs changes of windows and screens, when that log level is on.
void log_windows(const char *format, ...) __attribute__((format(printf, 1, 2)));
