#pragma once
// Groups: ordered lists of heads, the selection of groups, and values programmed by group.

#include <cstdint>
#include <vector>
#include <span>

#include "engine/foundation/tables/attrib_mask.h"
#include "engine/show/programmer/cue_times.h"

struct CueStack;
struct HeadRecord;
struct Personality;

constexpr int GROUP_MAX = 5000; // group ids 1 to 5000

enum GroupFlag : uint32_t {
    GROUP_OF_GROUPS = 0x1,
    GROUP_SELECT_ADDS = 0x2,
    GROUP_NO_SOURCE = 0x4,
    GROUP_DERIVED = 0x8,
    GROUP_SUBSELECTS = 0x10,
    GROUP_TYPE_FILTER = 0x200,
};

struct Group {
    uint16_t id;
    uint16_t element_selection_count;
    uint16_t source_group; // of a derived group, with the settings that follow
    uint16_t step;
    uint16_t part;
    uint16_t pair_position;
    uint16_t segment_size;
    uint16_t spread_count;
    uint32_t colour_tag;
    uint32_t grid_mode;
    uint16_t order_mode;
    uint32_t head_count;
    uint32_t *heads; // first channel of each head, 0 = cleared
    uint32_t type_filter;
    uint32_t *element_selection; // by element number
    uint32_t element_count;
    uint32_t *elements; // single channels; they win over the heads
    uint32_t sub_group_count;
    uint32_t *sub_groups;
    uint32_t flags;
    uint32_t icon;
    uint32_t change_count;
    uint32_t sync_state;
    char name[16];
    uint16_t selection_order; // 0 = not selected
    AttribMask attributes;
};

extern Group *group_table[GROUP_MAX + 1];
extern uint16_t first_selected_group;
extern uint32_t last_selected_group; // a group that is recorded now can be derived from it

enum GroupEntryFlag : uint32_t {
    GENTRY_SET = 0x1,
    GENTRY_TIMED = 0x2,
    GENTRY_FAN = 0x4,
    GENTRY_FAN_MODE = 0xF0,
    GENTRY_NO_VALUE = 0x100,
    GENTRY_FAN_STEPS = 0x200,
    GENTRY_RANGE_TYPE = 0xF000,
    GENTRY_TIME_FLAGS = 0x1F0000,
};
constexpr uint16_t GENTRY_STATE_RECORDED = 0x1;
constexpr uint32_t GELEMENT_CHANGED = 0x4;

// The value of one attribute for all heads of a group.
struct GroupEntry {
    uint16_t attribute;
    int16_t palette; // 0, or 0x8000 + palette id
    int32_t value;
    uint32_t flags;
    uint32_t range_position;
    uint16_t state; // bit 0 recorded, bit 1 the times came with a change tick
    uint16_t fan_repeat;
    uint16_t fan_grouping;
    int16_t palette2;
    int32_t value2;
    uint32_t unused;
    uint64_t change_tick;
    CueTimes times;
};

constexpr int GROUP_ATTRIBUTES = 64;

struct GroupScene {
    GroupScene *next;
    uint32_t group;
    uint32_t flags; // 0x4: an entry changed
    GroupEntry entries[GROUP_ATTRIBUTES];
};

Group *alloc_group(int id, uint32_t head_count);
void free_group(Group *group); // with its lists of elements and groups
uint32_t *alloc_sub_group(uint32_t count);
uint32_t *alloc_head_elements(uint32_t count);
GroupScene *alloc_group_scene();

// Ids outside 1 to GROUP_MAX and empty slots give 0 or null.

constexpr bool group_id_valid(int group)
{
    return group >= 1 && group <= GROUP_MAX;
}
Group *group_by_id(int group);

inline std::span<uint32_t> group_heads(const Group *group)
{
    return {group->heads, group->head_count};
}

// ---- The selection of groups, in the order in which that happened ----

int group_is_selected(int group);
void group_clear_selection();
void group_set_first_selected(int group);
int group_count_selected();
int group_selected_nth(int n);                           // from 0
int group_selected_list(uint16_t *groups, int capacity); // gives their number, 0 when they don't fit
int group_selected_position(int group);                  // from 0; 0 for an unselected one, too
int group_selected_position_checked(int group);
void group_update_selection_counter();
int group_select_subgroups(int group, int add); // the group, or the groups it was made of
int group_select_only(int group, int add);
// Selects the group's heads. Of a derived group, the source group is selected and the part sub-selected.
int group_select_derived(int group, int mode);

// ---- Heads of a group ----

int group_head_count(int group);
std::vector<uint32_t> group_sorted_heads(const Group &group);
HeadRecord *group_nth_head(int group, int n);
int group_head_lookup(int group, int channel); // 1 when the channel belongs to a head of the group
int group_shares_head(int group, int other);
int group_count_common(int group, int other);
int group_find_by_name(const char *text); // a group whose name begins with the text will do

// The place of the channel's head in the first selected group that holds it.
int group_find_head_position(int channel, int *position, int *count);
int group_of_head_position(int channel); // the place of that group in the selection

// Places for values that spread over the elements of a group.
int group_count_attr_elements(const Group *group, int attribute);
int group_attr_element_position(const Group *group, int channel);

// The places of many channels at once. Asking for one at a time takes a pass over the heads each.
struct ElementPlaces {
    std::vector<int> first; // by head: the place of its first chosen element
    int count;
};
ElementPlaces group_element_places(const Group *group, int attribute);
int group_chosen_elements_before(const Group *group, int element);

// The heads of a group in their order, without virtual dimmers of others, which share their fixture's place.
std::vector<uint32_t> group_lamps(const Group *group);
// The single channels of a group, else all channels of its heads with their virtual dimmers. Empty for null.
std::vector<HeadRecord *> group_channels(const Group *group);
void group_mark_element_channels(const Group *group); // STATE_MARK on the channels that the group holds

// ---- Recording the selected heads. A refusal is reported and changes nothing. ----

int group_record(int group); // named by the command line; merges or removes as record_mode says
int group_record_merge(int group);
int group_record_named(const char *name); // gives the id

// ---- Copying, moving and deleting ----

int group_copy(int source, int target);      // into an empty slot
int group_copy_over(int source, int target); // the target keeps its name and icon
void group_copy_contents(const Group *source, Group *target);
void group_copy_contents_checked(const Group *source, Group *target);
int group_merge(int group, int other);
int group_move(int from, int to); // whatever names the group follows
int group_delete(int group);
int group_to_cue(int group, int cue); // makes a cue with the group's heads at full

// ---- Editing ----

int group_sort_heads(int group); // by RDM cable, then by number
int group_move_head(int group, int from, int to);
int group_expand_elements(int group); // single channels in place of the element selection
int group_drop_removed_heads(int group);
void group_drop_removed_heads_all();
int group_update_attr_mask(int group);
void group_update_all_attr_masks();
int group_host_list(int selected);
Group *group_resize(Group *group, uint32_t head_count); // a new record takes its slot; null without memory

// What depends on a group follows: its grid, the groups made of it, the cues and cue stacks that use it.
void group_changed(int group);
int group_rebuild_derived(int group);  // from its source
int group_rebuild_combined(int group); // from its sub-groups
void group_rebuild_dependants(int group);
void group_rebuild_parents(int group);
void group_rebuild_bound_stacks(int group);
int group_remove(int group);                // removes a group that another console has removed
int stack_build_group_cue(CueStack *stack); // the cue of a stack that is bound to a group

// ---- Groups of fixture types ----

int group_find_for_person(const Personality *personality);
// One group with all heads of the type. `part` (from 1, 0 = all) limits it to the elements of a function.
int group_make_person_group(const Personality *personality, const char *name, int with_elements, int part);
int group_make_person_group_checked(const Personality *personality, const char *name, int with_elements,
                                    int part); // none for virtual dimmers
void group_make_person_groups(const Personality *personality);
void group_make_person_groups_checked(const Personality *personality);
void group_make_element_person_groups(const Personality *personality); // of the type of its elements
int group_make_person_groups_for(Personality *personality); // groups of the type and of its elements' type
void group_make_person_groups_all();
int group_make_pending_person_groups(); // of the types with PERSON_MARK_GROUPS

// ---- Groups on request ----

enum AutoGroupKind : uint32_t {
    AUTO_GROUPS_DIMMERS = 0x1, // by gel and label
    AUTO_GROUPS_TYPES = 0x2,   // also by label
    AUTO_GROUPS_MULTI_HEADS = 0x4,
    AUTO_GROUPS_ELEMENTS = 0x8,
    AUTO_GROUPS_COLOUR_TAGS = 0x10,
    AUTO_GROUPS_UNIVERSES = 0x20,
};
int group_make_auto_groups(uint32_t kinds);
int group_record_from_filter(const char *name); // the heads that pass head_filter; gives the id, 0 = none
void group_select_element_heads(int first);     // only the elements of a multi-element head, from its first
