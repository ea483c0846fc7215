#pragma once
// Cues, FX, cue stacks, groups and palettes name a head's channels by their indices. These functions correct
// the indices when channels move. channel_copies.h copies what is programmed for channels.

#include <cstdint>

#include "engine/show/cues/cues.h"

struct CueStack;
struct FxRecord;
struct Group;
struct Palette;

// The entry of a channel in a list of ascending channels; null when there is none.
ChannelEntry *channel_entry_find(ChannelEntry *entries, uint32_t count, uint32_t channel);
ChannelEntry *stack_find_override(const CueStack *stack, int channel);
bool fx_inst_on_groups(const WaveInst *instance);

// ---- A run of channels. It may overlap its new place. The calls on one object give 1 when it changed. ----

// Updates everything that names these channels. Call it before the head records move.
void channels_move_range(int first, int new_first, int count);
int cue_move_fx(int first, int new_first, int count, Scene *cue);
int stored_fx_move_channels(int first, int new_first, int count, FxRecord *fx);
int palette_shift_channels(int first, int new_first, int count, Palette *palette);
int cue_shift_channels(int first, int new_first, int count, Scene *cue);
int fx_inst_move_channels(int first, int new_first, int count, WaveInst *instance);
int stack_move_overrides(int first, int new_first, int count, CueStack *stack);
int group_move_heads(int first, int new_first, int count, Group *group); // moves heads and single channels
int channel_shift_index(int index, int from, int to);                    // 0 when it would be negative

// ---- A run of channels goes ----

int cue_drop_fx(int first, int count, Scene *cue);
int stored_fx_drop_channels(int first, int count, FxRecord *fx);
int stack_drop_overrides(int first, int count, CueStack *stack);
int group_drop_channels(int first, int count, Group *group);
int palette_drop_channels(int first, int count, Palette *palette);

// ---- One channel ----

void channel_renumber_everywhere(int old_channel, int new_channel);
void channel_renumber_everywhere_impl(int old_channel, int new_channel);
int palette_renumber_entry(int old_channel, int new_channel, Palette *palette);
int cue_renumber_entry(int old_channel, int new_channel, Scene *cue);
int fx_inst_renumber_channel(int old_channel, int new_channel, WaveInst *instance);
int stack_renumber_override(int old_channel, int new_channel, CueStack *stack);
void groups_renumber_channel(int old_channel, int new_channel);

// ---- Values through a table of 256 ----

void values_remap_channel(int channel, const uint8_t *map);
int scene_remap_channel(int channel, const uint8_t *map, Scene *scene);
int stack_remap_override(int channel, const uint8_t *map, CueStack *stack);
// Changes the channel's value only in the programmer, or only in the show.
void channel_remap_value(int channel, const uint8_t *map, int programmer);

// ---- Copying. engine/patch/edit/channel_copies.h has the rest. ----

// Not 0 when something was copied. With `rename` the entries are moved instead of copied. With `on_groups`,
// `from` and `to` are groups and only an FX on groups is changed.
int fx_inst_copy_channel(int from, int to, WaveInst **slot, int rename, int on_groups);
