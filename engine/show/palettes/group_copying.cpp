// Copying, merging and renumbering groups, and a cue made of a group.

#include <algorithm>
#include <iterator>
#include <vector>

#include "engine/foundation/host/variants.h"
#include "engine/show/edits/sync.h"
#include "engine/show/cues/fx.h"
#include "engine/show/cues/stacks.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/vocabulary/attributes.h"
#include "engine/foundation/vocabulary/product.h"
#include "engine/show/palettes/grids.h"
#include "engine/show/palettes/group_programming.h"
#include "engine/show/palettes/group_records.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/programmer/selection.h"
#include "engine/show/programmer/users.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/edits/names.h"

// ---- Copying ----

void group_copy_contents(const Group *source, Group *target)
{
    // The smaller count wins, so the copy never writes past the target's array: 5 heads into a
    // target with room for 3 copies 3. The target keeps its own id.
    target->head_count = std::min(target->head_count, source->head_count);
    std::copy_n(source->heads, target->head_count, target->heads);
    group_set_name(*target, source->name);
    target->icon = source->icon;
    target->flags = source->flags;
    target->attributes = source->attributes;
    target->type_filter = source->type_filter;
    group_copy_derivation(*source, *target);
    group_set_element_selection(*target, {source->element_selection, source->element_selection_count});
    group_set_sub_groups(*target, {source->sub_groups, source->sub_group_count});
    group_set_elements(*target, {source->elements, source->element_count});
}

void group_copy_contents_checked(const Group *source, Group *target)
{
    if (source && target)
        group_copy_contents(source, target);
}

// Returns null when the copy may go ahead. The ids are checked first because the later tests index
// group_table with them. `over` has to match the state of the target: true needs an existing
// group, false an empty slot.
static const char *why_no_copy(int source, int target, bool over)
{
    if (!group_id_valid(source) || !group_id_valid(target))
        return "Invalid group";
    if (source == target)
        return "Can't copy to same group";
    if (over != (group_table[target] != nullptr))
        return over ? "Destination group not programmed" : "Destination group already programmed";
    return group_table[source] ? nullptr : "Source group not programmed";
}

// A record for the target's slot. Null when the copy is refused.
static Group *copy_for_slot(int source, int target, bool over)
{
    if (const char *reason = why_no_copy(source, target, over)) {
        cmd_report(reason, 1);
        return nullptr;
    }
    if (!group_edit_allowed(source) || (over && !group_edit_allowed(target)))
        return nullptr;
    // The record isn't in the table yet. The caller stores it, and until then can still read the
    // group that it replaces.
    Group *copy = alloc_group(target, group_table[source]->head_count);
    group_copy_contents_checked(group_table[source], copy);
    return copy;
}

int group_copy(int source, int target)
{
    Group *copy = copy_for_slot(source, target, false);
    if (!copy)
        return 0;
    group_store(copy);
    sync_group_changed(copy);
    vis_group_changed(target);
    // The grid is copied along with the group, 103 to 108 for group 3 to 8, so the layout of the
    // source is kept instead of a new one being built.
    grid_copy_to(USER_GRIDS + source, USER_GRIDS + target);
    return 1;
}

// Replaces the contents of an existing group, which keeps its name and icon.
int group_copy_over(int source, int target)
{
    Group *copy = copy_for_slot(source, target, true);
    if (!copy)
        return 0;
    // Both must be read before group_store, since afterwards the slot holds the copy itself.
    group_set_name(*copy, group_table[target]->name);
    copy->icon = group_table[target]->icon;
    group_store(copy);
    grid_copy_to(USER_GRIDS + source, USER_GRIDS + target);
    // Other groups, stacks and cues may already use the target, so the full chain of updates is
    // needed here. The grid has been copied by then, and group_grid_build works on the new layout.
    group_changed(target);
    host_selection_changed();
    return 1;
}

// Makes the first group the union of both, in ascending order and without zeros or duplicates: 5,
// 2, 0 and 2, 9 become 2, 5, 9. The order the heads had before is lost. The other group isn't
// changed.
int group_merge(int id, int other_id)
{
    const Group *other = group_by_id(other_id);
    Group *group = group_by_id(id);
    if (!group || !other || !group_edit_allowed(id) || !group_edit_allowed(other_id))
        return 0;
    // The heads are gathered in a list of their own because group_resize replaces the record they
    // come from.
    std::vector<uint32_t> heads(group->heads, group->heads + group->head_count);
    heads.insert(heads.end(), other->heads, other->heads + other->head_count);
    std::erase(heads, 0u);
    std::sort(heads.begin(), heads.end());
    heads.erase(std::unique(heads.begin(), heads.end()), heads.end());

    group = group_resize(group, uint32_t(heads.size()));
    if (!group)
        return 0;
    std::copy(heads.begin(), heads.end(), group->heads);
    // Were the group still derived or made of others, the next change of its source or parts would
    // overwrite the merged heads.
    group_end_derivation(*group);
    group->flags &= ~GROUP_OF_GROUPS;
    // The merged group holds whole heads, so choices of elements from before no longer apply.
    group_set_element_selection(*group, {});
    group_set_elements(*group, {});
    group_set_sub_groups(*group, {});
    group_changed(id);
    return 1;
}

// ---- Moving ----

int group_move(int from, int to)
{
    // group_copy refuses a target that exists, so a move can't overwrite another group.
    if (!group_copy(from, to))
        return 0;
    name_moved(SYNC_KIND_GROUP, from, to);
    constexpr int item_is_group = 5;
    // The host gets places counted from zero: a move from 3 to 8 is passed on as 2 and 7.
    host_item_moved(item_is_group, from - 1, to - 1);
    // The old group is deleted last: anything that still named its id would lose its heads.
    return group_delete(from);
}

// ---- A cue with the group at full ----

static Scene *cue_of_heads(const Group &group, int cue_id)
{
    // Each patched head gives one channel: its intensity, or the head's own number if it has none.
    // Heads 10 with its intensity at 14 and 30 without one give channels 14 and 30.
    std::vector<uint32_t> channels;
    for (uint32_t head : group_heads(&group)) {
        if (!head_patched_record(head))
            continue;
        const int dimmer = head_value_channel(int(head), ATTRIB_INTENSITY);
        channels.push_back(dimmer ? uint32_t(dimmer) : head);
    }
    std::sort(channels.begin(), channels.end());
    // A group may list a head twice, but the cue gets one entry for each channel.
    channels.erase(std::unique(channels.begin(), channels.end()), channels.end());
    Scene *cue = alloc_scene(cue_id, uint32_t(channels.size()), 0);
    for (size_t i = 0; cue && i < channels.size(); ++i)
        cue->channels[i] = {channels[i], UINT8_MAX, 0, 0};
    return cue;
}

// The cue refers to the group by its id and stores no channels, hence the count of 0. If the value
// can't be set, the cue is freed here because nobody else holds it yet.
static Scene *cue_of_group_value(const Group &group, int cue_id)
{
    Scene *cue = alloc_scene(cue_id, 0, 0);
    if (cue && gcue_set_simple(cue, group.id, ATTRIB_INTENSITY, FULL_LEVEL, 0, nullptr))
        return cue;
    free_scene(cue);
    return nullptr;
}

// Only fills an empty cue slot, and the range of cue_id is tested before it is used as an index.
// The group mode of the selection decides between one value for the group and a channel for each
// head.
int group_to_cue(int id, int cue_id)
{
    const Group *group = group_by_id(id);
    if (!group || !group->head_count || cue_id < 1 || cue_id > CUE_MAX || cue_table[cue_id])
        return 0;
    Scene *cue = sel_group_mode() ? cue_of_group_value(*group, cue_id) : cue_of_heads(*group, cue_id);
    if (!cue)
        return 0;
    std::copy(std::begin(prog_scene->time_words), std::end(prog_scene->time_words), cue->time_words);
    // The whole array is copied, so the cue's name must have room for at least as many characters
    // as the group's.
    std::copy(std::begin(group->name), std::end(group->name), cue->name);
    // The cue is entered last, when its levels, times and name are complete.
    cue_enter(cue);
    return 1;
}
