#pragma once

#include <algorithm>
#include <span>

#include "engine/foundation/tables/attrib_mask.h"
#include "engine/foundation/vocabulary/fixture.h"
#include "engine/show/heads/heads.h"
#include "engine/show/heads/personality.h"

// Ranges of records, for the patch code's loops. They never leave the table, whatever a damaged show holds.

// The head's own records, as far as they are in place, from its first channel on.
inline std::span<HeadRecord> head_records(int first)
{
    HeadRecord *record = head_patched_record(first);
    if (!record)
        return {};
    const int wanted = std::min<int>(record->personality->channel_count, channel_count - first);
    int count = 0;
    while (count < wanted && record[count].personality == record->personality &&
           record[count].head_offset == count)
        ++count;
    return {record, size_t(count)};
}

// All parts of the head that holds the channel.
inline std::span<HeadRecord> head_all_records(int index)
{
    if (!head_patched_record(index))
        return {};
    const int start = head_start_index(index);
    if (!(head_table[index].chan_type & CHAN_MULTI_HEAD))
        return head_records(start);
    return {&head_table[start], size_t(std::clamp(head_channel_count(index), 0, channel_count - start))};
}

// True for the low bytes of 16-bit and 24-bit channels.
inline bool chan_is_fine(uint32_t chan_type)
{
    return chan_type & (CHAN_16LO | CHAN_24BIT);
}

inline int chan_part(const PersonChannel &channel)
{
    return (channel.type2 >> PERSON_PART_SHIFT) & PERSON_PART_MASK;
}

inline const PersonChannel &head_person_channel(const HeadRecord &record)
{
    return record.personality->channels[record.head_offset];
}

// The coarse channel that takes a value of the attribute: for intensity that can be a virtual dimmer's.
inline int head_value_channel(int head, int attribute)
{
    const int channel = head_attribute_channel(head, attribute);
    return channel || attribute != ATTRIB_INTENSITY ? channel : head_vdim_channel(head);
}

// The class bits of CHAN_TYPE for an attribute.
inline uint32_t attribute_class(uint32_t attribute)
{
    if (bit_test(attribute, attrib_mask_position))
        return CHAN_POS;
    if (bit_test(attribute, attrib_mask_colour))
        return CHAN_COL;
    return bit_test(attribute, attrib_mask_beam) ? CHAN_BEAM : CHAN_DIM;
}

// True for the three colour-mixing channels of a fixture with red, green and blue emitters.
inline bool attribute_is_rgb(const Personality &personality, uint32_t attribute)
{
    return (personality.options & HEAD_OPTIONS_RGB) && attribute >= ATTRIB_CYAN && attribute <= ATTRIB_YELLOW;
}

// The CHAN_TYPE with which a channel of a fixture type is patched.
inline uint32_t placed_chan_type(const Personality &personality, const PersonChannel &channel)
{
    uint32_t type = channel.type & ~CHAN_RGB;
    if (!(type & (CHAN_HTP | CHAN_LTP)))
        type |= CHAN_LTP;
    if (!(type & CHAN_CLASS_MASK))
        type |= attribute_class(channel.attribute);
    if (attribute_is_rgb(personality, channel.attribute))
        type |= CHAN_RGB;
    return type;
}

constexpr uint32_t HEAD_OPTIONS_ELEMENTS = HEAD_OPTIONS_BEFORE | HEAD_OPTIONS_AFTER | HEAD_OPTIONS_REPEAT;
