#pragma once
// Gives one channel what the show holds for another. Calls that take a slot may put a new record into it;
// without memory they give 0 and change nothing.

#include <cstdint>

#include "engine/show/cues/cues.h"
#include "engine/show/cues/programming.h"

struct CueStack;

// ---- Setting ----

// Without a time the entry gets the scene's first one, if the scene keeps times.
int scene_set_channel(int channel, int value, int palette, const ChannelTime *time, Scene **slot);
int stack_set_override(int channel, int value, int palette, CueStack *stack);

// A head or channel that the group holds already stays where it is.
int group_insert_head(int group, int head, uint32_t position);
int group_append_head(int group, int head);
int group_add_head_after(int group, int head, int after); // 0 when the group lacks `after`
int group_insert_channel(int group, int channel, uint32_t position);

// ---- Copying. Not 0 when something was copied. ----

// Copies a channel's programming in the whole show. With `rename`, entries of FX move to `to` instead of
// being doubled. With `convert`, cue values are converted to the fixture type of `to`.
int channel_copy_everywhere(int from, int to, int rename, int convert);
int cues_copy_channel_checked(int from, int to, int rename, int convert); // nothing for equal channels
// Copies a channel's programming through `map`, which gives a new value for each of the 256 old ones. Values
// that `to` has of its own stay as they are.
int channel_copy_mapped(int from, int to, int rename, const uint8_t *map);

int cue_copy_channel(int from, int to, Scene **slot); // the converted value, and the FX
int cue_copy_channel_value(int from, int to, Scene **slot, int convert);
int stack_copy_override(int from, int to, CueStack *stack);
int groups_copy_channel(int from, int to);
