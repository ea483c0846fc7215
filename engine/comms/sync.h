#pragma once
// Who may edit the show, and what an edit must tell linked consoles and the undo journal.

#include <cstdint>

struct StageItem;
struct Scene;
struct CueStack;
struct Palette;
struct Group;
struct Grid;
struct View;
struct Personality;
struct ExecGrid;

enum MsState { MS_STATE_OFF = 0, MS_STATE_MASTER = 1, MS_STATE_SLAVE = 2 };

extern uint32_t ms_state;
extern uint16_t master_active;
extern uint16_t is_slave;
extern uint32_t show_data_sync_ip; // the console followed now, 0 = none
extern uint32_t patch_change_count;
extern bool sync_values_changed; // some heads have SYNC_VALUE
extern bool sync_applying;       // a received record is being applied: nothing is sent back

void ms_apply_state();
void ms_set_state(int state);
int sync_may_edit();
// Asks the master to do what a slave may not. Gives 0 when nothing was sent.
int comms_forward_command(int flags, int unused, int kind, int32_t a, int32_t b, int32_t c, int32_t d,
                          int32_t e, int32_t f, const char *text1, const char *text2, int32_t id);

// Each tells linked consoles and the undo journal that an object changed or goes.
int sync_cue_changed(Scene *cue);
int sync_cue_removed(Scene *cue);
int sync_cue_stack_changed(CueStack *stack);
int sync_palette_changed(Palette *palette);
int sync_palette_removed(Palette *palette);
int sync_group_changed(Group *group);
int sync_group_removed(Group *group);
int sync_page_changed(int page);
int sync_wave_changed(int wave_id);
int sync_grid_changed(Grid *grid);
int sync_grid_removed(Grid *grid);
int sync_exec_grid_changed(ExecGrid *grid);
int sync_view_changed(::View *view);
int sync_view_removed(::View *view);
int sync_personality_changed(Personality *personality);
int sync_personality_removed(int id);
int sync_item_changed(StageItem *item);
int sync_item_removed(StageItem *item);
int sync_globals_changed(int kind);
int sync_settings_changed();
void sync_mark_head_changed(int index);
void sync_patch_edited();
void sync_patch_changed();
void sync_programmer_changed();
void sync_head_programmer_changed(int index);
