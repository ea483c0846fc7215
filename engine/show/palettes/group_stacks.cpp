// Group masters: a cue stack that is bound to a group has one cue with the channels of the group's heads.

#include <algorithm>
#include <vector>

#include "engine/foundation/host/host.h"
#include "engine/show/cues/stacks.h"
#include "engine/show/edits/free_ids.h"
#include "engine/show/edits/sync.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/palettes/groups.h"

namespace
{

// Rebuilds the one cue that stands behind a cue stack bound to a group. stack_build_group_cue
// collects the channels of the group's heads that the stack's options let through, fills a new
// scene with them, swaps it into cue_table and makes the stack's first step name it. The new scene
// is complete before the old one is freed, so a failed allocation leaves stack and cue as they
// were. Without the group, or without a channel to control, the first step is dropped instead.
constexpr uint32_t group_master = 0x1000000;
constexpr uint32_t bound_options = group_master | 0x2000000 | 0x4000000; // in CueStack::options
// The same bit as group_master, but in CueStack::more_options; the two words can't be swapped.
constexpr uint32_t bound_more_options = 0x1000000;

// A group number alone doesn't bind a stack: one bit from either option word must be set as well,
// and one is enough.
bool is_bound(const CueStack &stack)
{
    return stack.group && ((stack.options & bound_options) || (stack.more_options & bound_more_options));
}

constexpr uint64_t bits(std::initializer_list<int> attributes)
{
    uint64_t mask = 0;
    for (int attribute : attributes)
        mask |= uint64_t(1) << attribute;
    return mask;
}

// Attribute 33 is bit 1 of the second word and lands in bit 33, where the other overload puts it,
// too.
uint64_t bits(const AttribMask &mask)
{
    return mask.words[0] | uint64_t(mask.words[1]) << 32;
}

constexpr uint64_t pan_tilt = bits({ATTRIB_PAN, ATTRIB_TILT});
constexpr uint64_t intensity = bits({ATTRIB_INTENSITY});
constexpr uint64_t colour_mix = bits({ATTRIB_COL1, ATTRIB_COL2, ATTRIB_CYAN, ATTRIB_MAGENTA, ATTRIB_YELLOW,
                                      ATTRIB_WHITE, ATTRIB_AMBER, ATTRIB_UVLIME});

// What a stack's attribute class takes; class 0 takes every channel.
uint64_t class_attributes(int attribute_class)
{
    switch (attribute_class) {
    case 1:
        return pan_tilt;
    case 2:
        return bits({ATTRIB_PAN});
    case 3:
        return bits({ATTRIB_TILT});
    case 4:
        return intensity;
    case 5:
        return colour_mix;
    case 6:
        return bits({ATTRIB_ZOOM});
    case 7:
        return intensity | pan_tilt;
    case 8:
        return intensity | colour_mix;
    case 9:
        return intensity | bits(attrib_mask_beam);
    case 10:
        return intensity | pan_tilt | colour_mix;
    }
    // A class above 10 takes nothing, so its stack ends up without channels.
    return 0;
}

bool takes(const CueStack &stack, const HeadRecord &channel)
{
    const int attribute_class = stack.more_options & 0xFF;
    const bool master = stack.options & group_master;
    // The master option wins over the class, so class 0 lets everything through, fine bytes
    // included, only without it.
    if (!master && attribute_class == 0)
        return true;
    // The range check must come before the shift below, which is undefined for a negative count.
    if ((channel.chan_type & CHAN_16LO) || channel.attribute < 0 || channel.attribute >= PERSON_ATTRIBUTES)
        return false;
    return (master ? intensity : class_attributes(attribute_class)) >> channel.attribute & 1;
}

std::vector<uint32_t> channels_of(const CueStack &stack, const Group &group)
{
    const bool whole_heads =
        !group.element_selection_count && !group.element_count && !(group.flags & GROUP_TYPE_FILTER);
    // Must run before the loop, which reads STATE_MARK unless whole heads are taken.
    group_mark_element_channels(&group);
    std::vector<uint32_t> channels;
    for (uint32_t i = 0; i < group.head_count; ++i)
        for (const HeadRecord *channel = head_first_record(int(group.heads[i])); channel;
             channel = head_next_record())
            if ((whole_heads || (channel->state & STATE_MARK)) && takes(stack, *channel))
                channels.push_back(channel->index);
    // unique() drops neighbours only, so sorting comes first: 12, 5, 12 becomes 5, 12. Code that
    // searches a cue's channels by bisection needs the order, too.
    std::sort(channels.begin(), channels.end());
    channels.erase(std::unique(channels.begin(), channels.end()), channels.end());
    return channels;
}

void drop_first_step(CueStack &stack)
{
    if (stack.step_count)
        stack_delete_step(&stack, 0, 0);
    if (stack.current_step >= stack.step_count)
        stack.current_step = 0;
}

Scene *make_cue(int id, const std::vector<uint32_t> &channels)
{
    Scene *cue = alloc_scene(id, uint32_t(channels.size()), 0);
    if (!cue)
        return nullptr;
    for (size_t i = 0; i < channels.size(); ++i)
        cue->channels[i] = {channels[i], 0, 0, 0};
    // The old scene must still be in its slot here, as its name and change count carry over.
    if (const Scene *old = cue_table[id]) {
        std::copy(std::begin(old->name), std::end(old->name), cue->name);
        cue->change_count = old->change_count;
    }
    return cue;
}

} // namespace

int stack_build_group_cue(CueStack *stack)
{
    if (!is_bound(*stack))
        return 0;
    const Group *group = group_by_id(stack->group);
    if (!group) {
        drop_first_step(*stack);
        host_cue_stack_reset(stack);
        host_cue_stacks_changed();
        return 0;
    }
    const std::vector<uint32_t> channels = channels_of(*stack, *group);
    const int old_cue = stack->step_count ? stack->steps[0].cue : 0;
    if (channels.empty()) {
        if (old_cue)
            cue_remove(old_cue, 1);
        drop_first_step(*stack);
        return 0;
    }

    // The old number is kept when it is valid, so the cue is replaced in place.
    const int id = old_cue >= 1 && old_cue <= CUE_MAX ? old_cue : cue_next_free_id(1);
    Scene *cue = id ? make_cue(id, channels) : nullptr;
    if (!cue)
        return 0;
    free_scene(cue_table[id]);
    cue_table[id] = cue;
    cue->flags |= CHANGE_MADE;
    // Further steps of the stack are left alone.
    if (!stack->step_count) {
        stack_insert_step(stack, id, 0);
        stack->flags |= CHANGE_STEPS;
    } else {
        stack->steps[0].cue = uint16_t(id);
    }
    host_show_changed();
    sync_cue_changed(cue);
    host_refresh_window(12);
    host_refresh_window(31);
    return 1;
}
