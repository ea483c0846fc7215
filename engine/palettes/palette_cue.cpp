// A cue that refers to one palette.

#include <algorithm>
#include <vector>

#include "engine/foundation/host/host.h"
#include "engine/palettes/palette_expansion.h"
#include "engine/palettes/palette_recording.h"
#include "engine/show/palettes/group_programming.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/programmer/selection.h"
#include "engine/show/settings/options.h"

namespace
{

// An inactive filter lets every attribute pass. The channel must take part in the selection either
// way.
bool is_wanted(const HeadRecord &channel)
{
    return (!record_filter.active || bit_test(uint16_t(channel.attribute), record_filter.mask)) &&
           sel_takes_part(&channel);
}

// One wanted channel that the palette serves is enough to give its whole group the attribute. The
// entry stores the level 0 and the reference: the values of groups are worked out when they are
// used. If the cue cannot be allocated, the loop does not run and null is returned.
Scene *cue_of_selected_groups(const Palette &palette, int cue_id)
{
    Scene *cue = alloc_scene(cue_id, 0, 0);
    const PaletteLookups lookups;
    for (int group = 1; cue && group <= GROUP_MAX; ++group) {
        if (!group_is_selected(group))
            continue;
        AttribMask attributes = {};
        for (const HeadRecord *channel : group_channels(group_table[group]))
            if (!bit_test(uint16_t(channel->attribute), attributes) && is_wanted(*channel) &&
                pal_serves(&palette, *channel))
                bit_set(uint16_t(channel->attribute), attributes);
        for (uint16_t attribute = 0; attribute < GROUP_ATTRIBUTES; ++attribute)
            if (bit_test(attribute, attributes))
                gcue_set_simple(cue, group, attribute, 0, palette.id, nullptr);
    }
    return cue;
}

Scene *cue_of_selected_heads(const Palette &palette, int cue_id)
{
    // Collected first, because alloc_scene needs the number of channels. Each entry keeps the
    // present value beside the reference.
    std::vector<ChannelEntry> entries;
    for (const HeadRecord *record = patched_channels; record; record = record->next_patched)
        if (const ChannelEntry *entry = (record->state & STATE_SELECTED) && is_wanted(*record)
                                            ? pal_serving_entry(&palette, int(record->index))
                                            : nullptr)
            entries.push_back({record->index, entry->value, 0, palette.id});
    Scene *cue = alloc_scene(cue_id, uint32_t(entries.size()), 0);
    if (cue)
        std::copy(entries.begin(), entries.end(), cue->channels);
    return cue;
}

} // namespace

// Returns 1 only when a new cue was entered. An existing cue is not overwritten.
int pal_make_cue(int id, int cue_id)
{
    const Palette *palette = pal_by_id(id);
    if (!palette || cue_id < 1 || cue_id > CUE_MAX || cue_table[cue_id])
        return 0;
    // Without a selected group the cue would hold single heads. One setting refuses that, the
    // other only warns and goes on.
    if (!first_selected_group && option_group_cues == GROUP_CUES_ONLY) {
        cmd_report("Programmer contains individual head data", 1);
        return 0;
    }
    if (!first_selected_group && option_group_cues == GROUP_CUES_WARN)
        host_record_message("Recorded with individual head data ");
    Scene *cue = sel_use_group_programming() ? cue_of_selected_groups(*palette, cue_id)
                                             : cue_of_selected_heads(*palette, cue_id);
    if (!cue)
        return 0;
    std::ranges::copy(prog_scene->time_words, cue->time_words);
    std::ranges::copy(palette->name, cue->name);
    cue->icon = palette->icon;
    // Comes last, so that the cue is complete with times, name and icon when it is entered.
    cue_enter(cue);
    return 1;
}
