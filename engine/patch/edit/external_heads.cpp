/*
 * Places heads for an outside source, or moves a head that is known already to the channel now
 * asked for. A request by file name loads the personality, checks the channel count and goes on to
 * patch_external_at. That one leaves a matching head alone, looks for the same head elsewhere, and
 * places a new one if there is none. Device requests enter by the same way after choosing a
 * number.
 */
#include "engine/patch/edit/external_heads.h"

#include <QString>

#include "engine/foundation/files/paths.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/text/text.h"
#include "engine/palettes/generated_palettes.h"
#include "engine/patch/edit/moving.h"
#include "engine/patch/links.h"
#include "engine/patch/patching.h"
#include "engine/personality/index/index.h"
#include "engine/personality/library/library.h"
#include "engine/show/edits/links.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/heads/queries.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/settings/options.h"
#include "engine/show/settings/settings.h"

namespace
{

// A count of 0 is checked as one channel. The sum is made in 64 bits so that it can't overflow:
// channel 510 with 4 channels tests 510 and 513.
bool external_range_valid(int channel, int count)
{
    if (chan_valid(channel) && chan_valid(int64_t(channel) + std::max(count, 1) - 1))
        return true;
    cmd_report("Channel out of range", 1);
    return false;
}

bool has_output(int channel)
{
    return !(head_table[channel].chan_type & CHAN_UNPATCHED);
}

int readdress_external(int head, int channel)
{
    if (head == channel)
        return has_output(head) || head_mark_moved(head);
    // A head without output doesn't block its own new place. But patch_check_fit may move it elsewhere, so it
    // is looked up again afterwards.
    Personality *personality = head_table[head].personality;
    // Number and unit are read while `head` is still valid, as they are the key for finding the
    // head again after patch_check_fit.
    const int number = int(head_table[head].head_number), unit = head_table[head].external_id;
    head_mark_unpatched(head);
    if (!patch_check_fit(channel, personality))
        return 0;
    head = patch_find_external_head(personality, number, unit);
    head_mark_moved(head);
    patch_move_head_records(head, channel);
    host_refresh_all();
    return 1;
}

int place_external(Personality *personality, int head_number, int channel, const char *label, int unit)
{
    if (!patch_place_head_checked(channel, head_number, personality, 0))
        return 0;
    const auto records = head_all_records(channel);
    // Names and ids are written before the host is told of the new head, so it can read the
    // finished records.
    for (HeadRecord &record : records) {
        if (label && *label && pers_is_generic_dimmer(personality))
            qstr_to_cbuf(QString::fromUtf8(label), record.name, sizeof record.name);
        record.external_id = uint16_t(unit);
    }
    patch_changed = true;
    personality->marks |= PERSON_MARK_GROUPS;
    head_link_channels(channel);
    host_heads_changed(channel, int(records.size()));
    pal_create_defaults_for_head(channel, auto_palette_mode);
    return 1;
}

} // namespace

int patch_external_at(Personality *personality, int head_number, int channel, int count, const char *label,
                      int unit, int)
{
    constexpr uint32_t EXTERNAL_VIS_ALWAYS_NEW = 2;
    if (!personality || !external_range_valid(channel, count))
        return 0;
    const HeadRecord &there = head_table[channel];
    // The same head with output at this place needs no work, and 0 says that nothing was placed or
    // moved. Unit 0 accepts whatever external id the head has.
    if (there.personality == personality && there.head_offset == 0 && int(there.head_number) == head_number &&
        (!unit || there.external_id == unit) && has_output(channel))
        return 0;
    // In the always-new mode the search is left out, so a head known elsewhere stays there and
    // another one is placed.
    if (external_vis_mode != EXTERNAL_VIS_ALWAYS_NEW)
        if (const int known = patch_find_external_head(personality, head_number, unit))
            return readdress_external(known, channel);
    return place_external(personality, head_number, channel, label, unit);
}

int patch_external_head(int head_number, int channel, const char *file_name, int count, const char *label,
                        int unit, int flags)
{
    if (!external_range_valid(channel, count))
        return 0;
    if (!patched_channels)
        option_visualiser |= VISUALISER_AUTO_INSERT;
    char path[PATH_FIELD_SIZE];
    Personality *personality = pers_hed_path(file_name, path, sizeof path) ? pers_load_file(path) : nullptr;
    // Unit 3 with number 10 gives head 12, while units 0 and 1 leave the number unchanged.
    head_number += std::max(unit - 1, 0);

    int patched = 0;
    if (!personality) {
        host_log_debug("Could not find mapped head: %s", path);
    } else if (const int own_count = pers_channel_count(personality); !count || count == own_count) {
        patched = patch_external_at(personality, head_number, channel, own_count, label, unit, flags);
    } else if (pers_is_generic_dimmer(personality)) {
        // A dimmer whose count differs is patched as single ones: count 4 at channel 101 with
        // number 20 asks for heads 20 to 23 at channels 101 to 104.
        for (int i = 0; i < count; ++i)
            patch_external_at(personality, head_number + i, channel + i, 1, label, unit, flags);
    } else {
        cmd_report("Mismatch on channel count", 1);
    }
    host_refresh_all();
    return patched;
}

int patch_rdm_head(int channel, const char *file_name, int count)
{
    // The next number is bounded: it can be another device's, whose head would move here.
    int number = patch_next_head_number(1);
    while (number < HEAD_NUMBER_MAX && head_number_index[number])
        ++number;
    // Unit 0 leaves the chosen number as it is, and count must be 0 or match the personality
    // unless that is a generic dimmer.
    return patch_external_head(number, channel, file_name, count, nullptr, 0, 0);
}
