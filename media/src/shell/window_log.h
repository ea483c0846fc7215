#pragma once

// What becomes of windows and screens, when that level of the log is on.
void log_windows(const char *format, ...) __attribute__((format(printf, 1, 2)));
