/*
 * Finds out whether cues or cue stacks use a channel, and takes channels out of single scenes or
 * out of the whole show. A scene uses a channel through its entries or through the effects
 * attached to it, a stack through its overrides. Scene edits work in place and keep the times
 * matched to the channels, since the times belong to the first time_count entries. Removal from
 * the whole show is passed on to the lamps_leave functions.
 */
#include <algorithm>

#include "engine/foundation/vocabulary/product.h"
#include "engine/patch/patching.h"
#include "engine/show/cues/cue_entries.h"
#include "engine/show/cues/cues.h"
#include "engine/show/cues/fx.h"
#include "engine/show/cues/programming.h"
#include "engine/show/cues/stacks.h"
#include "engine/show/edits/names.h"
#include "engine/show/edits/sync.h"
#include "engine/show/heads/heads.h"
#include "engine/show/palettes/grids.h"
#include "engine/show/palettes/groups.h"
#include "engine/show/palettes/palettes.h"

// Where the show uses a channel, and how it is taken out of there.

namespace
{

// An instance that runs on groups names groups where others name channels.
bool runs_on_channel(const WaveInst &instance, uint32_t channel)
{
    // Without this test an effect on group 12 would count as a use of channel 12.
    if (instance.settings2 & WAVE_INST_SETTINGS2_USE_GROUPS)
        return false;
    return std::any_of(instance.parts, instance.parts + instance.part_count,
                       [channel](const WavePart &part) { return part.channel == channel; });
}

bool scene_uses(const Scene &scene, uint32_t channel)
{
    if (channel_entry_find(scene.channels, scene.channel_count, channel))
        return true;
    for (const WaveInst *instance = scene.fx; instance; instance = instance->next)
        if (runs_on_channel(*instance, channel))
            return true;
    return false;
}

bool stack_uses(const CueStack &stack, uint32_t channel)
{
    return std::any_of(stack.overrides, stack.overrides + stack.override_count,
                       [channel](const ChannelEntry &entry) { return entry.channel == channel; });
}

} // namespace

// Applies the cue entries before it reads the tables. Empty places in both tables are skipped.
// Groups and palettes are not searched, so a channel found only there gives 0.
int patch_used_in_programming(int index)
{
    const auto channel = uint32_t(index);
    cue_entries_apply();
    return std::any_of(std::begin(cue_table), std::end(cue_table),
                       [channel](const Scene *cue) { return cue && scene_uses(*cue, channel); }) ||
           std::any_of(std::begin(stack_table), std::end(stack_table),
                       [channel](const CueStack *stack) { return stack && stack_uses(*stack, channel); });
}

int scene_remove_channel(int channel, Scene *scene)
{
    ChannelEntry *entry =
        scene ? channel_entry_find(scene->channels, scene->channel_count, uint32_t(channel)) : nullptr;
    if (!entry)
        return 0;
    const auto position = uint32_t(entry - scene->channels);
    std::copy(entry + 1, scene->channels + scene->channel_count, entry);
    // Entries past time_count have no time. With 5 channels and 3 times, removing position 1
    // leaves 4 and 2, while removing position 4 leaves 4 and 3.
    if (position < scene->time_count) {
        std::copy(scene->times + position + 1, scene->times + scene->time_count, scene->times + position);
        --scene->time_count;
    }
    --scene->channel_count;
    cue_announce(scene);
    return 1;
}

// Drops entries without a channel or a value and closes the gaps in place. The write position
// never passes the read position, so no entry is overwritten before it is read.
void scene_compact(Scene *scene)
{
    if (!scene)
        return;
    uint32_t kept = 0;
    uint32_t kept_times = 0;
    for (uint32_t i = 0; i < scene->channel_count; ++i) {
        const ChannelEntry &entry = scene->channels[i];
        // Both fields must match: an entry with value 0xff and another spare is kept.
        const bool no_value = entry.value == 0xff && entry.spare == 0x7f;
        if (!entry.channel || no_value)
            continue;
        scene->channels[kept++] = entry;
        // Entries with times come first and order is kept, so each time stays with its channel.
        // With 5 entries, 3 times and entry 1 dropped, 4 entries and 2 times remain.
        if (i < scene->time_count)
            scene->times[kept_times++] = scene->times[i];
    }
    scene->channel_count = kept;
    scene->time_count = kept_times;
}

// ---- One channel leaves the programming ----

int patch_remove_from_cues(int index)
{
    return lamps_leave_cues(index, 1);
}

int patch_remove_from_groups(int index)
{
    return lamps_leave_groups(index, 1);
}

int patch_remove_from_cues_and_palettes(int index)
{
    const int cues = lamps_leave_cues(index, 1);
    // The results are joined with a plain or, so the palettes are handled whatever the cues
    // returned, and the result is nonzero if either was.
    return lamps_leave_palettes(index, 1) | cues;
}

int patch_remove_from_programming(int index)
{
    const int groups = lamps_leave_groups(index, 1);
    return patch_remove_from_cues_and_palettes(index) | groups;
}
