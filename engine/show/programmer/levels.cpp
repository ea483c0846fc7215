// Levels of 16 bits: what a channel gives now, and the other way round.

#include <cstdint>

#include "engine/foundation/vocabulary/attributes.h"
#include "engine/show/heads/heads.h"
#include "engine/show/heads/ranges.h"
#include "engine/show/programmer/programmer.h"

namespace
{

constexpr int full_level = 0xffff;

// The level from 0 to 255, or 0 if the channel isn't patched. A channel with a source gives the
// level of that source, followed one step only.
int level_of(uint32_t channel)
{
    const HeadRecord *record = head_patched_record(channel);
    if (record && chan_valid(record->source_channel))
        record = head_patched_record(record->source_channel);
    if (!record)
        return 0;
    // Outside the programmer the level is in bits 8 to 15 of the output word, where output_word
    // puts it.
    return record->state & STATE_IN_PROGRAMMER ? record->prog_level
                                               : int(channel_output[record->index] >> 8 & 0xff);
}

// For each type of rotation range, the types with the opposite direction: one where the speed runs the same
// way over the range, one where it runs the other way.
struct TurningRange {
    uint32_t type;
    uint32_t same_way;
    uint32_t other_way;
};
constexpr TurningRange turning_ranges[] = {
    {RANGE_TYPE_ROT_CW_FS, RANGE_TYPE_ROT_CCW_FS, RANGE_TYPE_ROT_CCW_SF},
    {RANGE_TYPE_ROT_CCW_SF, RANGE_TYPE_ROT_CW_SF, RANGE_TYPE_ROT_CW_FS},
    {RANGE_TYPE_ROT_CW_SF, RANGE_TYPE_ROT_CCW_SF, RANGE_TYPE_ROT_CCW_FS},
    {RANGE_TYPE_ROT_CCW_FS, RANGE_TYPE_ROT_CW_FS, RANGE_TYPE_ROT_CW_SF},
};

// Only these attributes have their ranges looked up when a value is inverted.
bool turns(int attribute)
{
    return attribute == ATTRIB_SPEED1 || attribute == ATTRIB_SPEED2 || attribute == ATTRIB_SPEED3 ||
           attribute == ATTRIB_SPEED4;
}

} // namespace

// Finds which of m parts holds the middle of item i of n. The result is from 0 to m - 1 if i is
// from 0 to n - 1 and m is positive.
int spread_position(int i, int n, int m)
{
    if (n < 1)
        return 0;
    // Multiplied in 64 bits, as the product can exceed an int.
    const int64_t product = (2 * int64_t(i) + 1) * m;
    // A middle right on a border goes to the lower part in the first half and to the upper one in
    // the second, which keeps the parts symmetric. Six items in four parts give 0, 0, 1, 2, 3, 3;
    // without this, item 1 would land in part 1.
    const bool between = product % (2 * int64_t(n)) == 0 && i < n / 2;
    return int(product / (2 * int64_t(n))) - between;
}

// Coarse level times 256 plus the fine one: 128 and 64 give 32832. Without a fine channel the low
// byte is 0.
int head_real_channel(int channel)
{
    const HeadRecord *record = head_patched_record(channel);
    if (!record)
        return 0;
    const int fine = record->fine_channel ? level_of(record->fine_channel) : 0;
    return level_of(uint32_t(channel)) * 256 + fine;
}

// Takes any channel of the head. The result is 1 only if the head has both pan and tilt.
int head_pan_tilt(int channel, int *pan, int *tilt)
{
    *pan = 0;
    *tilt = 0;
    const HeadRecord *record = head_patched_record(channel);
    if (!record)
        return 0;
    const int head = int(record->head_start);
    const int pan_channel = head_attribute_channel(head, ATTRIB_PAN);
    const int tilt_channel = head_attribute_channel(head, ATTRIB_TILT);
    *pan = head_real_channel(pan_channel);
    *tilt = head_real_channel(tilt_channel);
    return pan_channel && tilt_channel;
}

// Mirrors a 16-bit value, so 0x4000 becomes 0xbfff. For a rotation it looks for a range of the
// opposite direction instead, to turn the other way at a matching speed.
int chan_invert_value(int channel, int value)
{
    const HeadRecord *record = head_patched_record(channel);
    if (!record || !turns(record->attribute))
        return full_level - value;

    constexpr uint32_t end_of_range = 0x10000;
    uint32_t position = 0;
    const uint32_t type = head_range_position(channel, value >> 8, &position);
    for (const TurningRange &range : turning_ranges) {
        if (range.type != type)
            continue;
        if (head_range_of_type(channel, range.same_way))
            return range_scale_level(channel, value, range.same_way, position);
        // Here the speed runs backwards over the range, so the position is mirrored: 0x4000
        // becomes 0xc000.
        if (head_range_of_type(channel, range.other_way))
            return range_scale_level(channel, value, range.other_way, end_of_range - position);
    }
    // Reached when the value is in no rotation range, or the head has no opposite one.
    return full_level - value;
}
