#pragma once
// Key macros and execute grids: kept and stored; nothing here plays them.

#include <cstdint>

constexpr int KEY_MACRO_MAX = 500;
constexpr int EXEC_GRID_MAX = 100;

struct KeyMacroStep {
    uint32_t value;
    uint16_t type;
    uint16_t type_value;
    uint32_t value2;
    uint32_t value3;
    uint64_t uid; // not stored
};

struct KeyMacro {
    uint16_t id;
    char name[16];
    uint16_t step_count;
    KeyMacroStep *steps;
    uint32_t flags; // 0x10: left out of settings files
    uint16_t trigger_type;
    uint16_t trigger_value;
    uint16_t trigger_type2;
    uint16_t trigger_value2;
    uint32_t icon;
    uint32_t change_count;
    uint32_t sync_state;
    int32_t number;
};

constexpr uint32_t KEY_MACRO_NOT_IN_SETTINGS = 0x10;

struct ExecGridItem {
    uint32_t type;  // item value A; 0x1000: it names an object by index
    uint16_t kind;  // item value B; 2 cue stack, 6 colour, 7 beam, 8 position, 15 intensity palette
    uint32_t index; // item value C; of a stack its id less one
    uint32_t value_d;
    uint16_t value_e;
    char name[16];
    char image[160];
    uint32_t value_f;
    uint32_t value_g;
    void *data;
};

struct ExecGrid {
    uint16_t id;
    uint32_t value;   // 1
    uint16_t size[2]; // 1024, 768
    char name[16];
    uint16_t columns;
    uint16_t rows;
    ExecGridItem **items; // columns x rows
    char background[160];
    uint8_t has_image;
    uint32_t change_count;
    uint32_t sync_state;
    uint16_t values[2];
};

extern KeyMacro *key_macro_table[KEY_MACRO_MAX + 1];
extern ExecGrid *exec_grid_table[EXEC_GRID_MAX + 1];
extern uint16_t macro_recording; // stays 0

KeyMacro *alloc_key_macro(uint32_t step_count);
void free_key_macro(KeyMacro *macro);
ExecGrid *alloc_exec_grid(int id, uint32_t columns, uint32_t rows);
void free_exec_grid(ExecGrid *grid); // with its items
ExecGridItem *alloc_exec_grid_item(uint32_t type);
void free_exec_grid_item(ExecGridItem *item);
