#pragma once
// The channels of a head, as controllers read and write them.

#include <array>
#include <set>

#include "engine/personality/controllers/channel_levels.h"

struct Levels {
    std::array<uint8_t, 64> value = {};
    std::set<int> missing;
    std::set<int> written;

    ChannelLevel operator()(int channel) const
    {
        return {value.at(size_t(channel)), missing.count(channel) == 0};
    }
    void operator()(int channel, uint8_t level, int)
    {
        value.at(size_t(channel)) = level;
        written.insert(channel);
    }
};
