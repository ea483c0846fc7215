/*
 * Defines the variables of the console's set-up and identity with their values at the start; those
 * without one begin as zeros, empty texts or a null UUID.
 */
#include "engine/show/settings/setup.h"

uint16_t setup_universe_count = 8;
uint16_t setup_console_type = 31;
char console_serial[16];
char stick_path[160] = "/stick";
char default_show_path[160] = "show";
char report_folder[160] = "show";
WindowGeometry window_geometry = WINDOW_NEVER_PLACED;
VisSettings setup_vis_settings;
TrackedPosition tracked_positions[TRACKED_POSITIONS];
uint16_t calibration_words[4];
uint16_t calibration_level = CALIBRATION_LEVEL;
WingSetup wing_table[SETUP_WINGS_MAX];
uint16_t wing_levels[SETUP_WINGS_MAX];
ConsoleSetup console_setup;
ControlNetLive control_net_live;
uint32_t identity_words[IDENTITY_WORDS];
QUuid identity_uuid;
