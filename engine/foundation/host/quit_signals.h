// Logging out, shutting down and Ctrl+C ask a program to end by a signal. It then has to save what it saves
// when its window is closed.
#pragma once

#include <functional>

// From here on SIGTERM, SIGINT and SIGHUP call `quit` in the event loop, also in that of an open dialog,
// until the application is about to quit. Call it once, after the application object exists.
void quit_on_signals(const std::function<void()> &quit);
