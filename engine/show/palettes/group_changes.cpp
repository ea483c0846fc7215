// What follows when a group changes: groups that are made of it, its grid, and the cues and cue stacks that
// use it.

#include <algorithm>
#include <bitset>
#include <span>
#include <utility>

#include "engine/foundation/host/host.h"
#include "engine/foundation/host/variants.h"
#include "engine/show/cues/stacks.h"
#include "engine/show/edits/names.h"
#include "engine/show/edits/sync.h"
#include "engine/show/palettes/derived_heads.h"
#include "engine/show/palettes/grids.h"
#include "engine/show/palettes/group_programming.h"
#include "engine/show/palettes/group_records.h"

namespace
{

// A derived group whose source has one of these flags isn't rebuilt and keeps the heads it has.
constexpr uint32_t not_a_source = GROUP_OF_GROUPS | GROUP_SELECT_ADDS | GROUP_NO_SOURCE | GROUP_SUBSELECTS;

using GroupSet = std::bitset<GROUP_MAX + 1>;

// Groups can be made of one another in a ring. A change stops where it comes back to its start.
GroupSet in_change;

// On success the old record has given up its lists and its slot, so callers must go on with the
// one in group_table. When no record can be allocated, the old one stays as it was and the result
// is false.
bool replace_heads(Group *old, const std::vector<uint32_t> &heads)
{
    Group *group = group_resize(old, uint32_t(heads.size()));
    if (group)
        std::copy(heads.begin(), heads.end(), group->heads);
    return group;
}

// Without GROUP_OF_GROUPS the span is empty, even if the record still carries a list of
// sub-groups.
std::span<const uint32_t> parts_of(const Group &group)
{
    return {group.sub_groups, group.flags & GROUP_OF_GROUPS ? group.sub_group_count : 0};
}

// Whether `part` is made of the group `whole`, directly or through others. As a part of `whole`, it would add
// the heads of `whole` again with every change.
bool contains_group(const Group &part, int whole)
{
    // Marks the groups already queued, so the search ends even when groups form a ring that
    // doesn't include `whole`, such as 3 made of 4 and 4 made of 3.
    GroupSet seen;
    std::vector<const Group *> open = {&part};
    while (!open.empty()) {
        const Group *group = open.back();
        open.pop_back();
        if (group->id == whole)
            return true;
        for (uint32_t id : parts_of(*group))
            if (const Group *inner = group_by_id(int(id)); inner && !seen[id]) {
                seen[id] = true;
                open.push_back(inner);
            }
    }
    return false;
}

void refresh_group_windows()
{
    for (int window : {5, 44, 45, 12, 2, 30})
        host_refresh_window(window);
}

} // namespace

// Swaps in a record with room for `count` heads and hands it the old one's other lists. Growing
// from 4 to 10 keeps the 4 heads and leaves the last 6 to the caller, while shrinking from 10 to 4
// keeps the first 4. Null means that nothing was changed.
Group *group_resize(Group *old, uint32_t count)
{
    Group *group = alloc_group(old->id, count);
    if (!group)
        return nullptr;
    // The assignment below overwrites the pointer with the old record's, so the new array has to
    // be remembered first. Otherwise both records would share one list of heads.
    uint32_t *const own_heads = group->heads;
    *group = *old;
    group->head_count = count;
    group->heads = own_heads;
    std::copy_n(old->heads, std::min(count, old->head_count), own_heads);

    old->element_selection = nullptr; // the new record has taken over these lists
    old->elements = nullptr;
    old->sub_groups = nullptr;
    group_store(group);
    return group;
}

// Takes the heads anew from the source and passes the change on through group_changed. A group
// whose own change is still running is refused, which ends rings of derived groups.
int group_rebuild_derived(int id)
{
    Group *derived = group_by_id(id);
    if (!derived || !(derived->flags & GROUP_DERIVED) || in_change[size_t(id)])
        return 0;
    const Group *source = group_by_id(derived->source_group);
    // The tests run from left to right, so heads are only derived from a source that has passed
    // them all. The new list is complete before the derived record is replaced.
    if (!source || source == derived || source->element_count || (source->flags & not_a_source) ||
        !replace_heads(derived, derived_heads(*derived, *source)))
        return 0;
    // The old pointer went stale when the record was replaced.
    derived = group_table[id];
    group_set_element_selection(*derived, {source->element_selection, source->element_selection_count});
    // A list of single channels would take precedence over the element selection just set, for
    // example in group_count_attr_elements.
    group_set_elements(*derived, {});
    group_set_sub_groups(*derived, {});
    group_changed(id);
    return 1;
}

// Joins the heads of the parts in the order of the part list: part 5 with heads 4 and 5, then part
// 2 with head 1, gives 4, 5, 1. Parts that don't exist or that contain this group add nothing.
int group_rebuild_combined(int id)
{
    Group *whole = group_by_id(id);
    if (!whole || parts_of(*whole).empty() || in_change[size_t(id)])
        return 0;
    std::vector<uint32_t> heads;
    for (uint32_t part_id : parts_of(*whole))
        if (const Group *part = group_by_id(int(part_id)); part && !contains_group(*part, id))
            heads.insert(heads.end(), part->heads, part->heads + part->head_count);
    if (!replace_heads(whole, heads))
        return 0;
    group_changed(id);
    return 1;
}

// Also runs after a delete. The source is then gone from the table, so group_rebuild_derived
// refuses and the derived groups keep their last heads.
void group_rebuild_dependants(int id)
{
    // A group can't be its own source, so such a link is cut before the dependants are looked up.
    if (Group *group = group_by_id(id); group && group->source_group == id)
        group->source_group = 0;
    for (int other = 1; other <= GROUP_MAX; ++other)
        if (group_table[other] && group_table[other]->source_group == id)
            group_rebuild_derived(other);
}

// After a delete the combined groups are built again without the missing part, unlike derived
// groups, which keep their heads.
void group_rebuild_parents(int id)
{
    for (int other = 1; other <= GROUP_MAX; ++other) {
        if (!group_table[other])
            continue;
        const auto parts = parts_of(*group_table[other]);
        if (std::find(parts.begin(), parts.end(), uint32_t(id)) != parts.end())
            group_rebuild_combined(other);
    }
}

void group_rebuild_bound_stacks(int group)
{
    for (CueStack *stack : stack_table)
        if (stack && stack->group == group)
            stack_build_group_cue(stack);
}

// The central step after an edit, also called with an id whose group has just been deleted. The
// rebuilds below call it again for each group they alter, so one edit travels through whole
// chains. With 2 derived from 1 and 3 made of 2, a change of 1 reaches 2 and then 3.
void group_changed(int id)
{
    if (!group_id_valid(id) || in_change[size_t(id)])
        return;
    // Has to be set before anything is rebuilt and stay set until the end, because the rebuild
    // functions test it as well. Without it, a ring would recurse without end.
    in_change[size_t(id)] = true;

    group_update_attr_mask(id);
    group_rebuild_bound_stacks(id);
    if (Group *group = group_table[id]) {
        sync_group_changed(group);
        vis_group_changed(id);
        group_grid_build(id, GROUP_GRID_ADD_HEADS);
    }
    cue_mark_group_users(id);
    group_rebuild_dependants(id);
    group_rebuild_parents(id);
    refresh_group_windows();
    in_change[size_t(id)] = false;
}

static void drop_group(int id)
{
    name_going(SYNC_KIND_GROUP, id);
    // The slot is emptied before the record is freed, so the table never points to freed memory.
    free_group(std::exchange(group_table[id], nullptr));
    vis_group_removed(id);
}

// The removal is sent while the record still exists. group_changed comes after the slot is empty,
// so that stacks, cues and combined groups are updated without the group.
int group_delete(int id)
{
    if (!group_by_id(id) || !group_edit_allowed(id))
        return 0;
    sync_group_removed(group_table[id]);
    drop_group(id);
    grid_delete(USER_GRIDS + id);
    group_changed(id);
    name_gone(SYNC_KIND_GROUP, id);
    return 1;
}

// Unlike group_delete, this neither asks group_edit_allowed nor calls sync_group_removed, and it
// doesn't go through group_changed: combined and derived groups aren't rebuilt here.
int group_remove(int id)
{
    if (!group_by_id(id))
        return 0;
    drop_group(id);
    grid_delete(USER_GRIDS + id);
    group_rebuild_bound_stacks(id);
    name_gone(SYNC_KIND_GROUP, id);
    gcue_programmer_levels();
    refresh_group_windows();
    return 1;
}
