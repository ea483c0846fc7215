// Stored FX, and how FX, waves and marker sets go when another console removed them.

#include <algorithm>
#include <cstdio>
#include <vector>

#include "engine/show/cues/fx.h"
#include "engine/show/cues/markers.h"
#include "engine/show/edits/lamps_back.h"
#include "engine/show/edits/undo.h"
#include "engine/show/edits/undo_record.h"
#include "engine/show/heads/heads.h"
#include "engine/show/heads/personality.h"
#include "engine/show/palettes/group_programming.h"
#include "engine/show/programmer/programmer.h"

namespace
{

// A further fixture type past this many is left out together with its heads, while heads of a type
// already listed still go in.
constexpr size_t types_max = 201;

// Returns a copy with its own channel, time, FX and group lists, or null when the allocation
// fails.
Scene *copy_scene(const Scene &scene)
{
    Scene *copy = alloc_scene(scene.id, scene.channel_count, scene.time_count);
    if (!copy)
        return nullptr;
    // The struct assignment below overwrites every member, so without this the copy would end up
    // pointing at the source's arrays.
    Scene own = *copy; // keeps the pointers to the copy's own arrays
    *copy = scene;
    copy->channels = own.channels;
    copy->times = own.times;
    // The assignment also brought over the source's list pointers. They are cleared before the two
    // list copies, so that the copy doesn't start out sharing the source's lists.
    copy->fx = nullptr;
    copy->fx_count = 0;
    copy->groups = nullptr;
    copy->group_count = 0;
    std::copy_n(scene.channels, scene.channel_count, copy->channels);
    std::copy_n(scene.times, std::min(scene.time_count, scene.channel_count), copy->times);
    fxi_copy_list(&scene, copy);
    gcue_copy_list(&scene, copy);
    return copy;
}

// The heads that the contents are for, with their fixture types by name.
struct UsedHeads {
    std::vector<FxHead> heads;
    std::vector<const Personality *> types;

    explicit UsedHeads(const Scene &scene)
    {
        for (uint32_t i = 0; i < scene.channel_count; ++i)
            if (const HeadRecord *record = head_patched_record(scene.channels[i].channel))
                add(*record);
    }

private:
    void add(const HeadRecord &record)
    {
        const auto found = std::find(types.begin(), types.end(), record.personality);
        if (found == types.end() && types.size() == types_max)
            return;
        // Taken before the push_back, which may invalidate the iterator. For a new type it equals
        // the old size, which is the slot that the type gets: with two types listed, a third gets
        // 2.
        const auto type = uint16_t(found - types.begin());
        if (found == types.end())
            types.push_back(record.personality);
        heads.push_back({record.index, type, uint16_t(record.attribute)});
    }
};

// A null scene runs no wave, so callers can pass empty table slots.
bool runs_wave(const Scene *scene, const Wave *wave)
{
    for (const WaveInst *instance = scene ? scene->fx : nullptr; instance; instance = instance->next)
        if (instance->wave == wave)
            return true;
    return false;
}

// Looks at the programmer, the programmer state in waiting, all cues and all stored FX. Other undo
// records don't count as use; wave_drop deals with them through undo_forget_wave.
bool wave_in_use(const Wave *wave)
{
    const UndoRecord *waiting = programmer_in_waiting();
    return runs_wave(prog_scene, wave) || runs_wave(waiting ? &waiting->scene : nullptr, wave) ||
           std::any_of(std::begin(cue_table), std::end(cue_table),
                       [wave](const Scene *cue) { return runs_wave(cue, wave); }) ||
           std::any_of(std::begin(fx_table), std::end(fx_table),
                       [wave](const FxRecord *fx) { return fx && runs_wave(fx->scene, wave); });
}

} // namespace

// Rebuilds the stored FX from the present contents of its cue. The new record is complete before
// the old one goes, so a failure returns 0 and leaves the table as it was.
int fx_take_cue(int fx_id, int)
{
    FxRecord *old = fx_id >= 1 && fx_id <= FX_MAX ? fx_table[fx_id] : nullptr;
    const Scene *cue = old && old->cue <= CUE_MAX ? cue_table[old->cue] : nullptr;
    if (!cue)
        return 0;
    // Collected first because alloc_fx needs the numbers of heads and types.
    const UsedHeads used(*cue);
    FxRecord *fx = alloc_fx(fx_id, uint32_t(used.heads.size()), uint32_t(used.types.size()));
    Scene *scene = fx ? copy_scene(*cue) : nullptr;
    if (!scene) {
        free_fx(fx);
        return 0;
    }
    std::copy(used.heads.begin(), used.heads.end(), fx->heads);
    for (size_t i = 0; i < used.types.size(); ++i)
        snprintf(fx->types[i].name, sizeof fx->types[i].name, "%s", used.types[i]->short_name);
    scene->owner_fx = uint32_t(fx_id);
    fx->scene = scene;
    fx->cue = old->cue;
    fx->word = old->word;
    fx->icon = old->icon;
    fx->change_count = old->change_count;
    fx->sync_state = old->sync_state;
    std::copy(std::begin(old->name), std::end(old->name), fx->name);
    // Only now, because the lines above still read from the old record.
    free_fx(old);
    fx_table[fx_id] = fx;
    return 1;
}

// ---- Removals ----

int fx_drop(int id)
{
    if (id < 1 || id > FX_MAX || !fx_table[id])
        return 0;
    FxRecord *fx = fx_table[id];
    // The cue itself stays and merely loses its owner. A number past CUE_MAX is never used as an
    // index.
    if (fx->cue <= CUE_MAX && cue_table[fx->cue])
        cue_table[fx->cue]->owner_fx = 0;
    fx_table[id] = nullptr;
    free_fx(fx);
    return 1;
}

int wave_drop(int id)
{
    // Points at whichever pointer leads to the wave, the list head or a next field, so the first
    // wave needs no special case when it is unlinked.
    Wave **link = &wave_list;
    while (*link && (*link)->id != id)
        link = &(*link)->next;
    Wave *wave = *link;
    if (!wave || wave_in_use(wave))
        return 0;
    *link = wave->next;
    // Must come before free_wave, since a wave that only undo records refer to has passed the
    // check above.
    undo_forget_wave(wave);
    free_wave(wave);
    return 1;
}

// The slot is emptied after the delete, so a second call for the same id returns 0.
int marker_set_drop(int id)
{
    if (id < 1 || id > MARKER_SET_MAX || !marker_set_table[id])
        return 0;
    delete marker_set_table[id];
    marker_set_table[id] = nullptr;
    return 1;
}
