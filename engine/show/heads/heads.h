#pragma once

#include <cstdint>

#include "engine/foundation/tables/engine_size.h"
#include "engine/foundation/vocabulary/chan_type.h"

// The patch: one record for each DMX channel of the console's output space, at
// index (universe - 1) * 512 + channel. A head of n channels fills n records in
// a row. Index 0 holds no channel and means "none" in every link.

struct Personality;
struct WaveInst;

constexpr int HEAD_NUMBER_MAX = 204801;
constexpr int HEAD_NUMBER_SLOTS = HEAD_NUMBER_MAX + 1;
constexpr int HEAD_EXTRA_ADDRESSES = 5;
constexpr int HEAD_NAME_SIZE = 16;

// Aligned so that the fields that every walk of the patch reads lie in the first two cache lines.
struct alignas(64) HeadRecord {
    HeadRecord *next_patched;
    HeadRecord *next_prog;
    HeadRecord *next_selected;
    Personality *personality; // of the head that owns the slot; null = the slot is free
    uint16_t head_offset;     // place inside the head, and the personality channel it carries
    uint32_t head_start;      // index of the head's first record
    uint32_t order_pos;       // place in channel_order
    uint32_t index;           // the record's own, never changed
    uint32_t head_number;     // 1 to HEAD_NUMBER_MAX
    uint32_t chan_type;       // CHAN_TYPE
    uint32_t special_flags;   // the personality channel's part word, and SPECIAL_...
    int32_t attribute;
    uint32_t source_channel; // the channel whose value this one follows; a fine channel names itself
    // At an extra address: the channel repeated there; of a virtual dimmer: a colour it dims.
    int32_t mirror_of;
    uint32_t fine_channel; // the fine channel of a coarse 16-bit channel
    uint32_t vdim_channel; // the virtual dimmer that drives this colour channel
    uint16_t element;      // 0 = not part of an element
    uint16_t part_type;
    int16_t saved_word_1;
    uint16_t saved_word_2;
    uint16_t dimmer_curve; // used while chan_type has CHAN_DIMMER_CURVE
    uint16_t gel;          // 0 no colour, 1 colour wheel, 2 colour mix, else a gel
    uint8_t media_server;  // with STATE_MEDIA_HEAD: the media server, 0 to 49
    uint8_t media_layer;   // with STATE_MEDIA_HEAD: the server's layer, 0 to 31
    WaveInst *prog_fx;     // the programmer's FX that drives the channel
    uint32_t state;        // STATE_...
    uint32_t sync_flags;   // SYNC_...
    uint16_t prog_palette;
    uint8_t prog_level;
    uint8_t saved_byte;
    uint16_t prog_fade_time; // engine time units of 30 ms
    uint16_t prog_delay_time;
    uint16_t home_value; // 0x100 = there is one; the low byte is the value
    uint16_t default_value;
    uint16_t pers_value_c;
    uint16_t pers_value_b;
    uint64_t prog_change_tick;                    // engine_tick of the last timed programmer change
    uint32_t extra_address[HEAD_EXTRA_ADDRESSES]; // on a first record: where the head is repeated
    uint32_t work_time;                           // the place of its entry in the palette pal_order_current
    uint32_t work_link;
    uint32_t group_work_a;
    uint32_t group_work_b;
    uint16_t max_cell_cache; // see head_max_cell_of_attribute
    uint16_t external_id;    // the head's id in an external patch source
    uint16_t owner_number;   // console or user that controls the head, 0 = none
    uint16_t layout_word_1;
    uint16_t layout_word_2;
    uint32_t layout_long;
    uint32_t colour;      // red, green, blue in the low 24 bits, 0 = none
    uint64_t rdm_uid;     // of the device found at the head's address
    uint16_t level_scale; // 256 = 100 %
    uint16_t level_scale_b;
    uint32_t level_scale_c;
    uint32_t change_serial; // counts local changes that are sent to other consoles
    int32_t change_origin;  // -1 after a local change
    char name[HEAD_NAME_SIZE];
    char label[HEAD_NAME_SIZE];
};

// HeadRecord::state
enum HEAD_STATE : uint32_t {
    STATE_SELECTED = 0x1,
    STATE_IN_PROGRAMMER = 0x2,
    STATE_SILENCED = 0x4, // with CHAN_UNPATCHED: for a conflict of its RDM device, until that is solved
    STATE_TIMED = 0x8,    // prog_change_tick counts
    STATE_IN_PATCH_LIST = 0x10,
    STATE_SUBSELECT_OUT = 0x20, // selected, but left out by the sub-selection
    STATE_OWN_TIMES = 0x40,
    STATE_PROG_FX = 0x80,    // prog_fx is set
    STATE_PROG_WORK = 0x100, // nothing sets it here; every new value clears it
    STATE_HIGHLIGHT = 0x400,
    STATE_MARK = 0x800,           // scratch mark of palette, group and cue code
    STATE_SHARED_NUMBER = 0x2000, // another head has the same number
    STATE_MEDIA_HEAD = 0x4000,    // media_server and media_layer count
    STATE_FADE_CURVE_MASK = 0x1F0000,
    STATE_PARKED = 0x200000,
    STATE_VDIM_RECORD = 0x400000, // a virtual dimmer: dims the colours of another head of its number
    STATE_VIRTUAL = 0x2000000,    // a virtual dimmer that came with the head it dims
    STATE_COPIED = 0x1000000,     // the programmer's value came by copying, and other consoles need it
    STATE_BAD_HEAD = 0x20000000,  // the head's records contradict one another
};

// HeadRecord::sync_flags
enum HEAD_SYNC : uint32_t {
    SYNC_PROG_MARK = 0x200,
    SYNC_VALUE = 0x400, // the channel's value has to be sent to other consoles
};

// HeadRecord::special_flags, beside the part word (part number in bits 12 to 15)
enum HEAD_SPECIAL : uint32_t {
    SPECIAL_MEDIA_SPEED = 0x100, // speed channel of a media-server head
    SPECIAL_TRACKER = 0x200,     // channel of a "Generic" "Tracker" head
};

// ---- The table and its lists ----

extern HeadRecord *head_table; // channel_count records; null before prog_memory_init

extern HeadRecord *patched_channels; // every record with a personality, ascending index
extern HeadRecord *prog_channels;    // the programmer's channels, ascending order_pos
extern HeadRecord *prog_channels_last;
extern uint32_t prog_channel_count;
extern HeadRecord *selected_heads; // the selected channels in selection order

// True for the index of a DMX channel. Takes any integer, so that a value from
// a file or a packet can be tested before it is narrowed.
inline bool chan_valid(int64_t index)
{
    return index >= 1 && index < channel_count;
}

// The record at an index, null when the index is none or its slot is free.
inline HeadRecord *head_patched_record(int64_t index)
{
    return head_table && chan_valid(index) && head_table[index].personality ? &head_table[index] : nullptr;
}

// ---- Orders derived from the patch (rebuildDmxMap) ----

extern uint32_t *channel_order; // every patched channel, head by head in head_sort_order
extern int channel_order_count;
extern uint32_t *head_start_order; // the first channel of every head, in the same order
extern int head_start_count;
extern uint32_t *head_order; // as channel_order, with the selected channels first

// First channel of the head with a number, HEAD_NUMBER_SLOTS entries, 0 = none.
extern uint32_t *head_number_index;
extern uint32_t *head_number_order_map; // like head_number_index, but built from channel_order

extern uint16_t *universe_in_use; // per universe: 1 when a head with DMX output starts in it

extern bool head_order_changed; // raised by every head_order_rebuild, cleared by the display code

enum HEAD_SORT : uint16_t {
    HEAD_SORT_NUMBER = 0,
    HEAD_SORT_NAME = 1,
    HEAD_SORT_DMX = 2,
    HEAD_SORT_GEL = 3,
    HEAD_SORT_PERSONALITY = 4,
    HEAD_SORT_DIMMERS_BY_NAME = 5,
    HEAD_SORT_SHARED_BY_TYPE = 6,
    HEAD_SORT_UNPATCHED_FIRST = 7,
    HEAD_SORT_COLOUR = 8,
};
extern uint16_t head_sort_order; // a show setting

// Allocates the programmer's memory and the head table. Call it once, after the
// engine's size is set and before any show is loaded. Ends the process with
// status 1 when memory runs out.
void prog_memory_init();

// Empties one record. Unlink it from its lists first.
void head_record_clear(int index);

// Rebuilds head_order: the selected channels, then the others. With nothing
// selected only `force` brings back the plain order.
void head_order_rebuild(int force);
void head_order_update();

// ---- What a head is made of ----
// All take a channel index and give 0 or null for a free slot.

struct HeadElement {
    int element; // from 1; 0 = the channel belongs to none
    int offset;  // inside the element
};

struct HeadVdimLink {
    int channel;      // the colour channel that holds the link
    HeadRecord *vdim; // the virtual dimmer's record
};

int head_main_index(int index);  // first channel of the multi-element head's main part
int head_start_index(int index); // first channel of the whole head, across its parts
int head_channel_count(int index);
int head_elements_start(int index); // first channel of the repeated elements
HeadElement head_element_of_channel(int index);
HeadElement head_element_position(int index); // like head_element_of_channel, only for multi-element heads
Personality *head_main_personality(int index);
int head_element_count(int index); // 1 for a plain head; a main part counts as one
int head_cell_count(int index);    // 0 for a plain head; a main part does not count
int head_cells_independent(int index);
int multi_head_single_number(int index);
int patch_single_multi_head();

// The coarse channel of an attribute; `head` is a head's first channel.
int head_attribute_channel(int head, int attribute);
// For heads with duplicated elements: the channel of an attribute in an element.
// Attribute 0 gives the virtual dimmer of the part's main colour channel.
int head_find_channel_of_attribute(int index, int attribute, int element);
int head_max_cell_of_attribute(int index, int attribute);
int head_count_main_attribute(int index);
int head_part_main_attribute(const HeadRecord *record);
int head_channel_part_type(int index);

// The virtual dimmer that serves a channel.
int head_vdim_channel(int index);
HeadRecord *head_vdim_record(const HeadRecord *record);
HeadVdimLink head_vdim_source(int index);
int head_has_vdim_record(int index);

// All records of a head, then those of the virtual dimmers that drive it. The
// second pair allows an iteration inside another.
HeadRecord *head_first_record(int index);
HeadRecord *head_next_record();
HeadRecord *head_first_record2(int index);
HeadRecord *head_next_record2();

// Writes "12", or "12.3" for an element, into HEAD_NUMBER_TEXT_SIZE characters.
constexpr int HEAD_NUMBER_TEXT_SIZE = 24;
void head_number_text(int index, char *buffer, int with_element);

// Gives a head, its elements and its virtual dimmers a number. Elements count
// up from it unless `same` is set.
int head_set_number(int index, int number, int same);

// ---- What a personality gives its heads ----

// Splits a file stem such as Acme_Spot_16ch into manufacturer, name and mode.
int pers_split_file_name(Personality *personality, const char *stem);
void pers_derive_flags(Personality *personality);
int pers_refresh_derived(Personality *personality);
// Brings the placed heads in line with their changed personality. Pan and tilt
// keep their invert setting with keep_invert.
void pers_update_heads(Personality *personality, int keep_invert);

// ---- Changing the patch. engine/patch does it; patching.h there has the rest. ----

extern bool patch_changed;     // set by every unpatch
extern bool morph_in_progress; // a head is being replaced: its links and stage items stay

// Removes a single record. Other consoles and undo name records one by one. The rest of the head stays.
int patch_remove_record(int index);
// Rebuilds everything that is derived from the patch, in linear time.
void rebuildDmxMap();
int patch_build_head_number_map(); // rebuilds only head_number_order_map

// Pairs the channels of two heads, named by their first channels, and copies and converts what each pair
// holds: in the show, or only in the `programmer`. With an `element` only that one of the source counts.
int patch_copy_head_data(int source, int destination, int rename, int programmer, int element);
