/*
 * Keeps one word in channel_output for each channel: where its level comes from, the level and a
 * palette. A parked level goes before the programmer, the programmer before a level given by
 * groups, and that before the default. output_refresh applies this order to one record, and the
 * update functions run it over all patched channels. The words given by groups are kept here
 * between calls, so a refresh can fall back on them.
 */
#include "engine/show/programmer/output.h"

#include <algorithm>
#include <utility>

#include "engine/show/cues/stacks.h"
#include "engine/show/heads/heads.h"
#include "engine/show/palettes/group_programming.h"
#include "engine/show/programmer/prog_memory.h"
#include "engine/show/programmer/programmer.h"

namespace
{

std::vector<uint32_t> group_words; // empty while no group gives anything

// 0 means that no group gives this channel a level; the list may be shorter than the channel
// table.
uint32_t group_word(uint32_t channel)
{
    return channel < group_words.size() ? group_words[channel] : 0;
}

// Every parked channel with its level, in the stack that a special playback holds.
void list_parked(CueStack &stack)
{
    // The list is built anew each time, so channels that are no longer parked drop out.
    stack.override_count = 0;
    for (const HeadRecord *record = patched_channels; record; record = record->next_patched)
        if (record->state & STATE_PARKED)
            stack.overrides[stack.override_count++] = {record->index, record->saved_byte, 0, 0};
}

// Closes the gap in place and keeps the order of the other entries.
void forget_override(CueStack &stack, uint32_t channel)
{
    ChannelEntry *end =
        std::remove_if(stack.overrides, stack.overrides + stack.override_count,
                       [channel](const ChannelEntry &entry) { return entry.channel == channel; });
    stack.override_count = uint32_t(end - stack.overrides);
}

} // namespace

// Source in the low byte, level in bits 8 to 15, palette above: level 255 with palette 3 adds
// 0x3ff00 to the source.
uint32_t output_word(uint32_t source, uint8_t level, uint16_t palette)
{
    return source | uint32_t(level) << 8 | uint32_t(palette) << 16;
}

void output_refresh(const HeadRecord &record)
{
    uint32_t &word = channel_output[record.index];
    if (record.state & STATE_PARKED)
        word = output_word(OUTPUT_PARKED, record.saved_byte);
    else if (record.state & STATE_IN_PROGRAMMER)
        word = output_word(OUTPUT_PROGRAMMER, record.prog_level, record.prog_palette);
    else if (const uint32_t by_group = group_word(record.index))
        word = by_group;
    else
        word = output_word(OUTPUT_UNDRIVEN, uint8_t(record.default_value));
}

void output_set_group_words(std::vector<uint32_t> words)
{
    if (words.empty() && group_words.empty())
        return;
    // The old words are kept for the loop, since a channel that has just lost its group level must
    // be refreshed too. The new ones have to be in place before that, because output_refresh reads
    // them.
    const std::vector<uint32_t> before = std::exchange(group_words, std::move(words));
    for (HeadRecord *record = patched_channels; record; record = record->next_patched) {
        const bool given = group_word(record->index);
        if (!given && (record->index >= before.size() || !before[record->index]))
            continue;
        output_refresh(*record);
        if (!(record->state & STATE_IN_PROGRAMMER)) // other channels' prog_level is read, too
            record->prog_level =
                given ? uint8_t(group_word(record->index) >> 8) : uint8_t(record->default_value);
    }
}

// Clears the group word as well, else a later refresh would bring the old level back. The channel
// is left at level 0, not at its default.
void output_forget(uint32_t channel)
{
    if (channel < group_words.size())
        group_words[channel] = 0;
    channel_output[channel] = OUTPUT_UNDRIVEN;
}

void output_reset()
{
    group_words.clear();
    if (channel_output)
        std::fill_n(channel_output, channel_count, OUTPUT_UNDRIVEN);
}

void prog_output_update()
{
    // Comes before the loop, so that the refresh of all channels has the last word.
    gcue_programmer_levels();
    for (HeadRecord *record = patched_channels; record; record = record->next_patched)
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

// Only takes the channel out of both lists. The parked state and the output word are left to the
// caller, as in head_list_remove.
void park_forget_channel(int channel)
{
    forget_override(*park_stack, uint32_t(channel));
    forget_override(*preset_stack, uint32_t(channel));
}
