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
GroupScene *gcue_add(Scene *scene, int group); // adds an element at the end of the list
// Later elements whose groups share heads with `group`. Their values would win over new ones of `group`.
std::vector<GroupScene *> gcue_outdone(const Scene *scene, int group, const AttribMask &attributes);
// The group's element, made if necessary, for new values of these attributes. Elements that would win over it
// lose the attributes.
GroupScene *gcue_make_room(Scene *scene, int group, const AttribMask &attributes);
GroupScene *gcue_find_or_add(Scene *scene, int group, int attribute);
int gcue_append(Scene *scene, GroupScene *element);
GroupScene *gcue_copy(const GroupScene *element);
void gcue_copy_list(const Scene *source, Scene *target); // appends copies to the target's list
int gcue_remove(Scene *scene, GroupScene *element);      // removes and frees the element
int gcue_move(Scene *scene, int from, int to);           // later elements win over earlier ones
void gcue_drop_missing_groups(Scene *scene);             // also drops groups without heads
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

// Sets one attribute of a group. When `times` is null, the entry keeps its times.
GroupScene *gcue_set(Scene *scene, int group, int attribute, int value, int palette, const CueTimes *times,
                     const GroupFan *fan);
GroupScene *gcue_set_simple(Scene *scene, int group, int attribute, int value, int palette,
                            const CueTimes *times);
// Sets one attribute of an element. Unlike gcue_set it leaves later elements alone, whose values may win.
void gcue_element_set(GroupScene *element, int attribute, int value, int palette, const CueTimes *times,
                      const GroupFan *fan);
// Sets all of the fan but its second value.
void gcue_entry_set_fan_form(GroupEntry &entry, const GroupFan &fan);
// Sets the times of an entry. With `partial` and without `whole`, only the delay changes.
int gcue_set_attr_times(Scene *scene, int group, int attribute, const CueTimes *times, int partial,
                        int whole);
int gcue_set_attr_time_flags(Scene *scene, int group, int attribute, uint32_t flags);

// These functions return the number of entries that are still set.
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
// The times of an entry in show units: its own, else those of its class in the cue or in another times block.
// An intensity below that of `other` takes the times of a fade out.
int gcue_time_values(int *delay, int *fade, const Scene *cue, const GroupScene *element, int attribute,
                     const GroupScene *other, int use_alternative, const uint16_t *alternative);

// ---- Channels ----

// A new scene with the values of the groups' heads in place of the groups. Null without memory.
Scene *gcue_expand(const Scene *scene, int with_groups, int copy_fx);
// A new scene with only the values that the groups give to channels. Null without memory.
Scene *gcue_expand_groups(const Scene *scene);
int gcue_expand_in_place(Scene **cue);
void gcue_programmer_levels(); // puts group values into the output of channels without a value of their own

struct ChannelValue {
    bool set;
    bool timed;
    uint8_t level;
    uint16_t palette;
    ChannelTime time;
};

// The values that the groups of a scene give, by channel index; on request only those of some attributes.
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

// Removes a palette's attributes from the values of a scene's groups. Call it while the palette still has
// them. Where one plain value suits all lamps of a group, the group gets that value. `left_over` gets the
// values that the lamps now need themselves. False when no group refers to the attributes.
bool gcue_leave_palette(Scene *scene, int palette, const AttribMask &attributes,
                        std::vector<LampValue> &left_over);
void gcue_cues_leave_palette(int palette, const AttribMask &attributes); // for all cues and stored FX
void gcue_prog_leave_palette(int palette, const AttribMask &attributes); // for the programmer

// The value that an element gives to one channel of the head at a position of the group. `value` stays as it
// is when there is none. A random order of times is drawn anew for each call.
void gcue_expand_channel(const Scene *scene, const GroupScene *element, const HeadRecord *channel,
                         int position, ChannelValue *value);
int gcue_channel_value(const Scene *scene, const GroupScene *element, const HeadRecord *channel, int position,
                       int *level, int *palette, int *delay, int *fade, uint32_t *time_flags);

void gcue_prog_changed(); // after a change of the programmer's values of groups
