// Groups of single elements: a list of channels, or a choice of element numbers that holds for every head.

#include "engine/show/palettes/groups.h"

#include <algorithm>
#include <set>
#include <span>
#include <vector>

#include "engine/foundation/tables/block.h"
#include "engine/show/heads/head_records.h"

namespace
{

// The list is indexed by the element number itself, so 4 entries cover the numbers 0 to 3. Numbers
// beyond its end count as not chosen.
bool is_chosen(const Group &group, int element)
{
    return element < group.element_selection_count && group.element_selection[element];
}

// A channel with a virtual dimmer counts for intensity too, although its own attribute is another
// one.
bool carries(const HeadRecord &channel, int attribute)
{
    return channel.attribute == attribute || (attribute == ATTRIB_INTENSITY && channel.vdim_channel);
}

// The chosen elements up to `last` in which the head has the attribute.
int chosen_elements(const Group &group, uint32_t head, int attribute, int last)
{
    // The elements are taken to run from 1 to the highest one that carries the attribute. With 4
    // as the highest and 1, 3 and 6 chosen, the result is 2, or 1 if `last` is 2. Element 0 is
    // never counted.
    int highest = 0;
    for (const HeadRecord &channel : head_records(int(head)))
        if (carries(channel, attribute))
            highest = std::max<int>(highest, channel.element);
    int chosen = 0;
    for (int element = 1; element <= std::min(highest, last); ++element)
        chosen += is_chosen(group, element);
    return chosen;
}

// Whether the head has the channel. The virtual dimmers of its colours count, too.
bool head_has_channel(uint32_t head, int channel)
{
    const auto records = head_records(int(head));
    return std::any_of(records.begin(), records.end(), [&](const HeadRecord &record) {
        return int(record.index) == channel || int(record.vdim_channel) == channel;
    });
}

} // namespace

// A list of channels takes precedence over a choice of elements. A group with neither holds whole
// heads and gives 0.
int group_count_attr_elements(const Group *group, int attribute)
{
    if (group->element_count)
        return int(
            std::count_if(group->elements, group->elements + group->element_count, [&](uint32_t channel) {
                return chan_valid(channel) && head_table[channel].attribute == attribute;
            }));
    int count = 0;
    if (group->element_selection_count)
        for (uint32_t i = 0; i < group->head_count; ++i)
            count += chosen_elements(*group, group->heads[i], attribute, INT32_MAX);
    return count;
}

// Counts from zero among the elements with the channel's attribute. If the group doesn't hold the
// channel, the result is the number of places, one past the last position. An invalid channel
// gives 0, the same as the first place.
int group_attr_element_position(const Group *group, int channel)
{
    if (!chan_valid(channel))
        return 0;
    const int attribute = head_table[channel].attribute;
    if (group->element_count) {
        const std::span elements(group->elements, group->element_count);
        // If the channel isn't listed, this is the end of the list, and the count below covers all
        // channels with the attribute.
        const auto own = std::find(elements.begin(), elements.end(), uint32_t(channel));
        return int(std::count_if(elements.begin(), own, [&](uint32_t other) {
            return chan_valid(other) && head_table[other].attribute == attribute;
        }));
    }
    int position = 0;
    for (uint32_t i = 0; i < group->head_count; ++i) {
        const bool own = head_has_channel(group->heads[i], channel);
        // Without a choice of elements, the place of the head in the group is the position.
        if (!group->element_selection_count) {
            if (own)
                return int(i);
            continue;
        }
        // Heads before the channel's own count in full, its own head only up to the element
        // before. With elements 1 and 3 chosen in two heads of 4, element 3 of the second head
        // gives 2 + 1 = 3.
        position += chosen_elements(*group, group->heads[i], attribute,
                                    own ? head_table[channel].element - 1 : INT32_MAX);
        if (own)
            return position;
    }
    return group->element_selection_count ? position : int(group->head_count);
}

// Gives for each head the place where its chosen elements begin, and the total. Heads with 2, 0
// and 3 such elements start at 0, 2 and 2, and the count is 5. A head without any shares its start
// with the next, so `first` keeps one entry for each head.
ElementPlaces group_element_places(const Group *group, int attribute)
{
    ElementPlaces places = {};
    for (uint32_t head : group_heads(group)) {
        places.first.push_back(places.count);
        places.count += chosen_elements(*group, head, attribute, INT32_MAX);
    }
    return places;
}

// The element itself isn't counted: with 1, 3 and 4 chosen, element 4 has 2 before it.
int group_chosen_elements_before(const Group *group, int element)
{
    int chosen = 0;
    for (int before = 1; before < element; ++before)
        chosen += is_chosen(*group, before);
    return chosen;
}

// Leaves out a virtual dimmer if the head that it dims is in the group as well, as the same lamp
// would otherwise count twice. A dimmer whose head isn't in the group stays.
std::vector<uint32_t> group_lamps(const Group *group)
{
    const auto heads = group_heads(group);
    std::vector<uint32_t> lamps(heads.begin(), heads.end());
    // The test looks in the group's own list, because std::erase_if moves the entries of `lamps`
    // while it runs.
    std::erase_if(lamps, [heads](uint32_t head) {
        const HeadRecord *record = head_patched_record(head);
        const HeadRecord *dimmed =
            record && (record->state & STATE_VDIM_RECORD) ? head_patched_record(record->mirror_of) : nullptr;
        return dimmed && std::ranges::count(heads, dimmed->head_start);
    });
    return lamps;
}

// Gives the listed channels in their order, or every channel of each head if there is no list. The
// choice of elements and the type filter aren't applied here. Null gives an empty list.
std::vector<HeadRecord *> group_channels(const Group *group)
{
    std::vector<HeadRecord *> channels;
    if (!group)
        return channels;
    for (uint32_t channel : std::span(group->elements, group->element_count))
        if (HeadRecord *record = head_patched_record(channel))
            channels.push_back(record);
    if (!group->element_count)
        for (uint32_t head : group_heads(group))
            for (HeadRecord *record = head_first_record2(int(head)); record; record = head_next_record2())
                channels.push_back(record);
    return channels;
}

// The marks are a state bit in the channel records, shared by everyone who uses it. They hold for
// one group at a time, until the next call clears them.
void group_mark_element_channels(const Group *group)
{
    for (HeadRecord *record = patched_channels; record; record = record->next_patched)
        record->state &= ~STATE_MARK;
    if (group->element_count) {
        for (uint32_t i = 0; i < group->element_count; ++i)
            if (HeadRecord *record = head_patched_record(group->elements[i]))
                record->state |= STATE_MARK;
        return;
    }
    for (uint32_t i = 0; i < group->head_count; ++i)
        for (HeadRecord *channel = head_first_record2(int(group->heads[i])); channel;
             channel = head_next_record2()) {
            // A choice of elements goes before the type filter, which is ignored when both are
            // present. With neither, the whole head is marked.
            const bool held = group->element_selection_count     ? is_chosen(*group, channel->element)
                              : group->flags & GROUP_TYPE_FILTER ? channel->part_type == group->type_filter
                                                                 : true;
            if (held)
                channel->state |= STATE_MARK;
        }
}

// Turns the choice of elements into a list of channels, behind those already listed. Each head
// adds at most one channel for an element: with 1 and 3 chosen, two heads with three colour
// channels in every element add 4 channels, not 12.
int group_expand_elements(int id)
{
    Group *group = group_by_id(id);
    if (!group || !group->element_selection_count)
        return 0;
    std::vector<uint32_t> channels(group->elements, group->elements + group->element_count);
    const size_t before = channels.size();
    std::set<uint32_t> known(channels.begin(), channels.end());
    for (uint32_t i = 0; i < group->head_count; ++i) {
        // Starts empty for each head, as the same element numbers occur in all of them.
        std::set<uint16_t> taken;
        // The insertion into `known` has to come last. Earlier in the condition, it would also
        // record channels that the other tests then reject.
        for (const HeadRecord &channel : head_records(int(group->heads[i])))
            if (!(channel.state & STATE_VIRTUAL) && is_chosen(*group, channel.element) &&
                !taken.count(channel.element) && known.insert(channel.index).second) {
                taken.insert(channel.element);
                channels.push_back(channel.index);
            }
    }
    uint32_t *elements = alloc_head_elements(uint32_t(channels.size()));
    if (!elements)
        return 0;
    std::copy(channels.begin(), channels.end(), elements);
    // The old lists are freed only once the new one is filled, so a failed allocation leaves the
    // group as it was.
    mem_free(group->elements);
    mem_free(group->element_selection);
    group->elements = elements;
    group->element_count = uint32_t(channels.size());
    group->element_selection = nullptr;
    group->element_selection_count = 0;
    // 0 can also mean that no channel was added, although the choice of elements has been dropped.
    return channels.size() > before;
}
