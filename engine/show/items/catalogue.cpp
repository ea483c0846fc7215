/*
 * Holds the fixed tables of item categories, their members and the dialog choices, each pairing a
 * stored value with its displayed name, and answers questions about an item's type from its
 * category and code. The tables live in static storage and leave here as spans, so callers can
 * keep these without owning anything. Sizes come by two routes: item_type_default_size goes mainly
 * by category, while item_type_default_dims looks up a single code among the models.
 */
#include "engine/show/items/catalogue.h"

namespace
{

using Entry = ItemCatalogueEntry;

// ITEM_CATEGORY_3 is handled by the functions below but is not offered here.
constexpr Entry categories[] = {
    {ITEM_CATEGORY_NONE, "None"},
    {ITEM_TRUSS, "Truss"},
    {ITEM_PIPE, "Pipe"},
    {ITEM_FORM, "Form"},
    {ITEM_ROOM, "Room"},
    {ITEM_PEOPLE, "People"},
    {ITEM_FURNITURE, "Furniture"},
    {ITEM_DRAPE, "Drape"},
    {ITEM_MODEL, "Model"},
    {ITEM_CAL_MARKERS, "Cal Markers"},
    {ITEM_TRACKER_ZONE, "Tracker Zone"},
    {ITEM_CAMERA, "Camera"},
};

// The invisible straight truss has code 0, and so has the invisible pipe, so a code of 0 says
// nothing without the category.
constexpr Entry trusses[] = {
    {ITEM_CODE_STRAIGHT_TRUSS, "Straight Truss"},
    {ITEM_CODE_CURVED_TRUSS, "Curved Truss"},
    {0, "Invisible Straight"},
    {ITEM_CODE_INVISIBLE_CURVED, "Invisible Curved"},
};

constexpr Entry pipes[] = {
    {ITEM_CODE_PIPE, "Basic Pipe"},
    {0, "Invisible Straight"},
};

constexpr Entry forms[] = {
    {ITEM_CODE_CUBE, "Cube"}, {ITEM_CODE_SPHERE, "Sphere"}, {ITEM_CODE_CYLINDER, "Cylinder"},
    {ITEM_CODE_CONE, "Cone"}, {ITEM_CODE_SHEET, "Sheet"},
};

// The codes turn up again in model_dimensions; a model added here without an entry there gets the
// default dimension of 1.
constexpr Entry furniture[] = {
    {0x50003, "Guitar Amp"},        {0x5000a, "Tolvane RK620"},     {ITEM_CODE_DRUMKIT, "Drumkit"},
    {0x50005, "Guitar (Acoustic)"}, {0x50004, "Guitar (Bass)"},     {0x50009, "Keyboard"},
    {0x50002, "Lecturn"},           {0x50006, "Microphone (Boom)"}, {0x50007, "Microphone (Straight)"},
    {0x50008, "Grand Piano"},       {0x5000b, "Turntable"},
};

constexpr Entry people[] = {
    {ITEM_CODE_MAN_STANDING, "Man Standing"},
    {0x60002, "Woman Standing"},
    {0x60003, "Man Sitting"},
    {0x60004, "Woman Sitting"},
};

constexpr Entry tracker_zones[] = {
    {ITEM_CODE_ZONE_CUBE, "Cube"},
    {ITEM_CODE_ZONE_CYLINDER, "Cylinder"},
    {ITEM_CODE_ZONE_SPHERE, "Sphere"},
};

// 0x104 and 0x204 are both position 4, with one and two quarter turns; 0x203 is position 3 with
// two. The values up to 6 have no turn.
constexpr Entry hang_positions[] = {
    {0, "Normal"},       {1, "Bottom rear"},           {2, "Bottom front"},
    {0x203, "Top rear"}, {0x204, "Top front face up"}, {0x104, "Top front forward"},
    {5, "Top boom"},     {6, "Bottom boom"},
};

constexpr Entry move_frames[] = {{0, "Original"}, {1, "World"}, {2, "Item"}, {3, "Parent"}};

constexpr Entry white_points[] = {{0, "D65"}, {1, "Tungsten"}};

struct ModelDimension {
    uint32_t code;
    float metres;
};

// Searched by code, so the order is free.
constexpr ModelDimension model_dimensions[] = {
    {0x50001, 1.25f},                  // drumkit
    {0x50002, 1.2f},                   // lecturn
    {0x50003, 0.8f},                   // guitar amp
    {0x50004, 1.16f},                  // bass guitar
    {0x50005, 1.0f},                   // acoustic guitar
    {0x50006, 1.0f},                   // microphone, boom
    {0x50007, 1.5f},                   // microphone, straight
    {0x50008, 2.0f},                   // grand piano
    {0x50009, 1.0f},                   // keyboard
    {0x5000a, 0.3f},                   // console
    {0x5000b, 0.05f},                  // turntable
    {0x60001, 1.7f},                   // standing people
    {0x60002, 1.7f},  {0x60003, 1.3f}, // sitting people
    {0x60004, 1.3f},
};

} // namespace

// These spans view constant arrays and are themselves constant-initialised, so initialisers in
// other source files can already use them.
const std::span<const ItemCatalogueEntry> item_categories = categories;
const std::span<const ItemCatalogueEntry> item_hang_positions = hang_positions;
const std::span<const ItemCatalogueEntry> item_move_frames = move_frames;
const std::span<const ItemCatalogueEntry> item_white_points = white_points;

std::span<const ItemCatalogueEntry> item_members(int category)
{
    switch (category) {
    case ITEM_TRUSS:
        return trusses;
    case ITEM_PIPE:
        return pipes;
    case ITEM_FORM:
        return forms;
    case ITEM_FURNITURE:
        return furniture;
    case ITEM_PEOPLE:
        return people;
    case ITEM_TRACKER_ZONE:
        return tracker_zones;
    default:
        return {};
    }
}

// Relies on the numeric order of the categories: whatever lies from ITEM_TRUSS to ITEM_CATEGORY_3
// carries children, including a category later numbered in between.
bool item_carries_children(const StageItem *item)
{
    return item->kind == ITEM_OBJECT && item->category >= ITEM_TRUSS && item->category <= ITEM_CATEGORY_3;
}

// The old, straight and curved trusses have consecutive codes, 0x10001 to 0x10003. The invisible
// curved one, 0x10004, falls outside, and so does code 0.
bool item_has_hang_corners(const StageItem *item)
{
    return item->code >= ITEM_CODE_OLD_TRUSS && item->code <= ITEM_CODE_CURVED_TRUSS;
}

// Code 0 is accepted for the invisible straight truss and pipe. The category is not checked, so
// any other item with code 0 passes as well.
bool item_is_hung_along(const StageItem *item)
{
    return item_has_hang_corners(item) || item->code == ITEM_CODE_INVISIBLE_CURVED ||
           item->code == ITEM_CODE_PIPE || !item->code;
}

ItemSize item_type_default_size(int category, uint32_t code)
{
    switch (ItemCategory(category)) { // without a default, so that the compiler asks for new ones
    case ITEM_TRUSS:
        return {0.52f, 0.52f, 12};
    case ITEM_PIPE:
        return {0.05f, 0.05f, 5};
    case ITEM_FORM:
        // A sheet is flat: its first dimension is 0, while the other forms start as unit cubes.
        return {code == ITEM_CODE_SHEET ? 0.0f : 1.0f, 1, 1};
    case ITEM_ROOM:
        return {20, 15, 20};
    case ITEM_DRAPE:
        return {12, 10, 0.2f};
    case ITEM_TRACKER_ZONE:
        return {1, 1, 1};
    // These have no default size here and end up with zeros, as does a number that is no category.
    // Furniture and people have their dimension in item_type_default_dims.
    case ITEM_CATEGORY_NONE:
    case ITEM_CATEGORY_3:
    case ITEM_FURNITURE:
    case ITEM_PEOPLE:
    case ITEM_MODEL:
    case ITEM_CAL_MARKERS:
    case ITEM_CAMERA:
        break;
    }
    return {0, 0, 0};
}

// Knows only the code: 0x60001 gives 1.7 whether it means a standing man or a cube zone. A code
// that is not listed gives 1.
float item_type_default_dims(uint32_t code)
{
    for (const ModelDimension &dimension : model_dimensions)
        if (dimension.code == code)
            return dimension.metres;
    return 1.0f;
}
