// The harmless least of programmer and cue calls that palettes, groups and grids need. Goes when these are
// built.

#include "engine/comms/comms.h"
#include "engine/cues/fx.h"
#include "engine/cues/stacks.h"
#include "engine/programmer/command_line.h"
#include "engine/programmer/programmer.h"
#include "engine/programmer/selection.h"
#include "engine/programmer/users.h"

// Zeroed at the start, so it reads as an empty text. It holds 199 characters and the closing zero.
char engine_message_text[200];
AttribFilter record_filter;
uint64_t prog_fade_end;
uint32_t prog_times_pending;
// Holds only zeros while selection_order_on is 0 as well.
uint32_t selection_order[SELECTION_ELEMENTS];
uint16_t selection_order_on;
uint16_t element_subselect_on;
uint16_t sel_by_type;

void cmd_parse_fade_times_into(const char *, CueTimes *times)
{
    *times = {};
}

// Answers 1 for each user, so no group edit is refused on this account.
int user_may_edit_group(int)
{
    return 1;
}

void sel_edit_begin() {}

void sel_edit_end() {}

void sel_clear_all() {}

int sel_toggle_head(int)
{
    return 0;
}

int sel_add_head_number(uint32_t)
{
    return 0;
}

void sel_group_heads(int, int, int) {}

// Counts each element as included, without looking at the head, so a filter built on it drops
// nothing.
int sel_element_included(const HeadRecord *)
{
    return 1;
}

// Null at the first step ends a loop over the selection before its body runs.
HeadRecord *sel_iter_first(int)
{
    return nullptr;
}

// Null here too, so a loop that asks for the next head stops.
HeadRecord *sel_iter_next()
{
    return nullptr;
}

int head_real_channel(int)
{
    return 0;
}

int spread_position(int, int, int)
{
    return 0;
}

int prog_add_channel(int)
{
    return 0;
}

void prog_changed(int) {}

void prog_changed_hold() {}

void prog_changed_release() {}

void cue_mark_group_users(int) {}

int cue_remove(int, int)
{
    return 0;
}

int stack_insert_step(CueStack *, int, int)
{
    return 0;
}

int stack_delete_step(CueStack *, int, int)
{
    return 0;
}

// Allocates nothing. Callers get null even for a wave that exists, so they must test the result
// before using it.
WaveInst *fxi_copy(const WaveInst *)
{
    return nullptr;
}

WaveInst *fxi_build_parts(const WaveInst *)
{
    return nullptr;
}

int wave_palette_ref_count(const WaveInst *)
{
    return 0;
}

int wave_is_builtin_name(const char *)
{
    return 0;
}

int fx_take_cue(int, int)
{
    return 0;
}
