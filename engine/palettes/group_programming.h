#pragma once
// Values that are programmed by group: the GroupScene elements of a cue or of the programmer.

#include "engine/cues/cues.h"
#include "engine/palettes/groups.h"

void gcue_clear(Scene *scene);
void gcue_clear_programmer();
GroupScene *gcue_copy(const GroupScene *element);
int gcue_append(Scene *scene, GroupScene *element);
int gcue_clear_all_times(Scene *scene, GroupScene *element);

// Copies the elements into a scene that has none; 0 when it has some.
int gcue_merge(Scene *source, Scene *target, int only_unrecorded, int only_selected, int mark_recorded);

int gcue_set_text(Scene *scene, int group, int attribute, const char *text);

// A new scene with the values of the groups' heads in place of the groups. Null without memory.
Scene *gcue_expand(const Scene *scene, int with_groups, int copy_fx);
