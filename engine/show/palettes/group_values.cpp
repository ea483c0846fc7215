// Setting the value of a group's attribute.

#include <algorithm>
#include <cstdio>
#include <cstring>

#include "engine/foundation/time/engine_tick.h"
#include "engine/show/heads/head_records.h"
#include "engine/show/heads/ranges.h"
#include "engine/show/palettes/group_programming.h"
#include "engine/show/palettes/mirrored.h"
#include "engine/show/programmer/programmer.h"
#include "engine/show/programmer/selection.h"

// Writes values, palettes, fans and times into the entries that a GroupScene keeps by attribute.
// gcue_set finds or adds the element of a group and passes it to gcue_element_set, which fills in
// the first value, then the fan, then the times, and flags the change. The order counts: the fan
// looks at the palette just stored to decide what its second end is. The functions for times alone
// work on entries that are set already and return 0 for others.
constexpr uint16_t entry_times_just_set = 0x2;

// The channel that carries the attribute in the group's first head, or in its last one.
int gcue_attr_channel(const GroupScene *element, int attribute, int last_head)
{
    const Group *group = group_by_id(int(element->group));
    if (!group)
        return 0;
    const HeadRecord *head = group_nth_head(group->id, 0);
    // Walks back from the end past unpatched and virtual heads. If all are virtual, the group's
    // first one remains; without last_head the loop doesn't run and the head from above stays.
    for (int i = int(group->head_count) - 1; last_head && i >= 0; --i) {
        head = head_patched_record(group->heads[i]);
        if (head && !(head->state & STATE_VIRTUAL))
            break;
    }
    return head ? head_value_channel(int(head->index), attribute) : 0;
}

static void set_first_value(GroupEntry &entry, int value, int palette, int channel)
{
    // Everything the old value left goes first, as the bits below are only added with |=.
    entry.flags &= ~(GENTRY_FAN | GENTRY_FAN_MODE | GENTRY_FAN_STEPS | GENTRY_NO_VALUE | GENTRY_RANGE_TYPE);
    entry.range_position = 0;
    entry.palette = 0;
    entry.value = 0;
    if (palette == GROUP_NO_VALUE) {
        entry.flags |= GENTRY_NO_VALUE;
    } else if (palette) {
        // A reference such as 0x8005 is stored as -32763, so comparisons must cast back to
        // uint16_t.
        entry.palette = int16_t(palette);
    } else {
        entry.value = std::clamp(value, 0, FULL_LEVEL);
        // The range is looked up by the high byte: 0x80FF is looked up as 0x80. Without a channel
        // the position stays 0.
        if (channel)
            entry.flags |= head_range_position(channel, entry.value >> 8, &entry.range_position);
    }
}

void gcue_entry_set_fan_form(GroupEntry &entry, const GroupFan &fan)
{
    entry.fan_repeat = uint16_t(fan.repeat);
    entry.fan_grouping = uint16_t(fan.grouping);
    entry.flags &= ~(GENTRY_FAN_MODE | GENTRY_FAN_STEPS);
    // Mode 3 becomes 0x30. The mask keeps a mode above 15 from spilling into GENTRY_NO_VALUE.
    entry.flags |= GENTRY_FAN | (uint32_t(fan.mode) << 4 & GENTRY_FAN_MODE);
    if (fan.steps)
        entry.flags |= GENTRY_FAN_STEPS;
}

static void set_fan(GroupEntry &entry, const GroupFan *fan)
{
    if (!fan) {
        entry.value2 = 0;
        entry.palette2 = 0;
        return;
    }
    // GROUP_NO_VALUE keeps the second end and changes the form only. Otherwise both ends are of
    // one kind: palette with palette, or level with level, where the second may be negative.
    if (fan->palette2 != GROUP_NO_VALUE) {
        entry.palette2 = int16_t(entry.palette ? fan->palette2 : 0);
        entry.value2 = entry.palette ? 0 : std::clamp(fan->value2, -FULL_LEVEL, FULL_LEVEL);
    }
    gcue_entry_set_fan_form(entry, *fan);
}

static void set_times(GroupEntry &entry, const CueTimes *times)
{
    const bool given = times && (times->flags & (CTF_FADE | CTF_DELAY));
    entry.change_tick = given ? engine_tick : 0;
    entry.state &= ~entry_times_just_set;
    // Earlier times and GENTRY_TIMED stay in the entry; just the tick and the state bit have been
    // cleared.
    if (!given)
        return;
    entry.state |= entry_times_just_set;
    entry.flags |= GENTRY_TIMED;
    entry.times = *times;
}

void gcue_element_set(GroupScene *element, int attribute, int value, int palette, const CueTimes *times,
                      const GroupFan *fan)
{
    // The attribute is used as an index unchecked and must be from 0 to GROUP_ATTRIBUTES - 1.
    GroupEntry &entry = element->entries[attribute];
    set_first_value(entry, value, palette, gcue_attr_channel(element, attribute, 0));
    set_fan(entry, fan);
    set_times(entry, times);
    entry.flags |= GENTRY_SET;
    entry.state &= ~GENTRY_STATE_RECORDED;
    element->flags |= GELEMENT_CHANGED;
}

GroupScene *gcue_set(Scene *scene, int group, int attribute, int value, int palette, const CueTimes *times,
                     const GroupFan *fan)
{
    // The group is checked first, so that no element is added for one that doesn't exist.
    GroupScene *element = group_by_id(group) ? gcue_find_or_add(scene, group, attribute) : nullptr;
    if (element)
        gcue_element_set(element, attribute, value, palette, times, fan);
    return element;
}

GroupScene *gcue_set_simple(Scene *scene, int group, int attribute, int value, int palette,
                            const CueTimes *times)
{
    return gcue_set(scene, group, attribute, value, palette, times, nullptr);
}

int gcue_set_attr_times(Scene *scene, int group, int attribute, const CueTimes *times, int partial, int whole)
{
    GroupScene *element = gcue_find(scene, group);
    if (!gcue_is_set(element, attribute) || !times || !(times->flags & (CTF_FADE | CTF_DELAY)))
        return 0;
    GroupEntry &entry = element->entries[attribute];
    if (whole || !partial) {
        entry.times = *times;
    } else {
        // A partial change leaves the fade alone. When the new times have no CTF_DELAY, the entry
        // loses that flag, too.
        entry.times.delay = times->delay;
        entry.times.delay_start = times->delay_start;
        entry.times.flags = (entry.times.flags & ~CTF_DELAY) | (times->flags & CTF_DELAY);
    }
    entry.flags |= GENTRY_TIMED;
    element->flags |= GELEMENT_CHANGED;
    return 1;
}

int gcue_set_attr_time_flags(Scene *scene, int group, int attribute, uint32_t flags)
{
    GroupScene *element = gcue_find(scene, group);
    if (!gcue_is_set(element, attribute) || !(element->entries[attribute].flags & GENTRY_TIMED))
        return 0;
    GroupEntry &entry = element->entries[attribute];
    // Bits outside the mask are ignored: 0x30001 sets 0x30000 and can't touch GENTRY_SET.
    entry.flags = (entry.flags & ~GENTRY_TIME_FLAGS) | (flags & GENTRY_TIME_FLAGS);
    element->flags |= GELEMENT_CHANGED;
    return 1;
}
