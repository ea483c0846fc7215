#pragma once
// Palettes: named values of heads in four classes, which cues and the programmer refer to.

#include <cstdint>
#include <vector>

#include "engine/cues/cues.h"
#include "engine/foundation/tables/attrib_mask.h"

constexpr int PALETTE_SLOTS = 1024; // of each type
constexpr int PALETTE_TYPES = 4;
constexpr uint16_t PALETTE_REF = 0x8000; // set in every stored reference
constexpr uint16_t PALETTE_TYPE_MASK = 0x7000;
constexpr uint16_t PALETTE_INDEX_MASK = 0xFFF;

enum PaletteType : uint16_t {
    PALETTE_INTENSITY = 0x1000,
    PALETTE_POSITION = 0x2000,
    PALETTE_COLOUR = 0x3000,
    PALETTE_BEAM = 0x4000,
};

// One entry for each attribute of a head, whatever its type.
struct PaletteExtra {
    uint32_t level[64];
    uint32_t range_position[64];
    uint16_t flags[64]; // bit 0 present; bits 12 to 15 the type of the range
};

struct Palette {
    uint16_t id; // 0x8000 + type + index
    uint16_t flags;
    uint16_t aux_word;
    uint32_t state; // 0x100: entries were put in or taken out
    uint32_t count;
    uint32_t capacity;
    uint32_t icon;
    uint32_t mode; // 4 bits, stored at the top of the flags
    AttribMask attributes;
    uint32_t change_count;
    uint32_t sync_state;
    float coordinates[6]; // CIE x and y, or an origin and a second point in metres
    char name[16];
    uint32_t cached_position; // of the last lookup
    ChannelEntry *entries;    // ascending channel order
    PaletteExtra *extra;
};

// By type (intensity, position, colour, beam), then index.
extern Palette *palette_tables[PALETTE_TYPES][PALETTE_SLOTS];
// The cues that refer to a soft palette, in the order they were added.
extern std::vector<uint32_t> palette_cue_refs[PALETTE_TYPES][PALETTE_SLOTS];
extern uint16_t pal_order_current;

// The level that a palette gives a channel. With `matched` a channel that it doesn't hold follows the nearest
// like it, whose number goes there.
int pal_head_values(int channel, int id, int *matched);
int pal_remove_head_all(int channel);
void pal_add_cue_refs(int cue_id); // to the lists of the soft palettes that the cue refers to
void pal_forget_last_applied();    // the next palette starts anew instead of fanning from the last one
