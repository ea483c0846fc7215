#pragma once

#include <cstdint>

struct HeadRecord;
struct StageItem;

// The objects of the stage layout: one item for each patched head, and objects from the catalogue in
// catalogue.h. Positions and sizes are metres (x across the stage, y up, z from front to back), angles are
// degrees.

constexpr uint32_t ITEM_MAX_ID = 205301;

enum ItemKind : int16_t {
    ITEM_HEAD = 1,
    ITEM_OBJECT = 2,
};

enum ItemCategory : uint16_t {
    ITEM_CATEGORY_NONE = 0,
    ITEM_TRUSS = 1,
    ITEM_PIPE = 2,
    ITEM_CATEGORY_3 = 3, // not in the catalogue; old shows hold such items, and heads hang on them
    ITEM_FORM = 4,
    ITEM_FURNITURE = 5,
    ITEM_PEOPLE = 6,
    ITEM_ROOM = 7,
    ITEM_MODEL = 8,
    ITEM_DRAPE = 9,
    ITEM_CAL_MARKERS = 10,
    ITEM_TRACKER_ZONE = 11,
    ITEM_CAMERA = 12,
};

// Whether other items can hang on an item, and how. The rules are in catalogue.cpp.
bool item_carries_children(const StageItem *item); // what hangs on it goes along when it moves
bool item_has_hang_corners(const StageItem *item); // hang types choose from its corners
bool item_is_hung_along(const StageItem *item);    // what hangs on it is best placed along it

// `head_flags` of a head's item: how the visualiser draws the head. The top 8 bits are the lens factor in
// percent.
enum ItemHeadFlag : uint32_t {
    ITEM_LIGHTS_PARENT = 0x1,
    ITEM_REVERSE_PAN = 0x2,
    ITEM_REVERSE_TILT = 0x4,
    ITEM_HAS_LENS_FACTOR = 0x8,
    ITEM_ALTERNATIVE_GEL = 0x10,
};

// `flags` of any item; not saved.
enum ItemFlag : uint32_t {
    ITEM_FLAG_HIGHLIGHT = 0x1,
    ITEM_FLAG_MARK = 0x2, // a marked object carries its attached items when it moves
};

// Made by alloc_item, freed with its text by free_item. Plain data: a zero-filled record is an empty item.
struct StageItem {
    StageItem *next;
    uint32_t id;        // 1 to ITEM_MAX_ID
    int16_t kind;       // ItemKind; other values are kept and saved but take part in nothing
    uint16_t category;  // ItemCategory; 0 for heads
    int32_t word_1;     // the words without a name are kept and saved for other programs
    int32_t head_flags; // ItemHeadFlag
    int32_t word_3;
    int32_t parent_id; // the object that this item hangs on, 0 = none
    int32_t word_5;
    int32_t word_6;
    char *text; // owned (alloc_text), may be null
    float x, y, z;
    float pitch, yaw, roll; // about x, y and z; placement.h tells how they combine
    float extra;            // heads: the personality's visual float
    uint32_t flags;         // ItemFlag
    int32_t style;          // 1 for a new item

    // Heads only; zero for objects.
    uint32_t head_index; // the head's first channel in head_table
    uint32_t head_number;
    uint16_t personality_id;
    uint16_t head_word; // key of head sort order 3
    int32_t head_long;

    // Objects only; zero for heads.
    uint32_t code; // catalogue code: family in the high 16 bits, member in the low ones; 0 = no geometry
    float length, width, height; // along the object's own x, z and y axis
    char name[16];
    int32_t object_word;
    char file_name[160]; // forms: a picture under "bitmaps/"; models: a file under "models/"
    float param_1; // curved truss: arc in degrees, 0 or above 360 = full circle; tracker zone: soft edge in
                   // metres
    float param_2, param_3;

    uint32_t change_count; // raised with every change that other consoles get
    int32_t sync_state;
};

struct ItemSize {
    float width, height, length;
};

// Where the next head's item goes.
struct ItemPlacementCursor {
    float x, y, z, step;
    int row_length;
};

extern StageItem *stage_items;
extern ItemPlacementCursor placement_cursor;
extern uint32_t placement_anchor; // id of the object that new heads are lined up on, 0 = none

// The list. Operations without another note return 0 or null when they fail.
uint32_t item_next_free_id();
// Sets the id that item_next_free_id gives next. If it is taken, the next free one is given.
void item_choose_next_id(uint32_t id);
StageItem *item_append(uint32_t id); // marks no change
int item_relink(StageItem *item);    // appends an existing record
StageItem *item_last();
void item_delete(StageItem *item);
StageItem *item_duplicate(const StageItem *item);
int item_move_before(StageItem *item, StageItem *other);
int items_remove_for_head(uint32_t head_index);

// Questions
StageItem *item_find(uint32_t id);
StageItem *item_find_for_head(uint32_t head_index);
StageItem *item_find_for_head_number(uint32_t head_number);
StageItem *item_find_by_name(const char *name);       // objects only, case ignored
StageItem *item_find_by_type(int category, int code); // code -1 matches any
StageItem *item_top_parent(StageItem *item);
const char *item_label(uint32_t id);
int item_next_number(int kind, int category); // 1 + the number of such items
ItemSize item_room_size();
HeadRecord *item_head_first_record(const StageItem *item);
int item_flag0(const StageItem *item);
int item_flag0_by_id(uint32_t id);
// `n` counts from 0. Gives 1 and sets *out to null for a head without an item.
int item_of_selected_head(int n, StageItem **out);

StageItem *alloc_item();
void free_item(StageItem *item); // with its text

// New items. item_place_init comes before a batch of `count` heads.
int item_place_init(int count, int row_length);
void item_place_next();
uint32_t item_add_for_head(uint32_t head_index);
uint32_t item_add_object(int category, uint32_t code, const char *name); // name null: "Truss 3"

// Upkeep when the patch changes
int item_duplicate_for_head(uint32_t head_index, uint32_t new_head_index);
int items_set_head_index(uint32_t old_index, uint32_t new_index);
int items_refresh_personality(uint32_t head_index);
int items_refresh_head_number(uint32_t head_index);
int items_rebuild_for_heads();
int items_add_for_selected_heads();
int items_sort_heads();
int item_set_mark(StageItem *item, int on);

// A visualiser must rebuild its room when an item's kind, object or parent has changed. Call this after such
// an edit; `before` is a copy of the old item.
void item_refresh_room(const StageItem &before, const StageItem &now);
void item_set_parent(StageItem *item, uint32_t parent_id); // 0 = none. Has the room rebuilt
