/*
 * Finds the channel of a patched head that carries an attribute, with a virtual dimmer standing in
 * for a missing intensity, and walks a head's records together with the dimmers linked to them.
 * Queries that need the whole part step back by head_offset and work on the range from
 * head_records. For a free slot, the queries by index give zero, null or an empty link. The last
 * search hit and the positions of the two iterators live in file-wide variables, so one call
 * affects the next.
 */
#include "engine/show/heads/head_records.h"
#include "engine/show/heads/queries.h"

// Which channel of a head carries an attribute, and which virtual dimmer drives a channel.

namespace
{

bool is_vdim(uint32_t index)
{
    return chan_valid(index) && (head_table[index].state & STATE_VDIM_RECORD);
}

// A virtual dimmer hangs on the colour channel that stands for its part or element.
bool carries_vdim(const HeadRecord &record)
{
    // Several colours of a part may link to the same dimmer. Testing for the main attribute keeps
    // it from being counted or returned once per colour.
    return record.vdim_channel && record.attribute == head_part_main_attribute(&record);
}

// Where a fixture has no intensity of its own, the virtual dimmer's link stands for it.
bool serves_attribute(const HeadRecord &record, int attribute)
{
    return record.attribute == attribute || (attribute == ATTRIB_INTENSITY && carries_vdim(record));
}

// Where the last search found its channel. A search for the same fixture type starts there.
struct {
    const Personality *personality;
    size_t position;
} last_hit;

} // namespace

int head_attribute_channel(int head, int attribute)
{
    const HeadRecord *record = head_patched_record(head);
    if (!record || attribute < 0 || attribute >= PERSON_ATTRIBUTES)
        return 0;
    // The personality lists offsets inside the head: a head that starts at 101 with offset 4 gives
    // channel 105.
    const int offset = record->personality->attribute_channels[attribute];
    if (offset == PERSON_NO_CHANNEL || !chan_valid(head + offset))
        return 0;
    // An ignored intensity counts as absent, which makes head_value_channel turn to the virtual
    // dimmer.
    if (attribute == ATTRIB_INTENSITY && (head_table[head + offset].chan_type & CHAN_IGNORE))
        return 0;
    return head + offset;
}

int head_find_channel_of_attribute(int index, int attribute, int element)
{
    const HeadRecord *record = head_patched_record(index);
    if (!record || !(record->personality->options & HEAD_OPTIONS_DUP))
        return 0;
    const auto records = head_records(index - record->head_offset);
    const size_t start = last_hit.personality == record->personality ? last_hit.position : 0;
    // The search wraps round, so a record is tested at most once: with 10 records and a start of 7
    // the order is 7, 8, 9, then 0 to 6. The modulo also brings the stored position into range
    // when this head has fewer records in place than the one that set it.
    for (size_t i = 0; i < records.size(); ++i) {
        const size_t position = (start + i) % records.size();
        const HeadRecord &candidate = records[position];
        if (candidate.element != element || (candidate.chan_type & (CHAN_IGNORE | CHAN_16LO)) ||
            !serves_attribute(candidate, attribute))
            continue;
        last_hit = {record->personality, position};
        // A match through the link gives the dimmer's channel, not that of the colour that holds
        // the link.
        return int(candidate.attribute == attribute ? candidate.index : candidate.vdim_channel);
    }
    return 0;
}

int head_max_cell_of_attribute(int index, int attribute)
{
    HeadRecord *record = head_patched_record(index);
    if (!record || !(record->personality->options & HEAD_OPTIONS_DUP))
        return 0;
    if (!record->max_cell_cache)
        for (const HeadRecord &candidate : head_records(index - record->head_offset))
            if (serves_attribute(candidate, attribute))
                record->max_cell_cache = std::max(record->max_cell_cache, candidate.element);
    return record->max_cell_cache;
}

int head_count_main_attribute(int index)
{
    const HeadRecord *record = head_patched_record(index);
    if (!record)
        return 0;
    const auto records = head_records(index - record->head_offset);
    return int(std::count_if(records.begin(), records.end(), [](const HeadRecord &channel) {
        return !chan_is_fine(channel.chan_type) && carries_vdim(channel);
    }));
}

int head_part_main_attribute(const HeadRecord *record)
{
    if (!record || !record->personality)
        return ATTRIB_CYAN;
    return record->personality->parts[chan_part(head_person_channel(*record))].main_attribute;
}

int head_channel_part_type(int index)
{
    const HeadRecord *record = head_patched_record(index);
    if (!record)
        return 0;
    // A virtual dimmer keeps the part type in its own record; for other channels the personality
    // is asked by offset.
    if (record->state & STATE_VDIM_RECORD)
        return record->part_type;
    return pers_channel_part_type(record->personality, record->head_offset);
}

HeadVdimLink head_vdim_source(int index)
{
    const HeadRecord *record = head_patched_record(index);
    if (!record)
        return {};
    const int first = index - record->head_offset;
    // A channel outside the elements prefers the dimmer of the head's cyan channel and otherwise
    // takes the first link found in any element. A channel of element 3 accepts only links held by
    // element 3.
    if (record->element == 0) {
        const int main = head_attribute_channel(first, ATTRIB_CYAN);
        if (main && is_vdim(head_table[main].vdim_channel))
            return {main, &head_table[head_table[main].vdim_channel]};
    }
    for (const HeadRecord &channel : head_records(first)) {
        if (!chan_is_fine(channel.chan_type) && is_vdim(channel.vdim_channel) &&
            (record->element == 0 || channel.element == record->element))
            return {int(channel.index), &head_table[channel.vdim_channel]};
    }
    return {};
}

HeadRecord *head_vdim_record(const HeadRecord *record)
{
    return record ? head_vdim_source(int(record->index)).vdim : nullptr;
}

int head_vdim_channel(int index)
{
    const HeadRecord *vdim = head_vdim_source(index).vdim;
    return vdim ? int(vdim->index) : 0;
}

int head_has_vdim_record(int index)
{
    const HeadRecord *record = head_patched_record(index);
    if (!record)
        return 0;
    // Only the head's own records count here, not dimmers that it merely links to.
    const auto records = head_records(index - record->head_offset);
    return std::any_of(records.begin(), records.end(),
                       [](const HeadRecord &channel) { return channel.state & STATE_VDIM_RECORD; });
}

// ---- Iteration ----

namespace
{

// First the head's own records, then the dimmers linked to them.
struct HeadIterator {
    std::span<HeadRecord> records;
    size_t position;

    HeadRecord *start(int index)
    {
        const HeadRecord *record = head_patched_record(index);
        records = record ? head_records(index - record->head_offset) : std::span<HeadRecord>();
        position = 0;
        return next();
    }

    // The position runs over the records twice. With 3 records, 0 to 2 give the records themselves
    // and 3 to 5 look for the dimmer behind each. At 6 it stays, so further calls keep giving
    // null.
    HeadRecord *next()
    {
        if (position < records.size())
            return &records[position++];
        while (position < 2 * records.size()) {
            const HeadRecord &record = records[position++ - records.size()];
            if (chan_valid(record.vdim_channel) && carries_vdim(record))
                return &head_table[record.vdim_channel];
        }
        return nullptr;
    }
};

HeadIterator outer_iterator;
HeadIterator inner_iterator;

} // namespace

HeadRecord *head_first_record(int index)
{
    return outer_iterator.start(index);
}

HeadRecord *head_next_record()
{
    return outer_iterator.next();
}

HeadRecord *head_first_record2(int index)
{
    return inner_iterator.start(index);
}

HeadRecord *head_next_record2()
{
    return inner_iterator.next();
}
