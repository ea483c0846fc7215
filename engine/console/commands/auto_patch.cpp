// Patching a number of heads of the chosen type.

#include <cstring>

#include "engine/foundation/files/paths.h"
#include "engine/foundation/host/host_busy.h"
#include "engine/palettes/palette_expansion.h"
#include "engine/show/palettes/groups.h"
#include "engine/show/heads/addresses.h"
#include "engine/console/commands/addressing.h"
#include "engine/patch/edit/batch.h"
#include "engine/patch/edit/patch_commands.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/items/items.h"
#include "engine/patch/links.h"
#include "engine/patch/patching.h"
#include "engine/patch/special_heads.h"
#include "engine/personality/index/index.h"
#include "engine/personality/library/library.h"
#include "engine/show/heads/queries.h"
#include "engine/show/programmer/command_line.h"
#include "engine/services/media_servers.h"
#include "engine/show/settings/options.h"
#include "engine/showfile/show_file.h"

// Path that pers_locate_hed_file writes and pers_load_file then reads, both in
// choose_personality_file and in patch_text.cpp's fallback to a generic dimmer.
char chosen_personality_file[160];

namespace
{

// Settled once by autoPatchHeads and constant from then on; the start and number that move from
// head to head are locals of place_run.
struct HeadRun {
    Personality *type;
    int count, start, step, number;
    bool find_space, without_output;
    const char *extras; // null = none
};

// How far the head number moves on after one head. With the elements option a head of 4 elements
// uses 5 numbers, one for itself and 4 for its parts, or just 4 when HEAD_OPTIONS_REPEAT is set:
// after 101 comes 106 or 105.
int numbers_of_one_head(const Personality &type)
{
    if (elements_same_number || !(type.options & HEAD_OPTIONS_ELEMENTS))
        return 1;
    return type.element_count + !(type.options & HEAD_OPTIONS_REPEAT);
}

// 0 when the head would run past the last channel.
int start_of_next_head(const HeadRun &run, int start)
{
    const int size = pers_channel_count(run.type);
    // The last channel decides, and the sum is made in 64 bits so that it can't overflow.
    const auto fits = [size](int first) { return chan_valid(int64_t(first) + size - 1); };
    // A slot without a personality can still be taken, by a channel marked CHAN_EXTRA_CHAN, so
    // both are tested.
    const auto is_free = [size](int first) {
        return std::none_of(head_table + first, head_table + first + size, [](const HeadRecord &slot) {
            return slot.personality || (slot.chan_type & CHAN_EXTRA_CHAN);
        });
    };
    const auto is_allowed = [&run, size](int first) {
        return patch_start_allowed(*run.type, first) && !address_splits_head(first, size);
    };
    // Without find_space an allowed start is used as it stands, occupied or not. Once the search
    // runs, it goes on channel by channel until the place is both allowed and free. The test of
    // fits comes first and keeps is_free inside the table.
    if (run.find_space || !is_allowed(start))
        while (fits(start) && !(is_allowed(start) && is_free(start)))
            ++start;
    return fits(start) ? start : 0;
}

void finish_placed_head(const HeadRun &run, int start, int number, int placed)
{
    constexpr int heads_between_reports = 100;
    const Personality &type = *run.type;
    // Just the first head placed registers the media server, so a run of several heads adds it
    // once.
    if (placed == 1 && type.media_server_kind && type.media_server_layers)
        media_server_add(type.media_server_kind, type.short_name, 0, type.media_server_layers,
                         uint32_t(number), 0, 0); // `number` is the first layer's head, not the output's
    patch_note_new_head(start);
    snprintf(load_progress_text, sizeof load_progress_text, "Patched %i %s", run.count,
             pers_hed_file_name(&type));
    if (placed % heads_between_reports == 0)
        cmd_messagef2(0, "Patched %i...", placed);
    patch_auto_palettes(start);
    if (run.extras)
        patch_multi_address(start, run.extras);
    if (run.without_output)
        head_mark_unpatched(start);
    // The new heads join the selection one by one. patch_command clears it beforehand;
    // autoPatchHeads itself does not.
    sel_add_head(start);
}

// Gives the start of the last head, or 0 when room ran out or the last placement failed. Heads
// placed before that stay patched.
int place_run(const HeadRun &run)
{
    const PatchBatch batch;
    patch_rebuild_soon();
    // Each universe may keep a few channels in which no head of this size fits.
    const int64_t length = int64_t(run.count) * run.step;
    // A run as long as three universes with heads of 10 channels gets 3 * 9 = 27 channels on top.
    const int64_t spare = length / CHANNELS_IN_UNIVERSE * (pers_channel_count(run.type) - 1);
    // The hint is for this run alone: it is capped at the last channel, and the reset to 0 behind
    // the loop is reached after a break too.
    patch_end_hint = int(std::min<int64_t>(run.start + length + spare, channel_count - 1));
    int start = run.start, number = run.number, placed = 0, last = 0;
    for (int i = 0; i < run.count; ++i) {
        // The first head takes run.start, which autoPatchHeads has settled. Later ones begin a
        // step further, so from 1 with step 20 the next tries are 21 and 41, moved up where
        // start_of_next_head demands it.
        if (i && !(start = start_of_next_head(run, start + run.step))) {
            cmd_report("No room to patch heads", 1);
            last = 0;
            break;
        }
        last = patch_place_head(start, run.type, number) ? start : 0;
        if (last)
            finish_placed_head(run, start, number, ++placed);
        // The number moves on even when a placement failed, and it stops at HEAD_NUMBER_MAX, which
        // further heads then share.
        number = std::min(number + numbers_of_one_head(*run.type), HEAD_NUMBER_MAX);
    }
    patch_end_hint = 0;
    return last;
}

// Work that is needed once for the whole run, not for each head. It is also done when the run
// stopped early, since some heads may have been placed.
void follow_new_heads(const HeadRun &run)
{
    constexpr int patch_window = 3;
    if (patch_makes_groups())
        group_make_person_groups_for(run.type);
    if (run.extras)
        patch_refresh_links();
    pal_update_all_attr_masks();
    if (option_expand_palettes)
        pal_fill_same_type_all(ALL_ATTRIBUTES);
    host_refresh_window(patch_window);
    host_selection_refresh();
}

bool choose_personality_file(const char *stem)
{
    // Refused before anything is unloaded, so the personality with unsaved changes stays chosen.
    if (head_editor_flags & HEAD_EDITOR_UNSAVED) {
        cmd_report("Head Editor personality not saved", 1);
        return false;
    }
    const QByteArray name = stem; // a copy: `stem` may lie in the personality that is unloaded here
    pers_unload(chosen_personality, true);
    pers_locate_hed_file(name, chosen_personality_file, sizeof chosen_personality_file);
    // The old personality is gone by now, so when loading fails none is chosen and the caller
    // patches nothing.
    chosen_personality = pers_load_file(chosen_personality_file);
    return chosen_personality;
}

} // namespace

int autoPatchHeads(int count, int start, int step, int head_number, int find_space, const char *extras)
{
    constexpr int items_in_row = 10, heads_worth_a_report = 999;
    Personality *type = chosen_personality;
    if (!type || count < 1 || count > channel_count || start < 0 || step < 0 || step >= channel_count)
        return 0;
    // A step below the type's footprint is raised to it. If the result is still 0, the heads
    // follow each other by their channel count.
    step = std::max<int>(step, type->patch_footprint);
    // HEAD_OPTIONS_MULTI types are placed once, whatever the count. A start of 0 with find_space
    // means heads without output. A number below 1 or from HEAD_NUMBER_MAX up is replaced by the
    // next one that patch_next_head_number gives.
    const HeadRun run = {
        .type = type,
        .count = type->options & HEAD_OPTIONS_MULTI ? 1 : count,
        .start = find_space ? patch_find_space(start, type) : std::max(start, 1),
        .step = step ? step : pers_channel_count(type),
        .number = head_number < 1 || head_number >= HEAD_NUMBER_MAX ? patch_next_head_number(1) : head_number,
        .find_space = find_space != 0,
        .without_output = find_space && !start,
        .extras = extras && *extras && type->id == 1 ? extras : nullptr,
    };
    if (!chan_valid(run.start)) {
        cmd_report("No room to patch heads", 1);
        return 0;
    }

    cmd_report("Starting patch...", 0);
    item_place_init(run.count, items_in_row);
    const HostBusy busy;
    const int last = place_run(run);
    if (last && run.count > heads_worth_a_report)
        cmd_messagef2(0, "Patched %i", run.count);
    follow_new_heads(run);
    // The setting serves one run; numbers_of_one_head has read it for each head by now.
    elements_same_number = false;
    return last;
}

int patch_from_file(const char *stem, int count, int start, int step, int head_number, int find_space,
                    const char *extras)
{
    return choose_personality_file(stem) ? autoPatchHeads(count, start, step, head_number, find_space, extras)
                                         : 0;
}

// Universe and channel count from 1, and lower values become 1. As the start is thus above 0, the
// search for space doesn't take the output away. A count of 0 or an invalid start returns before
// the chosen personality is changed.
int patch_by_name(const char *stem, int count, int universe, int channel, int head_number)
{
    const int64_t start = address_index(std::max(universe, 1), std::max(channel, 1));
    return count && chan_valid(start) ? patch_from_file(stem, count, int(start), 0, head_number, 1, nullptr)
                                      : 0;
}
