#pragma once
// A personality is one fixture type in one mode: its DMX channels, what their values mean, and what the
// fixture looks like. Every patched head points at a loaded one.
//
// The records are plain data. alloc_person and its kin make them zero-filled but for the values noted here.
// Fields named "spare" have no use in this system; they are kept and written again,
// because other consoles rely on them.

#include <cstdint>

constexpr int PERSON_MAX_ID = 201; // ids 1 to 201; 1 is the generic dimmer
constexpr int PERSON_NAME_SIZE = 16;
constexpr int PERSON_TEXT_SIZE = 50; // file stems, manufacturers and modes
constexpr int PERSON_ATTRIBUTES = 64;
constexpr int PERSON_PARTS = 16;
constexpr int PERSON_PART_EMITTERS = 10;
constexpr uint16_t PERSON_NO_CHANNEL = 255; // in the attribute tables

// Value words of a channel: PERSON_VALUE_SET and an 8-bit DMX value, or 0 when nothing is set.
constexpr uint16_t PERSON_VALUE_SET = 0x100;

// Parts of PersonChannel::type2.
constexpr uint32_t PERSON_CHANNEL_CODE_MASK = 0xFF;
constexpr int PERSON_PART_SHIFT = 12;
constexpr uint32_t PERSON_PART_MASK = 0xF;

struct PersonChannel {
    uint32_t attribute; // 0 to 63; 63 (reserved) in a new channel
    uint16_t range_count;
    uint16_t first_range;  // the channel's ranges follow one another
    uint16_t locate_value; // the four value words: see PERSON_VALUE_SET
    uint16_t default_value;
    uint16_t low_light;
    uint16_t high_light;
    uint16_t element; // 0 = belongs to no element
    uint32_t type;    // CHAN_TYPE; LTP in a new channel
    uint32_t type2;   // bits 12 to 15 the part index, low byte the channel code of the attribute
    uint32_t icon;
    char name[PERSON_NAME_SIZE];
};

constexpr uint16_t PERSON_RANGE_TYPE_MASK = 0xF000; // range type, see attr_range_type_table
constexpr uint16_t PERSON_RANGE_LINKED = 0x200;     // stands for a range of another channel of the head

struct PersonRange {
    uint16_t channel;
    uint8_t low; // both ends belong to the range
    uint8_t high;
    uint16_t flags;
    uint32_t icon;           // top byte 6: a built-in colour, its index in the low 24 bits
    uint16_t linked_channel; // the two words of a linked range
    uint8_t linked_value;
    char name[PERSON_NAME_SIZE];
    char second_name[PERSON_NAME_SIZE];
};

struct PresetEntry {
    uint32_t channel;
    uint8_t value;
};

// A palette that the fixture type brings along.
struct Preset {
    Preset *next;
    uint16_t count;
    uint16_t options; // PRESET_OPTIONS
    PresetEntry *entries;
    uint32_t icon;
    char name[PERSON_NAME_SIZE];
};

// A sequence of DMX values, for example to strike the lamp.
struct PersonMacro {
    PersonMacro *next;
    char name[PERSON_NAME_SIZE];
    uint16_t channel_count;
    uint16_t step_count;
    uint32_t icon;
    uint8_t *data; // the channel indexes, then for each step its time in 0.1 s and a value for each channel
};

constexpr uint32_t pers_macro_size(uint32_t steps, uint32_t channels)
{
    return (steps + 1) * (channels + 1) - 1;
}

// One fixture of a composite personality (HEAD_OPTIONS_MULTI).
struct MultiPatch {
    char file_stem[PERSON_TEXT_SIZE];
    char manufacturer[PERSON_TEXT_SIZE];
    char short_name[PERSON_NAME_SIZE];
    char mode[PERSON_TEXT_SIZE];
    uint32_t head_offset; // this fixture's first head number less that of the composite
    uint16_t repeat_count;
    uint16_t channel_step; // 0 = as many as it has channels
    uint16_t head_step;    // 0 means 1
    uint16_t spare;
};

// Where one cell of a multi-cell fixture sits.
struct PersonElement {
    uint32_t flags;
    float position[3];
    float angles[3];
    float lens_width;
    float lens_height;
    float spare;
    int32_t column;
    int32_t row;
};

// One light source of an LED fixture.
struct PersonEmitter {
    char name[30];
    uint16_t attribute;
    float x, y;       // CIE 1931
    float luminosity; // 0 = not known
};

// One row of the function table: a group of channels that works as one, such as the main RGB or the strobe.
struct PersonPart {
    char name[PERSON_NAME_SIZE];
    uint16_t emitter_count;
    uint16_t emitters[PERSON_PART_EMITTERS]; // indexes into the emitter table
    uint32_t spare_1;
    uint32_t type;    // HEAD_FN_TYPE
    uint32_t options; // HEAD_FN_OPTIONS
    uint32_t spare_4;
    uint32_t spare_5;

    // Derived from the channels by pers_derive_flags.
    uint16_t main_attribute;
    uint16_t element_count;
    uint16_t attribute_counts[PERSON_ATTRIBUTES];
};

// Lengths are millimetres; 0 = not given.
struct PersonBody {
    uint32_t shape; // SHAPE, named by fixture_type_names
    uint16_t base_width;
    uint16_t base_depth;
    uint16_t base_height;
    uint16_t head_width;
    uint16_t head_depth;
    uint16_t head_height;
    uint16_t lens_size;
    uint16_t overall_height;
    float weight;
    uint32_t sockets[14]; // kinds and places (POS) of lamp, power, network and DMX sockets
};
// The two entries of PersonBody::sockets that the plot draws.
constexpr int PERSON_SOCKET_POWER_PLACE = 5;
constexpr int PERSON_SOCKET_CONTROLS_PLACE = 11;

// Personality::marks: notes about a loaded personality, never stored.
constexpr uint32_t PERSON_MARK_PARTIAL = 0x1; // read as a fixture's element, so only its channels are known
constexpr uint32_t PERSON_MARK_GROUPS = 0x8;  // the type's automatic groups have to be made again
constexpr uint32_t PERSON_MARK_EXPORTED = 0x4000; // already in the LED mapper's file

struct Personality {
    Personality *next; // in ascending order of id

    // Owned arrays and lists.
    uint16_t channel_count;
    uint16_t range_count;
    uint16_t preset_count;
    uint16_t macro_count;
    uint16_t multi_patch_count;
    uint16_t element_record_count;
    uint16_t emitter_count;
    PersonChannel *channels;
    PersonRange *ranges;
    Preset *presets;
    PersonMacro *macros;
    MultiPatch *multi_patch;
    PersonElement *elements;
    PersonEmitter *emitters;

    uint16_t id;
    uint16_t use_count;               // patched heads of this type
    char file_stem[PERSON_TEXT_SIZE]; // manufacturer_name_mode, without ".hed"
    char short_name[PERSON_NAME_SIZE];
    char manufacturer[PERSON_TEXT_SIZE];
    char mode[PERSON_TEXT_SIZE];
    char full_name[PERSON_TEXT_SIZE];
    char origin_stem[PERSON_TEXT_SIZE]; // the library personality that this one was made from
    char alias_name[79];
    uint8_t uuid[16]; // RFC 4122 byte order

    uint32_t options;       // HEAD_OPTIONS
    uint32_t options2;      // HEAD_OPTIONS2
    uint32_t library_flags; // also in the head index
    uint32_t error_bits;    // PERSON_ERROR, set by the library check
    uint32_t icon;
    uint32_t marks;
    uint32_t change_count; // from 1
    int32_t sync_state;    // -1: another console holds a newer copy

    // Where automatic patching may place a head inside its universe (1 to 512).
    uint16_t start_step;      // 1 in a new record; 0 = any start
    uint16_t start_min;       // 1
    uint16_t start_max;       // 512
    uint16_t patch_footprint; // channels from one head to the next; 0 = the channel count

    uint16_t max_pan; // degrees
    uint16_t max_tilt;
    float rotation_slow;
    float rotation_fast;
    float zoom_min; // beam angles in degrees
    float zoom_max;
    float strobe_slow; // flashes a second
    float strobe_fast;
    float pan_speed; // never stored
    float tilt_speed;

    float emitter_gamma;
    float cie_max_x; // what full level of a CIE x or y channel means; 0.8 in a new record
    float cie_max_y;
    float cie_spare[2];

    uint16_t framing_type; // FRAMING_TYPE
    float blade_travel;
    float blade_max_angle; // degrees
    float rotation_range;  // degrees
    float framing_spare;
    bool blade_angle_reverse;
    bool rotation_reverse;

    // Cells of a multi-cell fixture.
    uint16_t element_count;
    uint16_t element_channels; // channels per element
    uint16_t matrix_width;
    uint16_t matrix_height;
    uint16_t matrix_layout; // LED_ORDER
    uint32_t matrix_spare;
    Personality *element_person; // the loaded personality of one element; not owned
    char element_stem[PERSON_TEXT_SIZE];
    char element_short_name[PERSON_NAME_SIZE];
    char element_manufacturer[PERSON_TEXT_SIZE];
    char element_mode[PERSON_TEXT_SIZE];

    PersonPart parts[PERSON_PARTS];

    uint16_t default_curve; // dimmer curve of new heads; 0 = none

    // The fixture's names in two outside visualisers, and its layers when it is a media server.
    char wyg_name[80];
    char capture_manufacturer[PERSON_TEXT_SIZE];
    char capture_name[PERSON_TEXT_SIZE];
    uint16_t media_server_kind; // 0 = none
    uint16_t media_server_layers;
    uint16_t media_server_spare[2];
    uint32_t visualiser_spare;

    // RDM identity. The second pair is learnt from devices.
    uint16_t esta_id;
    uint16_t rdm_model;
    uint16_t rdm_personality;
    uint16_t rdm_model_2;
    uint16_t rdm_personality_2;
    uint32_t rdm_words[2];

    PersonBody body;

    // Derived from the channels by pers_derive_flags.
    uint16_t attribute_channels[2 * PERSON_ATTRIBUTES]; // first coarse channel of each attribute, then the
                                                        // fine ones
    uint16_t attribute_counts[PERSON_ATTRIBUTES];       // coarse channels
    uint8_t code_attributes[256];                       // attribute of each channel code, 255 = none
    uint8_t colour_kind;                                // 0 none, 1 colour wheel, 2 colour mix
    uint16_t last_part;                                 // the last used entry of `parts`
};

// The loaded personalities, in ascending order of id.
extern Personality *personalities;

// Personalities in use by the editor or the patch, null = none. These pointers don't keep them loaded.
extern Personality *head_editor_person; // open in the head editor
extern Personality *chosen_personality; // for patching and morphing

// The record comes without its arrays. The functions below allocate these one by one.
Personality *alloc_person(uint32_t channel_count);
// Frees all that the record owns, and takes it out of every place that could still name it.
void free_person(Personality *personality);
// Drops ranges, presets, macros and parts; keeps channels, elements and emitters.
int clear_person(Personality *personality);

PersonChannel *alloc_person_channels(uint32_t count);
PersonRange *alloc_person_ranges(uint32_t count);
Preset *alloc_preset(uint32_t entry_count);
PersonMacro *alloc_macro(uint32_t data_length);
MultiPatch *alloc_multi_patch(uint32_t count); // null for none
PersonElement *alloc_person_elements(uint32_t count);
PersonEmitter *alloc_person_emitters(uint32_t count);
void free_person_channels(PersonChannel *channels);
void free_person_ranges(PersonRange *ranges);
void free_preset(Preset *preset);
void free_person_macro(PersonMacro *macro);
void free_multi_patch(MultiPatch *parts);
void free_person_elements(PersonElement *elements);
void free_person_emitters(PersonEmitter *emitters);
