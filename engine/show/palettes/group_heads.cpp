// Which heads a group holds, and where.

#include "engine/show/palettes/groups.h"

#include <algorithm>
#include <cstring>
#include <span>
#include <string>
#include <vector>

#include "engine/foundation/host/host.h"
#include "engine/foundation/text/name_keys.h"
#include "engine/show/heads/head_records.h"

// Keeps and searches the ordered head lists of groups. A head is stored as the number of its first
// channel, and its place in the list is its place in the group, so searches that need sorted heads
// work on a copy. Entries can be 0 or unpatched, and most lookups skip those. Lookups among the
// selected groups go through the table in its own order and take the first group that holds the
// head. The upkeep functions bring lists and attribute masks back in line with the head records.
static bool is_vdim_head(uint32_t head)
{
    return head < uint32_t(channel_count) && (head_table[head].state & STATE_VIRTUAL);
}

static bool head_holds(uint32_t head, int channel)
{
    const HeadRecord *record = head_patched_record(head);
    // Head 10 with four channels holds 10 to 13.
    return record && channel >= int(head) && channel < int(head) + record->personality->channel_count;
}

int group_head_count(int group)
{
    const Group *record = group_by_id(group);
    return record ? int(record->head_count) : 0;
}

// Counts from 0 and skips unpatched heads: if the second of three heads is unpatched, n = 1 gives
// the third.
HeadRecord *group_nth_head(int group, int n)
{
    for (int i = 0; i < group_head_count(group); ++i)
        if (HeadRecord *head = head_patched_record(group_table[group]->heads[i]); head && n-- == 0)
            return head;
    return nullptr;
}

int group_head_lookup(int group, int channel)
{
    const Group *record = group_by_id(group);
    if (!record)
        return 0;
    if (!chan_valid(channel))
        return 0;
    // Callers ask for all heads of a group, in any order, so one search notes where each of them stands.
    static std::vector<uint32_t> place_of_head;
    place_of_head.resize(size_t(channel_count));
    // The places are shared by all groups, so this is only a hint and the next test has to confirm
    // it.
    const uint32_t hint = place_of_head[size_t(channel - head_table[channel].head_offset)];
    if (hint < record->head_count && head_holds(record->heads[hint], channel))
        return 1;
    bool found = false;
    for (uint32_t i = 0; i < record->head_count; ++i) {
        const uint32_t head = record->heads[i];
        if (chan_valid(head))
            place_of_head[head] = i;
        // The loop goes on after a match, so that the places of the remaining heads are noted too.
        found = found || head_holds(head, channel);
    }
    return found;
}

std::vector<uint32_t> group_sorted_heads(const Group &group)
{
    std::vector<uint32_t> heads(group.heads, group.heads + group.head_count);
    std::sort(heads.begin(), heads.end());
    return heads;
}

int group_count_common(int group, int other)
{
    const Group *a = group_by_id(group);
    const Group *b = group_by_id(other);
    if (!a || !b)
        return 0;
    const std::vector<uint32_t> others = group_sorted_heads(*b);
    // Counts entries of the first group, so a head listed there twice counts twice.
    return int(std::count_if(a->heads, a->heads + a->head_count, [&](uint32_t head) {
        return head_patched_record(head) && std::binary_search(others.begin(), others.end(), head);
    }));
}

int group_shares_head(int group, int other)
{
    return group_count_common(group, other) > 0;
}

// ---- The selected groups ----

static const Group *first_selected_with(uint32_t head, uint32_t *place)
{
    // A head of 0 must not match, because lists can hold zeros as empty entries.
    if (!first_selected_group || !head)
        return nullptr;
    for (const Group *group : group_table) {
        if (!group || !group->selection_order)
            continue;
        const std::span heads(group->heads, group->head_count);
        const auto found = std::find(heads.begin(), heads.end(), head);
        if (found != heads.end()) {
            *place = uint32_t(found - heads.begin());
            return group;
        }
    }
    return nullptr;
}

// Returns 0 for an unpatched channel, which first_selected_with takes as no head.
static uint32_t first_channel(int channel)
{
    const HeadRecord *record = head_patched_record(channel);
    return record ? record->index - record->head_offset : 0;
}

int group_find_head_position(int channel, int *position, int *count)
{
    uint32_t place = 0;
    // The place found here still counts empty entries, which are subtracted below: in 4, 0, 7 the
    // head 7 has place 2 but position 1.
    const Group *group = position ? first_selected_with(first_channel(channel), &place) : nullptr;
    if (!group)
        return 0;
    *position = int(place - std::count(group->heads, group->heads + place, 0u));
    if (count)
        *count = int(group->head_count);
    return 1;
}

int group_of_head_position(int channel)
{
    uint32_t place = 0;
    const Group *group = first_selected_with(first_channel(channel), &place);
    return group ? group_selected_position(group->id) : 0;
}

// ---- Names ----

int group_find_by_name(const char *text)
{
    std::string wanted(strlen(text) + 1, '\0');
    text_lower_no_blanks(wanted.data(), text);
    // The buffer has room for the whole text. This cuts it to what is left without blanks.
    wanted.resize(strlen(wanted.c_str()));
    if (wanted.size() < 2)
        return 0;

    const auto find = [&](size_t length) {
        for (int id = 1; id <= GROUP_MAX; ++id) {
            if (!group_table[id])
                continue;
            char name[sizeof group_table[id]->name];
            text_lower_no_blanks(name, group_table[id]->name);
            if (!strncmp(name, wanted.c_str(), length))
                return id;
        }
        return 0;
    };
    // Compares the whole name first, then fewer and fewer of its first characters.
    int id = find(wanted.size() + 1);
    // The search above included the closing zero, so only equal names matched. Here a longer
    // shared beginning beats a lower id, and a single character is never enough.
    for (size_t length = wanted.size(); !id && length >= 2; --length)
        id = find(length);
    return id;
}

int group_host_list(int selected)
{
    int lines = 0;
    host_list_clear();
    for (const Group *group : group_table) {
        if (!group || !group->head_count)
            continue;
        char text[40];
        snprintf(text, sizeof text, "G%i %s", group->id, group->name);
        host_list_add(text, group->id, group->id == selected);
        ++lines;
    }
    return lines;
}

// ---- Upkeep ----

int group_update_attr_mask(int group)
{
    Group *record = group_by_id(group);
    if (!record)
        return 0;
    // Rebuilt from nothing, so attributes of heads that have left the group disappear.
    record->attributes = {};
    for (uint32_t i = 0; i < record->head_count; ++i)
        for (const HeadRecord &channel : head_records(int(record->heads[i]))) {
            bit_set(uint16_t(channel.attribute), record->attributes);
            // A virtual dimmer gives the head intensity even without a channel for it.
            if (channel.vdim_channel)
                bit_set(ATTRIB_INTENSITY, record->attributes);
        }
    return 1;
}

void group_update_all_attr_masks()
{
    for (int id = 1; id <= GROUP_MAX; ++id)
        group_update_attr_mask(id);
}

int group_drop_removed_heads(int group)
{
    Group *record = group_by_id(group);
    if (!record)
        return 0;
    uint32_t *end = record->heads + record->head_count;
    // The remaining heads keep their order, and with it their sequence in fans. Only the count
    // shrinks, and the result tells whether anything was dropped.
    uint32_t *kept = std::remove_if(record->heads, end, is_vdim_head);
    record->head_count = uint32_t(kept - record->heads);
    return kept != end;
}

void group_drop_removed_heads_all()
{
    for (int id = 1; id <= GROUP_MAX; ++id)
        group_drop_removed_heads(id);
}
