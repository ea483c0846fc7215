/*
 * Tests whether a run of slots can take a head, clears the slots and fills one record per channel
 * from the personality. A placement first looks at the slots without changing anything, then moves
 * heads without output aside, and only then lets the records be written. The checked functions
 * refuse unsuitable input, while patch_place_records relies on its caller for a free place. The
 * outermost function also deals with virtual heads and tells the host and other programs.
 */
#include <cstdio>
#include <cstring>

#include "engine/foundation/host/host.h"
#include "engine/foundation/host/variants.h"
#include "engine/patch/edit/moving.h"
#include "engine/patch/links.h"
#include "engine/patch/part_intensities.h"
#include "engine/patch/patching.h"
#include "engine/patch/special_heads.h"
#include "engine/personality/index/index.h"
#include "engine/show/edits/autosave.h"
#include "engine/show/edits/links.h"
#include "engine/show/edits/sync.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/heads/queries.h"
#include "engine/show/programmer/command_line.h"

// ---- Room for a head ----

static int report_taken(int slot, const HeadRecord &user)
{
    cmd_messagef2(1, "Channel %i already in use by %s", slot, user.personality->short_name);
    return 0;
}

// An unpatched head gives them up. Virtual ones have no other output.
static bool keeps_further_addresses(const HeadRecord &head)
{
    return !(head.chan_type & CHAN_UNPATCHED) || (head.state & STATE_VIRTUAL) ||
           (head.personality->options & HEAD_OPTIONS_VIRTUAL_CHANS);
}

// The slot's own record wins over a further address that points here. An unpatched record doesn't
// count as a user, so the search goes on to the owner of a further address.
const HeadRecord *patch_slot_user(int index)
{
    const HeadRecord &slot = head_table[index];
    if (slot.personality && !(slot.chan_type & CHAN_UNPATCHED))
        return &slot;
    const HeadRecord *repeated = patch_extra_owner(index);
    return repeated && keeps_further_addresses(*repeated) ? repeated : nullptr;
}

int patch_slots_usable(int start, int count)
{
    // The last slot is worked out in 64 bits, so a large start plus count can't overflow before it
    // is tested. With start 510 and count 4 the last slot tested is 513. A count of 0 tests only
    // the start.
    if (!chan_valid(start) || (count > 0 && !chan_valid(int64_t(start) + count - 1))) {
        cmd_report("Can not fit head here", 1);
        return 0;
    }
    for (int i = start; i < start + count; ++i)
        if (const HeadRecord *user = patch_slot_user(i))
            return report_taken(i, *user);
    return 1;
}

// Any record still in the run after the move makes this fail, with or without output. Heads moved
// by then are not put back.
int patch_clear_slots(int start, int count, int first, int last)
{
    patch_move_all_aside(start, count, first, last);
    for (int i = start; i < start + count; ++i)
        if (head_table[i].personality)
            return report_taken(i, head_table[i]);
    // Further addresses of heads that gave them up may still be registered on these slots. They
    // are released only once the run is known to be empty.
    for (int i = start; i < start + count; ++i)
        patch_release_extra_slot(i);
    return 1;
}

int patch_check_fit(int start, Personality *personality)
{
    if (!personality)
        return 0;
    // Look at all slots first: a refusal leaves the patch as it is.
    const int count = pers_channel_count(personality);
    // The order matters: the first call changes nothing, and the second runs only when it
    // succeeded. The run itself is passed as the forbidden range, so a displaced head can't land
    // in another slot of the new one.
    return patch_slots_usable(start, count) && patch_clear_slots(start, count, start, start + count - 1);
}

// ---- Filling the records ----

namespace
{

// All three texts must match exactly, including case. Any other mode of the bitmap head gives 0,
// which leaves the channel type unchanged when it is or-ed in.
uint32_t bitmap_flags(const Personality &personality)
{
    if (strcmp(personality.manufacturer, "Generic") || strcmp(personality.short_name, "Bitmap"))
        return 0;
    if (!strcmp(personality.mode, "Std"))
        return CHAN_WAVE_GRID;
    if (!strcmp(personality.mode, "With FX"))
        return CHAN_WAVE_GRID | CHAN_WAVE_GRID2;
    if (!strcmp(personality.mode, "With FX 2") || !strcmp(personality.mode, "With FX 3"))
        return CHAN_WAVE_GRID2;
    return 0;
}

// Overwrites what the slot held before, including label, further addresses and dimmer curve. Only
// the record's index must already be right: index 105 with offset 4 gives a head start of 101.
void fill_record(HeadRecord &record, int offset, Personality &personality)
{
    const PersonChannel &channel = personality.channels[offset];
    record.head_offset = uint16_t(offset);
    record.personality = &personality;
    record.head_start = record.index - uint32_t(offset);
    record.prog_palette = 0;
    record.prog_level = uint8_t(channel.default_value);
    record.gel = personality.colour_kind;
    record.home_value = channel.locate_value;
    record.default_value = channel.default_value;
    record.pers_value_c = channel.high_light;
    record.pers_value_b = channel.low_light;
    record.attribute = int32_t(channel.attribute);
    record.element = channel.element;
    record.chan_type = placed_chan_type(personality, channel);
    record.special_flags = channel.type2;

    record.saved_word_1 = 0;
    record.saved_word_2 = 0xffff;
    record.mirror_of = 0;
    record.dimmer_curve = 0;
    // The flag is cleared first, so that after filling it is set exactly when the record has taken
    // a default curve.
    record.chan_type &= ~CHAN_DIMMER_CURVE;
    if (personality.default_curve && channel.attribute == ATTRIB_INTENSITY && !chan_is_fine(channel.type)) {
        record.dimmer_curve = personality.default_curve;
        record.chan_type |= CHAN_DIMMER_CURVE;
    }

    record.part_type = uint16_t(pers_channel_part_type(&personality, offset));
    sync_mark_head_changed(int(record.index));
    record.media_server = 0;
    record.media_layer = 0;
    record.colour = 0;
    record.label[0] = 0;
    std::fill(std::begin(record.extra_address), std::end(record.extra_address), 0);
    record.max_cell_cache = 0;
}

} // namespace

// Needs a personality that isn't null and slots that are free, as it overwrites them unasked. It
// returns 0 before any change when the run leaves the table.
int patch_place_records(int start, int head_number, Personality *personality, const char *name)
{
    const int count = personality->channel_count;
    if (!chan_valid(start) || !chan_valid(int64_t(start) + count - 1))
        return 0;

    if (personality->use_count == 0)
        headidx_mark_loaded();
    // The count stops at UINT16_MAX instead of wrapping to 0. From there on it no longer tells how
    // many heads there are, and unpatching doesn't lower it.
    personality->use_count += personality->use_count < UINT16_MAX;
    for (int i = 0; i < count; ++i) {
        HeadRecord &record = head_table[start + i];
        fill_record(record, i, *personality);
        // Numbers outside the range are pulled to its nearest end, so 0 becomes 1.
        record.head_number = uint32_t(std::clamp(head_number, 1, HEAD_NUMBER_MAX));
        snprintf(record.name, sizeof record.name, "%s", name);
        head_list_insert(start + i);
    }
    // Has to follow the loop, because fill_record assigns the channel type and special flags
    // afresh. Only the head's first record gets these marks.
    head_table[start].chan_type |= bitmap_flags(*personality);
    if (!strcmp(personality->manufacturer, "Generic") && !strcmp(personality->short_name, "Tracker"))
        head_table[start].special_flags |= SPECIAL_TRACKER;

    // Linking works on the whole head, so it waits until all its records are filled and in the
    // patched list.
    head_link_channels(start);
    head_update_megapixel(start);
    show_mark_changed();
    sync_patch_edited();
    return 1;
}

int patch_place_records_checked(int start, int head_number, Personality *personality, const char *name)
{
    return personality && personality->channel_count
               ? patch_place_records(start, head_number, personality, name)
               : 0;
}

// ---- Placing a head ----

int patch_place_head_checked(int start, int head_number, Personality *personality, int no_item)
{
    // The fit comes first because patch_special_head does the placing and needs the slots cleared.
    if (!patch_check_fit(start, personality) || !patch_special_head(start, head_number, personality, no_item))
        return 0;
    if (person_is_dimmer(*personality))
        vdim_make_way(start);
    return 1;
}

int patch_place_head(int start, Personality *personality, int head_number)
{
    if (!patch_place_head_checked(start, head_number, personality, 0))
        return 0;

    // A head with virtual channels is placed like any other and loses its output only here. Its
    // links are refreshed afterwards, since the flag decides whether a record counts as a user of
    // its slot.
    const int count = pers_channel_count(personality);
    const bool is_virtual = personality->options & HEAD_OPTIONS_VIRTUAL_CHANS;
    for (int i = start; is_virtual && i < start + count; ++i)
        head_table[i].chan_type |= CHAN_UNPATCHED;
    host_heads_changed(start, count);
    if (is_virtual)
        patch_refresh_links_of_head(start);
    if (external_vis_mode == EXTERNAL_VIS_SEND_PATCH)
        citp_send_patch(start);
    head_names_refresh();
    return 1;
}
