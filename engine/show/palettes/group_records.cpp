/*
 * Allocates, fills and replaces the Group records behind group_table. A new record is built
 * outside the table, given its settings and lists, and then handed to group_store, which frees the
 * one it replaces. Anything still needed from the old record must be read before that. The heads
 * share the record's memory block, whereas elements, element selection and sub groups are separate
 * blocks that the record owns.
 */
#include "engine/show/palettes/group_records.h"

#include <algorithm>
#include <cstdio>
#include <strings.h>

#include "engine/foundation/tables/block.h"
#include "engine/show/edits/names.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/programmer/users.h"

// Indexed by id, hence the extra slot: 0 stands for no group. Unused ids are null.
Group *group_table[GROUP_MAX + 1];

Group *alloc_group(int id, uint32_t head_count)
{
    // One block holds the record and its heads. Their number is therefore fixed, and a group that
    // gains or loses heads needs a new record.
    auto *group = new_record<Group>("group", array_bytes<uint32_t>(head_count));
    if (!group)
        return nullptr;
    group->id = uint16_t(id);
    group->head_count = head_count;
    group->heads = BlockArrays(group).take<uint32_t>(head_count);
    group->change_count = 1;
    return group;
}

void free_group(Group *group)
{
    if (!group)
        return;
    // The heads aren't freed here, because they go with the record's own block.
    free(group->element_selection);
    free(group->elements);
    free(group->sub_groups);
    free(group);
}

uint32_t *alloc_sub_group(uint32_t count)
{
    return new_array<uint32_t>(count, "sub group");
}

uint32_t *alloc_head_elements(uint32_t count)
{
    return new_array<uint32_t>(count, "head element");
}

GroupScene *alloc_group_scene()
{
    auto *scene = new_record<GroupScene>("group scene");
    if (!scene)
        return nullptr;
    // Each entry carries its own index as attribute number, even while it isn't set. Code that
    // resets an entry has to restore it.
    uint16_t attribute = 0;
    for (GroupEntry &entry : scene->entries)
        entry.attribute = attribute++;
    return scene;
}

static bool allowed(bool allowed)
{
    if (!allowed)
        cmd_report("Not allowed by current User", 1);
    return allowed;
}

bool group_edit_allowed(int group)
{
    return allowed(user_may_edit_group(group));
}

bool group_heads_allowed(std::span<const uint32_t> heads)
{
    // A 0 is an empty place and needs no permission. An empty list passes too.
    return allowed(std::ranges::all_of(
        heads, [](uint32_t head) { return !head || user_current_may_control(int(head)); }));
}

Group *group_with_heads(int id, std::span<const uint32_t> heads)
{
    Group *group = alloc_group(id, uint32_t(heads.size()));
    if (group)
        std::copy(heads.begin(), heads.end(), group->heads);
    return group;
}

// Takes over the record. It must not be the one that is already in the slot, because that one is
// freed. Pointers to the replaced record are invalid afterwards.
void group_store(Group *group)
{
    Group *&slot = group_table[group->id];
    if (slot) {
        group->change_count = slot->change_count;
        group->sync_state = slot->sync_state;
    } else {
        // Only for an id that was free until now. A replaced group keeps its id in use.
        name_taken(SYNC_KIND_GROUP, group->id);
    }
    free_group(slot);
    slot = group;
}

void group_copy_derivation(const Group &source, Group &target)
{
    target.source_group = source.source_group;
    target.step = source.step;
    target.part = source.part;
    target.pair_position = source.pair_position;
    target.segment_size = source.segment_size;
    target.spread_count = source.spread_count;
    target.colour_tag = source.colour_tag;
    target.grid_mode = source.grid_mode;
    target.order_mode = source.order_mode;
}

void group_end_derivation(Group &group)
{
    if (!(group.flags & GROUP_DERIVED))
        return;
    // Copying from a blank record resets the source and all the picks in one go.
    group_copy_derivation(Group(), group);
    group.flags &= ~GROUP_DERIVED;
}

void group_set_name(Group &group, const std::string &name)
{
    snprintf(group.name, sizeof group.name, "%.15s", name.c_str());
}

template <typename Count>
static void replace_list(uint32_t *&list, Count &count, std::span<const uint32_t> values,
                         uint32_t *(*allocate)(uint32_t))
{
    // The copy is made before the old list is freed, so `values` may be a view of that very list.
    uint32_t *copy = values.empty() ? nullptr : allocate(uint32_t(values.size()));
    if (copy)
        std::copy(values.begin(), values.end(), copy);
    // The old list goes even when the allocation failed, and the count drops to 0 with it, so the
    // two always agree.
    mem_free(list);
    list = copy;
    count = copy ? Count(values.size()) : 0;
}

void group_set_element_selection(Group &group, std::span<const uint32_t> selection)
{
    replace_list(group.element_selection, group.element_selection_count, selection, alloc_head_elements);
}

void group_set_elements(Group &group, std::span<const uint32_t> channels)
{
    replace_list(group.elements, group.element_count, channels, alloc_head_elements);
}

void group_set_sub_groups(Group &group, std::span<const uint32_t> groups)
{
    replace_list(group.sub_groups, group.sub_group_count, groups, alloc_sub_group);
}

int group_id_named(const std::string &name)
{
    // Compares no more characters than a name can hold, so a longer name still finds the group
    // that was stored under its cut form. Going up from the lowest id decides between equal names.
    for (const Group *group : group_table)
        if (group && !strncasecmp(group->name, name.c_str(), sizeof group->name - 1))
            return group->id;
    return 0;
}

int group_highest_id()
{
    int id = GROUP_MAX;
    while (id > 0 && !group_table[id])
        --id;
    return id;
}
