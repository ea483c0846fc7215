/*
 * Works out the bounds of a head, its main part and the element of a channel from the records
 * alone, by walking over neighbouring parts. The chan_type flags mark the first and the main part,
 * and head_offset leads from any channel to the start of its part. The main part's personality
 * then supplies the lengths and element counts for the whole head. head_start_index relies on
 * head_channel_count, which relies on head_main_index, so head_main_index must not call back into
 * head_start_index.
 */
#include "engine/show/heads/head_records.h"
#include "engine/show/heads/queries.h"

// Where a head starts, how long it is, and which element a channel belongs to. A multi-element head is
// several patched parts in a row: its main part and one for each element.

namespace
{

// The first slot of the part that holds the record.
int part_start(const HeadRecord &record)
{
    return int(record.index) - record.head_offset;
}

bool in_multi_head(int index)
{
    // The walks below step past either end of a head, even to index 0, so the index is tested
    // before the record is read.
    return chan_valid(index) && head_table[index].personality &&
           (head_table[index].chan_type & CHAN_MULTI_HEAD);
}

} // namespace

int head_main_index(int index)
{
    const HeadRecord *record = head_patched_record(index);
    if (!record)
        return 0;
    if (!(record->chan_type & CHAN_MULTI_HEAD))
        return part_start(*record);

    // Each step lands on the last channel of the part before. The walk stops at the part marked as
    // first, since going on could enter a neighbouring multi-element head.
    for (int i = index; in_multi_head(i); i = part_start(head_table[i]) - 1) {
        if (head_table[i].chan_type & CHAN_MULTI_MAIN)
            return part_start(head_table[i]);
        if (head_table[i].chan_type & CHAN_MULTI_FIRST)
            break;
    }
    // The elements come before the main part.
    for (int i = index; in_multi_head(i); ++i)
        if (head_table[i].chan_type & CHAN_MULTI_MAIN)
            return part_start(head_table[i]);
    return part_start(*record);
}

int head_start_index(int index)
{
    const HeadRecord *record = head_patched_record(index);
    if (!record)
        return 0;
    const int plain = part_start(*record);
    if (!(record->chan_type & CHAN_MULTI_HEAD))
        return plain;

    for (int i = index; in_multi_head(i);) {
        const int start = part_start(head_table[i]);
        if (head_table[i].chan_type & CHAN_MULTI_FIRST) {
            // The start only counts if a head of this length, laid from there, reaches the
            // channel. Otherwise the channel's own part is taken as the head.
            if (!head_patched_record(start) || start + head_channel_count(index) < index)
                return plain;
            if (head_table[start].chan_type & CHAN_MULTI_FIRST)
                return start;
        }
        i = start - 1;
    }
    return plain;
}

int head_channel_count(int index)
{
    const HeadRecord *record = head_patched_record(index);
    if (!record)
        return 0;
    if (record->chan_type & CHAN_MULTI_HEAD)
        return pers_channel_count(head_main_personality(index));
    return record->personality->channel_count;
}

int head_elements_start(int index)
{
    const HeadRecord *record = head_patched_record(index);
    if (!record)
        return 0;
    const int start = head_start_index(index);
    if (record->personality->options & HEAD_OPTIONS_REPEAT)
        return start;
    // With the main part in front this passes over it: a main part at 101 to 104 puts the elements
    // at 105. With the elements in front it stops at once.
    for (int i = start; i < channel_count; ++i)
        if (!(head_table[i].chan_type & CHAN_MULTI_MAIN))
            return i;
    return index;
}

HeadElement head_element_of_channel(int index)
{
    const Personality *personality = head_main_personality(index);
    if (!personality)
        return {};
    const int offset = index - head_elements_start(index);
    if (offset < 0)
        return {};

    // With elements of 3 channels from 105 on, channel 109 has offset 4 and so lies in element 2
    // at offset 1. Offsets past the last element, as in a main part that follows them, give none.
    if (personality->options & (HEAD_OPTIONS_BEFORE | HEAD_OPTIONS_AFTER)) {
        const int channels = personality->element_channels;
        if (channels && index != head_main_index(index) && offset / channels < personality->element_count)
            return {offset / channels + 1, offset % channels};
    } else if (personality->options & HEAD_OPTIONS_REPEAT) {
        // Here each element is a complete copy of the personality: with 5 channels and a start at
        // 11, channel 18 has offset 7, which is element 2 at offset 2.
        const int channels = personality->channel_count;
        if (channels)
            return {offset / channels + 1, offset % channels};
    }
    return {};
}

HeadElement head_element_position(int index)
{
    return in_multi_head(index) ? head_element_of_channel(index) : HeadElement{};
}

Personality *head_main_personality(int index)
{
    const HeadRecord *main = head_patched_record(head_main_index(index));
    return main ? main->personality : nullptr;
}

int head_element_count(int index)
{
    const Personality *personality = head_main_personality(index);
    if (!personality)
        return 0;
    if (!in_multi_head(index))
        return 1;
    if (personality->options & (HEAD_OPTIONS_BEFORE | HEAD_OPTIONS_AFTER))
        return personality->element_count + 1;
    return personality->options & HEAD_OPTIONS_REPEAT ? personality->element_count : 1;
}

int head_cell_count(int index)
{
    const Personality *personality = head_main_personality(index);
    if (!personality)
        return 0;
    // Duplicated elements lie inside a single personality, so their number comes from its channels
    // and not from the patched parts.
    if (personality->options & HEAD_OPTIONS_DUP)
        return pers_max_element_number(personality);
    return in_multi_head(index) && (personality->options & HEAD_OPTIONS_ELEMENTS) ? personality->element_count
                                                                                  : 0;
}

int head_cells_independent(int index)
{
    if (head_cell_count(index) < 2)
        return 0;
    // A cell count of 2 or more already implies a main personality, so the pointer is not tested
    // again.
    const Personality *personality = head_main_personality(index);
    if (!(personality->options & HEAD_OPTIONS_DUP))
        return 1;
    for (const HeadRecord &record : head_records(head_main_index(index)))
        if (record.element > 1 && !(record.chan_type & CHAN_INDEPENDENT))
            return 0;
    return 1;
}

int multi_head_single_number(int index)
{
    if (!in_multi_head(index))
        return 0;
    const auto records = head_all_records(index);
    return std::all_of(records.begin(), records.end(), [&](const HeadRecord &record) {
        return record.head_number == records[0].head_number;
    });
}

int patch_single_multi_head()
{
    int heads = 0;
    for (const HeadRecord *record = patched_channels; record; record = record->next_patched)
        heads += record->head_offset == 0;
    // A main part with 8 elements has 9 part starts and an element count of 9, so it passes; one
    // more head makes 10 and fails. An empty patch passes before patched_channels is read.
    return heads < 2 || head_element_count(patched_channels->index) >= heads;
}
