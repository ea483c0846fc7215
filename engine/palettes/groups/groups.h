#pragma once
// Groups: ordered lists of heads, the selection of groups, and values programmed by group.

#include <cstdint>
#include <vector>

#include "engine/foundation/tables/attrib_mask.h"
#include "engine/programmer/cue_times.h"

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
    uint32_t change_flags;    // 0x100: a sub-group was renumbered
    uint16_t selection_order; // 0 = not selected
    AttribMask attributes;
};

extern Group *group_table[GROUP_MAX + 1];
extern uint16_t first_selected_group;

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

struct GroupScene {
    GroupScene *next;
    uint32_t group;
    uint32_t flags; // 0x4: an entry changed
    GroupEntry entries[64];
};

// Ids outside 1 to GROUP_MAX and empty slots give 0 or null.

Group *group_by_id(int group);

// ---- The selection of groups, in the order in which that happened ----

int group_is_selected(int group);
void group_clear_selection();
void group_set_first_selected(int group);
int group_count_selected();
int group_selected_nth(int n);                           // from 0
int group_selected_list(uint16_t *groups, int capacity); // gives their number, 0 when they don't fit
int group_selected_position(int group);                  // from 0; 0 for an unselected one, too
void group_update_selection_counter();
int group_select_subgroups(int group, int add); // the group, or the groups it was made of
int group_select_only(int group, int add);

// ---- Heads of a group ----

int group_head_count(int group);
HeadRecord *group_nth_head(int group, int n);
int group_head_lookup(int group, int channel); // 1 when the channel belongs to a head of the group
int group_shares_head(int group, int other);
int group_count_common(int group, int other);
int group_find_by_name(const char *text); // a name that begins so will do

// The place of the channel's head in the first selected group that holds it.
int group_find_head_position(int channel, int *position, int *count);
int group_of_head_position(int channel); // the place of that group in the selection

// Places for values that spread over the elements of a group.
int group_count_attr_elements(const Group *group, int attribute);
int group_attr_element_position(const Group *group, int channel);

void group_mark_element_channels(const Group *group); // STATE_MARK on the channels that the group holds

// ---- Editing ----

int group_sort_heads(int group); // by RDM cable, then by number
int group_move_head(int group, int from, int to);
int group_expand_elements(int group); // single channels in place of the element selection
int group_drop_removed_heads(int group);
void group_drop_removed_heads_all();
int group_update_attr_mask(int group);
void group_update_all_attr_masks();
int group_host_list(int selected);

// What depends on a group follows: its grid, the groups made of it, the cues and cue stacks that use it.
void group_changed(int group);
int group_remove(int group);                // another console removed it
int stack_build_group_cue(CueStack *stack); // the cue of a stack that is bound to a group

// Sceniva's room follows, too.
int vis_group_changed(int group);
int vis_group_removed(int group);

// ---- Groups of fixture types ----

int group_make_person_groups_for(Personality *personality);

std::vector<uint32_t> group_sorted_heads(const Group &group);
