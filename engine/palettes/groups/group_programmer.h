#pragma once
// Values of groups in the programmer. Whatever changes one marks the programmer as changed and to be sent.

#include <functional>

#include "engine/show/palettes/group_programming.h"

// ---- Setting ----

// Every new value of a group passes through here, as values of single heads pass through prog_add_channel.
// `put` writes the value, for one attribute or several at once, and says whether it could. `put` isn't called
// when the user may not control all heads of the group. Undo, the linked attributes, the output and the other
// consoles follow.
int gcue_prog_put(int group, const AttribMask &attributes, int release_heads,
                  const std::function<int()> &put);

// With the programmer's fan settings. The attributes that the show links to this one join it.
// `release_heads` takes the attribute's values of single heads out, which would win over the group's.
int gcue_prog_set(int group, int attribute, int value, int palette, const CueTimes *times, int release_heads,
                  int value2, int palette2);
int gcue_prog_set_simple(int group, int attribute, int value, int palette, const CueTimes *times,
                         int release_heads);
// With a second palette the heads fan from one to the other.
int gcue_prog_set_palette(int group, const AttribMask &attributes, int palette, int palette2,
                          const CueTimes *times);
int gcue_prog_set_text(int group, int attribute, const char *text);          // "50", "20>>60/1"
int gcue_set_text(Scene *scene, int group, int attribute, const char *text); // the same in any scene
int gcue_prog_copy_group(int source, int target);

enum WheelWidth { WHEEL_8_BITS, WHEEL_16_BITS, WHEEL_12_BITS };
int gcue_prog_set_level(int group, int attribute, int delta, int width); // a turn of a wheel

int gcue_prog_set_attr_times(int group, int attribute, const CueTimes *times, int partial, int whole);
int gcue_prog_set_attr_time_flags(int group, int attribute, uint32_t flags);
int gcue_prog_attr_update(int group, int attribute); // inverts the group's value

// ---- Taking values over from the heads ----

void gcue_prog_activate_attrs(int group, const AttribMask &attributes); // attributes that aren't set yet
// As the option "Group Cues" says: gcue_take_common_value or gcue_take_first_last.
int gcue_take_from_heads(GroupScene *element, int attribute);
int gcue_take_common_value(GroupScene *element, int attribute); // values that differ stay with their heads
bool gcue_heads_agree(const Group *group, int attribute);       // the heads show one value
int gcue_take_first_last(GroupScene *element, int attribute);   // values that differ become a fan

// ---- Removing ----

int gcue_prog_remove(GroupScene *element);
int gcue_prog_remove_group(int group);
void gcue_prog_keep_lamps(int group); // the same, for a group that goes: its lamps stay as they are
int gcue_prog_remove_attr(int group, int attribute);

// ---- Questions and marks ----

GroupScene *gcue_prog_find_attr(int group, int attribute, int *position = nullptr); // only when it is set
int gcue_prog_uses_palette(int group, int palette);
int gcue_prog_selected_value(int attribute, int *level); // of the first selected group

void gcue_prog_sync(int group, const AttribMask &attributes);
void gcue_prog_sync_attr(int group, int attribute);
void gcue_mark_attr_channels(const GroupScene *element, int attribute); // for sending
void gcue_mark_prog_heads(); // STATE_MARK on the channels whose value comes from a group

// ---- A chase of a group's intensity, between two percentages ----

int gcue_dim_chase(int group, int low, int high);
int gcue_dim_chase_level(Scene *scene, int group, int low, int high); // of a chase that the scene holds
