// What the 'Y' record keeps of a show's settings beside the options. A new show resets it. Words that only a
// console's own windows read have no better name than their place.
#pragma once

#include <cstdint>

// What new cue stacks and their steps start with. A stack of one step has defaults of its own.
struct StackDefaults {
    uint32_t step; // STACK_STEP_SETTINGS
    uint32_t options;
    uint32_t extra_options;
    uint32_t more_options;
};
extern StackDefaults single_step_defaults;
extern StackDefaults multi_step_defaults;

// Times of the programmer, in show units: a fade and a delay for all, then those of intensity in and out,
// position, colour and beam (five fades, five delays), then of FX in and out (two fades, two delays).
constexpr int DEFAULT_TIMES = 17;
extern uint16_t default_times[DEFAULT_TIMES];

extern uint16_t default_fx_fades[2]; // in and out, of an FX that is applied to heads
extern uint16_t default_fx_value;    // 80

extern uint16_t pixel_map_cues[4]; // cues that the pixel maps of media servers use, 0 = none

// Which playback mode was applied last, from 1.
enum PlaybackMode : uint16_t {
    PLAYBACK_MODE_LIVE_CHASE = 1,
    PLAYBACK_MODE_THEATRE = 2,
    PLAYBACK_MODE_THEATRE_TRACKING = 3,
    PLAYBACK_MODE_CONSOLE_II = 4,
    PLAYBACK_MODE_FILM = 5,
    PLAYBACK_MODE_LIVE_STACK = 6,
};
extern uint16_t playback_mode;

extern uint32_t auto_palette_mode; // the default palettes that newly patched heads get
extern uint32_t item_move_flag;    // the first flag of the moves that the plot asks for
extern uint16_t show_grid_mode;    // 1: grids of older shows hold elements

// The other words, by the line of the record on which they stand.
struct ShowSettings {
    uint16_t display_1; // 512
    uint16_t panel[7];  // levels: 0, four times 127, 0, 0
    uint32_t options_12[2];
    uint16_t crossfade[2];
    uint16_t display_16;
    uint16_t cues[2];
    uint16_t display_23[2];
    uint32_t display_word_23;
    uint16_t old_display_23; // of shows to version 107
    uint16_t old_display_24;
    uint16_t playback_25;
    uint16_t mark_times[2]; // 127
    uint32_t fader[3];
    uint16_t keypad[2];
    uint16_t palette[3];
    uint32_t palette_word; // 512
    uint16_t display_28;
    uint16_t timecode;
};
extern ShowSettings show_settings;

constexpr int STACK_FAVOURITES = 100;
struct StackFavourite {
    uint32_t flags; // 0x1 in use
    uint32_t values[9];
    uint16_t value;
    uint32_t values_2[2];
    char name[16];
    uint32_t last_value;
};
extern StackFavourite stack_favourites[STACK_FAVOURITES];

// ---- Words of the console's set-up that other folders read ----

extern uint32_t rdm_options;

// What shows and fixture libraries carry about the library that made them; the highest of each word counts.
extern uint32_t show_library_words[4];
