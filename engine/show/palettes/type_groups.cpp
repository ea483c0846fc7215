// The groups that the console makes by itself: all heads of a fixture type, and the parts of their elements.

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <set>
#include <strings.h>

#include "engine/show/palettes/group_records.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/heads/queries.h"
#include "engine/show/settings/options.h"
#include "engine/show/edits/free_ids.h"

namespace
{

// A formatted group name cut to 15 characters and a terminator. Names get this same cut before
// they are looked up and before they are stored, so a long name still finds the group made under
// it earlier.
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

// The head_offset test keeps one record for each head, its first channel, so a head is not counted
// once per channel. Virtual records are left out.
bool is_head_of(const HeadRecord &record, const Personality &personality)
{
    return record.personality == &personality && record.head_offset == 0 && !(record.state & STATE_VIRTUAL);
}

// Finds the lowest group id whose name is `name` or "All " plus `name`, ignoring case; 0 if there
// is none. A matching name is not enough: the group must be empty or start with a head of this
// type. A group of the same name that starts with another type's head is passed over and so not
// overwritten.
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

int free_group_id()
{
    const int highest = group_highest_id();
    // Normally one above the highest id in use, so 7 gives 8 even when 3 is free. The search from
    // 1 is for the first-free option and for when the ids are nearly used up.
    return !option_use_first_free && highest < GROUP_MAX - 1 ? highest + 1 : group_next_free_id(1);
}

// Lists the heads in the order of head_start_order, each followed directly by its patched elements
// if these are wanted.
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
        // Elements lie at equal distances: with a start of 101 and 3 channels per element they
        // begin at 101, 104 and 107. Places without a patched record are skipped.
        const int start = head_elements_start(int(head));
        for (int element = 0; element < elements; ++element)
            if (head_patched_record(start + element * personality.element_channels))
                heads.push_back(uint32_t(start + element * personality.element_channels));
    }
    return heads;
}

// The elements that have channels in the part, by element number; 0 = the element has none.
std::vector<uint32_t> elements_of_part(const Personality &personality, int part)
{
    std::vector<uint32_t> elements;
    for (int i = 0; i < personality.channel_count; ++i) {
        const PersonChannel &channel = personality.channels[i];
        if (chan_part(channel) != part)
            continue;
        // Elements can come in any order and with gaps. Channels on elements 0 and 2 give {1, 0,
        // 3}, since resize fills the gap with zeros.
        if (elements.size() <= channel.element)
            elements.resize(channel.element + 1u);
        elements[channel.element] = channel.element + 1u;
    }
    return elements;
}

// Walks the list of patched records; null means that no head of the type is patched.
const HeadRecord *first_record_of(const Personality &personality)
{
    const HeadRecord *record = patched_channels;
    while (record && record->personality != &personality)
        record = record->next_patched;
    return record;
}

// The type that the elements of a multi-element head are patched as; null for other heads.
const Personality *element_type_of(const Personality &personality)
{
    const HeadRecord *record = first_record_of(personality);
    if (!record || !(record->chan_type & CHAN_MULTI_HEAD))
        return nullptr;
    const int elements = head_elements_start(int(record->index));
    const HeadRecord *element = head_patched_record(elements);
    // An element start equal to the head's own main index means that there are no separately
    // patched elements.
    return element && elements != head_main_index(int(record->index)) ? element->personality : nullptr;
}

void make_part_groups(const Personality &personality, const GroupName &name)
{
    // Part 0 is always in the set, so a type with all its channels in part 0 ends with one entry
    // and gets no part groups. The set also makes the groups in ascending part order.
    std::set<int> parts = {0};
    for (int i = 0; i < personality.channel_count; ++i)
        parts.insert(chan_part(personality.channels[i]));
    if (parts.size() < 2)
        return;
    for (int part : parts) {
        const char *part_name = personality.parts[part].name;
        // A part without a name is numbered from 1: part 1 of "Spot" becomes "Fn2 Spot".
        const GroupName own =
            *part_name ? GroupName("%s %s", part_name, name.text) : GroupName("Fn%i %s", part + 1, name.text);
        // The part is passed as part + 1 because 0 means "no part" to group_make_person_group,
        // which subtracts the one again.
        group_make_person_group_checked(&personality, own.text, 0, part + 1);
    }
}

} // namespace

int group_find_for_person(const Personality *personality)
{
    return personality ? group_named(personality->short_name, *personality) : 0;
}

// Makes the group, or refreshes the one that group_named finds, keeping its id and icon.
// `personality` must not be null. Gives 0 only when no id or no group could be had; a type without
// heads counts as success.
int group_make_person_group(const Personality *personality, const char *whole_name, int with_elements,
                            int part)
{
    const GroupName name("%s", whole_name);
    const int known = group_named(name.text, *personality);
    const std::vector<uint32_t> heads = heads_of_type(*personality, with_elements);
    // Nothing of this type is left to group, so a group from an earlier call goes away instead of
    // staying behind with old heads.
    if (heads.empty()) {
        group_delete(known);
        return 1;
    }
    const int id = known ? known : free_group_id();
    Group *group = id ? group_with_heads(id, heads) : nullptr;
    if (!group)
        return 0;
    group_set_name(*group, name.text);
    // Taken from the table before group_store, while the id still belongs to the earlier group.
    group->icon = known ? group_table[id]->icon : 0;
    if (part)
        group_set_element_selection(*group, elements_of_part(*personality, part - 1));
    group_store(group);
    group_sort_heads(id);
    // Only a group without an icon gets an automatic one, so a refresh keeps the icon that was
    // there.
    if (!group->icon)
        group->icon = group_auto_icon(id);
    group_changed(id);
    return 1;
}

// Gives 0 without making anything for a null type or the name "vdim" in any case.
int group_make_person_group_checked(const Personality *personality, const char *name, int with_elements,
                                    int part)
{
    return personality && strcasecmp(name, "vdim") &&
           group_make_person_group(personality, name, with_elements, part);
}

// For a type "Spot" with virtual channels this makes "Spot" with heads and elements, then "Mn
// Spot" with the heads alone. Without them there is just "Spot" with the heads. Part groups follow
// in both cases.
void group_make_person_groups(const Personality *personality)
{
    // A type that is patched as its own element type gets the longer name.
    GroupName name(element_type_of(*personality) == personality ? "%s All Ele" : "%s",
                   personality->short_name);
    if (has_virtual_channels(*personality)) {
        group_make_person_group_checked(personality, name.text, 1, 0);
        // The new name also goes to make_part_groups, so the part groups of such a type carry "Mn"
        // too.
        name = GroupName("Mn %s", personality->short_name);
    }
    group_make_person_group_checked(personality, name.text, 0, 0);
    make_part_groups(*personality, name);
}

void group_make_person_groups_checked(const Personality *personality)
{
    if (personality)
        group_make_person_groups(personality);
}

void group_make_element_person_groups(const Personality *personality)
{
    // element_type_of gives null for heads without separate elements, which the checked call
    // ignores.
    group_make_person_groups_checked(element_type_of(*personality));
}

int group_make_person_groups_for(Personality *personality)
{
    group_make_person_groups_checked(personality);
    if (personality && has_virtual_channels(*personality))
        group_make_element_person_groups(personality);
    // Tells only that there was a type, not that a group was made.
    return personality != nullptr;
}

void group_make_person_groups_all()
{
    for (const Personality *personality = personalities; personality; personality = personality->next)
        group_make_person_groups(personality);
}

int group_make_pending_person_groups()
{
    constexpr uint32_t makes_groups = 0x3;
    bool pending = false;
    for (Personality *personality = personalities; personality; personality = personality->next) {
        if (!(personality->marks & PERSON_MARK_GROUPS))
            continue;
        // The mark goes even when the mode makes no groups, so switching the mode on later does
        // not bring back old requests. The result likewise tells that marks were found, not that
        // groups were made.
        personality->marks &= ~PERSON_MARK_GROUPS;
        pending = true;
        if (auto_palette_mode & makes_groups)
            group_make_person_groups(personality);
    }
    return pending;
}
