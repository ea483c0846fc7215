#pragma once
// Groups: ordered lists of heads, the selection of groups, and values programmed by group.

#include <cstdint>

#include "engine/foundation/tables/attrib_mask.h"
#include "engine/programmer/cue_times.h"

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

// The groups selected, in the order in which that happened.
void group_clear_selection();
int group_select_subgroups(int group, int add); // the group, or the groups it was made of
int group_is_selected(int group);
int group_selected_list(uint16_t *groups, int capacity); // gives their number

int group_head_lookup(int group, int channel); // 1 when the channel belongs to a head of the group

void group_update_all_attr_masks();
int group_make_person_groups_for(Personality *personality); // the automatic groups of a fixture type
