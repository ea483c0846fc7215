#pragma once
// From values of heads to values of groups, and back.

#include "engine/palettes/groups/group_cover.h"
#include "engine/show/palettes/group_programming.h"

// Puts groups in place of heads that share a value, so that the cue follows the groups from now on. What it
// plays stays the same. The mode is of CoverMode. 1 when nothing of single heads is left.
int gcue_convert_cue(Scene **cue, uint32_t mode);
int gcue_convert_fx(WaveInst **link, uint32_t mode); // 1 when the FX runs on groups afterwards

constexpr int GROUP_ALL_ATTRIBUTES = 0xFFFF;

// Takes the selected heads out of a group's value. The others keep it through smaller groups or, in the
// programmer, as values of their own. With all attributes the element is freed.
int gcue_to_heads(Scene *scene, GroupScene *element, int attribute);
int gcue_scene_to_heads(Scene *scene, GroupScene *element);
int gcue_prog_to_heads(GroupScene *element, int attribute);
int gcue_prog_to_heads_all(GroupScene *element);
