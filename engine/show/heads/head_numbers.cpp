/*
 * Writes head numbers as text, assigns them to the parts of a head and its virtual dimmers, and
 * rebuilds the map from a number to a first channel. Each record holds its own copy of the number,
 * so a change is written to and marked on them one by one. Setting a number leaves the map as it
 * was; patch_build_head_number_map has to follow.
 */
#include <cstdio>

#include "engine/show/edits/sync.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/palettes/grids.h"

void head_number_text(int index, char *buffer, int with_element)
{
    buffer[0] = 0;
    const HeadRecord *record = head_patched_record(index);
    if (!record)
        return;

    int element = record->element;
    if (element && !with_element) {
        snprintf(buffer, HEAD_NUMBER_TEXT_SIZE, "%u.", record->head_number);
        return;
    }
    // Parts that share a number are told apart by their position, as in "12.3", even without
    // with_element.
    if (!element && (record->state & STATE_SHARED_NUMBER))
        element = head_element_position(index).element;
    if (element)
        snprintf(buffer, HEAD_NUMBER_TEXT_SIZE, "%u.%i", record->head_number, element);
    else
        snprintf(buffer, HEAD_NUMBER_TEXT_SIZE, "%u", record->head_number);
}

namespace
{

void set_record_number(HeadRecord &record, int64_t number)
{
    record.head_number = uint32_t(std::min<int64_t>(number, HEAD_NUMBER_MAX));
    sync_mark_head_changed(int(record.index));
    grid_mark_changed();
}

} // namespace

int head_set_number(int index, int number, int same)
{
    if (!head_patched_record(index) || number < 1)
        return 0;

    int part = 0;
    const auto records = head_all_records(index);
    for (HeadRecord &record : records) {
        // With number 10 the main part gets 10 and the elements 11, 12 and so on, wherever the
        // main part lies. The sum is made in 64 bits, so it cannot overflow before it is capped.
        const bool own_number = (record.chan_type & CHAN_MULTI_HEAD) && !(record.chan_type & CHAN_MULTI_MAIN);
        part += own_number && record.head_offset == 0;
        set_record_number(record, own_number && !same ? int64_t(number) + part : number);
    }

    for (const HeadRecord &record : records) {
        const HeadRecord *vdim = head_patched_record(record.vdim_channel);
        if (vdim && vdim->head_number != record.head_number)
            for (HeadRecord &channel : head_records(int(vdim->index) - vdim->head_offset))
                set_record_number(channel, record.head_number);
    }
    return 1;
}

int patch_build_head_number_map()
{
    std::fill_n(head_number_order_map, HEAD_NUMBER_SLOTS, 0);
    for (int i = 0; i < head_start_count; ++i) {
        const HeadRecord &head = head_table[head_start_order[i]];
        uint32_t &entry = head_number_order_map[std::min<uint32_t>(head.head_number, HEAD_NUMBER_MAX)];
        // A head with a shared number only fills an empty entry, so the first such head in the
        // order keeps it.
        if (!(head.state & STATE_VDIM_RECORD) && !(entry && (head.state & STATE_SHARED_NUMBER)))
            entry = head.index;
    }
    return 1;
}
