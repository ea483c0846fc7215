/*
 * Turns a multi-element personality into the DUP form by writing out the channels of all cells
 * with their element numbers. Refusals and the look at the patched heads come before any change.
 * The enlarged channel list is then filled from the personality itself, if it repeats, or from its
 * element personality. The options are switched after the filling, which still reads the old ones.
 * Last the patched heads are joined and the element personality is let go.
 */
#include "engine/console/convert/convert.h"

#include "engine/console/convert/cell_options.h"
#include "engine/console/convert/patched_heads.h"
#include "engine/personality/edit/edit.h"
#include "engine/personality/edit/references.h"
#include "engine/personality/library/library.h"
#include "engine/show/heads/head_records.h"

#include <utility>

namespace
{

const char *refusal_to_dup(const Personality *personality)
{
    if (!personality || !(personality->options & HEAD_OPTIONS_ELEMENTS))
        return "Personality not a multi element head";
    const Personality *element = personality->element_person;
    // A repeating personality is its own cell and needs no other. Otherwise the loaded element
    // must have just the number of channels the fixture reckons with, or the cells wouldn't fill
    // the list evenly.
    if (!(personality->options & HEAD_OPTIONS_REPEAT) &&
        (!element || element->channel_count != personality->element_channels))
        return "Extra person not loaded";
    return nullptr;
}

// Counted in 64 bits, so that the caller can compare a large product with its limit before it is
// narrowed. A repeating personality of 4 channels and 10 elements gives 40; 5 own channels and 10
// elements of 3 give 35.
int64_t dup_channel_count(const Personality &personality)
{
    const int64_t elements = personality.element_count;
    return personality.options & HEAD_OPTIONS_REPEAT
               ? personality.channel_count * std::max<int64_t>(elements, 1)
               : personality.channel_count + elements * personality.element_channels;
}

// The cell must not lie inside the channels being written. With a cell of 3, channel 7 takes cell
// channel 7 % 3 = 1 and element 7 / 3 + 1 = 3.
void fill_elements(std::span<PersonChannel> channels, std::span<const PersonChannel> cell)
{
    for (size_t i = 0; i < channels.size(); ++i) {
        channels[i] = cell[i % cell.size()];
        channels[i].element = uint16_t(i / cell.size() + 1);
    }
}

// The first element carries the ranges and palettes for all, unless the fixture has the attribute itself.
void take_cell_tables(Personality &personality, const Personality &cell, int first, const AttribMask &own)
{
    const auto wanted = [&](uint32_t channel) {
        return channel < cell.channel_count && !bit_test(uint16_t(cell.channels[channel].attribute), own);
    };
    for (PersonRange range : std::span(cell.ranges, cell.range_count)) {
        // The test comes before the insertion, or an unwanted range would leave an empty entry
        // behind.
        if (!wanted(range.channel) || !pers_insert_range(&personality, personality.range_count))
            continue;
        // The cell counts its channels from 0. With the first element at 5, a range of cell
        // channel 2 belongs to channel 7.
        range.channel += first;
        if (range.flags & PERSON_RANGE_LINKED)
            range.linked_channel += first;
        personality.ranges[personality.range_count - 1] = range;
    }
    for (const Preset *preset = cell.presets; preset; preset = preset->next) {
        if (!preset->count || !wanted(preset->entries[0].channel))
            continue;
        Preset *copy = pers_append_preset(&personality, preset);
        for (int i = 0; copy && i < copy->count; ++i)
            copy->entries[i].channel += first;
    }
}

// The channels are there already, behind the `own` ones.
void insert_cells(Personality &personality, const Personality &cell, int own)
{
    const std::span channels(personality.channels, personality.channel_count);
    // Collected before the rotation below, while the fixture's own channels are still in front.
    AttribMask own_attributes = {};
    for (const PersonChannel &channel : channels.first(own))
        bit_set(uint16_t(channel.attribute), own_attributes);
    const int added = personality.channel_count - own;
    const int first = personality.options & HEAD_OPTIONS_BEFORE ? 0 : own;
    // With the elements in front the own channels have to move behind them: 2 own and 6 added
    // channels bring 0 and 1 to 6 and 7. This renumbering comes before the cell's tables are
    // added, as those arrive with their final numbers.
    if (first != own) {
        std::rotate(channels.begin(), channels.begin() + own, channels.end());
        pers_renumber_channels(&personality, [added](uint32_t channel) { return channel + added; });
    }
    fill_elements(channels.subspan(first, added), {cell.channels, cell.channel_count});
    if (added)
        take_cell_tables(personality, cell, first, own_attributes);
    if (!bit_test(ATTRIB_CYAN, own_attributes))
        take_colour_options(personality, cell);
}

void release_element(Personality &personality)
{
    // The link is taken out first, so that the search below can't find this personality itself.
    // Another one that shares the element keeps it loaded.
    Personality *element = std::exchange(personality.element_person, nullptr);
    *personality.element_stem = *personality.element_manufacturer = 0;
    *personality.element_short_name = *personality.element_mode = 0;
    for (const Personality *other = personalities; other; other = other->next)
        if (other->element_person == element)
            return;
    pers_unload(element, true);
}

} // namespace

int pers_multi_to_dup(Personality *personality, const char **reason)
{
    const char *unused;
    const char *&why = reason ? *reason : unused;
    if ((why = refusal_to_dup(personality)))
        return 0;
    const std::vector<MultiHead> heads = multi_heads_of(personality);
    if (!multi_heads_repeat_whole(heads)) {
        why = "Unable to convert - parts of heads have further addresses of their own";
        return 0;
    }
    // A copy, because the channel list is resized and overwritten below. Its size also tells
    // insert_cells where the added channels begin.
    const std::vector<PersonChannel> own(personality->channels,
                                         personality->channels + personality->channel_count);
    const int64_t count = dup_channel_count(*personality);
    if (count > UINT16_MAX || !pers_set_channel_count(personality, int(count))) {
        why = "Too many channels";
        return 0;
    }
    if (personality->options & HEAD_OPTIONS_REPEAT)
        fill_elements({personality->channels, personality->channel_count}, own);
    else
        insert_cells(*personality, *personality->element_person, int(own.size()));
    personality->options = (personality->options & ~HEAD_OPTIONS_ELEMENTS) | HEAD_OPTIONS_DUP;
    pers_index_ranges(personality);
    pers_refresh_derived(personality);
    multi_heads_make_dup(personality, heads);
    release_element(*personality); // only now no head uses it
    return 1;
}
