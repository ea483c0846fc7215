// When the display server goes, Qt and the X library call exit() in the midst of everything. That destroys
// what other threads still use.
#pragma once

#include <functional>

// From here on exit() ends the program at once, without that, for as long as the application object exists.
// `last_act` comes before it, on the thread that lost the display, and may not use that. Call it last before
// the event loop.
void leave_at_once_without_display(const std::function<void()> &last_act = {});
