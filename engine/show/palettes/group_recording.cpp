// Recording the selected heads as a group.

#include <algorithm>
#include <string>
#include <vector>

#include "engine/show/edits/free_ids.h"
#include "engine/show/heads/heads.h"
#include "engine/show/heads/queries.h"
#include "engine/show/palettes/group_records.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/programmer/selection.h"

namespace
{

// The flags that group_record clears when it turns a group into a derived one. GROUP_DERIVED is
// among them and is set again straight after.
constexpr uint32_t kinds_of_group =
    GROUP_OF_GROUPS | GROUP_SELECT_ADDS | GROUP_NO_SOURCE | GROUP_DERIVED | GROUP_SUBSELECTS;

bool is_kept_in_selection(const HeadRecord &record)
{
    // One comparison tests both bits: STATE_SELECTED must be set and STATE_SUBSELECT_OUT must not.
    // A head that the sub-selection has dropped for now thus doesn't count.
    return (record.state & (STATE_SELECTED | STATE_SUBSELECT_OUT)) == STATE_SELECTED;
}

// Follows the chain of selected_heads, so the group gets its heads in that order. The test for
// offset 0 adds a head once, and not again for its further channels. Without virtual dimmers,
// records that sel_comes_along reports are skipped.
void append_selected_heads(std::vector<uint32_t> &heads, bool with_virtual_dimmers)
{
    for (const HeadRecord *record = selected_heads; record; record = record->next_selected)
        if (record->head_offset == 0 && is_kept_in_selection(*record) &&
            (with_virtual_dimmers || !sel_comes_along(*record)))
            heads.push_back(record->index);
}

void keep_settings(const Group &old, Group &group)
{
    group_set_name(group, old.name);
    group.icon = old.icon;
    group.flags = old.flags;
    group.type_filter = old.type_filter;
    group_copy_derivation(old, group);
    // Must come after the flags are copied, because it does nothing unless GROUP_DERIVED is set.
    group_end_derivation(group); // a derived group would soon get the heads of its source again
}

// The first kind that applies gives the suffix, so segments go before spreads and spreads before
// steps. Step 3 with part 2 gives " #2", while step 2 gives " Odd" for part 1 and " Even" for any
// other part.
std::string sub_selection_suffix()
{
    const std::string part = std::to_string(sub_selection.part);
    if (sub_selection.segment_size)
        return " #S" + part;
    if (sub_selection.spread_count)
        return " #C" + part;
    if (sub_selection.step > 2)
        return " #" + part;
    if (sub_selection.step)
        return sub_selection.part == 1 ? " Odd" : " Even";
    return sub_selection.pair_position ? " #P" + std::to_string(sub_selection.pair_position) : "";
}

std::string name_after(const Group &selected)
{
    const std::string suffix = sub_selection_suffix();
    if (suffix.empty() && sub_selection.colour_tag)
        return "Col Tag";
    const std::string name = selected.name;
    // "All Spots" with step 2 and part 1 becomes "Spots Odd". Without a sub-selection it becomes
    // "Spots".
    return (name.starts_with("All ") ? name.substr(4) : name) + suffix;
}

void give_recorded_name(Group &group)
{
    // Cuts the typed text to what a group name can hold, in the command line itself.
    cmd_line[sizeof group.name - 1] = 0;
    // A typed name replaces the old one. Without it, a group that is recorded again keeps the name
    // from keep_settings, and only a nameless group is named after the selected one.
    if (cmd_line[0])
        group_set_name(group, cmd_line);
    else if (const Group *selected = group_by_id(first_selected_group); selected && !group.name[0])
        group_set_name(group, name_after(*selected));
}

void take_selected_elements(Group &group)
{
    // Only one of the three is taken: explicit element channels go before an element
    // sub-selection, and that before the type filter.
    if (!sel_element_channels.empty()) {
        group_set_elements(group, sel_element_channels);
    } else if (element_subselect_on) {
        // Cuts the unused zeros off the end but keeps those in between. An order of 5, 0, 7, 0, 0
        // is stored as 5, 0, 7.
        size_t count = SELECTION_ELEMENTS;
        while (count && !selection_order[count - 1])
            --count;
        group_set_element_selection(group, {selection_order, count});
    } else if (sel_attr_type_filter.active) {
        group.flags |= GROUP_TYPE_FILTER;
        group.type_filter = sel_attr_type_filter.type;
    }
}

// Derives the new group from the selected one, so that it stays the same part when that group changes.
void derive_from_selected_group(Group &group)
{
    const Group *source = group_by_id(int(last_selected_group));
    const SubSelection &picked = sub_selection;
    const bool picks = picked.part || picked.segment_size || picked.pair_position || picked.spread_count ||
                       picked.order_mode || picked.colour_tag || picked.grid_mode;
    // A group that is recorded again while it is selected would become its own source. Without any
    // pick the new group would merely equal its source, so it stays a plain list of heads.
    if (!source || source->id == group.id || (source->flags & GROUP_OF_GROUPS) || !picks)
        return;
    group.source_group = source->id;
    // A step means nothing without a part, which is also why the step isn't among the picks above.
    group.step = picked.part ? picked.step : 0;
    group.part = picked.part;
    group.pair_position = picked.pair_position;
    group.segment_size = picked.segment_size;
    group.spread_count = picked.spread_count;
    group.order_mode = picked.order_mode;
    group.colour_tag = picked.colour_tag;
    group.grid_mode = picked.grid_mode;
    group.flags = (group.flags & ~kinds_of_group) | GROUP_DERIVED;
}

void note_selected_groups(Group &group)
{
    // Has room for every id from 1 to GROUP_MAX. With less, group_selected_list could return 0 and
    // the selection would seem empty.
    std::vector<uint16_t> selected(GROUP_MAX);
    selected.resize(size_t(group_selected_list(selected.data(), GROUP_MAX)));
    if (selected.size() > 1)
        group_set_sub_groups(group, std::vector<uint32_t>(selected.begin(), selected.end()));
    else
        derive_from_selected_group(group);
}

int enter_recorded(Group *group)
{
    // Goes first, so that the calls below, which get only the id, find the new record in the table
    // and not the old one.
    group_store(group);
    if (!group->icon)
        group->icon = group_auto_icon(group->id);
    group_changed(group->id);
    return 1;
}

} // namespace

int group_record(int id)
{
    if (record_mode == RECORD_MERGE || record_mode == RECORD_REMOVE)
        return group_record_merge(id);
    if (!group_id_valid(id)) {
        cmd_report("Invalid group", 1);
        return 0;
    }
    const Group *old = group_table[id];
    if (old && !group_edit_allowed(id))
        return 0;
    std::vector<uint32_t> heads;
    append_selected_heads(heads, false);
    // The permission checks run before the record is allocated, so a refusal leaves nothing to
    // free.
    if (!group_heads_allowed(heads))
        return 0;
    Group *group = group_with_heads(id, heads);
    if (!group)
        return 0;
    // The old record lives only until enter_recorded stores the new one, so its settings are read
    // here. They also have to be in place before the name is chosen.
    if (old)
        keep_settings(*old, *group);
    give_recorded_name(*group);
    take_selected_elements(*group);
    note_selected_groups(*group);
    return enter_recorded(group);
}

int group_record_merge(int id)
{
    const Group *old = group_by_id(id);
    if (!old || !group_edit_allowed(id))
        return 0;
    std::vector<uint32_t> heads;
    // Takes out the selected heads, which a merge then appends again, so none appears twice. With
    // 1 2 3 4 in the group and 2 and 5 selected, a merge gives 1 3 4 2 5 and a removal 1 3 4.
    // Entries that aren't valid channels stay, and are tested first because they can't index
    // head_table.
    std::copy_if(old->heads, old->heads + old->head_count, std::back_inserter(heads),
                 [](uint32_t head) { return !chan_valid(head) || !is_kept_in_selection(head_table[head]); });
    if (record_mode != RECORD_REMOVE)
        append_selected_heads(heads, true);
    if (!group_heads_allowed(heads))
        return 0;
    Group *group = group_with_heads(id, heads);
    if (!group)
        return 0;
    keep_settings(*old, *group);
    group->flags &= ~GROUP_OF_GROUPS;
    // A new record starts as not selected. Without this the group would drop out of the selection
    // when it is replaced.
    group->selection_order = old->selection_order;
    return enter_recorded(group);
}

int group_record_named(const char *name)
{
    const int named = group_id_named(name);
    // A name in use records over that group. Otherwise the group gets a free id, and 0 means that
    // there is none.
    const int id = named ? named : group_next_free_id(1);
    if (!id)
        return 0;
    // give_recorded_name takes the name from the command line, so it has to be there before
    // group_record runs.
    cmd_set_text(name);
    if (!group_record(id)) {
        cmd_clear(); // otherwise the next command would use the name that is left in the line
        return 0;
    }
    cmd_clear_message();
    group_sort_heads(id);
    return id;
}

// ---- Selecting a group the way in which it was made ----

static void take_stored_sub_selection(const Group &group)
{
    const bool steps = group.step || group.pair_position || group.colour_tag;
    if (steps && !sub_selection.keep)
        sel_subselect_all(1);
    // With `keep`, a group that stores no step, pair or colour tag leaves the current ones in
    // force. The fields below are replaced in either case.
    if (steps || !sub_selection.keep) {
        sub_selection.step = group.step;
        sub_selection.pair_position = group.pair_position;
        sub_selection.colour_tag = group.colour_tag;
    }
    sub_selection.part = group.part;
    sub_selection.segment_size = group.segment_size;
    sub_selection.spread_count = group.spread_count;
    sub_selection.grid_mode = group.grid_mode;
}

int group_select_derived(int id, int mode)
{
    const Group *group = group_by_id(id);
    if (!group)
        return 0;
    SelectionEdit edit;
    // A derived group whose source no longer exists falls back on the heads stored in its own
    // record, like a plain group.
    if (!(group->flags & GROUP_DERIVED) || !group_by_id(group->source_group)) {
        sel_group_heads(id, mode);
        if (group->sub_group_count)
            group_select_only(id, 1);
        return 1;
    }
    // The source's heads must be selected before the order mode and the stored picks are set,
    // because sel_subselect_step comes last and applies them to that selection.
    sel_group_heads(group->source_group, mode);
    sel_subselect_set_mode(group->order_mode);
    take_stored_sub_selection(*group);
    sel_subselect_step();
    return 1;
}
