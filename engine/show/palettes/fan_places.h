#pragma once
// The place that each head has in a fan, where a range of values or times spreads over many heads.

#include <cstdint>
#include <vector>

#include "engine/show/programmer/cue_times.h"

struct FanPlace {
    int position; // from 0
    int count;
};

// Orders 5 to 14 of a fan go by a grid: its columns (5 on), rings (9, 10) or rows (11 on).
constexpr int FAN_FIRST_GRID_ORDER = 5;
constexpr int FAN_LAST_GRID_ORDER = 14;
constexpr bool fan_order_is_grid(int order)
{
    return order >= FAN_FIRST_GRID_ORDER && order <= FAN_LAST_GRID_ORDER;
}
FanPlace fan_place_in_grid(int order, int width, int height, int cell);

// The distance from the middle. With an even count two heads share the middle.
int fan_place_from_centre(int position, int count);

// The cell of a group's grid that each channel lies in, -1 = none. Empty when the group has no grid.
std::vector<int> group_grid_positions(int group);

// One of the numbers that are packed into the flags of typed times.
inline int cue_times_field(const CueTimes &times, uint32_t mask)
{
    return int((times.flags & mask) / (mask & ~(mask - 1)));
}

// The times of one place of a fan, in ms.
struct FanTimes {
    int64_t fade;
    int64_t delay;
};
FanTimes fan_times(const CueTimes &times, int fade_position, int delay_position, int count);
uint16_t stored_time(int64_t ms); // in show units, at most the longest there is
