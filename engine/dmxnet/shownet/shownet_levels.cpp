#include "engine/dmxnet/shownet/shownet_levels.h"

#include <algorithm>
#include <cstring>

namespace
{
constexpr int LONGEST = 127;
constexpr int WORTH_A_RUN = 3;
constexpr uint8_t RUN = 0x80;

int equal_levels(const uint8_t *levels, int left)
{
    int count = 1;
    while (count < std::min(left, LONGEST) && levels[count] == levels[0])
        ++count;
    return count;
}

// The number of levels up to the next run. The last two levels can't start a run.
int literal_levels(const uint8_t *levels, int left)
{
    int count = 1;
    while (count < std::min(left - 2, LONGEST) &&
           !(levels[count] == levels[count + 1] && levels[count] == levels[count + 2]))
        ++count;
    return count;
}
} // namespace

int shownet_pack(const uint8_t *levels, int count, uint8_t *packed)
{
    uint8_t *out = packed;
    for (int at = 0; at < count;) {
        int run = equal_levels(levels + at, count - at);
        if (run >= WORTH_A_RUN) {
            *out++ = uint8_t(RUN | run);
            *out++ = levels[at];
        } else {
            run = literal_levels(levels + at, count - at);
            *out++ = uint8_t(run);
            memcpy(out, levels + at, size_t(run));
            out += run;
        }
        at += run;
    }
    return int(out - packed);
}

int shownet_expand(const uint8_t *packed, int length, uint8_t *levels, int room)
{
    int done = 0;
    for (int at = 0; at + 1 < length && done < room;) {
        const bool run = packed[at] & RUN;
        const int count = std::min(packed[at] & LONGEST, room - done);
        ++at;
        if (run) {
            memset(levels + done, packed[at++], size_t(count));
            done += count;
        } else {
            const int came = std::min(count, length - at);
            memcpy(levels + done, packed + at, size_t(came));
            at += came;
            done += came;
        }
    }
    return done;
}
