/*
 * Copies programming between heads and groups, in the stored show and in the programmer. A typed
 * list becomes head starts, which are paired in turn with the selected heads; each pair in the
 * programmer then goes through prog_copy_head_values, which matches the channels of both heads and
 * hands them to prog_copy_channel. Groups as destinations either get values of their own in the
 * group programmer or stand for the heads in them. The command line is shared state here: its
 * tags, filter and effects-only switch decide what is copied.
 */
#include "engine/console/commands/copy_command.h"

#include <cstring>

#include "engine/palettes/groups/group_programmer.h"
#include "engine/patch/edit/batch.h"
#include "engine/patch/edit/head_copies.h"
#include "engine/show/cues/value_conversion.h"
#include "engine/show/edits/sync.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/palettes/palettes.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/programmer/programmer_fx.h"
#include "engine/show/programmer/selection.h"
#include "engine/show/programmer/users.h"
#include "engine/show/settings/options.h"
#include "engine/showfile/show_file.h"

char patch_copy_source_text[160];
bool patch_copy_by_channel;

namespace
{

using Indices = std::vector<uint32_t>;

// Takes null, so that a lookup can be passed straight in. Channels behind the first and records
// that just come along with a head are refused, or one head would take several turns in the
// pairing.
bool starts_real_head(const HeadRecord *record)
{
    return record && record->head_offset == 0 && !sel_comes_along(*record);
}

// Keeps the order of the selection, on which the pairing depends.
Indices selected_head_starts()
{
    Indices heads;
    for (const HeadRecord *record = selected_heads; record; record = record->next_selected)
        if (starts_real_head(record) && !(record->state & STATE_SUBSELECT_OUT))
            heads.push_back(record->index);
    return heads;
}

Indices typed_list(bool numbers)
{
    // Room for the longest list the scan may write; afterwards it is cut to the count the scan
    // returns.
    Indices values(HEAD_NUMBER_MAX);
    values.resize(size_t(cmd_scan_selection(values.data(), int(values.size()), numbers)));
    return values;
}

Indices heads_of_numbers(Indices numbers)
{
    for (uint32_t &number : numbers)
        number = head_number_index[number] ? uint32_t(head_index_of(number)) : 0;
    return numbers;
}

// A head that is in two of the groups is listed twice and takes two turns. Unknown groups add
// nothing.
Indices heads_of_groups(const Indices &groups)
{
    Indices heads;
    for (uint32_t id : groups)
        if (const Group *group = group_by_id(int(id)))
            heads.insert(heads.end(), group->heads, group->heads + group->head_count);
    return heads;
}

void copy_head_in_programmer(int source, int destination)
{
    if (source == destination)
        return;
    if (!cmd_fx_only)
        prog_copy_head_values(source, destination);
    prog_fx_copy_head(source, destination);
}

// False just when no source is selected. With heads 1 and 2 selected and 11, 12 and 13 as
// destinations, 11 gets 1, 12 gets 2 and 13 gets 1 again. A destination that is no real head uses
// up no turn.
bool copy_selection_to(const Indices &destinations)
{
    const Indices sources = selected_head_starts();
    if (sources.empty()) {
        cmd_report("No source heads selected", 1);
        return false;
    }
    const ProgrammerEdit edit;
    size_t turn = 0;
    for (uint32_t destination : destinations)
        if (starts_real_head(head_patched_record(destination)))
            copy_head_in_programmer(int(sources[turn++ % sources.size()]), int(destination));
    cmd_report("Copied head data", 0);
    return true;
}

void copy_selected_group_to(const Indices &groups)
{
    for (uint32_t group : groups) {
        // Groups that don't exist or that this user may not edit are passed over without a
        // message.
        if (!group_by_id(int(group)) || !user_may_edit_group(int(group)))
            continue;
        if (!cmd_fx_only)
            gcue_prog_copy_group(first_selected_group, int(group));
        prog_fx_copy_channel(first_selected_group, int(group), 1);
    }
    gcue_prog_changed();
}

// The intensity of a head without such a channel is its virtual dimmer's.
void copy_intensity_of_dimmers(int source, int destination)
{
    const int own = head_attribute_channel(destination, ATTRIB_INTENSITY);
    const int from = head_value_channel(source, ATTRIB_INTENSITY);
    // When both heads have an intensity channel of their own, the loop in prog_copy_head_values
    // pairs them. What is left for this method is a pair in which at least one side lacks such a
    // channel.
    if (!from || (own && head_attribute_channel(source, ATTRIB_INTENSITY)))
        return;
    for (HeadRecord *record : sel_records_of_head(destination))
        if (record->attribute == ATTRIB_INTENSITY && !chan_is_fine(record->chan_type))
            prog_copy_channel(&head_table[from], record);
}

} // namespace

// Here the sources lead and the targets repeat: sources 1 to 4 with two heads selected go to the
// first, the second, the first and the second.
int patch_copy_head_programming()
{
    const Indices targets = selected_head_starts();
    if (!patch_copy_source_text[0] || targets.empty())
        return 0;
    // The scan reads the command line, so the stored text stands in for it meanwhile. The user's
    // line is put aside first and must come back after the list is read.
    cmd_push_clear();
    cmd_set_text(patch_copy_source_text);
    const Indices sources = patch_copy_by_channel ? typed_list(false) : heads_of_numbers(typed_list(true));
    cmd_pop();

    int result = 0;
    size_t turn = 0;
    for (uint32_t source : sources)
        if (head_patched_record(source))
            result = patch_copy_heads(int(source), int(targets[turn++ % targets.size()]), 1);
    if (!result)
        return 0;
    strcpy(load_progress_text, "Copied head programming");
    if (patch_makes_groups())
        group_make_person_groups_all();
    return result;
}

// A value in the programmer is copied with its palette and times. Otherwise the present output is
// taken, without times, unless the option limits copying to the programmer or nothing drives the
// channel.
int prog_copy_channel(const HeadRecord *source, HeadRecord *destination)
{
    constexpr uint16_t programmer_only = 1; // "Copy heads"
    const int from = int(source->index), to = int(destination->index);
    // Packed: the low byte tells whether the channel is driven, the next is the level and the
    // upper 16 bits are the palette. 0x0005C8 followed by the low byte means palette 5 at level
    // 200.
    const uint32_t output = channel_output[from];
    int palette = 0;
    if (source->state & STATE_IN_PROGRAMMER) {
        const uint32_t time_flags = (source->state & STATE_FADE_CURVE_MASK) |
                                    (source->state & STATE_OWN_TIMES ? CHANNEL_TIME_OWN : 0);
        palette = source->prog_palette;
        // The two heads may be of different types, so the level is converted from the source's
        // attribute range to the destination's.
        prog_put_value(to, head_convert_attribute_value(from, to, source->prog_level), 0,
                       source->prog_delay_time, source->prog_fade_time, time_flags);
    } else if (option_copy_heads != programmer_only && uint8_t(output) != OUTPUT_UNDRIVEN) {
        palette = int(output >> 16);
        prog_put_value(to, head_convert_attribute_value(from, to, uint8_t(output >> 8)), 0, 0, 0, 0);
    }
    // The palette is still 0 when nothing was copied. The destination's state is read after the
    // write, so a value that didn't reach the programmer leaves no link to the palette.
    if ((palette & PALETTE_REF) && (destination->state & STATE_IN_PROGRAMMER))
        pal_has_head(palette, to);
    return 1;
}

int prog_copy_head_values(int source, int destination)
{
    if (!head_patched_record(source) || !head_patched_record(destination))
        return 0;
    // Either channel may lie in the middle of a head; this goes back to its first one.
    source -= head_table[source].head_offset;
    destination -= head_table[destination].head_offset;
    if (cmd_filter_passes(ATTRIB_INTENSITY))
        copy_intensity_of_dimmers(source, destination);
    const std::vector<HeadRecord *> sources = sel_records_of_head(source);
    for (HeadRecord *to : sel_records_of_head(destination))
        for (const HeadRecord *from : sources)
            if (cmd_filter_passes(to->attribute) && from->attribute == to->attribute &&
                from->element == to->element && !chan_is_fine(from->chan_type ^ to->chan_type))
                prog_copy_channel(from, to);
    prog_changed();
    return 1;
}

int copy_head_data_command()
{
    // The tag has to be read before cmd_strip_tagged changes the line.
    const bool to_groups = cmd_tag_at(0, KEY_GROUP);
    const bool from_group = to_groups && sel_use_group_programming();
    cmd_strip_tagged();
    const Indices typed = typed_list(true);
    if (from_group)
        copy_selected_group_to(typed);

    // Values of single heads would hide those that the groups have just got.
    const bool groups_only = from_group && (option_group_cues == GROUP_CUES_ONLY || prog_scene->groups);
    const bool copied =
        groups_only || copy_selection_to(to_groups ? heads_of_groups(typed) : heads_of_numbers(typed));
    if (from_group || (to_groups && copied))
        cmd_report("Copied Group data", 0);
    return 1;
}

int copy_head_data_to_group(int group)
{
    if (!group_by_id(group)) {
        cmd_report("Invalid group", 1);
        return 0;
    }
    // Without group programming the selected heads are copied to the heads in the group instead.
    if (!sel_use_group_programming()) {
        copy_selection_to(heads_of_groups({uint32_t(group)}));
        return 1;
    }
    copy_selected_group_to({uint32_t(group)});
    cmd_report("Copied Group data", 0);
    return 1;
}

int copy_group_to_group(int from, int to)
{
    // Both groups are checked before the selection is saved, so no way out lies between sel_save
    // and sel_restore.
    if (!group_by_id(from) || !group_by_id(to))
        return 0;
    sel_save();
    sel_clear_all();
    sel_select_group(from);
    const int result = copy_head_data_to_group(to);
    sel_restore();
    return result;
}

int copy_head_data_numbers(uint32_t from, uint32_t to)
{
    const int source = head_index_of(from), destination = head_index_of(to);
    if (source && destination)
        copy_head_in_programmer(source, destination);
    // True when both heads exist, even if they are the same one and nothing had to be copied.
    return source && destination;
}

void prog_reset_head_values(int channel)
{
    for (HeadRecord *record : sel_records_of_head(channel)) {
        // Channels outside the programmer are left alone; a reset must not bring them in.
        if (!(record->state & STATE_IN_PROGRAMMER))
            continue;
        record->prog_level = uint8_t(record->default_value);
        record->prog_palette = 0;
        record->prog_change_tick = 0;
        record->state &= ~(STATE_TIMED | STATE_PROG_WORK);
    }
    prog_changed();
    sync_head_programmer_changed(channel);
}
