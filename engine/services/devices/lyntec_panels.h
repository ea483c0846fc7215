// Lyntec panels, which switch the power of the rig: what the set-up holds of them, and what their pages say.
#pragma once

#include <cstdint>
#include <string_view>

constexpr int LYNTEC_PANELS = 10;
constexpr int LYNTEC_GROUPS = 10;
constexpr int LYNTEC_GROUP_RELAYS = 21;
constexpr int LYNTEC_RELAYS = LYNTEC_GROUPS * LYNTEC_GROUP_RELAYS;
constexpr int LYNTEC_ZONES = 12;
constexpr char LYNTEC_ZONE_IDS[] = "123456789ABC"; // the first ten also name the groups

constexpr uint32_t LYNTEC_DEMO_ADDRESS = 0xFFFFFFFF; // the maker's demonstration unit
constexpr uint32_t LYNTEC_STATUS_READ = 0x1;         // of a panel's flags

// The state word of a relay or a zone.
constexpr uint32_t LYNTEC_DIGIT = 0xF;       // as the panel reported it
constexpr uint32_t LYNTEC_KNOWN = 0x100;     // a relay whose state has come
constexpr uint32_t LYNTEC_ENABLED = 0x100;   // a zone that the panel uses
constexpr uint32_t LYNTEC_CHANGED = 0x200;   // by the last status
constexpr int LYNTEC_RELAY_ZONE_SHIFT = 16;  // a byte: the relay's zone from 1, 0 = none
constexpr int LYNTEC_ZONE_CONFIG_SHIFT = 24; // a byte: the zone's digit in the configuration

struct LyntecSwitch {
    uint32_t state;
    char name[16];
};

struct LyntecPanel {
    uint32_t address; // IPv4, first octet in the lowest byte; 0 = no panel
    uint32_t settings[4];
    char name[16];
    char user[30];
    char password[30];
    // Not stored
    uint32_t flags = 0;
    uint64_t last_config_read = 0; // engine tick
    LyntecSwitch relays[LYNTEC_RELAYS] = {};
    LyntecSwitch zones[LYNTEC_ZONES] = {};
};
extern LyntecPanel lyntec_panels[LYNTEC_PANELS];

void lyntec_parse_status(int panel, std::string_view page); // "p1.cgi"
void lyntec_parse_names(int panel, std::string_view page);  // "config2.cgi"
void lyntec_parse_config(int panel, std::string_view page); // "config.cgi"

// Set by a status, until the host clears them.
int lyntec_changed(); // a known relay or an enabled zone has another state
void lyntec_changed_clear();
int lyntec_relay_state23(); // a known relay went to state 2 or 3
void lyntec_relay_state23_clear();

// A relay's button in a grid that has two rows for each group.
int lyntec_button_index(int relay, bool second_row);
