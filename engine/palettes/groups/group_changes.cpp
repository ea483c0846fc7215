// What follows when a group changes: groups that are made of it, its grid, and the cues and cue stacks that
// use it.

#include "engine/palettes/groups/groups.h"

#include <algorithm>
#include <span>

#include "engine/comms/sync.h"
#include "engine/cues/stacks.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/tables/show_tables.h"
#include "engine/palettes/groups/derived_heads.h"
#include "engine/palettes/grids/grids.h"

namespace
{

constexpr uint32_t not_a_source = GROUP_OF_GROUPS | GROUP_SELECT_ADDS | GROUP_NO_SOURCE | GROUP_SUBSELECTS;

// A group with other heads in place of the old one.
bool replace_heads(const Group &old, const std::vector<uint32_t> &heads)
{
    // Nothing in the table is touched until the new record exists, so a failed allocation leaves
    // the old group as it was.
    Group *group = alloc_group(old.id, uint32_t(heads.size()));
    if (!group)
        return false;
    // The copy of the whole record below also overwrites the heads pointer, so the new record's
    // own array is remembered here. Without that, both records would point at the old array.
    uint32_t *const own_heads = group->heads;
    *group = old;
    group->head_count = uint32_t(heads.size());
    group->heads = own_heads;
    std::copy(heads.begin(), heads.end(), own_heads);

    Group *&slot = group_table[old.id];
    slot->element_selection = nullptr; // they belong to the new record now
    slot->elements = nullptr;
    slot->sub_groups = nullptr;
    free_group(slot);
    slot = group;
    return true;
}

void take_element_selection(Group &group, const Group &source)
{
    // The record got its selection from the one it replaced, so that goes first. The count is zero
    // until the new array exists; if the allocation fails, the group is left with no selection.
    mem_free(group.element_selection);
    group.element_selection = nullptr;
    group.element_selection_count = 0;
    if (!source.element_selection_count)
        return;
    group.element_selection = alloc_head_elements(source.element_selection_count);
    if (!group.element_selection)
        return;
    group.element_selection_count = source.element_selection_count;
    std::copy_n(source.element_selection, source.element_selection_count, group.element_selection);
}

void rebuild_derived(Group &derived)
{
    const Group *source = group_by_id(derived.source_group);
    // Without a usable source the derived group simply keeps the heads that it has.
    if (!source || source->element_count || (source->flags & not_a_source))
        return;
    // Read now, because replace_heads frees the record that the reference points to. From then on
    // the group is reached through the table again.
    const int id = derived.id;
    if (!replace_heads(derived, derived_heads(derived, *source)))
        return;
    take_element_selection(*group_table[id], *source);
    group_changed(id);
}

void rebuild_combined(const Group &whole)
{
    // Heads are joined in the order of the parts, and a head that is in two parts appears twice:
    // parts {10, 11} and {11, 12} give 10, 11, 11, 12. A part that is missing, or is the group
    // itself, adds nothing.
    std::vector<uint32_t> heads;
    for (uint32_t i = 0; i < whole.sub_group_count; ++i)
        if (const Group *part = group_by_id(int(whole.sub_groups[i])); part && part != &whole)
            heads.insert(heads.end(), part->heads, part->heads + part->head_count);
    const int id = whole.id;
    if (replace_heads(whole, heads))
        group_changed(id);
}

void rebuild_dependants(int id)
{
    // A group that names itself as its source loses that source, or the loop below would derive it
    // from itself.
    if (Group *group = group_by_id(id); group && group->source_group == id)
        group->source_group = 0;
    for (int other = 1; other <= GROUP_MAX; ++other)
        if (Group *group = group_table[other];
            group && (group->flags & GROUP_DERIVED) && group->source_group == id)
            rebuild_derived(*group);
    // The table is read anew for each number, since a rebuild swaps records and the nested
    // group_changed can swap those of other groups as well.
    for (int other = 1; other <= GROUP_MAX; ++other) {
        const Group *whole = group_table[other];
        if (!whole || !(whole->flags & GROUP_OF_GROUPS))
            continue;
        const std::span parts(whole->sub_groups, whole->sub_group_count);
        if (std::find(parts.begin(), parts.end(), uint32_t(id)) != parts.end())
            rebuild_combined(*whole);
    }
}

void refresh_group_windows()
{
    for (int window : {5, 44, 45, 12, 2, 30})
        host_refresh_window(window);
}

void rebuild_bound_stacks(int group)
{
    for (CueStack *stack : stack_table)
        if (stack && stack->group == group)
            stack_build_group_cue(stack);
}

} // namespace

// Calls itself through rebuild_dependants until no dependant is left. With 1 made of 2 and 2 made
// of 1, a change of 1 rebuilds 2, the change of 2 rebuilds 1, and the second call for 1 returns at
// once because its mark is still set. An empty slot skips only the sync, visualiser and grid
// steps.
void group_changed(int id)
{
    // Groups can be made of one another in a circle.
    static bool in_change[GROUP_MAX + 1];
    if (id < 1 || id > GROUP_MAX || in_change[id])
        return;
    in_change[id] = true;

    group_update_attr_mask(id);
    rebuild_bound_stacks(id);
    if (Group *group = group_table[id]) {
        sync_group_changed(group);
        vis_group_changed(id);
        group_grid_build(id, GROUP_GRID_ADD_HEADS);
    }
    cue_mark_group_users(id);
    rebuild_dependants(id);
    refresh_group_windows();
    in_change[id] = false;
}

// The slot is emptied before the stacks are rebuilt, so that a lookup from there on no longer
// finds the freed record. Returns 0 when there was no such group.
int group_remove(int id)
{
    Group *group = group_by_id(id);
    if (!group)
        return 0;
    free_group(group);
    group_table[id] = nullptr;
    rebuild_bound_stacks(id);
    vis_group_removed(id);
    refresh_group_windows();
    if (first_selected_group == id)
        group_clear_selection();
    return 1;
}
