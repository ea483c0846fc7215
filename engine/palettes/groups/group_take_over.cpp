// A group that has no value for an attribute yet starts from what its heads show.

#include <algorithm>
#include <vector>

#include "engine/palettes/groups/group_programmer.h"
#include "engine/show/edits/free_ids.h"
#include "engine/show/palettes/mirrored.h"
#include "engine/show/programmer/programmer.h"
#include "engine/show/programmer/selection.h"
#include "engine/show/programmer/users.h"
#include "engine/show/settings/options.h"

namespace
{

// A channel's present value as a group would hold it.
struct ShownValue {
    // 16 bits with the coarse byte on top, after mirrored_level.
    int level;
    // 0 when the channel shows a plain level.
    int palette;
    bool driven;

    // Without a palette only the coarse bytes count: 0x8001 agrees with 0x80FF, but 0x7FFF doesn't
    // agree with 0x8000. With the same palette the levels don't matter.
    bool agrees_with(const ShownValue &other) const
    {
        return palette == other.palette && (palette || level >> 8 == other.level >> 8);
    }
};

// The word holds the palette from bit 16 up, the level in bits 8 to 15 and the sign of being
// undriven in the low byte. A coarse 0x80 and a fine 0x40 make 0x8040; a channel without a fine
// one gets 0 there.
ShownValue shown_value(const HeadRecord &channel)
{
    const uint32_t word = chan_value(int(channel.index));
    const uint32_t fine = channel.fine_channel ? uint8_t(chan_value(int(channel.fine_channel)) >> 8) : 0;
    const int level = uint8_t(word >> 8) << 8 | int(fine);
    return {mirrored_level(*channel.personality, channel.attribute, level), int(word >> 16),
            uint8_t(word) != OUTPUT_UNDRIVEN};
}

// Fine channels are left out because shown_value reads them along with their coarse channel. The
// list can be empty.
std::vector<HeadRecord *> coarse_channels_taking_part(const Group *group, int attribute)
{
    std::vector<HeadRecord *> channels = group_channels(group);
    std::erase_if(channels, [attribute](const HeadRecord *channel) {
        return channel->attribute != attribute || (channel->chan_type & CHAN_16LO) ||
               (channel->state & STATE_SUBSELECT_OUT) || !sel_element_included(channel);
    });
    return channels;
}

// Gives the channels programmer values of their own. Those that already have one are passed over,
// so what the user set by hand stays untouched.
void keep_with_heads(const std::vector<HeadRecord *> &channels)
{
    ProgrammerEdit edit;
    for (HeadRecord *channel : channels)
        if (!(channel->state & STATE_IN_PROGRAMMER) && prog_add_channel(int(channel->index)))
            channel->state &= ~(STATE_TIMED | STATE_PROG_WORK);
    prog_changed();
}

} // namespace

// Without channels the result is true, and front() is then never reached. Comparing with the first
// is enough, since values that agree with it agree with each other.
bool gcue_heads_agree(const Group *group, int attribute)
{
    const auto channels = coarse_channels_taking_part(group, attribute);
    return std::ranges::all_of(channels, [&](const HeadRecord *channel) {
        return shown_value(*channel).agrees_with(shown_value(*channels.front()));
    });
}

// Gives 0 when no channel takes part or the values differ. In the second case the heads have got
// values of their own and the group stays without one.
int gcue_take_common_value(GroupScene *element, int attribute)
{
    const auto channels = coarse_channels_taking_part(group_by_id(int(element->group)), attribute);
    if (channels.empty())
        return 0;
    std::vector<ShownValue> values;
    for (const HeadRecord *channel : channels)
        values.push_back(shown_value(*channel));
    const auto is_driven = [](const ShownValue &value) { return value.driven; };
    // Heads that nothing drives have no say while another is driven: 0x8000 driven beside 0
    // undriven gives 0x8000. When none is driven all stay, so `values` is never empty below.
    if (std::any_of(values.begin(), values.end(), is_driven))
        std::erase_if(values, std::not_fn(is_driven));

    const ShownValue first = values.front();
    if (std::all_of(values.begin(), values.end(), [&](const ShownValue &v) { return v.agrees_with(first); }))
        return gcue_prog_set_simple(int(element->group), attribute, first.level, first.palette, nullptr, 0);
    keep_with_heads(channels);
    return 0;
}

// Looks at the two ends only, so heads between them may show something else.
// gcue_prog_activate_attrs checks for that afterwards.
int gcue_take_first_last(GroupScene *element, int attribute)
{
    const HeadRecord *first_channel = gcue_head_of(element, attribute, 0);
    const HeadRecord *last_channel = gcue_head_of(element, attribute, 1);
    if (!first_channel)
        return 0;
    const ShownValue first = shown_value(*first_channel);
    const ShownValue last = last_channel ? shown_value(*last_channel) : first;
    if (first.driven && last.driven && !first.agrees_with(last)) {
        // Mode 0 spreads around the first value, hence the middle as value and the whole distance
        // as value2. Ends at 0x4000 and 0xC000 give 0x8000 for both, which reaches from 0x4000 to
        // 0xC000 again.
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

// ---- Attributes that join a value. They must change nothing on stage. ----

// A group can only hold one value or an even fan, which is seldom what different heads show.
static AttribMask attributes_that_differ(const GroupScene *element, const AttribMask &joined)
{
    static std::vector<ChannelValue> values; // kept clear: a group fills only a small part
    values.resize(size_t(channel_count));
    gcue_element_values(prog_scene, element, joined, values);
    AttribMask differing = {};
    // The table is read without a check, so the element's group has to exist; the caller has made
    // sure of it.
    const std::vector<HeadRecord *> channels = group_channels(group_table[element->group]);
    for (const HeadRecord *channel : channels) {
        // Only coarse bytes are compared, so a difference in the fine byte alone doesn't count.
        const ChannelValue &value = values[channel->index];
        if (value.set && !(channel->chan_type & CHAN_16LO) && sel_takes_part(channel) &&
            value.level != uint8_t(chan_value(int(channel->index)) >> 8))
            bit_set(uint16_t(channel->attribute), differing);
    }
    // Whole heads are cleared, not just the group's channels. An entry left set would be taken for
    // a value of the next group.
    for (const HeadRecord *channel : channels)
        for (const HeadRecord &touched : head_records(int(channel->head_start)))
            values[touched.index] = {};
    return differing;
}

void gcue_prog_activate_attrs(int id, const AttribMask &attributes)
{
    const Group *group = group_by_id(id);
    if (!group || !user_may_edit_group(id))
        return;
    std::vector<int> wanted = attributes_in(attributes);
    // Drops attributes that the group's heads don't have and those that already hold a value, so
    // activation never overwrites one.
    std::erase_if(wanted, [&](int attribute) {
        return !bit_test(uint16_t(attribute), group->attributes) || gcue_prog_find_attr(id, attribute);
    });
    if (wanted.empty())
        return;
    GroupScene *element = gcue_find(prog_scene, id);
    if (!element && !(element = gcue_add(prog_scene, id)))
        return;

    ProgrammerEdit edit;
    AttribMask joined = {};
    for (int attribute : wanted)
        if (gcue_take_from_heads(element, attribute))
            bit_set(uint16_t(attribute), joined);
    // Needed only for first and last values, which take no notice of the heads between. The safe
    // way takes a value only when the heads that count agree.
    if (option_group_cues != GROUP_CUES_SAFE)
        for (int attribute : attributes_in(attributes_that_differ(element, joined))) {
            // Clearing the group's value and giving the heads their own ends as the safe way does
            // when heads differ.
            gcue_zero_attr(prog_scene, element, attribute);
            keep_with_heads(coarse_channels_taking_part(group, attribute));
        }
    // The element may have been added above and got nothing, or lost it all again. `joined` still
    // names attributes that were given back, so these are passed on to the sync as well.
    if (!gcue_count_set(element))
        gcue_prog_remove(element);
    else
        gcue_prog_sync(id, joined);
}
