#pragma once
// Views, texts, scene zones and automations: kept with the show for the consoles that use them.

#include <cstdint>

constexpr int VIEW_MAX = 144;
constexpr int TEXT_MAX = 1000;
constexpr int SCENE_ZONES = 50; // zones 1 to 50
constexpr int ZONE_SCENES = 10;
constexpr int AUTOMATION_MAX = 1000;

struct ViewWindow {
    uint16_t values[14];
    float positions[8];
};

struct ViewItem {
    uint16_t words[3];
    uint32_t values[2];
};

struct View {
    uint16_t id;
    char name[16];
    ViewWindow *windows;
    uint16_t window_count;
    ViewItem *items;
    uint16_t item_count;
    uint32_t value_a;
    uint16_t value_b;
    uint32_t change_count;
    uint32_t sync_state;
};

struct ZoneScene {
    char name[16];
    uint32_t values[3];
};

struct SceneZone {
    char name[16];
    uint32_t flags; // 0x1 in use
    uint32_t value_a;
    uint16_t value_b;
    uint32_t values[6];
    char name2[16];
    uint32_t change_count;
    ZoneScene scenes[ZONE_SCENES];
    uint16_t value_c;
    uint16_t value_d;
    uint32_t value_e;
    uint16_t value_f;
    uint32_t value_g;
    uint8_t bytes[3];
    uint16_t list[10];
    char texts[2][160];
};

struct Automation {
    Automation *next;
    uint32_t id; // to 1000
    uint16_t value;
    uint32_t values[8]; // five, the name, then three
    float number;
    char name[40];
    uint32_t change_count;
    uint32_t sync_state;
    char *text; // absent when empty
};

extern View *view_table[VIEW_MAX + 1];
extern char *text_table[TEXT_MAX + 1];
extern uint32_t text_change_counts[TEXT_MAX + 1];
extern SceneZone scene_zones[SCENE_ZONES + 1];
extern Automation *automation_list;

View *alloc_view(int id, uint32_t window_count, uint32_t item_count);
void free_view(View *view);
Automation *alloc_automation();
void free_automation(Automation *automation);

int show_free_view(int id);                 // tells the other consoles
int show_copy_view(int source, int new_id); // 0 when there is no such view, or the new id is taken
int show_palettes_section();
