/*
 * Reads and writes the items of the stage. A record holds a common part, a placement of seven
 * floats and then a number of fields that depends on the kind, announced by a count so that a
 * reader can skip what it doesn't know. Reading either clears an existing item and fills it again
 * or appends a new one, then sets the refresh flags to match. Older versions differ in field
 * order, number coding and layout, which read_fields sorts out by show_file_version.
 */
#include "engine/showfile/records/item_record.h"

#include "engine/foundation/records/record_file.h"
#include "engine/foundation/tables/block.h"
#include "engine/foundation/tables/engine_size.h"
#include "engine/show/heads/personality.h"
#include "engine/show/items/catalogue.h"
#include "engine/show/items/frames.h"
#include "engine/show/settings/options.h"
#include "engine/showfile/show_file.h"

#include <QtEndian>
#include <cmath>
#include <cstring>

// Records of files older than this are refused before any field is read.
int item_record_oldest_version;

// The number of fields behind the placement.
constexpr int head_fields = 5;
// Code, three sizes, name, word and file name make seven, and the three parameters bring it to
// ten. The count is written to the file, so it has to match what show_write_item prints.
constexpr int object_fields = 10;
constexpr int object_fields_without_parameters = 7;

// ---- Writing ----

const char *coded_float_text(float value)
{
    // One buffer per thread, used again by every call: the text holds until the next call, so two
    // results can't go into the same rf_printf.
    thread_local char text[64];
    // Two decimals are kept, so 1.239 is saved as 1.24.
    snprintf(text, sizeof text, "%.2f", double(value));
    rf_code_float_text(text);
    return text;
}

static int field_count(int kind)
{
    return kind == ITEM_HEAD ? head_fields : kind == ITEM_OBJECT ? object_fields : 0;
}

int show_write_item(FILE *file, const StageItem *item)
{
    // The cast keeps a negative kind to four digits: -1 is written as ffff and not ffffffff, and
    // show_read_item turns it back with int16_t. A missing text is written as an empty one, which
    // read_fields makes null again.
    rf_printf(file, "H,%08x,%x,%x,%x,%x,%x,%x,%x,%x,%x,\"%s\",", item->id, uint16_t(item->kind),
              item->category, field_count(item->kind), item->word_1, item->head_flags, item->word_3,
              item->parent_id, item->word_5, item->word_6, rf_quote_text(item->text ? item->text : ""));
    rf_printf(file, "%08x,\n", item->style);

    // The same order as the array in read_placement.
    for (float value : {item->x, item->y, item->z, item->pitch, item->yaw, item->roll})
        rf_printf(file, "\"%s\",", coded_float_text(value));
    rf_printf(file, "\"%s\",\n", coded_float_text(item->extra));

    if (item->kind == ITEM_HEAD) {
        rf_printf(file, "%x,%x,%x,%x,%x,", item->head_index, item->head_number, item->personality_id,
                  item->head_word, item->head_long);
    } else if (item->kind == ITEM_OBJECT) {
        rf_printf(file, "%x,%f,%f,%f,\"%s\",", item->code, double(item->length), double(item->width),
                  double(item->height), rf_quote_text(item->name));
        rf_printf(file, "%x,\"%s\",%f,%f,%f,", item->object_word, rf_quote_text(item->file_name),
                  double(item->param_1), double(item->param_2), double(item->param_3));
    }
    rf_printf(file, ";\n\n");
    return 1;
}

int items_write_all(FILE *file)
{
    for (const StageItem *item = stage_items; item; item = item->next)
        show_write_item(file, item);
    return 1;
}

// ---- Reading ----

static void drop_fields(FILE *file, int count)
{
    // A count of 0 or less drops nothing, so callers can pass a plain difference: 7 announced
    // fields for a head drop 2, and 4 drop none.
    for (; count > 0 && !rf_record_ended; --count)
        rf_read_text(file, nullptr, 0);
}

static void read_placement(FILE *file, StageItem *item, float (*read_float)(FILE *))
{
    float *const values[] = {&item->x,   &item->y,    &item->z,    &item->pitch,
                             &item->yaw, &item->roll, &item->extra};
    for (float *value : values)
        *value = read_float(file);
    // One infinite or undefined coordinate or angle sets all seven values to 0, the extra one
    // included. The extra value itself isn't tested.
    for (int i = 0; i < 6; ++i)
        if (!std::isfinite(*values[i])) {
            for (float *value : values)
                *value = 0;
            return;
        }
}

// In the oldest shows the fields of a kind are the bytes of a block.
class OldBlock
{
public:
    // Each byte is a hex field of its own. Bytes beyond the 208 are read but not kept, so the
    // record is still used up; bytes that are missing stay 0.
    OldBlock(FILE *file, int count)
    {
        for (int i = 0; i < count && !rf_record_ended; ++i) {
            const uint8_t byte = rf_read_hex8(file);
            if (i < int(sizeof bytes))
                bytes[i] = byte;
        }
    }
    // Takes the next 2 or 4 bytes, low byte first, and copies the bits, which works for floats
    // too. There is no check against the end, so all the takes for a kind together have to fit
    // into `bytes`.
    template <typename T> void take(T *value)
    {
        using Bits = std::conditional_t<sizeof(T) == 2, uint16_t, uint32_t>;
        const Bits bits = qFromLittleEndian<Bits>(bytes + at);
        memcpy(value, &bits, sizeof bits);
        at += sizeof bits;
    }
    template <size_t size> void take_text(char (&text)[size])
    {
        // The last character isn't copied, so it has to be 0 in the item already. The position
        // still moves on by the full size.
        memcpy(text, bytes + at, size - 1);
        at += size;
    }

private:
    uint8_t bytes[208] = {};
    size_t at = 0;
};

static void read_old_fields(FILE *file, StageItem *item, int count)
{
    // Read for every kind, so the bytes of an unknown one are used up too.
    OldBlock block(file, count);
    if (item->kind == ITEM_HEAD) {
        // The order and sizes of these takes are the layout of the block; a changed member type
        // would shift everything behind it.
        block.take(&item->head_index);
        block.take(&item->head_number);
        block.take(&item->personality_id);
        block.take(&item->head_word);
        block.take(&item->head_long);
    } else if (item->kind == ITEM_OBJECT) {
        block.take(&item->code);
        block.take(&item->length);
        block.take(&item->width);
        block.take(&item->height);
        block.take_text(item->name);
        block.take(&item->object_word);
        block.take_text(item->file_name);
        block.take(&item->param_1);
        block.take(&item->param_2);
        block.take(&item->param_3);
    }
}

static void read_head_fields(FILE *file, StageItem *item, int count)
{
    item->head_index = rf_read_hex32(file);
    item->head_number = rf_read_hex32(file);
    item->personality_id = rf_read_hex16(file);
    // Shorter records of older shows lack the last one or two fields, which then keep their value.
    if (count >= 4)
        item->head_word = rf_read_hex16(file);
    if (count >= 5)
        item->head_long = int32_t(rf_read_hex32(file));
    drop_fields(file, count - head_fields);

    // A head saved without this value gets the weight of its personality, or stays at 0 if that
    // isn't loaded.
    if (item->extra != 0)
        return;
    for (const Personality *type = personalities; type; type = type->next)
        if (type->id == item->personality_id) {
            item->extra = type->body.weight;
            return;
        }
}

// Brings objects of older shows to today's catalogue.
static void convert_object(StageItem *item)
{
    constexpr uint32_t old_room_code = 7;
    if (item->code == old_room_code && show_file_version <= 74)
        item->x = item->y = item->z = 0;
    if (item->code == ITEM_CODE_OLD_TRUSS) {
        // Keep this order: item_reference_point is handed the item while it still has the old
        // code.
        item_store_position(item, item_reference_point(item, item_rotation_of(item)));
        item->code = ITEM_CODE_STRAIGHT_TRUSS;
    }
}

static void read_object_fields(FILE *file, StageItem *item, int count)
{
    item->code = rf_read_hex32(file);
    item->length = rf_read_float(file);
    item->width = rf_read_float(file);
    item->height = rf_read_float(file);
    // Runs as soon as code and sizes are known, on the placement that read_fields has already
    // read.
    convert_object(item);
    rf_read_text(file, item->name, sizeof item->name);
    item->object_word = int32_t(rf_read_hex32(file));
    rf_read_text(file, item->file_name, sizeof item->file_name);
    // With 8 announced fields one is dropped behind the first seven, and the parameters are left
    // alone.
    if (count < object_fields) {
        drop_fields(file, count - object_fields_without_parameters);
        return;
    }
    item->param_1 = rf_read_float(file);
    item->param_2 = rf_read_float(file);
    item->param_3 = rf_read_float(file);
    drop_fields(file, count - object_fields);
}

static void read_fields(FILE *file, StageItem *item, int count)
{
    item->word_1 = int32_t(rf_read_hex32(file));
    item->head_flags = int32_t(rf_read_hex32(file));
    item->word_3 = int32_t(rf_read_hex32(file));
    item->parent_id = int32_t(rf_read_hex32(file));
    item->word_5 = int32_t(rf_read_hex32(file));
    item->word_6 = int32_t(rf_read_hex32(file));
    char text[rf_field_size];
    rf_read_text(file, text, sizeof text);
    item->text = *text ? alloc_text(text) : nullptr;

    constexpr int last_version_with_blocks = 48;
    if (show_file_version <= last_version_with_blocks) {
        // Here the placement comes before the style and its floats are not coded; in newer files
        // it is the other way round.
        read_placement(file, item, rf_read_float);
        item->style = int32_t(rf_read_hex32(file));
        read_old_fields(file, item, count);
    } else {
        item->style = int32_t(rf_read_hex32(file));
        read_placement(file, item, rf_read_coded_float);
        // A pitch of 120 is turned into a rotation and back into angles, while one of exactly 90
        // stays as it is.
        if (std::fabs(item->pitch) > 90)
            item_store_angles(item, angles_of_rotation(item_rotation_of(item)));
        if (item->kind == ITEM_HEAD)
            read_head_fields(file, item, count);
        else if (item->kind == ITEM_OBJECT)
            read_object_fields(file, item, count);
        else
            drop_fields(file, count);
    }
    if (!item->style)
        item->style = 1;
}

// Empties an item before it is read anew. For the list and other consoles it stays the same object.
static StageItem clear_for_reading(StageItem *item)
{
    // A plain copy, so its text pointer is no longer valid once the text is freed below. Callers
    // may use the other members.
    const StageItem before = *item;
    if (item->text)
        free_text(item->text);
    *item = {};
    item->next = before.next;
    item->id = before.id;
    item->change_count = before.change_count;
    item->sync_state = before.sync_state;
    return before;
}

// Returns 0 if the version is too old or no item could be appended, otherwise 1, even if the item
// is deleted again at the end.
int show_read_item(FILE *file, int overwrite)
{
    if (show_file_version < item_record_oldest_version)
        return 0;
    const uint32_t id = rf_read_hex32(file);
    const int16_t kind = int16_t(rf_read_hex16(file));
    const uint16_t category = rf_read_hex16(file);
    const int count = rf_read_hex16(file);
    if (show_file_version <= 49)
        option_visualiser |= VISUALISER_AUTO_INSERT;

    StageItem before = {};
    // An item is looked up only when overwriting; otherwise, or if the id isn't found, a new one
    // is appended.
    StageItem *item = overwrite ? item_find(id) : nullptr;
    const bool replaced = item;
    if (replaced) {
        before = clear_for_reading(item);
        engine_refresh_flags |= REFRESH_MOVED;
    } else {
        item = item_append(id);
        engine_refresh_flags |= REFRESH_ITEMS;
        if (!item)
            return 0;
    }
    item->kind = kind;
    item->category = category;
    read_fields(file, item, count);

    // Needs the old and the new state, so it has to wait until all fields are read.
    if (replaced)
        item_refresh_room(before, *item);
    // Can be judged only after the fields are read. With a channel_count of 512, index 511 stays
    // and 512 is deleted.
    if (item->kind == ITEM_HEAD && item->head_index >= uint32_t(channel_count))
        item_delete(item);
    return 1;
}
