// Changing the order of a group's heads.

#include <algorithm>
#include <utility>

#include "engine/show/edits/links.h"
#include "engine/show/edits/sync.h"
#include "engine/show/heads/heads.h"
#include "engine/show/palettes/group_records.h"

// Heads on an RDM cable stand in its order, behind those that aren't on one.
static std::pair<uint32_t, uint32_t> sort_key(uint32_t head)
{
    const HeadRecord *record = head_patched_record(head);
    if (!record)
        return {UINT32_MAX, head};
    const int cable_position = record->rdm_uid ? rdm_cable_position(record->rdm_uid) : 0;
    return {cable_position, cable_position ? 0 : record->head_number};
}

int group_sort_heads(int group)
{
    Group *record = group_by_id(group);
    if (!record || !group_edit_allowed(group))
        return 0;
    std::stable_sort(record->heads, record->heads + record->head_count,
                     [](uint32_t a, uint32_t b) { return sort_key(a) < sort_key(b); });
    sync_group_changed(record);
    return 1;
}

int group_move_head(int group, int from, int to)
{
    Group *record = group_by_id(group);
    if (!record || from == to || from < 0 || to < 0 || uint32_t(from) >= record->head_count)
        return 0;
    // The place is given as it is before the head is taken out.
    const int place = std::min(to > from ? to - 1 : to, int(record->head_count) - 1);
    uint32_t *heads = record->heads;
    if (place > from)
        std::rotate(heads + from, heads + from + 1, heads + place + 1);
    else
        std::rotate(heads + place, heads + from, heads + from + 1);
    group_changed(group);
    return 1;
}
