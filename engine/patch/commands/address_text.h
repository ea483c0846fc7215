#pragma once
// Numbers and DMX addresses in the text of a command. Both readers leave `at` behind what they read.

#include <algorithm>
#include <cctype>

#include "engine/patch/addresses.h"
#include "engine/patch/heads.h"

// 0 without digits. A number beyond all sense stays beyond it, and doesn't wrap.
inline int scan_number(const char *&at)
{
    constexpr int too_large = 99'999'999;
    int number = 0;
    for (; isdigit(uint8_t(*at)); ++at)
        number = std::min(number * 10 + (*at - '0'), too_large);
    return number;
}

constexpr int ADDRESS_INVALID = -1;

// "2-17", "2.17", or a channel of `universe`, which counts from 1. Gives the index, or 0 for "0" or no
// digits.
inline int scan_address(const char *&at, int universe = 1)
{
    int channel = scan_number(at);
    if (*at == '-' || *at == '.') {
        universe = channel;
        channel = scan_number(++at);
        if (channel < 1 || channel > CHANNELS_IN_UNIVERSE)
            return ADDRESS_INVALID;
    }
    if (!channel)
        return 0;
    const int64_t index = address_index(universe, channel);
    return chan_valid(index) ? int(index) : ADDRESS_INVALID;
}
