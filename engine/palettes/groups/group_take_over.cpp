// A group that has no value for an attribute yet starts from what its heads show.

#include <algorithm>
#include <vector>

#include "engine/palettes/groups/group_programmer.h"
#include "engine/palettes/groups/mirrored.h"
#include "engine/programmer/programmer.h"
#include "engine/programmer/selection.h"
#include "engine/programmer/users.h"
#include "engine/showfile/free_ids.h"
#include "engine/showfile/options.h"

namespace
{

// A channel's present value as a group would hold it.
struct ShownValue {
    int level;
    int palette;
    bool driven;

    bool agrees_with(const ShownValue &other) const
    {
        return palette == other.palette && (palette || level >> 8 == other.level >> 8);
    }
};

ShownValue shown_value(const HeadRecord &channel)
{
    const uint32_t word = chan_value(int(channel.index));
    const uint32_t fine = channel.fine_channel ? uint8_t(chan_value(int(channel.fine_channel)) >> 8) : 0;
    const int level = uint8_t(word >> 8) << 8 | int(fine);
    return {mirrored_level(*channel.personality, channel.attribute, level), int(word >> 16),
            uint8_t(word) != OUTPUT_UNDRIVEN};
}

std::vector<HeadRecord *> coarse_channels_taking_part(const Group *group, int attribute)
{
    std::vector<HeadRecord *> channels = group_channels(group);
    std::erase_if(channels, [attribute](const HeadRecord *channel) {
        return channel->attribute != attribute || (channel->chan_type & CHAN_16LO) ||
               (channel->state & STATE_SUBSELECT_OUT) || !sel_element_included(channel);
    });
    return channels;
}

void keep_with_heads(const std::vector<HeadRecord *> &channels)
{
    ProgrammerEdit edit;
    for (HeadRecord *channel : channels)
        if (!(channel->state & STATE_IN_PROGRAMMER) && prog_add_channel(int(channel->index)))
            channel->state &= ~(STATE_TIMED | STATE_PROG_WORK);
    prog_changed();
}

} // namespace

int gcue_take_common_value(GroupScene *element, int attribute)
{
    const auto channels = coarse_channels_taking_part(group_by_id(int(element->group)), attribute);
    if (channels.empty())
        return 0;
    std::vector<ShownValue> values;
    for (const HeadRecord *channel : channels)
        values.push_back(shown_value(*channel));
    const auto is_driven = [](const ShownValue &value) { return value.driven; };
    if (std::any_of(values.begin(), values.end(), is_driven))
        std::erase_if(values, std::not_fn(is_driven));

    const ShownValue first = values.front();
    if (std::all_of(values.begin(), values.end(), [&](const ShownValue &v) { return v.agrees_with(first); }))
        return gcue_prog_set_simple(int(element->group), attribute, first.level, first.palette, nullptr, 0);
    keep_with_heads(channels);
    return 0;
}

int gcue_take_first_last(GroupScene *element, int attribute)
{
    const HeadRecord *first_channel = gcue_head_of(element, attribute, 0);
    const HeadRecord *last_channel = gcue_head_of(element, attribute, 1);
    if (!first_channel)
        return 0;
    const ShownValue first = shown_value(*first_channel);
    const ShownValue last = last_channel ? shown_value(*last_channel) : first;
    if (first.driven && last.driven && !first.agrees_with(last)) {
        const GroupFan fan = {last.level - first.level, 0, 0, 0, 0, 0};
        gcue_element_set(element, attribute, (first.level + last.level) / 2, 0, nullptr, &fan);
    } else {
        gcue_element_set(element, attribute, first.level, first.palette, nullptr, nullptr);
    }
    gcue_prog_changed();
    return gcue_is_set(element, attribute);
}

int gcue_take_from_heads(GroupScene *element, int attribute)
{
    return option_group_cues == GROUP_CUES_SAFE ? gcue_take_common_value(element, attribute)
                                                : gcue_take_first_last(element, attribute);
}

namespace
{

std::vector<const HeadRecord *> coarse_channels_of_head(uint32_t head, int attribute)
{
    std::vector<const HeadRecord *> channels;
    for (const HeadRecord *channel = head_first_record(int(head)); channel; channel = head_next_record())
        if (channel->attribute == attribute && !(channel->chan_type & CHAN_16LO) && sel_takes_part(channel))
            channels.push_back(channel);
    return channels;
}

// A group can only hold one value or an even fan, which is seldom what different heads show.
bool gives_what_is_shown(const GroupScene &element, int attribute)
{
    const Group &group = *group_table[element.group];
    for (uint32_t place = 0; place < group.head_count; ++place)
        for (const HeadRecord *channel : coarse_channels_of_head(group.heads[place], attribute)) {
            ChannelValue value = {};
            gcue_expand_channel(prog_scene, &element, channel, int(place), &value);
            if (value.set && value.level != uint8_t(chan_value(int(channel->index)) >> 8))
                return false;
        }
    return true;
}

// An attribute that joins must change nothing on stage.
bool join_from_heads(GroupScene *element, int attribute)
{
    if (!gcue_take_from_heads(element, attribute))
        return false;
    if (option_group_cues == GROUP_CUES_SAFE || gives_what_is_shown(*element, attribute))
        return true;
    gcue_zero_attr(prog_scene, element, attribute);
    keep_with_heads(coarse_channels_taking_part(group_table[element->group], attribute));
    return false;
}

} // namespace

void gcue_prog_activate_attrs(int id, const AttribMask &attributes)
{
    const Group *group = group_by_id(id);
    if (!group || !user_may_edit_group(id))
        return;
    ProgrammerEdit edit;
    for (uint16_t attribute = 0; attribute < PERSON_ATTRIBUTES; ++attribute) {
        if (!bit_test(attribute, attributes) || !bit_test(attribute, group->attributes) ||
            gcue_prog_find_attr(id, attribute))
            continue;
        GroupScene *element = gcue_find(prog_scene, id);
        if (!element && !(element = gcue_add(prog_scene, id)))
            return;
        if (join_from_heads(element, attribute))
            gcue_prog_sync_attr(id, attribute);
        else if (!gcue_count_set(element))
            gcue_prog_remove(element);
    }
}
