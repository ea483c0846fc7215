// The groups that the console makes by itself: all heads of a fixture type, and the parts of their elements.

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <set>
#include <strings.h>

#include "engine/foundation/tables/show_tables.h"
#include "engine/palettes/groups/groups.h"
#include "engine/patch/head_records.h"
#include "engine/personality/library/queries.h"
#include "engine/showfile/options.h"

namespace
{

// A group name, cut to the 15 characters that fit before the final zero. "All " with a type name
// of 14 letters makes 18 characters and loses the last three. Names are compared in this cut form,
// too, so a group is found again under the name it was given.
struct GroupName {
    char text[16] = {};

    template <typename... Values> explicit GroupName(const char *format, Values... values)
    {
        char whole[80];
        snprintf(whole, sizeof whole, format, values...);
        snprintf(text, sizeof text, "%.15s", whole);
    }
};

bool has_virtual_channels(const Personality &personality)
{
    return personality.options & (HEAD_OPTIONS_BEFORE | HEAD_OPTIONS_AFTER);
}

bool is_head_of(const HeadRecord &record, const Personality &personality)
{
    return record.personality == &personality && record.head_offset == 0 &&
           !(record.state & STATE_VDIM_RECORD);
}

// Looks for the group that a new one may replace: it has the name, with or without "All " before
// it, in any case. It must also be empty or begin with a head of this type, so a group of the same
// name for another type is left alone.
int group_named(const char *name, const Personality &personality)
{
    const GroupName all("All %s", name);
    for (int id = 1; id <= GROUP_MAX; ++id) {
        const Group *group = group_table[id];
        if (!group || (strcasecmp(group->name, name) && strcasecmp(group->name, all.text)))
            continue;
        const HeadRecord *first = group_nth_head(id, 0);
        if (!group->head_count || (first && first->personality == &personality))
            return id;
    }
    return 0;
}

// With groups 1, 2 and 7 in use, this gives 8, or 3 when the option asks for the first free id.
// Once the highest id reaches GROUP_MAX - 1, gaps are filled in either case. 0 means that the
// table is full.
int free_group_id()
{
    int highest = GROUP_MAX;
    while (highest > 0 && !group_table[highest])
        --highest;
    if (!option_use_first_free && highest < GROUP_MAX - 1)
        return highest + 1;
    for (int id = 1; id <= GROUP_MAX; ++id)
        if (!group_table[id])
            return id;
    return 0;
}

// In the order of the patch, each head followed by its patched elements if these are asked for.
// Elements lie element_channels apart: from 101 with 4 channels each, they start at 101, 105 and
// 109.
std::vector<uint32_t> heads_of_type(const Personality &personality, bool with_elements)
{
    std::vector<uint32_t> heads;
    for (int i = 0; i < head_start_count; ++i) {
        const uint32_t head = head_start_order[i];
        if (!is_head_of(head_table[head], personality))
            continue;
        heads.push_back(head);
        const int elements =
            with_elements && has_virtual_channels(personality) ? personality.element_count : 0;
        const int start = head_elements_start(int(head));
        for (int element = 0; element < elements; ++element)
            if (head_patched_record(start + element * personality.element_channels))
                heads.push_back(uint32_t(start + element * personality.element_channels));
    }
    return heads;
}

// By element number: those that have channels in the part.
std::vector<uint32_t> elements_of_part(const Personality &personality, int part)
{
    std::vector<uint32_t> elements;
    for (int i = 0; i < personality.channel_count; ++i) {
        const PersonChannel &channel = personality.channels[i];
        if (chan_part(channel) != part)
            continue;
        if (elements.size() <= channel.element)
            elements.resize(channel.element + 1u);
        elements[channel.element] = channel.element + 1u;
    }
    return elements;
}

// The count is written only once the list exists, so a failed allocation doesn't leave a count
// without a list.
void select_elements(Group &group, const std::vector<uint32_t> &elements)
{
    group.element_selection = elements.empty() ? nullptr : alloc_head_elements(uint32_t(elements.size()));
    if (!group.element_selection)
        return;
    std::copy(elements.begin(), elements.end(), group.element_selection);
    group.element_selection_count = uint16_t(elements.size());
}

constexpr int all_parts = -1;

// Builds a group, or rebuilds the one of that name under its old id and with its old icon. The old
// group goes before the heads are collected, so a type without heads ends up with no group here.
void make_group(const Personality &personality, const GroupName &name, bool with_elements,
                int part = all_parts)
{
    if (!strcasecmp(name.text, "vdim"))
        return;
    int id = group_named(name.text, personality);
    uint32_t icon = 0;
    if (id) {
        icon = group_table[id]->icon;
        free_group(group_table[id]);
        // The slot is cleared because the function can still return before a new group fills it.
        group_table[id] = nullptr;
    } else {
        id = free_group_id();
    }
    const std::vector<uint32_t> heads = heads_of_type(personality, with_elements);
    // Id 0 stands for a full table, and an empty list of heads makes no group.
    Group *group = id && !heads.empty() ? alloc_group(id, uint32_t(heads.size())) : nullptr;
    if (!group)
        return;
    // The group has to be in the table first, since sorting, the icon and group_changed find it by
    // its id.
    group_table[id] = group;
    std::copy(heads.begin(), heads.end(), group->heads);
    std::copy(std::begin(name.text), std::end(name.text), group->name);
    group_sort_heads(id);
    group->icon = icon ? icon : group_auto_icon(id);
    if (part != all_parts)
        select_elements(*group, elements_of_part(personality, part));
    // Comes last, so that whatever depends on the group sees its heads, icon and element selection
    // complete.
    group_changed(id);
}

const HeadRecord *first_record_of(const Personality &personality)
{
    const HeadRecord *record = patched_channels;
    while (record && record->personality != &personality)
        record = record->next_patched;
    return record;
}

// What the elements of a multi-element head are patched as, null for other heads.
const Personality *element_type_of(const Personality &personality)
{
    const HeadRecord *record = first_record_of(personality);
    if (!record || !(record->chan_type & CHAN_MULTI_HEAD))
        return nullptr;
    const int elements = head_elements_start(int(record->index));
    const HeadRecord *element = head_patched_record(elements);
    return element && elements != head_main_index(int(record->index)) ? element->personality : nullptr;
}

void make_part_groups(const Personality &personality, const GroupName &name)
{
    // Part 0 is always in the set. If no channel belongs to another part, a part group would only
    // repeat the main one, so none is made.
    std::set<int> parts = {0};
    for (int i = 0; i < personality.channel_count; ++i)
        parts.insert(chan_part(personality.channels[i]));
    if (parts.size() < 2)
        return;
    // The set runs in rising order, so parts are made in that order. An unnamed part is numbered
    // from 1: part 1 of "Spot" becomes "Fn2 Spot".
    for (int part : parts) {
        const char *part_name = personality.parts[part].name;
        make_group(personality,
                   *part_name ? GroupName("%s %s", part_name, name.text)
                              : GroupName("Fn%i %s", part + 1, name.text),
                   false, part);
    }
}

// A type with virtual channels gets two groups: its plain name holds heads and elements, and "Mn"
// the heads alone. Part groups take the name that was used last, so there they carry "Mn", too.
void make_groups(const Personality &personality)
{
    GroupName name(element_type_of(personality) == &personality ? "%s All Ele" : "%s",
                   personality.short_name);
    if (has_virtual_channels(personality)) {
        make_group(personality, name, true);
        name = GroupName("Mn %s", personality.short_name);
    }
    make_group(personality, name, false);
    make_part_groups(personality, name);
}

} // namespace

int group_make_person_groups_for(Personality *personality)
{
    if (!personality)
        return 0;
    // The type's own groups come first, then those of the type that its elements are patched as.
    // Only a missing personality gives 0.
    make_groups(*personality);
    const Personality *elements =
        has_virtual_channels(*personality) ? element_type_of(*personality) : nullptr;
    if (elements)
        make_groups(*elements);
    return 1;
}
