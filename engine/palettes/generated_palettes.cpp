/*
 * Makes palettes by code: it turns a palette into a soft one, builds one from up to three
 * attribute values, and records position palettes for the stage corners together with their marker
 * item. Soft and corner palettes go through pal_record_entry, so the code puts values into the
 * programmer first where it has to and clears them afterwards. A palette of given values goes
 * around the programmer and merges channel entries straight into a free slot. Each way ends by
 * handing the palette to sync_palette_changed.
 */
#include "engine/palettes/generated_palettes.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <span>
#include <vector>

#include "engine/foundation/host/variants.h"
#include "engine/show/edits/sync.h"
#include "engine/foundation/host/host.h"
#include "engine/palettes/palette_expansion.h"
#include "engine/palettes/palette_recording.h"
#include "engine/palettes/palette_xyz.h"
#include "engine/show/items/items.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/programmer/selection.h"
#include "engine/show/palettes/group_programming.h"

// ---- Soft palettes ----

static void record_soft_palette(int id)
{
    // An empty programmer has nothing to record, so home values stand in for the moment and the
    // selection is saved around them. Values that are already there are recorded as they are and
    // stay in the programmer.
    const bool from_home_values = prog_is_empty();
    if (from_home_values) {
        sel_save();
        prog_locate(1);
    }
    pal_record_entry(id, pal_class_mask(id), 0);
    if (from_home_values) {
        prog_clear();
        sel_restore();
    }
}

// Takes the number after the highest one in the same table, so gaps stay open: with "Soft P1" and
// "Soft P4" the next is 5. The letters of the other names aren't compared. At most eight digits
// are read, so adding 1 can't overflow.
static void give_soft_name(Palette &palette)
{
    int highest = 0;
    for (const Palette *other : palette_tables[pal_type_row(palette.id)]) {
        char letter = 0;
        int number = 0;
        if (other && sscanf(other->name, "Soft %c%8d", &letter, &number) == 2)
            highest = std::max(highest, number);
    }
    char name[32];
    snprintf(name, sizeof name, "Soft %c%i", PALETTE_LETTERS[pal_type_row(palette.id)], highest + 1);
    snprintf(palette.name, sizeof palette.name, "%.15s", name);
}

int pal_make_soft(int id)
{
    constexpr uint32_t soft_icon = 0x01000024;
    // Asked before the recording, since afterwards the palette is there in both cases and the icon
    // call below must know whether it is new.
    const bool existed = pal_by_id(id);
    if (!existed && pal_slot_by_id(id))
        record_soft_palette(id);
    Palette *palette = pal_by_id(id);
    if (!palette)
        return 0;
    palette->flags |= PALETTE_SOFT;
    if (!palette->name[0])
        give_soft_name(*palette);
    pal_set_icon_if_unset(&palette, soft_icon, !existed);
    sync_palette_changed(palette);
    pal_cue_refs_rebuild();
    return 1;
}

// ---- A palette of given values ----

namespace
{

struct AttributeValue {
    int attribute;
    int value;
};

// A head counts only when it has a channel for each of the attributes, so none gets just part of
// the values. Only records with offset 0 are used, which takes a head once and not once for each
// channel. Values are cut to 8 bits: 256 would become 0.
std::vector<ChannelEntry> entries_for_selected_heads(const std::vector<AttributeValue> &values)
{
    std::vector<ChannelEntry> entries;
    for (const HeadRecord *head = selected_heads; head; head = head->next_selected) {
        const auto channel_for = [head](const AttributeValue &given) {
            return uint32_t(head_attribute_channel(int(head->index), given.attribute));
        };
        if (head->head_offset == 0 && std::ranges::all_of(values, channel_for))
            for (const AttributeValue &given : values)
                entries.push_back({channel_for(given), uint8_t(given.value), 0, 0});
    }
    return entries;
}

} // namespace

int pal_create_from_values(int attribute, int value, int attribute2, int value2, int attribute3, int value3,
                           const char *name, uint32_t icon)
{
    std::vector<AttributeValue> values = {{attribute, value}};
    for (const AttributeValue &further : {AttributeValue{attribute2, value2}, {attribute3, value3}})
        if (attribute_valid(further.attribute))
            values.push_back(further);
    const int type = pal_type_of_attribute(attribute);
    auto id = uint16_t(type == PALETTE_INTENSITY ? PALETTE_BEAM : type);
    // The id goes in as the bare type; pal_free_slot gets its address and completes it for the
    // slot that it finds. That id is then stored and returned.
    Palette **slot = attribute_valid(attribute) ? pal_free_slot(&id) : nullptr;
    if (!slot || !(*slot = alloc_palette(0)))
        return 0;
    (*slot)->id = PALETTE_REF | id;
    (*slot)->icon = icon;
    snprintf((*slot)->name, sizeof(*slot)->name, "%.15s", name ? name : "");
    pal_merge_entries(slot, entries_for_selected_heads(values));
    if (pal_expands_to_other_heads(id))
        pal_fill_same_type(id, ALL_ATTRIBUTES, 0);
    pal_update_attr_mask(*slot);
    sync_palette_changed(*slot);
    host_selection_changed();
    return id;
}

// ---- Calibration ----

namespace
{

bool has_calibration_palette(const CalibrationPalette &corner)
{
    return pal_find_by_name(corner.name, 0, PALETTE_POSITION);
}

StageItem *find_marker_item()
{
    StageItem *item = item_find_by_name("Cal markers");
    return item ? item : item_find_by_name("Cal markers 1");
}

// The first of as many empty slots in a row as there are corners, -1 = none.
int room_for_calibration()
{
    const std::span table = palette_tables[pal_type_row(PALETTE_POSITION)];
    const auto run = std::search_n(table.begin(), table.end(), std::size(calibration_palettes), nullptr);
    return run == table.end() ? -1 : int(run - table.begin());
}

// A narrow beam shows best where a head aims.
void prepare_heads_for_aiming()
{
    constexpr int iris_nearly_closed = 5;
    prog_locate(1);
    sel_set_attr_range(ATTRIB_ZOOM, RANGE_TYPE_ZOOM_NARROW, RANGE_TYPE_ZOOM_NW, RANGE_TYPE_ZOOM_WN, 0);
    sel_set_attr_range(ATTRIB_IRIS, RANGE_TYPE_IRIS_CO, 0, RANGE_TYPE_IRIS_OC, iris_nearly_closed);
}

void record_calibration_palettes()
{
    // Four empty slots in a row are needed even when only one corner is missing.
    int index = room_for_calibration();
    if (index < 0 || std::ranges::all_of(calibration_palettes, has_calibration_palette))
        return;
    if (!selected_heads)
        sel_all_pan_tilt();
    for (const CalibrationPalette &corner : calibration_palettes) {
        // The index also moves on for a corner that exists, so each corner keeps its place in the
        // run: with room from 5 on and only the second corner present, the others go to 5, 7 and
        // 8.
        const int id = PALETTE_POSITION | index++;
        if (has_calibration_palette(corner))
            continue;
        prepare_heads_for_aiming();
        // pal_record_entry takes no name, so the corner's name is handed over through the command
        // line.
        cmd_set_text(corner.name);
        if (!pal_record_entry(id, ALL_ATTRIBUTES, 0))
            continue;
        pal_by_id(id)->icon = corner.icon;
        sync_palette_changed(pal_by_id(id));
    }
    cmd_clear_message();
    prog_clear();
}

StageItem *make_marker_item()
{
    StageItem *item = item_find(item_add_object(ITEM_CAL_MARKERS, 0, "Cal Markers"));
    if (!item)
        return nullptr;
    item->x = item->y = item->z = 0;
    item->length = 5;
    item->width = 10;
    sync_item_changed(item);
    return item;
}

} // namespace

StageItem *pal_create_cal_markers()
{
    constexpr int position_window = 10;
    constexpr int stage_windows[] = {3, 38};
    record_calibration_palettes();
    host_refresh_window(position_window);
    StageItem *item = find_marker_item();
    if (!item)
        item = make_marker_item();
    for (int window : stage_windows)
        host_refresh_window(window);
    return item;
}

int pal_cal_markers_present()
{
    return std::ranges::all_of(calibration_palettes, has_calibration_palette) && find_marker_item();
}

// Gives 1 as soon as the palette exists; a head without entries in it then reads as 0. A fine byte
// of 0x40 and a coarse one of 0x80 stand for 0x8040, which is 32832.
int pal_position_by_name(uint32_t head_number, const char *name, uint8_t pan[2], uint8_t tilt[2])
{
    pan[0] = pan[1] = tilt[0] = tilt[1] = 0;
    Palette **slot = pal_find_by_name(name, 0, PALETTE_POSITION);
    if (!slot)
        return 0;
    for (const ChannelEntry &entry : pal_entries(*slot)) {
        const HeadRecord *channel = head_patched_record(entry.channel);
        // Entries of elements above 1 are passed over, or they would overwrite the bytes of the
        // head's first pan and tilt.
        if (!channel || channel->head_number != head_number || channel->element > 1 ||
            !is_pan_or_tilt(*channel))
            continue;
        uint8_t *bytes = channel->attribute == ATTRIB_PAN ? pan : tilt;
        if (channel->chan_type & CHAN_16LO)
            bytes[0] = entry.value;
        else if (channel->chan_type & CHAN_16BIT)
            bytes[1] = entry.value;
    }
    return 1;
}
