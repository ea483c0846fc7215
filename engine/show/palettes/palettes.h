#pragma once
// Palettes: named values of heads in four classes, which cues and the programmer refer to.

#include <cstdint>
#include <span>
#include <vector>

#include "engine/foundation/tables/attrib_mask.h"
#include "engine/foundation/vocabulary/fixture.h"
#include "engine/show/cues/cues.h"
#include "engine/show/edits/sync.h"
#include "engine/show/programmer/cue_times.h"

struct ExecGridItem;
struct HeadRecord;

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

constexpr int pal_type(int id)
{
    return id & PALETTE_TYPE_MASK;
}

// The row of an id's type in palette_tables, and in the two lists below, when the type is one of the four.
constexpr int pal_type_row(int id)
{
    return (pal_type(id) >> 12) - 1;
}
constexpr char PALETTE_LETTERS[PALETTE_TYPES] = {'I', 'P', 'C', 'B'};
constexpr uint16_t PALETTE_PRESET_CLASSES[PALETTE_TYPES] = {PRESET_OPTIONS_DIM, PRESET_OPTIONS_POS,
                                                            PRESET_OPTIONS_COLOUR, PRESET_OPTIONS_BEAM};

constexpr AttribMask ALL_ATTRIBUTES = {{UINT32_MAX, UINT32_MAX}};

constexpr uint16_t PALETTE_EXTRA_PRESENT = 0x1;

// One entry for each attribute of a head, whatever its type.
struct PaletteExtra {
    uint32_t level[64];
    uint32_t range_position[64];
    uint16_t flags[64]; // PALETTE_EXTRA_PRESENT; bits 12 to 15 the type of the range
};

struct Palette {
    uint16_t id; // 0x8000 + type + index
    uint16_t flags;
    uint16_t aux_word;
    uint32_t count;
    uint32_t capacity;
    uint32_t icon;
    uint32_t mode; // 4 bits, stored at the top of the flags
    AttribMask attributes;
    uint32_t change_count;
    uint32_t sync_state;
    float coordinates[6]; // CIE x and y, or an origin and a second point in metres
    char name[16];
    mutable uint32_t cached_position; // of the entry that was found last
    ChannelEntry *entries;            // ascending channel order
    PaletteExtra *extra;
};

// By type (intensity, position, colour, beam), then index.
extern Palette *palette_tables[PALETTE_TYPES][PALETTE_SLOTS];
// The cues that refer to a soft palette, in the order they were added.
extern std::vector<uint32_t> palette_cue_refs[PALETTE_TYPES][PALETTE_SLOTS];

Palette *alloc_palette(uint32_t count);
void free_palette(Palette *palette);
PaletteExtra *alloc_palette_extra();
void free_palette_extra(PaletteExtra *extra);

enum PaletteFlag : uint16_t {
    PALETTE_LINKED = 0x1, // an entry follows another palette
    PALETTE_WAS_CONVERTED = 0x2,
    PALETTE_TARGET_LINE = 0x4,  // of an XYZ palette: the heads aim at a line ...
    PALETTE_TARGET_POINT = 0x8, // ... or at a point
    PALETTE_TARGETS = PALETTE_TARGET_LINE | PALETTE_TARGET_POINT,
    PALETTE_XYZ = 0x10, // holds points of the stage in place of pan and tilt
    PALETTE_VISUAL = 0x20,
    PALETTE_OFFSETS = 0x40, // of an XYZ palette: the heads have offsets of their own
    PALETTE_NOT_CONVERTED = 0x80,
    PALETTE_XY = 0x100,   // holds its colour as CIE x and y, too
    PALETTE_SOFT = 0x200, // palette_cue_refs lists the cues that use it
};

const AttribMask &pal_class_mask(int id); // the attributes that palettes of the id's type hold
int pal_type_of_attribute(int attribute);

// An id works with or without PALETTE_REF everywhere. What has no such palette gives null or 0.

// ---- Tables and names ----

Palette *pal_by_id(int id);
std::vector<Palette *> pal_all(); // by type, then index
Palette **pal_slot_by_id(int id);
Palette **pal_free_slot(uint16_t *id); // looks in the table of the id's type and sets its index
Palette **pal_find_by_name(const char *name, uint32_t icon, int type); // any icon when it is 0
constexpr int PALETTE_NAME_SIZE = 16;
void pal_name(char *buffer, int id); // the palette's name, or "C12"
const char *pal_name_ptr(int id);
int pal_flags_text(char *buffer, const Palette *palette); // "ICLS"; up to PALETTE_NAME_SIZE
void pal_format_xyz_metres(char *buffer, int value);      // up to PALETTE_NAME_SIZE
int pal_test_t_flag(int id);
int pal_set_name_from_cmdline(int id);
int pal_set_icon_if_unset(Palette **slot, uint32_t icon, int force);

// ---- Entries ----

inline std::span<ChannelEntry> pal_entries(const Palette *palette)
{
    return {palette->entries, palette->count};
}

// The order of the entries.
inline bool pal_cmp_entry(const ChannelEntry &a, const ChannelEntry &b)
{
    return a.channel < b.channel;
}

// Sets or inserts an entry. With `propagate`, whatever refers to the palette follows a changed value.
int pal_set_entry(int channel, int value, int reference, Palette **slot, int propagate);
// Put many entries, in any order, into a new record that takes the slot. pal_merge_entries keeps the entries
// of other channels.
int pal_merge_entries(Palette **slot, std::span<const ChannelEntry> entries);
int pal_store_entries(Palette **slot, std::span<const ChannelEntry> entries);
int pal_create_single(int channel, int value, const char *name, int id, Palette **slot, uint32_t icon);
int pal_copy_values(Palette *target, const Palette *source); // all but the entries themselves
Palette *pal_clone_with_room(const Palette *palette, uint32_t extra);
int pal_remove_head(int channel, Palette *palette);
int pal_remove_head_all(int channel);
int pal_remove_duplicate_heads(int id);      // 1 when no channel came twice
int pal_keep_last_entries(Palette *palette); // like pal_remove_duplicate_heads, for any palette
// The table has the new value for each of the 256 old ones.
void pal_remap_channel_values(int channel, const uint8_t *table);

void pal_update_attr_mask(Palette *palette);
int pal_update_attr_mask_checked(Palette *palette);
void pal_update_all_attr_masks();
int pal_widen_record_filter(int id); // recording covers whatever the palette holds

// ---- Values ----

// The head order: HeadRecord::work_time has the places of one palette's entries, so that a walk of the
// heads finds them without a search. A look-up in another palette sets it anew.
constexpr uint16_t PALETTE_NO_ORDER = 0xFFFF;
extern uint16_t pal_order_current; // the palette's id
int pal_set_head_order(int id);
int pal_set_head_order_rec(const Palette *palette);
ChannelEntry *pal_ordered_entry(const Palette *palette, uint32_t channel);

// Call this after entries of a palette got other indices.
inline void pal_entries_moved(Palette *palette)
{
    pal_order_current = PALETTE_NO_ORDER;
    sync_palette_changed(palette);
}

constexpr uint32_t PALETTE_NO_ENTRY = 0x7FFFFFFF;
// The entry that serves a channel: its own, else that of the head's first element.
uint32_t pal_find_head_entry(int channel, const Palette *palette);
// Like pal_find_head_entry; null = none.
const ChannelEntry *pal_serving_entry(const Palette *palette, int channel);
ChannelEntry *pal_own_entry(const Palette *palette, uint32_t channel); // by a search, for single look-ups

// Whether the palette has a value for the attribute that belongs to no head.
bool pal_has_generic_value(const Palette *palette, int attribute);

// The value for a channel. Without `matched` only the channel's own entry counts; with it, heads that aren't
// in the palette get the most fitting value, and `matched` the channel it came from.
int pal_head_values(int channel, int id, int *matched);
int pal_element_values(int channel, int id, int *bytes);        // like pal_head_values, in 16 bits
int pal_value_for_channel(uint8_t *value, int channel, int id); // leaves the value when there is none

// While a PaletteLookups exists, no palette may change. Values for heads that aren't in a palette are then
// searched once for each kind of channel.
class PaletteLookups
{
public:
    PaletteLookups();
    ~PaletteLookups();
    PaletteLookups(const PaletteLookups &) = delete;
};

int pal_has_head(int id, int channel); // sets the channel's programmer value from it, too
int pal_has_either_channel(int channel, int other, Palette **slot);
int pal_head_data_contained(const Palette *palette, const Palette *part, int channel);
int pal_select_heads(int id);

// ---- What uses palettes ----

std::vector<uint32_t> &pal_cue_refs(int id);
void pal_add_cue_refs(int cue_id); // adds the cue to the lists of the soft palettes that it refers to
void pal_cue_refs_rebuild();
void pal_mark_exec_item_use(const ExecGridItem *item); // the palette of the button becomes soft
void pal_mark_exec_grid_use();

// Brings everything that refers to a palette up to date after the palette changed or went. The flags are 1
// for a change that came from another console.
void pal_propagate_change(int id, int remote, int remote_sync);
void pal_update_cues(int id, int remote, int remote_sync); // updates cues and cue stacks
// Updates `palette`, another one that refers to palette `id`, and the cues that use `palette`.
void pal_update_referrer(Palette *palette, int id, int remote, int remote_sync);
void pal_refresh_programmer_refs(int id);
// For a change made here: other consoles, what refers to the palette and the host follow.
void pal_announce_change(int id);
// A channel came back into the palette: cues that still refer to it for the channel take its value.
void pal_cues_follow_entry(const Palette &palette, int channel);

// References to palette `from` become references to palette `to`.
void pal_replace_refs(int from, int to);                 // in cues and cue stacks
int pal_replace_refs_in(Scene *scene, int from, int to); // by its groups and FX

// ---- Applying ----

// Gives the selected heads, or groups, a palette with the times of the command line. They refer to it, unless
// `by_value` is set or a `record` stands in for it. `mark` is that of prog_set_channel.
int pal_apply_to_selection(int id, const AttribMask &attributes, int by_value, const Palette *record,
                           int mark);
// The position values of a palette that isn't in the tables.
int pal_apply_record(Palette *palette);

// With the fan on, a second palette soon after the first fans the selected groups from one to the other.
struct LastPalette {
    uint16_t id; // 0 = none
    uint64_t tick;
    CueTimes times;
};
extern LastPalette pal_last_applied;
void pal_forget_last_applied();
void pal_save_last_applied();
void pal_restore_last_applied();

// Puts the present output into the programmer, for the selected heads or else all. `time` is in show units. 1
// when a value changed.
int prog_set_from_output(const AttribMask &attributes, int time);
