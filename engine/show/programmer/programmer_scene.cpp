// What the programmer holds beside its channels: times, FX and group values.

#include <span>
#include <vector>

#include "engine/foundation/vocabulary/product.h"
#include "engine/show/cues/fx.h"
#include "engine/show/heads/heads.h"
#include "engine/show/palettes/group_programming.h"
#include "engine/show/programmer/programmer.h"
#include "engine/show/programmer/programmer_fx.h"
#include "engine/show/programmer/users.h"
#include "engine/show/settings/options.h"

void prog_reset_default_times()
{
    // default_times after its general fade and delay
    constexpr TimeWord order[] = {
        TIME_FADE_HTP_IN,  TIME_FADE_HTP_OUT,  TIME_FADE_POSITION,  TIME_FADE_COLOUR,  TIME_FADE_BEAM,
        TIME_DELAY_HTP_IN, TIME_DELAY_HTP_OUT, TIME_DELAY_POSITION, TIME_DELAY_COLOUR, TIME_DELAY_BEAM,
        TIME_FADE_FX_IN,   TIME_FADE_FX_OUT,   TIME_DELAY_FX_IN,    TIME_DELAY_FX_OUT,
    };
    // Skips the general fade and delay. default_times[2] goes to TIME_FADE_HTP_IN, [7] to
    // TIME_DELAY_HTP_IN and [15] to TIME_DELAY_FX_OUT, so the sequence in `order` must match the
    // layout of default_times.
    const uint16_t *time = default_times + 2;
    for (TimeWord word : order)
        prog_scene->time_words[word] = *time++;
    cue_times_summarise(prog_scene->time_words);
}

namespace
{

// The parts of an FX on groups don't name channels, so such an FX gives an empty span and no head
// record is touched for it.
std::span<WavePart> driven_channels(const WaveInst &instance)
{
    if (instance.settings2 & WAVE_INST_SETTINGS2_USE_GROUPS)
        return {};
    return {instance.parts, instance.part_count};
}

} // namespace

// The programmer's list takes the instance over, and prog_clear_fx frees it later, so it mustn't
// be in a list already. Callers announce the change.
void prog_add_fx(WaveInst *instance)
{
    for (const WavePart &part : driven_channels(*instance)) {
        HeadRecord *record = head_patched_record(part.channel);
        if (!record)
            continue;
        prog_fx_remove_channel(int(part.channel));
        record->prog_fx = instance;
        record->state |= STATE_PROG_FX;
    }
    // Linked only after the loop: prog_fx_remove_channel searches the list, and would take the
    // channels out of the new FX too if it were already there.
    instance->next = prog_scene->fx;
    prog_scene->fx = instance;
    ++prog_scene->fx_count;
}

// Clears the records' pointers while the instances still exist, then frees the list.
void prog_clear_fx()
{
    for (const WaveInst *instance = prog_scene->fx; instance; instance = instance->next) {
        for (const WavePart &part : driven_channels(*instance)) {
            if (HeadRecord *record = head_patched_record(part.channel)) {
                record->prog_fx = nullptr;
                record->state &= ~STATE_PROG_FX;
            }
        }
    }
    fxi_free_list(prog_scene);
}

// ---- Contents of another console's programmer ----

namespace
{

// The walk stops at fx_count or at the end of the list, whichever comes first. An FX that can't be
// copied is left out.
void include_fx(const Scene &scene)
{
    std::vector<WaveInst *> copies;
    const WaveInst *instance = scene.fx;
    for (int i = 0; instance && i < scene.fx_count; ++i, instance = instance->next)
        if (WaveInst *copy = fxi_copy(instance))
            copies.push_back(copy);
    // For FX A, B and C, C is added first and A last, which gives A, B, C again.
    while (!copies.empty()) { // the first one ends up in front
        prog_add_fx(copies.back());
        copies.pop_back();
    }
}

// A group that the programmer already holds keeps its own values; the incoming ones are dropped.
void include_groups(const Scene &scene)
{
    const auto has_group = [](uint32_t group) {
        for (const GroupScene *element = prog_scene->groups; element; element = element->next)
            if (element->group == group)
                return true;
        return false;
    };
    const GroupScene *element = scene.groups;
    for (int i = 0; element && i < scene.group_count; ++i, element = element->next) {
        if (has_group(element->group))
            continue;
        // Must come before the append, so that undo gets the state without the new group.
        prog_keep_before_value();
        if (GroupScene *copy = gcue_copy(element))
            gcue_append(prog_scene, copy);
    }
}

bool holds_foreign_group(const Scene &scene)
{
    for (const GroupScene *element = scene.groups; element; element = element->next)
        if (!user_may_edit_group(int(element->group)))
            return true;
    return false;
}

} // namespace

// Adds copies, so the given scene stays with the caller.
void prog_include_scene(const Scene *scene)
{
    // The user may not edit such a group, but may control some of its heads.
    if (holds_foreign_group(*scene)) {
        // Includes the expanded scene instead, which must hold no such group or this would call
        // itself again. Freeing it afterwards is fine because values, FX and groups have been
        // copied. If there is no expansion, nothing is added.
        if (Scene *heads = gcue_expand(scene, 1, 0)) {
            prog_include_scene(heads);
            free_scene(heads);
        }
        return;
    }
    ProgrammerEdit edit;
    for (uint32_t i = 0; i < scene->channel_count; ++i) {
        const ChannelEntry &entry = scene->channels[i];
        // A scene may have fewer times than channels, often none. The channels beyond time_count
        // get an empty time, which makes prog_take_value clear any old one.
        const ChannelTime time = i < scene->time_count ? scene->times[i] : ChannelTime();
        prog_take_value(entry, time);
    }
    include_fx(*scene);
    include_groups(*scene);
    prog_changed();
}
