#pragma once
// Values that are programmed by group: the GroupScene elements of a cue or of the programmer.

#include "engine/cues/cues.h"
#include "engine/palettes/groups/groups.h"

// ---- The elements of a scene ----

GroupScene *gcue_add(Scene *scene, int group); // at the end
// The group's element, for a new value: the same attribute of later groups with the same heads goes.
GroupScene *gcue_find_or_add(Scene *scene, int group, int attribute);
int gcue_append(Scene *scene, GroupScene *element);
GroupScene *gcue_copy(const GroupScene *element);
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
int gcue_set_text(Scene *scene, int group, int attribute, const char *text); // "50", "20>80/1"

// These give the number of entries that are still set.
int gcue_zero_attr(Scene *scene, GroupScene *element, int attribute);
int gcue_clear_all_times(Scene *scene, GroupScene *element);

int gcue_attr_channel(const GroupScene *element, int attribute, int last_head);

// ---- Channels ----

// A new scene with the values of the groups' heads in place of the groups. Null without memory.
Scene *gcue_expand(const Scene *scene, int with_groups, int copy_fx);
