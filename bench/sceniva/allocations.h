#pragma once

#include <cstddef>

extern thread_local size_t allocations; // by operator new, so far
