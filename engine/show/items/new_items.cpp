// Making items: where the next one goes, and what it starts with.

#include "engine/foundation/host/variants.h"
#include "engine/foundation/tables/block.h"
#include "engine/foundation/text/text.h"
#include "engine/show/edits/sync.h"
#include "engine/show/heads/heads.h"
#include "engine/show/heads/personality.h"
#include "engine/show/items/catalogue.h"
#include "engine/show/items/item_list.h"

#include <strings.h>

// New heads fill rows of ten, a metre apart, from the back to the front and from the top down.
constexpr float first_row_x = -4.5f;
// The tenth head of a row stands at x 4.5; the next step gives 5.5, past this end, so
// item_place_next begins a new row.
constexpr float row_end = 5;
constexpr float back_row = -5;
constexpr float front_row = 5;
constexpr float top_layer = 10;
constexpr float lowest_layer = 1;

ItemPlacementCursor placement_cursor = {first_row_x, top_layer, back_row, 1, 10};

StageItem *alloc_item()
{
    auto *item = new_record<StageItem>("item");
    if (!item)
        return nullptr;
    item->style = 1;
    item->change_count = 1;
    return item;
}

// Gives back the text first, while the item that points to it still exists. The stage_items list
// is not touched here, so an item still linked there has to be unlinked beforehand.
void free_item(StageItem *item)
{
    if (!item)
        return;
    free_text(item->text);
    free(item);
}

// The row may have begun under an anchor that is gone, anywhere on the stage.
static void start_next_row(ItemPlacementCursor &cursor)
{
    cursor.x = first_row_x;
    cursor.z += 1;
    // Both bounds are tested because z may come from an old anchor. From 3 the next row is 4; from
    // 4 or from -20 it would fall outside, so it goes to -5 one layer down.
    if (cursor.z >= back_row && cursor.z < front_row)
        return;
    cursor.z = back_row;
    cursor.y -= 1;
    // Below the lowest layer the grid begins again at the top, so places repeat instead of running
    // out.
    if (cursor.y < lowest_layer || cursor.y > top_layer)
        cursor.y = top_layer;
}

// Sets the cursor for a batch of count heads, so it has to run before the first item_add_for_head
// of that batch. With an anchor the heads spread along its length, otherwise they go on the grid.
int item_place_init(int count, int row_length)
{
    ItemPlacementCursor &cursor = placement_cursor;
    cursor.row_length = row_length;

    const StageItem *anchor = stage_items && placement_anchor ? item_find(placement_anchor) : nullptr;
    if (anchor) {
        cursor.x = anchor->x + 1.5f;
        cursor.y = anchor->y - 1.5f - anchor->height;
        cursor.z = anchor->z;
        // An anchor of length 10 and three heads give a step of 3, so the heads stand 1.5, 4.5 and
        // 7.5 from the anchor's x. A count of 0 would divide by zero and gets a step of 1.
        cursor.step = count ? (anchor->length - 1) / float(count) : 1;
        return 1;
    }

    // item_place_next does not wrap rows while this id is set, so a stale one would let a grid row
    // run on past its end.
    placement_anchor = 0; // no anchor was set, or it was deleted
    if (!stage_items) {
        cursor.y = top_layer;
        cursor.z = back_row;
    }
    start_next_row(cursor);
    // A batch that fits in one row is centred on x 0: three heads stand at -1, 0 and 1, four at
    // -1.5, -0.5, 0.5 and 1.5.
    if (count > 0 && count <= row_length)
        cursor.x = float(-(count / 2)) + (count % 2 ? 0 : 0.5f);
    cursor.step = 1;
    return 1;
}

void item_place_next()
{
    ItemPlacementCursor &cursor = placement_cursor;
    cursor.x += cursor.step;
    if (placement_anchor || cursor.x < row_end)
        return;
    start_next_row(cursor);
}

static bool has_no_place_on_stage(const HeadRecord &head)
{
    if (head.state & STATE_VIRTUAL)
        return true;
    const Personality *type = head.personality;
    return type && !strcasecmp(type->manufacturer, "Generic") &&
           (!strcasecmp(type->short_name, "Tracker") || !strcasecmp(type->short_name, "Bitmap"));
}

// Returns the id of the new item, or 0 if none was made. The cursor moves on only after a success,
// so a refused head leaves no gap in the row.
uint32_t item_add_for_head(uint32_t head_index)
{
    // chan_valid has to come before the last test, which indexes head_table.
    if (!head_table || !chan_valid(head_index) || has_no_place_on_stage(head_table[head_index]))
        return 0;
    const uint32_t id = item_next_free_id();
    StageItem *item = id && !morph_in_progress ? item_append(id) : nullptr;
    if (!item)
        return 0;

    const HeadRecord &head = head_table[head_index];
    item->kind = ITEM_HEAD;
    item->head_index = head_index;
    if (head.personality) {
        item->head_number = head.head_number;
        item->personality_id = head.personality->id;
        item->extra = head.personality->body.weight;
    }
    item->x = placement_cursor.x;
    item->y = placement_cursor.y;
    item->z = placement_cursor.z;
    item_place_next();

    sync_item_changed(item);
    items_note_change();
    return id;
}

// A category that is not in the catalogue is named by its number: category 77 with number 3
// becomes "77 3".
static QString numbered_name(int category, int number)
{
    for (const ItemCatalogueEntry &entry : item_categories)
        if (int(entry.value) == category)
            return QString("%1 %2").arg(entry.name).arg(number);
    return QString("%1 %2").arg(category).arg(number);
}

static void set_position(StageItem *item, float x, float y, float z)
{
    item->x = x;
    item->y = y;
    item->z = z;
}

// What each category starts with beyond its size: the place where such objects usually stand.
static void place_object(StageItem *item)
{
    switch (ItemCategory(item->category)) { // without a default, so that the compiler asks for new ones
    case ITEM_TRUSS:
        item->x = 0;
        break;
    case ITEM_FORM:
        item->code = ITEM_CODE_CUBE;
        break;
    case ITEM_FURNITURE:
        item->code = ITEM_CODE_DRUMKIT;
        set_position(item, 0, 0, -2);
        break;
    case ITEM_PEOPLE:
        item->code = ITEM_CODE_MAN_STANDING;
        set_position(item, 0, 0, 0);
        break;
    case ITEM_ROOM:
    case ITEM_MODEL:
    case ITEM_CAL_MARKERS:
    case ITEM_TRACKER_ZONE:
        set_position(item, 0, 0, 0);
        break;
    case ITEM_DRAPE:
        // In a room of length 20 this is z 9.
        set_position(item, 0, 0, item_room_size().length / 2 - 1);
        break;
    case ITEM_CAMERA:
        set_position(item, 0, 1.6f, 5);
        break;
    case ITEM_CATEGORY_NONE:
    case ITEM_PIPE:
    case ITEM_CATEGORY_3:
        break;
    }
}

// Chooses the object along which item_place_init spreads the next heads. A form leaves the anchor
// as it was, and 0 sends the heads back to the grid. The range test relies on the order of the
// ItemCategory values.
static uint32_t anchor_after(const StageItem *object)
{
    if (object->category == ITEM_FORM)
        return placement_anchor;
    return object->category >= ITEM_TRUSS && object->category <= ITEM_CAMERA ? object->id : 0;
}

uint32_t item_add_object(int category, uint32_t code, const char *name)
{
    const uint32_t id = item_next_free_id();
    const int number = item_next_number(ITEM_OBJECT, category);
    StageItem *item = id ? item_append(id) : nullptr;
    if (!item)
        return 0;

    item->kind = ITEM_OBJECT;
    item->category = uint16_t(category);
    item->code = code;
    qstr_to_cbuf(name ? QString::fromUtf8(name) : numbered_name(category, number), item->name,
                 sizeof item->name);
    // This place is one metre above the cursor, which does not move on. place_object replaces it
    // for some categories and so has to run afterwards.
    set_position(item, placement_cursor.x, placement_cursor.y + 1, placement_cursor.z);
    const ItemSize size = item_type_default_size(category, code);
    item->width = size.width;
    item->height = size.height;
    item->length = size.length;
    place_object(item);
    placement_anchor = anchor_after(item);

    sync_item_changed(item);
    items_note_change();
    return id;
}
