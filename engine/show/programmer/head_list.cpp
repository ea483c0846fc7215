#include "engine/show/heads/heads.h"
#include "engine/show/heads/personality.h"
#include "engine/show/programmer/output.h"
#include "engine/show/programmer/programmer.h"
#include "engine/show/programmer/selection.h"

// The list of patched channels. It keeps the order of the table, so the neighbour of a record in the list is
// the next one in the table that is patched.

namespace
{

bool is_listed(int index)
{
    return head_table[index].state & STATE_IN_PATCH_LIST;
}

bool leads_to(int before, int index)
{
    if (!before || before >= index || !is_listed(before))
        return false;
    const HeadRecord *next = head_table[before].next_patched;
    return !next || int(next->index) >= index;
}

// The link that leads, or would lead, to a record.
HeadRecord **link_to(int index)
{
    // Heads that move one after another leave a gap that grows. The record before it is remembered, so that
    // the gap isn't walked for each of them.
    constexpr int long_gap = 64;
    static int before_gap;
    if (!patched_channels || int(patched_channels->index) >= index)
        return &patched_channels;
    if (leads_to(before_gap, index))
        return &head_table[before_gap].next_patched;
    int before = index - 1;
    while (before > 0 && !is_listed(before))
        --before;
    if (index - before > long_gap)
        before_gap = before;
    return before ? &head_table[before].next_patched : &patched_channels;
}

} // namespace

void head_list_insert(int index)
{
    if (!chan_valid(index) || (head_table[index].state & STATE_IN_PATCH_LIST))
        return;
    HeadRecord &record = head_table[index];
    HeadRecord **link = link_to(index);
    record.next_patched = *link;
    *link = &record;
    record.state |= STATE_IN_PATCH_LIST;
    output_refresh(record);
}

void head_list_remove(int index)
{
    if (!chan_valid(index))
        return;
    HeadRecord &record = head_table[index];
    if (record.state & STATE_SELECTED)
        sel_remove_record(record);
    if (record.state & (STATE_IN_PROGRAMMER | STATE_PROG_FX)) {
        prog_clear_channel(index);
        prog_changed();
    }
    if (record.state & STATE_PARKED)
        park_forget_channel(index);
    if (record.state & STATE_IN_PATCH_LIST)
        *link_to(index) = record.next_patched;
    record.next_patched = nullptr;
    record.state = 0;
    output_forget(uint32_t(index));
}

// The index knows every number that only one head has, until somebody edits the patch.
static int indexed_head(uint32_t number)
{
    const HeadRecord *record =
        number <= HEAD_NUMBER_MAX ? head_patched_record(head_number_index[number]) : nullptr;
    const bool certain = record && record->head_offset == 0 && record->head_number == number &&
                         !(record->state & (STATE_VDIM_RECORD | STATE_SHARED_NUMBER));
    return certain ? int(record->index) : 0;
}

int head_index_of(uint32_t head_number)
{
    if (const int head = indexed_head(head_number))
        return head;
    int first = 0; // the fallback when no head of this number has the type selected last
    for (const HeadRecord *record = patched_channels; record; record = record->next_patched) {
        if (record->head_offset != 0 || record->head_number != head_number ||
            (record->state & STATE_VDIM_RECORD))
            continue;
        const bool other_type = (record->state & STATE_SHARED_NUMBER) && head_type_filter &&
                                record->personality->id != head_type_filter;
        if (!other_type)
            return int(record->index);
        if (!first)
            first = int(record->index);
    }
    return first;
}
