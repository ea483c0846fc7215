/*
 * Maintains the linked list of GroupScene elements that hangs off a Scene, where later elements
 * win over earlier ones. New elements therefore go to the end, and gcue_make_room clears competing
 * attributes from later elements before an existing one takes new values. Edits of entries pass
 * through mark_changed, which also reports a change of the programmer's own scene. Whatever links
 * or unlinks an element must keep group_count in step, since gcue_move checks its range against
 * it. gcue_merge builds a filtered copy of one scene's list in another that is still empty.
 */
#include "engine/show/palettes/group_programming.h"

#include <algorithm>

#include "engine/foundation/tables/block.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/programmer/programmer.h"

namespace
{

// Flags the element, and for prog_scene also the scene itself, through gcue_prog_changed. Other
// scenes get no more than the element's flag.
void mark_changed(Scene *scene, GroupScene *element)
{
    element->flags |= GELEMENT_CHANGED;
    if (scene == prog_scene)
        gcue_prog_changed();
}

void clear_times(GroupEntry &entry)
{
    entry.flags &= ~GENTRY_TIMED;
    entry.times = {};
}

// The link that leads to the element, or the end of the list.
GroupScene **link_to_element(Scene *scene, const GroupScene *element)
{
    // Works with the address of the link, so that the first element is unlinked or inserted like
    // the others. A null element matches nothing and leads to the end, which is how gcue_append
    // finds it.
    GroupScene **link = &scene->groups;
    while (*link && *link != element)
        link = &(*link)->next;
    return link;
}

// A position past the end gives the null link at the end, and a negative one gives the first link.
// Callers check the range themselves.
GroupScene **link_at(Scene *scene, int position)
{
    GroupScene **link = &scene->groups;
    while (*link && position-- > 0)
        link = &(*link)->next;
    return link;
}

} // namespace

int gcue_count_set(const GroupScene *element)
{
    return int(std::count_if(std::begin(element->entries), std::end(element->entries),
                             [](const GroupEntry &entry) { return entry.flags & GENTRY_SET; }));
}

AttribMask gcue_set_attributes(const GroupScene *element)
{
    AttribMask mask = {};
    for (int attribute = 0; attribute < GROUP_ATTRIBUTES; ++attribute)
        if (gcue_is_set(element, attribute))
            bit_set(uint16_t(attribute), mask);
    return mask;
}

GroupScene *gcue_find(const Scene *scene, int group)
{
    GroupScene *element = scene->groups;
    while (element && element->group != uint32_t(group))
        element = element->next;
    return element;
}

int gcue_append(Scene *scene, GroupScene *element)
{
    // Accepting null lets gcue_copy_list pass on the result of gcue_copy without a test of its
    // own.
    if (!scene || !element)
        return 0;
    // The element becomes the tail. It mustn't be in another list at this point, or that list
    // would lose everything behind it.
    element->next = nullptr;
    *link_to_element(scene, nullptr) = element;
    ++scene->group_count;
    return 1;
}

// Doesn't look for an element that the group already has. Callers use gcue_find first, because it
// returns the first match and would never reach a second one.
GroupScene *gcue_add(Scene *scene, int group)
{
    GroupScene *element = alloc_group_scene();
    if (!element)
        return nullptr;
    element->group = uint32_t(group);
    gcue_append(scene, element);
    return element;
}

std::vector<GroupScene *> gcue_outdone(const Scene *scene, int group, const AttribMask &attributes)
{
    const std::vector<int> wanted = attributes_in(attributes);
    std::vector<GroupScene *> outdone;
    const GroupScene *element = gcue_find(scene, group);
    // Only elements behind the group's own can win over it. A group without an element has none,
    // because its new one will be the last. Selected groups are left out.
    for (GroupScene *later = element ? element->next : nullptr; later; later = later->next)
        if (!group_is_selected(int(later->group)) &&
            std::ranges::any_of(wanted, [later](int attribute) { return gcue_is_set(later, attribute); }) &&
            group_shares_head(group, int(later->group)))
            outdone.push_back(later);
    return outdone;
}

GroupScene *gcue_make_room(Scene *scene, int group, const AttribMask &attributes)
{
    GroupScene *found = gcue_find(scene, group);
    if (!found)
        return gcue_add(scene, group);
    // With the list A, B, C and a new intensity for A, B loses its intensity if it shares a head
    // with A, while C keeps its own if it shares none. Attributes outside the mask stay as they
    // are.
    for (GroupScene *later : gcue_outdone(scene, group, attributes))
        for (int attribute : attributes_in(attributes))
            if (gcue_is_set(later, attribute))
                gcue_zero_attr(scene, later, attribute);
    return found;
}

GroupScene *gcue_find_or_add(Scene *scene, int group, int attribute)
{
    // The test comes first, so that an invalid attribute doesn't leave a new empty element in the
    // scene.
    return attribute_valid(attribute) ? gcue_make_room(scene, group, mask_of_attribute(attribute)) : nullptr;
}

GroupScene *gcue_copy(const GroupScene *element)
{
    GroupScene *copy = element ? alloc_group_scene() : nullptr;
    if (copy) {
        *copy = *element;
        // The struct copy also took the link, which still points into the source's list.
        copy->next = nullptr;
    }
    return copy;
}

void gcue_copy_list(const Scene *source, Scene *target)
{
    for (const GroupScene *element = source->groups; element; element = element->next)
        gcue_append(target, gcue_copy(element));
}

int gcue_remove(Scene *scene, GroupScene *element)
{
    GroupScene **link = link_to_element(scene, element);
    // An element that isn't in this scene is neither unlinked nor freed.
    if (!*link)
        return 0;
    *link = element->next;
    --scene->group_count;
    mem_free_node(element);
    return 1;
}

int gcue_move(Scene *scene, int from, int to)
{
    GroupScene **link = link_at(scene, from);
    GroupScene *element = *link;
    // `from` needs its own test, because link_at turns a negative position into the first link.
    // `to` may equal the count, which means the end.
    if (from < 0 || !element || to < 0 || to > scene->group_count)
        return 0;
    *link = element->next;
    // The list is one shorter by now, so a target further down shifts by one. In A B C D, moving 0
    // to 3 inserts at 2 and gives B C A D. Moving 0 to 1 keeps the 1 and gives B A C D, since 0
    // would put A back where it was.
    link = link_at(scene, to > from + 1 ? to - 1 : to);
    element->next = *link;
    *link = element;
    return 1;
}

void gcue_drop_missing_groups(Scene *scene)
{
    for (GroupScene *element = scene->groups, *next; element; element = next) {
        // Read before gcue_remove frees the element.
        next = element->next;
        if (!group_head_count(int(element->group)))
            gcue_remove(scene, element);
    }
}

int gcue_copy_group(Scene *scene, int source, int target)
{
    const GroupScene *from = gcue_find(scene, source);
    if (!from || source == target || !group_id_valid(target))
        return 0;
    GroupScene *to = gcue_find(scene, target);
    if (!to && !(to = gcue_add(scene, target)))
        return 0;
    // Replaces all entries, so attributes that the source doesn't set are no longer set in the
    // target either. An element that the target already had keeps its place in the list.
    std::ranges::copy(from->entries, to->entries);
    mark_changed(scene, to);
    return 1;
}

int gcue_set_entry(Scene *scene, int group, int attribute, const GroupScene *source)
{
    if (!source || !attribute_valid(attribute) || !group_id_valid(group))
        return 0;
    // A copy, since gcue_find_or_add can clear the source's entry.
    const GroupEntry entry = source->entries[attribute];
    GroupScene *element = gcue_find_or_add(scene, group, attribute);
    if (!element)
        return 0;
    element->entries[attribute] = entry;
    mark_changed(scene, element);
    return 1;
}

void gcue_clear(Scene *scene)
{
    while (GroupScene *element = scene->groups) {
        scene->groups = element->next;
        mem_free_node(element);
    }
    scene->group_count = 0;
}

void gcue_clear_programmer()
{
    if (!prog_scene)
        return;
    // No elements are left to flag afterwards, so the change is noted on the scene itself.
    gcue_clear(prog_scene);
    prog_scene->flags |= CHANGE_MADE;
}

int gcue_zero_attr(Scene *scene, GroupScene *element, int attribute)
{
    if (!attribute_valid(attribute))
        return 0;
    element->entries[attribute] = {};
    // The reset also wiped the attribute number, which must match the entry's index: the merge
    // filter looks it up in the record mask.
    element->entries[attribute].attribute = uint16_t(attribute);
    mark_changed(scene, element);
    // 0 tells the caller that the element holds no more values. An invalid attribute gives 0 as
    // well, with the element unchanged.
    return gcue_count_set(element);
}

int gcue_clear_attr_times(Scene *scene, GroupScene *element, int attribute)
{
    if (!attribute_valid(attribute))
        return 0;
    clear_times(element->entries[attribute]);
    mark_changed(scene, element);
    return gcue_count_set(element);
}

int gcue_clear_all_times(Scene *scene, GroupScene *element)
{
    for (GroupEntry &entry : element->entries)
        clear_times(entry);
    mark_changed(scene, element);
    return gcue_count_set(element);
}

// ---- Merging into a cue ----

namespace
{

// Decides at two levels, first for whole elements and then for the entries of those that pass.
// Both also depend on the global record_filter.
struct MergeFilter {
    bool only_unrecorded;
    bool only_selected;

    bool takes(const GroupEntry &entry) const
    {
        return (entry.flags & GENTRY_SET) && (!only_unrecorded || !(entry.state & GENTRY_STATE_RECORDED)) &&
               (!record_filter.active || bit_test(entry.attribute, record_filter.mask));
    }

    // Whether the element is merged. Without a filter even an element without set entries is.
    bool takes(const GroupScene &element) const
    {
        if (only_selected && !group_is_selected(int(element.group)))
            return false;
        return (!only_unrecorded && !record_filter.active) ||
               std::any_of(std::begin(element.entries), std::end(element.entries),
                           [this](const GroupEntry &entry) { return takes(entry); });
    }
};

} // namespace

int gcue_merge(Scene *source, Scene *target, int only_unrecorded, int only_selected, int mark_recorded)
{
    // An empty source counts as done, even when the target has elements.
    if (!source->groups)
        return 1;
    if (target->groups)
        return 0;
    const MergeFilter filter = {only_unrecorded != 0, only_selected != 0};
    for (GroupScene *element = source->groups; element; element = element->next) {
        if (!filter.takes(*element))
            continue;
        GroupScene *copy = gcue_copy(element);
        // Elements that were appended before memory ran out stay in the target.
        if (!copy)
            return 0;
        for (GroupEntry &entry : copy->entries)
            if (!filter.takes(entry)) {
                const uint16_t attribute = entry.attribute;
                entry = {};
                entry.attribute = attribute;
            }
        // The marks go on the source, and only after the copy was made and filtered. Marked
        // earlier, the entries would be copied as recorded, and with only_unrecorded the filter
        // would then blank them all.
        if (mark_recorded)
            for (GroupEntry &entry : element->entries)
                if (filter.takes(entry))
                    entry.state |= GENTRY_STATE_RECORDED;
        gcue_append(target, copy);
    }
    return 1;
}

void gcue_prog_changed()
{
    prog_scene->flags |= CHANGE_MADE;
    prog_scene_changed();
}
