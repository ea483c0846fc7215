/*
 * Works out the word that channel_output holds for each patched channel, and the lists of parked
 * channels that two special stacks carry. A parked level wins over a programmer value, and that
 * wins over the record's default. The two park updates rebuild one stack's list from the patch
 * list and then refresh every patched channel.
 */
#include "engine/programmer/output.h"

#include <algorithm>

#include "engine/cues/stacks.h"
#include "engine/patch/heads.h"
#include "engine/programmer/prog_memory.h"
#include "engine/programmer/programmer.h"

namespace
{

// The level goes to bits 8 to 15 and the palette to bits 16 to 31: level 255 with palette 3 adds
// 0x3FF00 to the source bits.
uint32_t output_word(uint32_t source, uint8_t level, uint16_t palette = 0)
{
    return source | uint32_t(level) << 8 | uint32_t(palette) << 16;
}

// Every parked channel with its level, in the stack that a special playback holds.
void list_parked(CueStack &stack)
{
    stack.override_count = 0;
    for (const HeadRecord *record = patched_channels; record; record = record->next_patched)
        if (record->state & STATE_PARKED)
            stack.overrides[stack.override_count++] = {record->index, record->saved_byte, 0, 0};
}

void forget_override(CueStack &stack, uint32_t channel)
{
    // remove_if closes the gaps and keeps the order of the rest; only the new count drops the
    // tail. A channel that isn't listed changes nothing.
    ChannelEntry *end =
        std::remove_if(stack.overrides, stack.overrides + stack.override_count,
                       [channel](const ChannelEntry &entry) { return entry.channel == channel; });
    stack.override_count = uint32_t(end - stack.overrides);
}

} // namespace

void output_refresh(const HeadRecord &record)
{
    uint32_t &word = channel_output[record.index];
    if (record.state & STATE_PARKED)
        word = output_word(OUTPUT_PARKED, record.saved_byte);
    else if (record.state & STATE_IN_PROGRAMMER)
        word = output_word(OUTPUT_PROGRAMMER, record.prog_level, record.prog_palette);
    else
        word = output_word(OUTPUT_UNDRIVEN, uint8_t(record.default_value));
}

void output_reset()
{
    if (channel_output)
        std::fill_n(channel_output, channel_count, OUTPUT_UNDRIVEN);
}

void prog_output_update()
{
    for (const HeadRecord *record = patched_channels; record; record = record->next_patched)
        output_refresh(*record);
}

void park_update_playback()
{
    list_parked(*park_stack);
    prog_output_update();
}

void park_update_playback2()
{
    list_parked(*preset_stack);
    prog_output_update();
}

// Leaves channel_output alone: head_list_remove writes the undriven word itself after this call.
void park_forget_channel(int channel)
{
    forget_override(*park_stack, uint32_t(channel));
    forget_override(*preset_stack, uint32_t(channel));
}
