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
uint32_t option_visualiser;
uint32_t show_library_words[4];
uint16_t show_library_index_option = 1;
uint32_t option_unpatch_moved_aside;

uint16_t option_sacn_priority = 100;
uint16_t option_sacn_type;
uint16_t option_artnet_type;
uint16_t option_reduced_rate;
uint16_t option_net_host;
uint32_t option_igmp_querier;
uint32_t option_visualiser_type;
uint32_t option_visualiser_ip;
uint32_t option_visualiser_offset;
uint16_t option_message_window;
uint16_t engine_debug_flags;
uint32_t net_session_mode;
uint32_t net_session_id;
uint32_t rdm_options;
uint16_t file_writes_off;

uint16_t timecode_mode;
uint32_t timecode_options;
int32_t timecode_offset;
char show_folder_name[160] = "show";
char show_splash_image[160];
char show_file_name[160];

uint16_t option_icon_size = 1;
uint16_t option_show_format = SHOW_FORMAT_HIGH_RES;
uint16_t option_playback_sync;
uint32_t option_quiram_action;

char load_progress_text[200];
uint16_t wave_id_alias[WAVE_IDS];

void show_mark_changed(int) {}

void show_settings_reset() {}

void engine_runtime_reset() {}

void prog_apply_overrides_fx() {}

uint16_t option_programming;
uint16_t option_activate;
uint16_t option_group_cues;
uint16_t option_select_multiple_groups;
uint16_t option_use_first_free;
uint16_t fan_option_flags;
StackDefaults single_step_defaults = {0x6000, 0xA01F, 0, 3840};
StackDefaults multi_step_defaults = {0x1100, 0x801F, 0, 3840};
uint16_t default_times[DEFAULT_TIMES];
uint16_t default_fx_fades[2];
uint16_t pixel_map_cues[4];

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
