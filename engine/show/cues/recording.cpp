// New cues: from the programmer, and from the levels of a universe.

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <iterator>
#include <vector>

#include "engine/foundation/host/host.h"
#include "engine/foundation/host/variants.h"
#include "engine/show/cues/cues.h"
#include "engine/show/cues/fx.h"
#include "engine/show/edits/free_ids.h"
#include "engine/show/heads/heads.h"
#include "engine/show/palettes/group_programming.h"
#include "engine/show/palettes/palettes.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/programmer/users.h"

namespace
{

constexpr int universe_size = 512;

struct Contents {
    std::vector<ChannelEntry> channels;
    std::vector<ChannelTime> times; // one for each entry, or empty
};

Scene *make_scene(int id, const Contents &contents)
{
    // The time count is passed on its own because times may be empty; otherwise it has to equal
    // the channel count, as both arrays are read with the same index.
    Scene *scene = alloc_scene(id, uint32_t(contents.channels.size()), uint32_t(contents.times.size()));
    if (!scene)
        return nullptr;
    std::copy(contents.channels.begin(), contents.channels.end(), scene->channels);
    std::copy(contents.times.begin(), contents.times.end(), scene->times);
    return scene;
}

// Walks the patched heads and takes those that are in the programmer and, while the record filter
// is active, have an attribute in its mask.
Contents programmer_channels()
{
    Contents contents;
    bool timed = false;
    for (const HeadRecord *record = patched_channels; record; record = record->next_patched) {
        if (!(record->state & STATE_IN_PROGRAMMER))
            continue;
        if (record_filter.active && !bit_test(uint16_t(record->attribute), record_filter.mask))
            continue;
        contents.channels.push_back({record->index, record->prog_level, 0, record->prog_palette});
        // An entry is pushed even for a channel without times of its own, so that times[i] keeps
        // belonging to channels[i]. Its zero flags mean that the channel has none.
        ChannelTime time = {};
        if (record->state & STATE_OWN_TIMES)
            time = {record->prog_delay_time, record->prog_fade_time,
                    CHANNEL_TIME_OWN | (record->state & STATE_FADE_CURVE_MASK)};
        contents.times.push_back(time);
        timed |= time.flags != 0;
    }
    // If no channel has times of its own, the list is dropped and the cue is stored without a time
    // array.
    if (!timed)
        contents.times.clear();
    return contents;
}

// What a cue keeps when it is recorded again.
void take_identity(Scene &cue, const Scene &old)
{
    memcpy(cue.name, old.name, sizeof cue.name);
    cue.icon = old.icon;
    cue.options = old.options;
    cue.owner_fx = old.owner_fx;
    cue.change_count = old.change_count;
    cue.sync_state = old.sync_state;
}

} // namespace

// Takes ownership of the cue and frees the one that had its id, so pointers to the old cue are
// dead afterwards. The id indexes cue_table unchecked and must be in range, which both callers
// here test first.
void cue_enter(Scene *cue)
{
    Scene *&slot = cue_table[cue->id];
    free_scene(slot);
    // The table must hold the new cue before pal_add_cue_refs, which is given only the id.
    slot = cue;
    cue_update_times(cue);
    pal_add_cue_refs(cue->id);
    cue_announce(cue);
    host_show_changed();
}

int cue_record(int id, int)
{
    if (!user_may_record()) {
        cmd_report("Action not allowed - recording is disabled", 1);
        return 0;
    }
    Scene *cue = id >= 1 && id <= CUE_MAX ? make_scene(id, programmer_channels()) : nullptr;
    if (!cue)
        return 0;
    std::copy(std::begin(prog_scene->time_words), std::end(prog_scene->time_words), cue->time_words);
    fxi_copy_list(prog_scene, cue);
    gcue_merge(prog_scene, cue, 0, 0, 1);
    // The old cue has to be read here, while it is still in the table, because cue_enter frees it.
    if (cue_table[id])
        take_identity(*cue, *cue_table[id]);
    else
        cue->icon = cue_icon_new(cue);
    cue_enter(cue);
    return 1;
}

int cue_new_from_programmer()
{
    const int id = cue_next_free_id(0);
    // 0 stands for failure, whether no id was free or the recording did not succeed.
    return id && cue_record(id, 1) ? id : 0;
}

// ---- One universe of a cue ----

int cue_export_dmx(int cue_id, int universe, uint8_t *levels, uint8_t *second, int *value, char *name)
{
    // The caller provides 512 bytes each for levels and second, and room for a whole cue name.
    // Only levels is filled from the cue; second and value are set to 0.
    const Scene *cue = cue_id >= 1 && cue_id <= CUE_MAX ? cue_table[cue_id] : nullptr;
    if (!cue || !levels || !second || !value || !name)
        return 0;
    std::fill_n(levels, universe_size, 0);
    std::fill_n(second, universe_size, 0);
    *value = 0;
    memcpy(name, cue->name, sizeof cue->name);

    // Group programming is turned into plain channels in a temporary scene. Without groups, or
    // when that gives null, the cue's own channels are read.
    Scene *expanded = cue->groups ? gcue_expand(cue, 1, 0) : nullptr;
    const Scene &source = expanded ? *expanded : *cue;
    // Channels count from 1, so universe 1 starts at 513 and channel 515 lands in place 2. With 64
    // signed bits a channel below the universe gives a negative place, which the test below
    // rejects, instead of wrapping round.
    const int64_t first = int64_t(universe) * universe_size + 1;
    for (uint32_t i = 0; i < source.channel_count; ++i) {
        const int64_t place = source.channels[i].channel - first;
        if (place >= 0 && place < universe_size)
            levels[place] = source.channels[i].value;
    }
    // source may refer to this scene, so it can go only after the loop.
    free_scene(expanded);
    return 1;
}

namespace
{

// Copies the entries from first up to, but not including, end.
void append_old(Contents &contents, const Scene &cue, uint32_t first, uint32_t end)
{
    for (uint32_t i = 0; i < cue.channel_count; ++i) {
        if (cue.channels[i].channel < first || cue.channels[i].channel >= end)
            continue;
        contents.channels.push_back(cue.channels[i]);
        // A cue may have fewer times than channels. The rest get empty times, so that both lists
        // stay equally long.
        if (cue.time_count)
            contents.times.push_back(i < cue.time_count ? cue.times[i] : ChannelTime());
    }
}

void append_levels(Contents &contents, uint32_t first, const uint8_t *levels, bool timed)
{
    // A universe that is entirely 0 adds nothing, so importing it removes its channels from the
    // cue. If a single level is above 0, the patched channels at 0 are stored too.
    if (std::all_of(levels, levels + universe_size, [](uint8_t level) { return level == 0; }))
        return;
    for (uint32_t i = 0; i < universe_size; ++i) {
        if (!head_patched_record(first + i))
            continue;
        contents.channels.push_back({first + i, levels[i], 0, 0});
        if (timed)
            contents.times.emplace_back();
    }
}

} // namespace

// Replaces one universe of a cue, or makes a new cue. Imported channels lose their palette and
// their own times; the other universes keep theirs.
int cue_import_dmx(int cue_id, int universe, const uint8_t *levels, const uint8_t *, int, const char *name)
{
    if (cue_id < 1 || cue_id > CUE_MAX || universe < 0 || universe >= universe_count || !levels)
        return 0;
    const uint32_t first = uint32_t(universe) * universe_size + 1;
    Scene *old = cue_table[cue_id];
    Contents contents;
    // The old channels below the universe, the new levels and the old channels above it are added
    // in this order, which keeps an ascending list ascending.
    if (old)
        append_old(contents, *old, 0, first);
    append_levels(contents, first, levels, old && old->time_count);
    if (old)
        append_old(contents, *old, first + universe_size, UINT32_MAX);

    Scene *cue = make_scene(cue_id, contents);
    if (!cue)
        return 0;
    if (old) {
        take_identity(*cue, *old);
        std::copy(std::begin(old->time_words), std::end(old->time_words), cue->time_words);
        // Swapping hands the FX and groups to the new cue, so that cue_enter does not free them
        // with the old one. It comes after the last exit, so a failed import leaves the old cue
        // whole.
        std::swap(cue->fx, old->fx);
        std::swap(cue->fx_count, old->fx_count);
        std::swap(cue->groups, old->groups);
        std::swap(cue->group_count, old->group_count);
    }
    // Overrides the name that take_identity copied. A null name gives an empty one, and a long one
    // is cut to fit.
    snprintf(cue->name, sizeof cue->name, "%s", name ? name : "");
    cue_enter(cue);
    return 1;
}
