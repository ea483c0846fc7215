// What the console's set-up ('T') and identity ('E1') records keep beside the options. Words that only a
// console's own windows and hardware read have no better name than their place.
#pragma once

#include <QUuid>
#include <cstdint>

extern uint16_t setup_universe_count; // what the console is set to; 8 to 400
extern uint16_t setup_console_type;   // hardware type, 31 here

extern char console_serial[16];
extern char stick_path[160];        // where a USB stick appears
extern char default_show_path[160]; // "Show file path" as it was when the settings were reset
extern char report_folder[160];

// Where the main window stood.
struct WindowGeometry {
    int16_t x;
    int16_t y;
    uint16_t width;
    uint16_t height;
    uint16_t flags;
    bool operator==(const WindowGeometry &) const = default;
};
constexpr WindowGeometry WINDOW_NEVER_PLACED = {1, 1, 600, 400, 0};
extern WindowGeometry window_geometry;

// How the visualiser draws.
struct VisSettings {
    uint32_t plot_options;
    uint16_t focus_base_palette;
    uint8_t focus_base_type;
    float room_brightness;
    float beam_brightness;
    uint32_t report_options;
    uint32_t render_options;
};
extern VisSettings setup_vis_settings;

// Objects whose place comes from a tracking system. They count from 1.
constexpr int TRACKED_POSITIONS = 100;
struct TrackedPosition {
    uint32_t flags; // 0x2: the rotation is valid
    uint32_t words[2];
    char name[100];
    float position[3]; // metres
    float rotation[3]; // degrees
    uint64_t updated;  // engine tick, 0 = never; not stored
};
extern TrackedPosition tracked_positions[TRACKED_POSITIONS];

// ---- Calibration and the panel ----

constexpr uint16_t CALIBRATION_LEVEL = 70;
extern uint16_t calibration_words[4];
extern uint16_t calibration_level; // 1 to 126

constexpr int SETUP_WINGS_MAX = 8;
struct WingSetup {
    uint32_t flags;
    uint32_t words_2[2];
    uint16_t words_4[4];
    char name[16];
};
extern WingSetup wing_table[SETUP_WINGS_MAX];
extern uint16_t wing_levels[SETUP_WINGS_MAX]; // 1 to 126

// ---- The rest ----

struct SetupPosition {
    int16_t x;
    int16_t y;
    uint16_t words[5];
};

struct ConsoleSetup {
    char network_text[160];
    char media_text[160];
    char execute_text[16];
    char remote_texts[2][160];
    char audio_texts[2][160];
    uint32_t audio_word;
    float audio_value;

    SetupPosition positions[8];
    uint16_t position_group;
    uint16_t wing_group;
    uint16_t wing_list[8];
    uint16_t layout[2];
    uint16_t layout_entries[13];

    uint16_t colour_scheme_2;
    uint32_t colours[6];
    uint16_t device_table_word;
    uint32_t console_word;
    uint32_t console_flags[2];

    uint16_t hardware_block[4][4];
    uint16_t panel_words[4]; // 0xFFFF
    uint16_t more_panel_words[4];
    uint16_t dmx_link[3];
    uint32_t screen_save_end; // seconds since 1970, 0 = none

    uint16_t remote_link_word;
    uint32_t remote_link_address;
    uint16_t second_master_word;
    char session_name[16];
    uint32_t session_word;
    uint8_t session_login_key[32];
    uint32_t custom_tcp_word;
};
extern ConsoleSetup console_setup;

// What the control net got from its DHCP server.
struct ControlNetLive {
    uint32_t gateway;
    uint32_t address;
    uint32_t mask;
};
extern ControlNetLive control_net_live;

// ---- Identity ----

// The identity words. Vendrel keeps its own settings in them.
enum IdentityWord {
    IDENTITY_OPTIONS,
    IDENTITY_DMX_PROTOCOL,
    IDENTITY_DMX_UNIVERSE, // times 512
    IDENTITY_WINDOW_X,
    IDENTITY_WINDOW_Y,
    IDENTITY_WINDOW_WIDTH,
    IDENTITY_WINDOW_HEIGHT,
    IDENTITY_RESERVED_1,
    IDENTITY_RESERVED_2,
    IDENTITY_RESERVED_3,
    IDENTITY_RESERVED_4,
    IDENTITY_DMX_OFFSET,
    IDENTITY_WORDS
};
extern uint32_t identity_words[IDENTITY_WORDS];
extern QUuid identity_uuid;

// Defaults for the start, before the status file is read.
void show_set_defaults();
