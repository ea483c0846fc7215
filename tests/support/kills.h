#pragma once

#include <functional>

// Lets another process do `work` again and again, and kills it; then `check` looks at what it left. Many
// times, at other moments of the work each time. `turn` counts on.
void kill_at_any_moment(const std::function<void(int turn)> &work, const std::function<void()> &check);
