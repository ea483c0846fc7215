// Questions about a personality. A null personality gives 0, false, null or an empty text. Nothing here
// changes the personality but the emitter table's own operations.
#pragma once

#include <QString>
#include <cstdint>
#include <set>
#include <vector>

#include "engine/show/heads/personality.h"

// ---- What kind of fixture it is ----

int pers_is_generic_movement(const Personality *personality);
int pers_is_visualiser_camera(const Personality *personality);
int pers_is_generic_dimmer_by_uuid(const Personality *personality);
// True for the visualiser's "camera selection" fixture.
int pers_is_builtin_uuid(const Personality *personality);
int pers_is_generic_dimmer(const Personality *personality);
int pers_is_generic_bitmap(const Personality *personality);
int pers_is_media_master(const Personality *personality);

int pers_colour_mix_type(const Personality *personality);         // ColourMixType
const char *pers_colour_mix_text(const Personality *personality); // "RGBAW", valid until the next call
const char *pers_cie_range_text(const Personality *personality);  // "0.85", "0.8", "1.0" or "Custom"
constexpr int PERSON_FEATURE_CODE_SIZE = 32;
int pers_feature_code(const Personality *personality, char *text); // "IPT16C1CMYG1G2"

struct FixtureTypeName {
    uint32_t shape; // SHAPE
    const char *name;
};
constexpr int FIXTURE_TYPE_COUNT = 78;
extern const FixtureTypeName fixture_type_names[FIXTURE_TYPE_COUNT]; // in display order

// ---- The channels of a head ----

// `offset` is the place of a channel inside the head, elements included.

int pers_channel_count(const Personality *personality); // that one head takes
// The personality and its channel that serve an offset: the element personality's for the channels of
// elements. 0 beyond the head. 1 with a null owner when the element personality isn't loaded.
int pers_resolve_channel(const Personality *personality, int offset, const Personality **owner, int *channel);

struct PersonChannelInfo {
    char name[PERSON_NAME_SIZE];
    int attribute;
    int width; // bytes: 1 to 3
    bool fine;
    uint16_t default_value;
    int element;
    int range_count;
};
void pers_channel_info(const Personality *personality, int offset, PersonChannelInfo *info);
const PersonRange *pers_channel_first_range(const Personality *personality, int offset); // never null

struct HeadRangeEntry {
    int position;
    QString name;
    QString second_name;
    uint32_t icon;
    int low;
    int middle;
    int high;
    uint16_t flags;
};
struct HeadRangeList {
    std::vector<HeadRangeEntry> entries;
    int selected = -1; // the entry that holds the channel's output
};
HeadRangeList head_channel_ranges_list(int index);

// ---- Elements and parts ----

int pers_element_count(const Personality *personality);
int pers_element_channels(const Personality *personality);

// For personalities with HEAD_OPTIONS_DUP, whose channels carry element numbers; 0 for others. Parts count
// from 1.
int pers_max_element_number(const Personality *personality);
int pers_part_count(const Personality *personality);
int pers_element_part_code(const Personality *personality, int element);
int pers_first_element_of_part(const Personality *personality, int part);
int pers_element_span(const Personality *personality, int part);
constexpr int PERSON_ELEMENT_MAP_SIZE = 10240;
int pers_element_channel_map(const Personality *personality, int element, uint32_t *map, int *count);
int pers_find_element_channel(const Personality *personality, int element);
std::set<int> pers_part_numbers(const Personality *personality);

// Part types are HEAD_FN_TYPE.
int pers_channel_part_type(const Personality *personality, int channel);
int pers_find_part_type(const Personality *personality, uint32_t type);
int pers_part_type_at(const Personality *personality, int position);
const char *pers_part_type_name(uint32_t type);
// Gives the parts their types, for files from before parts had one. 1 when it gave any.
int pers_assign_part_roles(Personality *personality);

// The low three bits of an element's flags.
int chan_flags_low3(const uint32_t *flags);
void chan_set_flags_low3(uint32_t *flags, int value);

// ---- Emitters ----

int pers_emitter_remove(Personality *personality, int n);
int pers_emitter_resize(Personality *personality, int count);
// Makes emitters from the colour channels when there are none.
void pers_derive_emitters(Personality *personality);
int pers_emitters_complete(const Personality *personality);
int pers_has_emitter(const Personality *personality, int attribute);
// Whether a fixture's channels of an attribute mix its colour. The fixture's options tell for some of them.
bool pers_mixes_colour(const Personality *personality, int attribute);
float pers_emitter_luminosity(const Personality *personality, int attribute, bool *found);

// The emitter behind a colour channel. Null with the flag set means: use the default emitter of the
// attribute.
const PersonEmitter *pers_channel_emitter(const Personality *personality, int attribute, bool *use_default);
const PersonEmitter *pers_channel_emitter_at(const Personality *personality, int channel, bool *use_default);
const PersonEmitter *pers_colour_emitter_at(const Personality *personality, int n, bool *use_default);

// ---- Modes, ids, icons ----

int pers_next_free_id();
int mode_number_from_text(const char *text); // "Mode 12 (Extended)" gives 12, 0 without a number
int mode_number_of_text(const char *mode);
int pers_mode_number(const Personality *personality);
uint32_t group_auto_icon(int group_id);
