#pragma once

#include <cstddef>

constexpr size_t CURRENT_TIME_SIZE = 26;
int current_time_text(char *buffer); // "Wed Jun 30 21:49:08 1993" and a line end, in local time
