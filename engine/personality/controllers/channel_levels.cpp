/*
 * Turns a level from 0 to 1 into DMX bytes and back, for channels of 8 or 16 bits. Offsets in a
 * pair count from the head's first channel, which is added as base just before the caller's reader
 * or writer is called.
 */
#include "engine/personality/controllers/channel_levels.h"

#include <cmath>

namespace
{

int to_steps(float level, int highest)
{
    // Written as a negation so that a NaN gives 0 too, instead of reaching lround.
    if (!(level > 0))
        return 0;
    // Rounds to the nearest step: 0.5 of 255 is 127.5 and gives 128.
    return level >= 1 ? highest : int(std::lround(highest * level));
}

} // namespace

PairLevel channel_pair_read(ChannelPair pair, const LevelReader &read, int base)
{
    if (pair.coarse < 0)
        return {};
    const ChannelLevel coarse = read(base + pair.coarse);
    if (pair.fine < 0)
        return {coarse.value / 255.0f, coarse.available};
    const ChannelLevel fine = read(base + pair.fine);
    // Coarse 128 and fine 0 make 32768 / 65535, just over 0.5. Either half being unavailable makes
    // the pair unavailable.
    return {(coarse.value * 256 + fine.value) / 65535.0f, coarse.available && fine.available};
}

void channel_pair_write(ChannelPair pair, const LevelWriter &write, int base, float level)
{
    if (pair.coarse < 0)
        return;
    if (pair.fine < 0) {
        write(base + pair.coarse, uint8_t(to_steps(level, 255)), LEVEL_SINGLE);
        return;
    }
    // Rounded once as a whole and then split, so the halves belong together: 0.5 gives 32768, sent
    // as coarse 128 and fine 0.
    const int steps = to_steps(level, 65535);
    write(base + pair.coarse, uint8_t(steps >> 8), LEVEL_COARSE);
    write(base + pair.fine, uint8_t(steps & 255), LEVEL_FINE);
}

std::vector<uint16_t> channel_pair_offsets(const std::vector<ChannelPair> &pairs)
{
    std::vector<uint16_t> offsets;
    for (const ChannelPair &pair : pairs)
        for (int offset : {pair.coarse, pair.fine})
            if (offset >= 0)
                offsets.push_back(uint16_t(offset));
    return offsets;
}
