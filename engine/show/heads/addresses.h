#pragma once
// A channel index as people read it: universes count from 1, their channels from 1 to 512.

#include <cstdint>

constexpr int CHANNELS_IN_UNIVERSE = 512;

constexpr int address_universe(int index)
{
    return (index - 1) / CHANNELS_IN_UNIVERSE + 1;
}

constexpr int address_channel(int index)
{
    return (index - 1) % CHANNELS_IN_UNIVERSE + 1;
}

// Wide enough for any numbers from a file. Test the result with chan_valid.
constexpr int64_t address_index(int64_t universe, int64_t channel)
{
    return (universe - 1) * CHANNELS_IN_UNIVERSE + channel;
}

// True for a head that would begin in one universe and end in the next. No fixture listens to two, so
// whatever looks for a place by itself passes over these. A head that is larger than a universe has no
// choice.
constexpr bool address_splits_head(int start, int size)
{
    return size <= CHANNELS_IN_UNIVERSE && address_universe(start) != address_universe(start + size - 1);
}
