// The harmless least of show-file calls that aren't built yet.

#include "engine/cues/cues.h"
#include "engine/cues/stacks.h"
#include "engine/patch/heads.h"
#include "engine/programmer/programmer.h"
#include "engine/showfile/free_ids.h"
#include "engine/showfile/options.h"
#include "engine/showfile/safe/autosave.h"
#include "engine/showfile/safe/undo.h"
#include "engine/showfile/show_file.h"
#include "engine/showfile/show_reset.h"

uint16_t engine_refresh_flags;

uint16_t file_writes_off;

char show_file_name[160];

char load_progress_text[200];
uint16_t wave_id_alias[WAVE_IDS];

void show_mark_changed(int) {}

void show_settings_reset() {}

void engine_runtime_reset() {}

void prog_apply_overrides_fx() {}

int undo_push_programmer()
{
    return 0;
}

int undo_push_programmer_if_changed()
{
    return 0;
}

int undo_restore_last_selection()
{
    return 0;
}

template <typename Object, size_t size> static int first_free(Object *(&table)[size], int start)
{
    for (size_t id = size_t(start > 0 ? start : 1); id < size; ++id)
        if (!table[id])
            return int(id);
    return 0;
}

int cue_next_free_id(int start)
{
    return first_free(cue_table, start);
}

int cue_stack_next_free_id(int start)
{
    return first_free(stack_table, start);
}

uint32_t chan_value(int channel)
{
    return channel_output[channel];
}

void chan_mark_sync(int) {}

void chan_clear_remote_values() {}
