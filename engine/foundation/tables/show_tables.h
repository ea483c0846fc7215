// How the show's records are made and freed.
//
// A constructor gives a zero-filled record but for what its comment says, or null when there is no memory or
// a count is beyond all sense. Counts can come straight from a file. The record's arrays lie in the same
// block, so the record's own destructor frees them; what a destructor frees besides is said there. A
// destructor does nothing for null.
//
// The records are declared in the headers of the folders that own them: include those too.
#pragma once

#include <cstddef>
#include <cstdint>

struct Automation;
struct Bitmap;
struct ChannelEntry;
struct CueStack;
struct Curve;
struct ExecGrid;
struct ExecGridItem;
struct FxRecord;
struct Grid;
struct GridCell;
struct GridPos;
struct Group;
struct GroupScene;
struct KeyMacro;
struct LiveCopy;
struct MultiPatch;
struct NetPort;
struct Palette;
struct PaletteExtra;
struct PersonChannel;
struct PersonElement;
struct PersonEmitter;
struct Personality;
struct PersonMacro;
struct PersonRange;
struct Preset;
struct SaveSelect;
struct Scene;
struct StackStep;
struct StageItem;
struct UndoRecord;
struct View;
struct Wave;
struct WaveInst;

// ---- Cues, cue stacks and FX ----

Scene *alloc_scene(int id, uint32_t channel_count, uint32_t time_count); // times only with channels
void free_scene(Scene *scene);
void free_scene_contents(Scene *scene); // its FX and group values; the scene stays

CueStack *alloc_stack(int id); // with the show's default chase timing
void free_stack(CueStack *stack);
StackStep *alloc_stack_steps(uint32_t count);      // numbered from 0, each with a serial of its own
void free_step_array(StackStep *steps, int count); // with their texts
void free_step_array_if(StackStep *steps, int count);
ChannelEntry *alloc_override(uint32_t count); // not zero-filled
void free_stack_block(ChannelEntry *overrides);
uint64_t next_step_uid(); // never the same twice

GroupScene *alloc_group_scene();
WaveInst *alloc_wave_inst(uint32_t part_count);
void free_wave_inst(WaveInst *instance);
FxRecord *alloc_fx(int id, uint32_t head_count, uint32_t type_count);
void free_fx(FxRecord *fx); // with the scene that it holds
Wave *alloc_wave(int id, uint32_t heads, uint32_t attributes, uint32_t steps);
void free_wave(Wave *wave);
// Cells inside both sizes stay; a wave for one head gives its values to all. 0 without memory, and the wave
// stays as it was.
int resize_wave(uint32_t heads, uint32_t attributes, uint32_t steps, Wave *wave);

// ---- Palettes, groups and grids ----

Palette *alloc_palette(uint32_t count);
void free_palette(Palette *palette);
PaletteExtra *alloc_palette_extra();
void free_palette_extra(PaletteExtra *extra);

Group *alloc_group(int id, uint32_t head_count);
void free_group(Group *group); // with its lists of elements and groups
uint32_t *alloc_sub_group(uint32_t count);
uint32_t *alloc_head_elements(uint32_t count);

Grid *alloc_grid(int id, uint32_t width, uint32_t height, uint32_t rows);
void free_grid(Grid *grid);
GridCell *alloc_grid_cells(uint32_t count);
void free_grid_cells(GridCell *cells);
GridPos *alloc_grid_positions(uint32_t count);
void free_grid_positions(GridPos *positions);

// ---- Personalities ----

Personality *alloc_person(uint32_t channel_count); // its arrays are made one by one
// Frees all that the record owns, and takes it out of every place that could still name it.
void free_person(Personality *personality);
// Drops ranges, presets, macros and parts; keeps channels, elements and emitters.
int clear_person(Personality *personality);

PersonChannel *alloc_person_channels(uint32_t count);
PersonRange *alloc_person_ranges(uint32_t count);
Preset *alloc_preset(uint32_t entry_count);
PersonMacro *alloc_macro(uint32_t data_length);
MultiPatch *alloc_multi_patch(uint32_t count); // null for none
PersonElement *alloc_person_elements(uint32_t count);
PersonEmitter *alloc_person_emitters(uint32_t count);
void free_person_channels(PersonChannel *channels);
void free_person_ranges(PersonRange *ranges);
void free_preset(Preset *preset);
void free_person_macro(PersonMacro *macro);
void free_multi_patch(MultiPatch *parts);
void free_person_elements(PersonElement *elements);
void free_person_emitters(PersonEmitter *emitters);

// ---- The stage, the console's desk, and the rest ----

StageItem *alloc_item();
void free_item(StageItem *item); // with its text
char *alloc_text(const char *text);
void free_text(char *text);
Bitmap *alloc_bitmap(int id, uint32_t width, uint32_t height, uint32_t depth);
void free_bitmap(Bitmap *bitmap);
View *alloc_view(int id, uint32_t window_count, uint32_t item_count);
void free_view(View *view);
KeyMacro *alloc_key_macro(uint32_t step_count);
void free_key_macro(KeyMacro *macro);
ExecGrid *alloc_exec_grid(int id, uint32_t columns, uint32_t rows);
void free_exec_grid(ExecGrid *grid); // with its items
ExecGridItem *alloc_exec_grid_item(uint32_t type);
void free_exec_grid_item(ExecGridItem *item);
Automation *alloc_automation();
void free_automation(Automation *automation);
Curve *alloc_curve(int id);
void free_curve(Curve *curve);
NetPort *alloc_net_ports(uint32_t count); // null for none
void free_net_ports(NetPort *ports);
LiveCopy *alloc_live_copy(uint32_t entry_count, uint32_t map_count, uint32_t map_size);

// These hold an entry for each channel slot of the engine's size.
UndoRecord *alloc_undo();
void free_undo(UndoRecord *record);
SaveSelect *alloc_save_select();

// ---- Plain blocks ----

void *mem_alloc(size_t size); // not zero-filled
void *mem_alloc_logged(size_t size, const char *label, const char *owner);
void mem_free(void *block);
void mem_free_node(void *node);
