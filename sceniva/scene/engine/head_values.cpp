/*
 * Converts between attribute levels from 0 to 1 and the bytes of a head's channels. Each function
 * first finds the attribute's coarse and fine channel through the head's personality, then reads
 * its own source: the output, the received DMX, the patch table or a palette. Appending goes the
 * other way and splits a level into channel entries.
 */
#include "sceniva/scene/engine/head_values.h"

#include "engine/show/cues/programming.h"
#include "engine/show/heads/heads.h"
#include "engine/show/heads/personality.h"
#include "engine/show/palettes/palettes.h"
#include "engine/show/programmer/programmer.h"
#include "sceniva/scene/engine/dmx_inputs.h"

namespace
{

constexpr int POSITION_TABLE = 1; // of palette_tables

struct AttributeChannels {
    uint32_t coarse = 0, fine = 0; // 0 = none
};

// Finds the channels by their offsets from the head's first channel. Fine offsets follow the
// coarse ones in the same table, PERSON_ATTRIBUTES rows later. A fine channel is looked up only
// when there is a coarse one, so callers need to test just the coarse.
AttributeChannels channels_of(uint32_t head, int attribute)
{
    const HeadRecord *record = head_patched_record(head);
    if (!record || attribute < 0 || attribute >= PERSON_ATTRIBUTES)
        return {};
    const auto channel = [&](int row) {
        const uint16_t offset = record->personality->attribute_channels[row];
        // Widened to 64 bits, so that a large head number can't wrap round to a valid channel.
        return offset != PERSON_NO_CHANNEL && chan_valid(int64_t(head) + offset) ? head + offset : 0;
    };
    const uint32_t coarse = channel(attribute);
    return {coarse, coarse ? channel(PERSON_ATTRIBUTES + attribute) : 0};
}

// Joins two bytes to a 16-bit level: 255 and 255 give 65535 / 65535 = 1, and 128 and 0 give 32768
// / 65535, just over a half.
float fraction(uint32_t coarse, uint32_t fine)
{
    return float(coarse * 256 + fine) / 65535.0f;
}

// Takes bits 8 to 15 of the output: 0x8040 gives 0x80.
uint32_t output_level(uint32_t channel)
{
    return channel_output[channel] >> 8 & 0xff;
}

} // namespace

uint32_t vis_head_flags(uint32_t head)
{
    const HeadRecord *record = head_patched_record(head);
    return record ? record->state : 0;
}

uint32_t vis_head_flag_bit1(uint32_t head)
{
    return vis_head_flags(head) & STATE_IN_PROGRAMMER ? 1 : 0;
}

float vis_attr_value(uint32_t head, int attribute)
{
    const AttributeChannels channels = channels_of(head, attribute);
    if (!channels.coarse || !channel_output)
        return 0;
    return fraction(output_level(channels.coarse), channels.fine ? output_level(channels.fine) : 0);
}

float vis_attr_received_value(uint32_t head, int attribute)
{
    const AttributeChannels channels = channels_of(head, attribute);
    const uint8_t *dmx = vis_dmx_buffer();
    if (!channels.coarse || !dmx)
        return 0.5f;
    // Channels count from 1 and the buffer from 0. Without a fine channel the coarse byte is used
    // twice, so that 255 still gives exactly 1.
    return fraction(dmx[channels.coarse - 1], dmx[(channels.fine ? channels.fine : channels.coarse) - 1]);
}

float vis_attr_value_or_half(uint32_t head, int attribute)
{
    const AttributeChannels channels = channels_of(head, attribute);
    if (!channels.coarse)
        return 0.5f;
    const uint32_t coarse = head_table[channels.coarse].prog_level;
    return channels.fine ? fraction(coarse, head_table[channels.fine].prog_level) : float(coarse) / 255;
}

float vis_attr_palette_value(uint32_t palette, uint32_t head, int attribute, float otherwise)
{
    const AttributeChannels channels = channels_of(head, attribute);
    const Palette *record = palette < PALETTE_SLOTS ? palette_tables[POSITION_TABLE][palette] : nullptr;
    if (!channels.coarse || !record)
        return otherwise;
    const auto stored = [record](uint32_t channel, uint32_t missing) {
        const ChannelEntry *entry = channel_entry_find(record->entries, record->count, channel);
        return entry ? entry->value : missing;
    };
    // The palette may exist without an entry for this channel: then `otherwise` is cut to a byte,
    // 0.5 becoming 127.
    const uint32_t coarse = stored(channels.coarse, uint8_t(int(otherwise * 255)));
    return channels.fine ? fraction(coarse, stored(channels.fine, 0)) : float(coarse) / 255;
}

void vis_append_attribute_value(uint32_t head, int attribute, std::vector<ChannelEntry> &list, float level)
{
    const AttributeChannels channels = channels_of(head, attribute);
    if (!channels.coarse)
        return;
    if (!channels.fine) {
        list.push_back({channels.coarse, uint8_t(level * 255), 0, 0});
        return;
    }
    // Cut to 16 bits and then split: 0.5 becomes 32767, which is 127 coarse and 255 fine.
    const auto word = uint16_t(level * 65535);
    list.push_back({channels.coarse, uint8_t(word >> 8), 0, 0});
    list.push_back({channels.fine, uint8_t(word), 0, 0});
}
