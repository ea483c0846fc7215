/*
 * Holds the settings that a show carries beside its options and puts them back for a new show. The
 * start values are constants apart from the variables, so a reset gives the same values as the
 * program's start. show_settings_defaults handles the options first, then the words here and a few
 * of the console's.
 */
#include "engine/show/settings/settings.h"

#include <algorithm>
#include <iterator>

#include "engine/show/cues/stacks.h"
#include "engine/show/edits/show_state.h"
#include "engine/show/programmer/users.h"
#include "engine/show/settings/console_hardware.h"
#include "engine/show/settings/options.h"
#include "engine/show/settings/setup.h"

static constexpr StackDefaults single_step_start = {0x6000, 0xA01F, 0, 3840};
static constexpr StackDefaults multi_step_start = {0x1100, 0x801F, 0, 3840};

// 2 s a step, with fades of as long.
static constexpr ChaseTiming chase_timing_start = {
    2000,
    {0, 0, 0, 0, 0, 0, 0, 60, 60, 60, 60, 60, 0, 0, 0, 60, 60},
    {256, 0, 1, 1},
    0,
};

StackDefaults single_step_defaults = single_step_start;
StackDefaults multi_step_defaults = multi_step_start;
ChaseTiming default_chase_timing = chase_timing_start;
// Zero until the record or the user sets them, like the other variables here without a start
// value. Some, such as default_fx_value, get their real default only from show_settings_defaults.
uint16_t default_times[DEFAULT_TIMES];
uint16_t default_fx_fades[2];
uint16_t default_fx_value;
uint16_t pixel_map_cues[4];
uint16_t playback_mode;
uint32_t auto_palette_mode;
uint32_t item_move_flag = 1;
uint16_t show_grid_mode;
ShowSettings show_settings;
StackFavourite stack_favourites[STACK_FAVOURITES];
uint32_t rdm_options;
uint32_t show_library_words[4];

static void reset_words()
{
    constexpr uint16_t half = 127;
    // Everything goes to 0 first, so only the words that start otherwise need a line below; this
    // has to stay in front of them.
    show_settings = {};
    show_settings.display_1 = 512;
    for (int i = 1; i <= 4; ++i)
        show_settings.panel[i] = half;
    show_settings.mark_times[0] = show_settings.mark_times[1] = half;
    show_settings.palette_word = 512;
    console_lock_state = 0;
}

int show_settings_defaults()
{
    options_set_show_defaults();
    // Has to follow the options' own defaults, which could otherwise overwrite it.
    if (hw_panel_variant_c())
        option_playback_colour_tags = 2;

    reset_words();
    default_chase_timing = chase_timing_start;
    std::fill(std::begin(default_times), std::end(default_times), 0);
    std::fill(std::begin(default_fx_fades), std::end(default_fx_fades), 0);
    default_fx_value = 80;
    single_step_defaults = single_step_start;
    multi_step_defaults = multi_step_start;
    auto_palette_mode = 0;
    show_grid_mode = 0;
    // These links lie in the console's set-up, yet a new show clears them too.
    std::fill(std::begin(console_setup.dmx_link), std::end(console_setup.dmx_link), 0);
    return 1;
}
