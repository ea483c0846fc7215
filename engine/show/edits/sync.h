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

// The kinds of show object that consoles keep in step.
enum SyncKind : uint16_t {
    SYNC_KIND_CUE = 2,
    SYNC_KIND_STACK = 3,
    SYNC_KIND_PALETTE = 4,
    SYNC_KIND_GROUP = 5,
    SYNC_KIND_PAGE = 6,
    SYNC_KIND_TEXT = 7,
    SYNC_KIND_FX = 8,
    SYNC_KIND_WAVE = 9,
    SYNC_KIND_GRID = 10,
    SYNC_KIND_EXEC_GRID = 11,
    SYNC_KIND_KEY_MACRO = 13,
    SYNC_KIND_VIEW = 14,
    SYNC_KIND_PERSONALITY = 15,
    SYNC_KIND_ITEM = 16,
    SYNC_KIND_HEAD = 17, // one channel of a head
    SYNC_KIND_AUTOMATION = 18,
    SYNC_KIND_CURVE = 19,
    SYNC_KIND_METADATA = 20,
    SYNC_KIND_MARKER_SET = 21,
};

enum MsState { MS_STATE_OFF = 0, MS_STATE_MASTER = 1, MS_STATE_SLAVE = 2 };

extern uint32_t ms_state;
extern uint16_t master_active;
extern uint16_t is_slave;
extern uint32_t show_data_sync_ip; // the console followed now, 0 = none
extern uint32_t patch_change_count;
// True when SYNC_VALUE is set on some heads.
extern bool sync_values_changed;
extern bool sync_applying; // true while changes of another console or of undo are applied: these are no edits

void ms_apply_state();
void ms_set_state(int state);
int sync_may_edit();
// Asks the master to do what a slave may not. Gives 0 when nothing was sent.
int comms_forward_command(int flags, int unused, int kind, int32_t a, int32_t b, int32_t c, int32_t d,
                          int32_t e, int32_t f, const char *text1, const char *text2, int32_t id);

// ---- What an edit must tell ----

// An edit marks each object that it changes, makes or removes, and marks a removed one before it is gone. At
// the edit's end, sync_end_edit sends each marked object once, in its present state, to linked consoles and
// the undo journal. Without that call the next tick does it.
void sync_mark(SyncKind kind, uint32_t id);
void sync_end_edit();

// These functions mark one object.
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
// sync_item_changed and sync_item_removed are in engine/foundation/host/variants.h.
void sync_mark_head_changed(int index);
void sync_patch_edited();

// These changes are sent at once, without marks.
int sync_globals_changed(int kind);
int sync_settings_changed();
void sync_patch_changed();
void sync_programmer_changed();
void sync_head_programmer_changed(int index);
