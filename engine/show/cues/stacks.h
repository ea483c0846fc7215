#pragma once
// Cue stacks with their steps, the pages that put stacks on playbacks, and playbacks at run time.

#include <cstdint>

#include "engine/show/cues/cues.h"

constexpr int STACK_MAX = 2000; // stack ids 1 to 2000
constexpr int PAGE_SETS = 10;

// The timing of a chase; line 7 of the settings record holds the show's default.
struct ChaseTiming {
    uint32_t period;            // ms
    uint16_t times[TIME_WORDS]; // the FX words stay 0
    uint16_t words[4];          // [1] release time
    uint32_t word5;
};

extern ChaseTiming default_chase_timing; // of new stacks

struct StackStep {
    float number; // shown for the step
    char name[16];
    uint16_t cue;        // 0 = none
    uint32_t chase_time; // wait in show units
    uint32_t settings;   // STACK_STEP_SETTINGS
    uint32_t timecode;
    char *texts[4]; // [0] macro text, [2] audio file; absent when empty
    uint16_t links[2];
    uint32_t index; // not stored from here on
    uint64_t serial;
    uint32_t status;
    uint32_t start_offset; // ms
};

// Options of a stack that older files hold otherwise.
constexpr uint32_t STACK_HTP_FADER = 0x10;
constexpr uint32_t STACK_GROUP_MASTER_OPTIONS = 0x300;
constexpr uint32_t STACK_RELEASE_OPTION = 0x4000;

struct CueStack {
    uint16_t id;
    char name[16];
    StackStep *steps;
    uint16_t step_count;
    ChannelEntry *overrides;
    uint32_t override_count;
    uint32_t options;
    ChaseTiming chase;
    uint32_t timecode_settings;
    uint16_t timecode_words[4];
    uint16_t word11;
    uint32_t icon;
    uint16_t rate;    // 256 = normal
    uint16_t fx_rate; // 256 = normal
    uint32_t extra_options;
    uint32_t change_count;
    uint32_t sync_state;
    uint32_t more_options; // low byte the attribute class, 0x1000000 group-bound
    uint16_t group;
    uint16_t audio_channel; // 0 to 21
    uint16_t audio_level;
    uint16_t macros[10];
    uint32_t colour_tag;
    uint32_t chase_flags; // 0x1 the audio sets the tempo
    int32_t audio_start;  // time code
    char audio_file[160];
    uint32_t control_type;
    uint32_t control_parameters[2];
    uint32_t encoder_mode;
    int32_t timecode_offset;
    int32_t loop_in;
    int32_t loop_out;
    char audio_uuid[160];
    uint16_t beat_loop; // beats, 4 by default
    uint16_t speed_master;
    uint16_t word33;
    uint16_t word34;
    uint32_t word35;
    uint64_t word36;
    uint32_t word37;
    uint32_t word38;
    // Not stored
    uint16_t current_step;
    uint32_t flags; // ChangeFlag
    uint8_t on_playback;
    uint32_t encoder_levels[6]; // HTP, FX size, FX speed, rate, LTP, time
};

struct PlaybackSlot {
    uint16_t stack; // 0 = none
    uint32_t value;
    uint16_t level;
};

struct Page {
    char name[16];
    uint16_t value;
    uint32_t value2;
    uint32_t change_count;
    uint32_t sync_state;
    PlaybackSlot playbacks[PLAYBACK_COUNT];
};

struct PlaybackRun {
    CueStack *stack;
    uint16_t page;
    uint32_t state; // 1 when idle
    uint32_t state2;
    uint16_t active;
};

extern CueStack *stack_table[STACK_MAX + 1];
extern Page page_table[PAGE_MAX + 1];
extern uint16_t wing_pages[WING_COUNT]; // the page shown on each wing
extern uint16_t page_set;               // 0 to 9
extern uint16_t page_sets[PAGE_SETS];
extern PlaybackRun playback_run[PLAYBACK_COUNT];
extern uint16_t grand_master_level; // 256 = full

CueStack *alloc_stack(int id); // with the show's default chase timing
void free_stack(CueStack *stack);
StackStep *alloc_stack_steps(uint32_t count);      // numbered from 0, each with a serial of its own
void free_step_array(StackStep *steps, int count); // with their texts
void free_step_array_if(StackStep *steps, int count);
ChannelEntry *alloc_override(uint32_t count);
void free_stack_block(ChannelEntry *overrides);
uint64_t next_step_uid(); // never the same twice

// Tells other consoles and the undo journal that the stack changed.
void stack_announce(CueStack *stack);

// Stacks
void stack_update_flags(CueStack *stack);
void stack_step_offsets(CueStack *stack);
void stack_times_update(CueStack *stack);
int stack_create(int id);
int stack_insert_step(CueStack *stack, int cue_id, int position);
// Adds the cue as a step, with the number in the command line when there is one.
int stack_add_cue(int stack_id, int cue_id, int replace);
int stack_delete_step(CueStack *stack, int position, int flag);
void stack_set_chase(CueStack *stack, int on, int step_time);
void stack_set_remove_unused(CueStack *stack, int on);
int stack_drop(int id);

// Pages and playbacks
void pb_reset_runtime();
void pb_clear_pages();
void pb_forget_stack(const CueStack *stack); // call it before the stack is freed
int pb_wing_of(int playback);
CueStack *pb_stack(int playback);
int pb_unassign_checked(int page, int playback, int announce);
int pb_assign_stack(int page, int playback, int stack_id);
int pb_assign_cue(int page, int playback, int cue_id, int flag);
