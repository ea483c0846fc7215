// The harmless least of show-file calls that aren't built yet.

#include "engine/showfile/options.h"
#include "engine/showfile/safe/autosave.h"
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
uint16_t show_no_save;

uint16_t timecode_mode;
uint32_t timecode_options;
int32_t timecode_offset;
char show_folder_name[160] = "show";
char show_splash_image[160];
char show_file_name[160];

uint16_t option_icon_size = 1;

void show_mark_changed(int) {}

void show_settings_reset() {}

void engine_runtime_reset() {}

void prog_apply_overrides_fx() {}
