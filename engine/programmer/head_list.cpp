#include "engine/patch/heads.h"
#include "engine/personality/personality.h"
#include "engine/programmer/output.h"
#include "engine/programmer/programmer.h"
#include "engine/programmer/selection.h"

// The list of patched channels. It keeps the order of the table, so the neighbour of a record in the list is
// the next one in the table that is patched.

namespace
{

// The link that leads, or would lead, to a record.
HeadRecord **link_to(int index)
{
    while (--index > 0)
        if (head_table[index].state & STATE_IN_PATCH_LIST)
            return &head_table[index].next_patched;
    return &patched_channels;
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
    channel_output[index] = OUTPUT_UNDRIVEN;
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
    int first = 0; // serves when no head of this number has the type selected last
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
