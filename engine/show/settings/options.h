// The user's options. Each lives in a variable of its own, which options.def names beside its label, its
// values and its defaults. What the show and the console keep besides is in settings.h and setup.h.
#pragma once

#include <cstdint>

#include "engine/foundation/time/timecode.h"
#include "engine/show/settings/interfaces.h"
#include "engine/show/settings/settings.h"

#define OPTION(id, type, variable, ...) extern type variable;
#define OWNED_OPTION(...)
#define TEXT_OPTION(id, size, variable, ...) extern char variable[size];
#define INTERFACE_OPTION(id, variable, interface, member, label)                                             \
    inline constexpr uint32_t &variable = net_iface_table[interface].member;
#include "engine/show/settings/options.def"

// "Visualiser"
enum VisualiserOption : uint32_t {
    VISUALISER_AUTO_INSERT = 0x1, // a newly placed head also gets its stage item
    VISUALISER_AUTO_PREVIS = 0x4,
    VISUALISER_NO_OFFSETS = 0x8,
};

constexpr uint16_t PLAYBACK_SYNC_USER = 4; // "Playback sync mode"

// ---- The table of options --------------------------------------------------------------------------------

constexpr int OPTION_SLOTS = 255; // ids 1 to 254; some are free

enum OptionFlag : uint32_t {
    OPTION_CHOICE = 0,
    OPTION_TEXT = 1,
    OPTION_DECIMAL = 2,
    OPTION_TIME = 3, // in show units
    OPTION_HEX = 4,
    OPTION_ADDRESS = 5, // IPv4, first octet in the lowest byte
    OPTION_TIMECODE = 7,
    OPTION_LOGIN_TEXT = 8,
    OPTION_BITS = 9, // the values with names are bit numbers
    OPTION_KIND = 0xF,

    OPTION_32_BITS = 0x10,
    OPTION_FLOAT = 0x20,
    OPTION_WIDTH = 0xF0,

    OPTION_KEEP = 0x100, // never cleared, never compared
    OPTION_MARKED = 0x200,
    OPTION_CONSOLE = 0x400, // part of the console's set-up, not of the show
    OPTION_GROUP_SHIFT = 24,
};

struct OptionValueName {
    uint32_t value;
    char name[40];
};

struct OptionEntry {
    uint32_t id; // 0 = a free slot
    uint32_t flags;
    void *value;
    uint16_t text_size; // of a text option
    const char *label;
    const OptionValueName *names;
    uint16_t name_count;
    int (*display)(int id, char *text); // shows another value than the option's own; may be null
};

const OptionEntry *option_entry(int id); // null for a free slot

void options_clear();        // choices to 0, texts empty; the rest stays
void options_set_defaults(); // clears, then gives each the value that it starts with
void options_set_show_defaults();

// Texts go into buffers of OPTION_TEXT_SIZE characters.
constexpr int OPTION_TEXT_SIZE = 80;
int option_value(int id);
int option_has_value(int id, int value);
int option_set_text(int id, char *text, const OptionValueName **names, int *count); // "Set option ..."
int option_format_value(int id, int value, char *text);
int option_live_address(int id, char *text);

// The order of the set-up window; 0 stands between two groups.
int option_order_count();
int option_order_id(int index);
int option_order_index(int id);

struct OptionListEntry {
    int id;
    const char *label;
};
extern OptionListEntry options_list[OPTION_SLOTS];
extern int options_list_count;
int options_build_list();

constexpr uint32_t OPTION_GOVERNED = 2; // another setting decides
constexpr uint32_t OPTION_LIVE = 4;     // shown by its display function
extern uint32_t option_flags[OPTION_SLOTS];
void options_reset_net_flags();
