#pragma once
// The user's options. Each lives in a variable of its own.

#include <cstdint>

enum VisualiserOption : uint32_t {
    VISUALISER_AUTO_INSERT = 0x1, // a newly placed head also gets its stage item
    VISUALISER_AUTO_PREVIS = 0x4,
    VISUALISER_NO_OFFSETS = 0x8,
};

extern uint32_t option_visualiser;          // "Visualiser"
extern uint32_t option_unpatch_moved_aside; // "Heads Moved Aside are unpatched"

// Programming
extern uint16_t option_programming;            // "Programming": 0 = recording is allowed
extern uint16_t option_activate;               // "Activate chans/head": 1 the whole head, 2 by class
extern uint16_t option_group_cues;             // "Group Cues": 0 = heads are programmed, not groups
extern uint16_t option_select_multiple_groups; // "Select multiple groups"
extern uint16_t option_use_first_free;         // "Use first free Cues, Stacks, Palettes"
extern uint16_t fan_option_flags;              // "Fan mode"; 1: tilt wheels change the first value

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

extern uint16_t pixel_map_cues[4]; // cues that the pixel maps of media servers use, 0 = none

// The DMX network. The values are named in the headers of engine/dmxnet.
extern uint16_t option_sacn_priority;     // "sACN transmit priority"
extern uint16_t option_sacn_type;         // "sACN type"
extern uint16_t option_artnet_type;       // "Art-Net type"
extern uint16_t option_reduced_rate;      // "Reduced rate output"
extern uint16_t option_net_host;          // "Net host options"; net_host_flags is the copy in use
extern uint32_t option_igmp_querier;      // "IGMP Querier"
extern uint32_t option_visualiser_type;   // "Visualiser type"
extern uint32_t option_visualiser_ip;     // "Visualiser IP address"
extern uint32_t option_visualiser_offset; // "Visualiser offset"
extern uint16_t option_message_window;    // "Message Window"
extern uint16_t engine_debug_flags;       // "Debug mode (Must be 0)"
extern uint32_t net_session_mode;         // "Net session mode"
extern uint32_t net_session_id;           // "Net session ID"
extern uint32_t rdm_options;

// Timecode, as engine/foundation/time/timecode.h reads it.
extern uint16_t timecode_mode;    // "Timecode frame type": 0 EBU 25, 1 SMPTE 30, 2 NTSC 30, 3 film 24
extern uint32_t timecode_options; // "Internal timecode type"; bit 0: the last two digits are frames
extern int32_t timecode_offset;   // "Timecode offset", added to every received timecode

extern uint16_t option_show_format;   // "Show file format": ShowFormat
extern uint16_t option_playback_sync; // "Playback sync mode"
extern uint32_t option_quiram_action; // "Quiram action"

constexpr uint16_t PLAYBACK_SYNC_USER = 4;

extern char show_folder_name[160];  // "Show file path"
extern char show_splash_image[160]; // "Splash image"

extern uint16_t option_icon_size; // "Icon size", 0 = no icons

// What shows and fixture libraries carry about the library that made them; the highest of each word counts.
extern uint32_t show_library_words[4];
extern uint16_t show_library_index_option; // bit 0: fixtures of the packed library are found by its index
