// Selecting heads by group, and whether programming goes to groups.

#include <algorithm>
#include <iterator>

#include "engine/foundation/vocabulary/attributes.h"
#include "engine/palettes/groups/groups.h"
#include "engine/patch/heads.h"
#include "engine/programmer/command_line.h"
#include "engine/programmer/selection.h"
#include "engine/showfile/options.h"

namespace
{

// Groups count from 1. A number out of range gives null just as an empty slot does, so callers
// need one test for both.
const Group *group_of(int group)
{
    return group >= 1 && group <= GROUP_MAX ? group_table[group] : nullptr;
}

// What the group says about elements becomes the selection's.
void take_elements(const Group &group)
{
    // Only the first kind that the group has is taken: element channels, then an element
    // selection, then a type filter. A group with none of them leaves these settings alone.
    if (group.element_count) {
        sel_element_channels.assign(group.elements, group.elements + group.element_count);
    } else if (group.element_selection_count) {
        const int count = std::min<int>(group.element_selection_count, SELECTION_ELEMENTS);
        std::copy_n(group.element_selection, count, selection_order);
        // Clears what a longer order left behind. With a count of 3, the slots from index 3 on
        // become 0.
        std::fill(selection_order + count, std::end(selection_order), 0);
        element_subselect_on = 1;
    } else if (group.flags & GROUP_TYPE_FILTER) {
        sel_attr_type_filter = {1, group.type_filter};
    }
}

void take_sub_selection(const Group &group)
{
    sub_selection.part = group.part;
    sub_selection.step = group.step;
    sub_selection.pair_position = group.pair_position;
    sub_selection.segment_size = group.segment_size;
    sub_selection.spread_count = group.spread_count;
    sub_selection.colour_tag = group.colour_tag;
    sub_selection.grid_mode = group.grid_mode;
    sel_subselect_set_mode(group.order_mode);
    sel_subselect_step();
}

// First channels, each once.
template <typename Channels> Channels sorted(Channels channels)
{
    // std::unique removes only equal neighbours, so the sorting has to come first: 9, 5, 9 becomes
    // 5, 9. Both lists of heads end up in this form, which lets them be compared with ==.
    std::sort(channels.begin(), channels.end());
    channels.erase(std::unique(channels.begin(), channels.end()), channels.end());
    return channels;
}

std::vector<uint32_t> heads_selected()
{
    std::vector<uint32_t> heads;
    for (const HeadRecord *record = selected_heads; record; record = record->next_selected)
        if (!(record->state & STATE_VDIM_RECORD))
            heads.push_back(record->head_start);
    return sorted(heads);
}

std::vector<uint32_t> heads_of_selected_groups()
{
    // The buffer has room for the largest possible number of groups and is then cut to the number
    // that was filled in.
    std::vector<uint16_t> groups(GROUP_MAX);
    groups.resize(size_t(group_selected_list(groups.data(), GROUP_MAX)));
    std::vector<uint32_t> heads;
    for (uint16_t id : groups) {
        const Group *group = group_of(id);
        for (uint32_t i = 0; group && i < group->head_count; ++i)
            if (const HeadRecord *head = head_patched_record(group->heads[i]))
                if (!(head->state & STATE_VDIM_RECORD))
                    heads.push_back(head->head_start);
    }
    return sorted(heads);
}

} // namespace

// A `mode` of 0 replaces the selection, any other value adds to it. The last parameter is ignored.
void sel_group_heads(int group, int mode, int)
{
    const Group *selected = group_of(group);
    if (!selected)
        return;
    SelectionEdit edit;
    if (!mode)
        sel_clear_all();
    for (uint32_t i = 0; i < selected->head_count; ++i)
        sel_add_head(int(selected->heads[i]));
    group_select_subgroups(group, 1);
    last_selected_group = uint32_t(group);
    take_elements(*selected);
    if (selected->flags & GROUP_SUBSELECTS)
        take_sub_selection(*selected);
}

int sel_select_group(int group)
{
    const Group *selected = group_of(group);
    if (!selected)
        return 0;
    // A group with either flag is added to what is selected already; others replace it.
    sel_group_heads(group, (selected->flags & (GROUP_SELECT_ADDS | GROUP_SUBSELECTS)) != 0);
    return 1;
}

int sel_group_mode()
{
    return option_group_cues || cmd_tag_at(0, KEY_GROUP);
}

int sel_use_group_programming()
{
    // The selected heads must be exactly those of the selected groups. Groups of heads 1 to 4 and
    // 3 to 6 fit a selection of 1 to 6, but not one that also has 7 or lacks 2. Without a selected
    // group, two empty lists would count as equal, hence the test before it.
    return sel_group_mode() && first_selected_group && heads_selected() == heads_of_selected_groups();
}

void sel_all_pan_tilt()
{
    SelectionEdit edit;
    for (const HeadRecord *record = patched_channels; record; record = record->next_patched) {
        const int head = int(record->index);
        // Only the record at offset 0 stands for a head, so its further channels don't add it
        // again. What was selected before stays selected.
        if (record->head_offset == 0 && !(record->state & STATE_VDIM_RECORD) &&
            head_attribute_channel(head, ATTRIB_PAN) && head_attribute_channel(head, ATTRIB_TILT))
            sel_add_head(head);
    }
}
