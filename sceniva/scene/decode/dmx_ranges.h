#pragma once
// How decoders read channels and look up their ranges. Channels are counted from the head's first one.

#include <algorithm>
#include <cstdint>
#include <vector>

// An 8-bit channel, or both channels of a 16-bit one.
struct DmxChannel {
    int coarse = -1; // -1: there is none
    int fine = -1;

    explicit operator bool() const { return coarse >= 0; }
    uint8_t byte(const uint8_t *dmx) const { return dmx[coarse]; }
    // 0 to 255, with the steps between of a fine channel.
    float position(const uint8_t *dmx) const
    {
        return fine < 0 ? dmx[coarse] : float(dmx[coarse] * 256 + dmx[fine]) / 257;
    }
};

struct DmxRange {
    uint8_t low = 0, high = 255;

    bool holds(uint8_t byte) const { return low <= byte && byte <= high; }
    // How far through the range a position is, 0 to 1. A range of one value has no length.
    float fraction(float position) const
    {
        return high > low ? std::clamp((position - low) / float(high - low), 0.0f, 1.0f) : 0;
    }
};

// What the ranges of a channel mean.
template <class Meaning> struct RangeEntry {
    DmxRange range;
    Meaning meaning;
};

template <class Meaning> using RangeTable = std::vector<RangeEntry<Meaning>>;

// The first one that holds the byte, or null.
template <class Meaning> const RangeEntry<Meaning> *find_range(const RangeTable<Meaning> &table, uint8_t byte)
{
    for (const RangeEntry<Meaning> &entry : table)
        if (entry.range.holds(byte))
            return &entry;
    return nullptr;
}
