#pragma once
// Values that are programmed by group: the GroupScene elements of a cue or of the programmer.

#include "engine/show/cues/cues.h"
#include "engine/show/palettes/groups.h"

constexpr int FULL_LEVEL = 0xFFFF;

// "Group Cues"
enum GroupCuesOption { GROUP_CUES_OFF, GROUP_CUES_PREFER, GROUP_CUES_WARN, GROUP_CUES_ONLY, GROUP_CUES_SAFE };

constexpr bool attribute_valid(int attribute)
{
    return attribute >= 0 && attribute < GROUP_ATTRIBUTES;
}

inline AttribMask mask_of_attribute(int attribute)
{
    AttribMask mask = {};
    if (attribute_valid(attribute))
        bit_set(uint16_t(attribute), mask);
    return mask;
}

inline std::vector<int> attributes_in(const AttribMask &mask)
{
    std::vector<int> attributes;
    for (int attribute = 0; attribute < GROUP_ATTRIBUTES; ++attribute)
        if (bit_test(uint16_t(attribute), mask))
            attributes.push_back(attribute);
    return attributes;
}

// ---- The elements of a scene ----

GroupScene *gcue_find(const Scene *scene, int group);
GroupScene *gcue_add(Scene *scene, int group); // at the end
// Later elements with some of the group's heads, whose values would win over new ones of the group.
std::vector<GroupScene *> gcue_outdone(const Scene *scene, int group, const AttribMask &attributes);
// The group's element, for new values: those that it outdoes lose the attributes.
GroupScene *gcue_make_room(Scene *scene, int group, const AttribMask &attributes);
GroupScene *gcue_find_or_add(Scene *scene, int group, int attribute);
int gcue_append(Scene *scene, GroupScene *element);
GroupScene *gcue_copy(const GroupScene *element);
void gcue_copy_list(const Scene *source, Scene *target); // behind those that the target has
int gcue_remove(Scene *scene, GroupScene *element);      // and frees it
int gcue_move(Scene *scene, int from, int to);           // later elements win over earlier ones
void gcue_drop_missing_groups(Scene *scene);             // and those without heads
int gcue_copy_group(Scene *scene, int source, int target);
int gcue_set_entry(Scene *scene, int group, int attribute, const GroupScene *source);
void gcue_clear(Scene *scene);
void gcue_clear_programmer();

// Copies the elements into a scene that has none; 0 when it has some.
int gcue_merge(Scene *source, Scene *target, int only_unrecorded, int only_selected, int mark_recorded);

// ---- Values ----

constexpr int GROUP_NO_VALUE = 0xFFFF; // in place of a palette: the value that goes out when it is used

struct GroupFan {
    int value2; // relative to the first value
    int palette2;
    int mode; // 0 around the first value, 1 mirrored from the centre, 2 from the first value
    int repeat;
    int grouping;
    int steps; // not 0: `grouping` is the number of steps
};

// A null `times` keeps the entry's own.
GroupScene *gcue_set(Scene *scene, int group, int attribute, int value, int palette, const CueTimes *times,
                     const GroupFan *fan);
GroupScene *gcue_set_simple(Scene *scene, int group, int attribute, int value, int palette,
                            const CueTimes *times);
// The same on one element, whatever later ones hold.
void gcue_element_set(GroupScene *element, int attribute, int value, int palette, const CueTimes *times,
                      const GroupFan *fan);
void gcue_entry_set_fan_form(GroupEntry &entry, const GroupFan &fan); // all of the fan but its end
// With `partial` and without `whole` only the delay is taken.
int gcue_set_attr_times(Scene *scene, int group, int attribute, const CueTimes *times, int partial,
                        int whole);
int gcue_set_attr_time_flags(Scene *scene, int group, int attribute, uint32_t flags);

// These give the number of entries that are still set.
int gcue_zero_attr(Scene *scene, GroupScene *element, int attribute);
int gcue_clear_attr_times(Scene *scene, GroupScene *element, int attribute);
int gcue_clear_all_times(Scene *scene, GroupScene *element);
int gcue_count_set(const GroupScene *element);
AttribMask gcue_set_attributes(const GroupScene *element);

// ---- What an entry means for the group's first head ----

inline bool gcue_is_set(const GroupScene *element, int attribute)
{
    return element && attribute_valid(attribute) && (element->entries[attribute].flags & GENTRY_SET);
}

int gcue_attr_channel(const GroupScene *element, int attribute, int last_head);
HeadRecord *gcue_head_of(const GroupScene *element, int attribute, int last_head);
int gcue_attr_value(const GroupScene *element, int attribute, int *level); // 0 when it isn't set
int gcue_attr_level(const GroupScene *element, int attribute, int *level); // the end of its fan
// In show units: its own times, else those of its class in the cue or in another times block. An intensity
// below that of `other` takes the times of a fade out.
int gcue_time_values(int *delay, int *fade, const Scene *cue, const GroupScene *element, int attribute,
                     const GroupScene *other, int use_alternative, const uint16_t *alternative);

// ---- Channels ----

// A new scene with the values of the groups' heads in place of the groups. Null without memory.
Scene *gcue_expand(const Scene *scene, int with_groups, int copy_fx);
// Nothing but the channels that its groups give.
Scene *gcue_expand_groups(const Scene *scene);
int gcue_expand_in_place(Scene **cue);
void gcue_programmer_levels(); // into the output of the channels that have no value of their own

struct ChannelValue {
    bool set;
    bool timed;
    uint8_t level;
    uint16_t palette;
    ChannelTime time;
};

// What the groups of a scene give, by channel; the second adds what one element gives.
std::vector<ChannelValue> gcue_values(const Scene *scene);
std::vector<ChannelValue> gcue_values(const Scene *scene, const AttribMask &attributes);
// The channels that lose what the groups gave them before.
std::vector<uint32_t> gcue_lost_channels(const Scene *scene, const AttribMask &attributes,
                                         const std::vector<ChannelValue> &before);
void gcue_element_values(const Scene *scene, const GroupScene *element, const AttribMask &attributes,
                         std::vector<ChannelValue> &values);

struct LampValue {
    uint32_t channel;
    ChannelValue value;
};

// While a palette still has the attributes: what the groups have of them becomes plain values, where one
// serves all their lamps. `left_over` gets those that the lamps now need themselves. False when no group
// refers to them.
bool gcue_leave_palette(Scene *scene, int palette, const AttribMask &attributes,
                        std::vector<LampValue> &left_over);
void gcue_cues_leave_palette(int palette, const AttribMask &attributes); // and stored FX
void gcue_prog_leave_palette(int palette, const AttribMask &attributes); // the programmer

// What an element gives one channel of the head at a position of the group. `value` stays as it is when that
// is nothing. A random order of times is drawn anew for each call.
void gcue_expand_channel(const Scene *scene, const GroupScene *element, const HeadRecord *channel,
                         int position, ChannelValue *value);
int gcue_channel_value(const Scene *scene, const GroupScene *element, const HeadRecord *channel, int position,
                       int *level, int *palette, int *delay, int *fade, uint32_t *time_flags);

void gcue_prog_changed(); // after a change of the programmer's values of groups
