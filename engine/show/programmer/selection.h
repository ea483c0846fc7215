#pragma once
// The head selection, its sub-selection, and the fan settings that spread values over it.

#include <cstdint>
#include <vector>

#include "engine/show/heads/heads.h" // selected_heads, the list itself

constexpr int SELECTION_ELEMENTS = 10240;

extern HeadRecord *last_selected_head;
extern int head_type_filter; // personality ID of the last selected head, 0 = none

// Element sub-selection: by element number, not 0 = it belongs to the selection, the value is its order.
extern uint32_t selection_order[SELECTION_ELEMENTS];
extern uint16_t selection_order_on;
extern uint16_t element_subselect_on;
extern std::vector<uint32_t> sel_element_channels; // single channels; they win over the order

struct AttrTypeFilter {
    int active;
    uint32_t type;
};
extern AttrTypeFilter sel_attr_type_filter;

// Sub-selection of heads. The same meanings as in a derived group.
struct SubSelection {
    uint16_t active;
    uint16_t part;
    uint16_t step;
    uint16_t pair_position;
    uint16_t segment_size;
    uint16_t spread_count;
    uint16_t order_mode;
    uint16_t keep;
    uint32_t colour_tag;
    uint32_t grid_mode;
};
extern SubSelection sub_selection;

extern uint16_t highlight_state; // 0, 1 highlight, 2 lowlight
extern uint16_t sel_by_type;
extern uint16_t sel_add_state;

// Fan: how a range of values spreads over the selected heads.
extern uint16_t fan_active;
extern uint16_t fan_shape;      // 0 centred, 1 mirrored, 2 plain
extern uint16_t fan_repeat;     // heads after which the fan repeats, less one; 0 = never
extern uint16_t fan_group_size; // heads that share a place, less one
extern uint16_t fan_blocks;
extern uint16_t fan_spread_mode; // 0 selection order, 1 within groups, 2 by group, 3 by grid row

// While a SelectionEdit exists, many changes of the selection count as one: what depends on the selection
// follows once.
class SelectionEdit
{
public:
    SelectionEdit();
    ~SelectionEdit();
    SelectionEdit(const SelectionEdit &) = delete;
};

// ---- Heads. Any channel of a head stands for it. ----

void sel_clear_all();
int sel_add_head(int channel);
int sel_remove_head(int channel);
int sel_toggle_head(int channel);
int sel_add_head_number(uint32_t number);
int sel_remove_head_number(uint32_t number);
int sel_first_head();
void sel_all_pan_tilt();

// What a selected head brings into the selection: its records and then its virtual dimmers'.
std::vector<HeadRecord *> sel_records_of_head(int channel);
// True for a dimmer that is there only with the head whose colours it dims.
bool sel_comes_along(const HeadRecord &record);
void sel_remove_record(HeadRecord &record); // only this record, before its slot is freed
// Selects exactly these records, in their order. What the sub-selection leaves out stays out.
void sel_select_records(const std::vector<HeadRecord *> &records);

void sel_save();
void sel_restore();

// ---- Groups ----

void sel_group_heads(int group, int mode, int unused = 0); // 1 adds them
int sel_select_group(int group);
int sel_group_mode();
// Whether values go to the selected groups: the selection is exactly what these hold, and the user may
// control all of it.
int sel_use_group_programming();

// ---- What takes part ----

void sel_order_clear();
void sel_clear_subselection();
int sel_element_included(const HeadRecord *record);
int sel_element_included(int channel);
bool sel_takes_part(const HeadRecord *record); // sel_element_included, and the sub-selection takes the head
void sel_subselect_all(int unused = 1);        // ends the sub-selection
void sel_subselect_set_mode(int mode);         // as a derived group's; the selected heads take that order
void sel_subselect_step();                     // leaves out the heads that sub_selection doesn't keep

// The selected records head by head, the heads in a fan order. Those that the sub-selection leaves out come
// too.
HeadRecord *sel_iter_first(int fan_order);
HeadRecord *sel_iter_next();

// Sets an attribute to a range type: to the first of the three that each selected head has; 0 = none. The
// third one runs from its high end.
int sel_set_attr_range(int attribute, int type, int type2, int type3, int position);
int sel_keeps_selection(); // the next head is added instead of replacing the others
