#pragma once

#include "engine/show/items/items.h"

#include <span>

// What the item catalogue offers: categories, their members and the words of the item dialogs.

struct ItemCatalogueEntry {
    uint32_t value;
    char name[40];
};

extern const std::span<const ItemCatalogueEntry> item_categories;
extern const std::span<const ItemCatalogueEntry>
    item_hang_positions; // low byte: position; bits 8 to 11: quarter turns
extern const std::span<const ItemCatalogueEntry> item_move_frames;
extern const std::span<const ItemCatalogueEntry> item_white_points;

// Codes are read together with the category: people and tracker zones share some.
enum ItemCode : uint32_t {
    ITEM_CODE_OLD_TRUSS = 0x10001, // an old truss with its origin at one end; converted on load
    ITEM_CODE_STRAIGHT_TRUSS = 0x10002,
    ITEM_CODE_CURVED_TRUSS = 0x10003,
    ITEM_CODE_INVISIBLE_CURVED = 0x10004,
    ITEM_CODE_PIPE = 0x20001,
    ITEM_CODE_CUBE = 0x30001,
    ITEM_CODE_SPHERE = 0x30002,
    ITEM_CODE_CYLINDER = 0x30003,
    ITEM_CODE_CONE = 0x30004,
    ITEM_CODE_SHEET = 0x30005,
    ITEM_CODE_DRUMKIT = 0x50001,
    ITEM_CODE_MAN_STANDING = 0x60001,
    ITEM_CODE_ZONE_CUBE = 0x60001,
    ITEM_CODE_ZONE_CYLINDER = 0x60002,
    ITEM_CODE_ZONE_SPHERE = 0x60003,
};

// The members of a category; empty for those that have only code 0.
std::span<const ItemCatalogueEntry> item_members(int category);

ItemSize item_type_default_size(int category, uint32_t code);
float item_type_default_dims(uint32_t code); // one dimension of a furniture or people model
