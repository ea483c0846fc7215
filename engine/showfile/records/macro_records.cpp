#include "engine/showfile/records/macro_records.h"

#include <strings.h>

#include "engine/show/cues/stacks.h"
#include "engine/foundation/files/paths.h"
#include "engine/foundation/vocabulary/format_versions.h"
#include "engine/show/programmer/macros.h"
#include "engine/foundation/records/field_codec.h"

// ---- Key macros ----

template <typename Fields> static void trigger_fields(Fields &fields, KeyMacro &macro)
{
    fields.hex(macro.trigger_type);
    fields.hex(macro.trigger_value);
    fields.hex(macro.trigger_type2);
    fields.hex(macro.trigger_value2);
    fields.line_end();
}

template <typename Fields> static void macro_fields(Fields &fields, KeyMacro &macro)
{
    constexpr int per_line = 10;
    int steps = 0;
    for (; steps < macro.step_count && fields.more(); ++steps) {
        KeyMacroStep &step = macro.steps[steps];
        fields.hex(step.value);
        fields.hex(step.type);
        fields.hex(step.type_value);
        fields.hex(step.value2);
        fields.hex(step.value3);
        if (steps % per_line == per_line - 1)
            fields.line_end();
    }
    macro.step_count = uint16_t(steps);
    fields.line_end();
    if (fields.since(FV_KESTO_ICONS))
        fields.hex(macro.icon);
    if (fields.since(FV_KESTO_CHANGE_TICK))
        fields.hex(macro.change_count);
    if (fields.since(FV_KESTO_MACRO_TC_OFFSET))
        fields.number(macro.number);
}

// In old shows, the keys of wings were numbered behind those of the panel.
static void convert_wing_keys(KeyMacro &macro)
{
    constexpr int panel_key = 1, wing_key = 5, panel_keys = 157;
    const auto convert = [](uint16_t &type, uint16_t &value) {
        if (type != panel_key || value < panel_keys)
            return;
        type = wing_key;
        value -= panel_keys;
    };
    convert(macro.trigger_type, macro.trigger_value);
    if (macro.trigger_type2 == panel_key) {
        macro.trigger_type2 = wing_key;
        macro.trigger_value2 = 0;
    }
    for (int i = 0; i < macro.step_count; ++i)
        convert(macro.steps[i].type, macro.steps[i].type_value);
}

int show_read_key_macro(FILE *file, int replace, int all)
{
    FieldReader fields(file);
    KeyMacro read = {};
    fields.hex(read.id);
    if (read.id > KEY_MACRO_MAX)
        return 0;
    fields.text(read.name);
    fields.hex(read.step_count);
    fields.hex(read.flags);
    if (!all && read.flags & KEY_MACRO_NOT_IN_SETTINGS)
        return 1;
    KeyMacro *&slot = key_macro_table[read.id];
    if (slot && !replace)
        return 0;
    free_key_macro(slot);
    slot = alloc_key_macro(read.step_count);
    if (!slot)
        return 1;
    read.steps = slot->steps;
    read.change_count = slot->change_count;
    trigger_fields(fields, read);
    macro_fields(fields, read);
    for (int i = 0; i < read.step_count; ++i)
        read.steps[i].uid = next_step_uid();
    if (!fields.since(FV_KESTO_MACRO_WING))
        convert_wing_keys(read);
    read.change_count = std::max(read.change_count, 1u);
    *slot = read;
    return 1;
}

int show_write_key_macro(FILE *file, int id)
{
    KeyMacro *macro = id >= 0 && id <= KEY_MACRO_MAX ? key_macro_table[id] : nullptr;
    if (!macro)
        return 0;
    FieldWriter fields(file);
    fields.put("K,");
    fields.hex(uint16_t(id));
    fields.text(macro->name);
    fields.hex(macro->step_count);
    fields.hex(macro->flags);
    trigger_fields(fields, *macro);
    macro_fields(fields, *macro);
    fields.end_record();
    return 1;
}

int show_write_key_macros(FILE *file, int all)
{
    for (int id = 1; id <= KEY_MACRO_MAX; ++id) {
        const KeyMacro *macro = key_macro_table[id];
        if (macro && id != macro_recording && (all || !(macro->flags & KEY_MACRO_NOT_IN_SETTINGS)))
            show_write_key_macro(file, id);
    }
    return 1;
}

// ---- Execute grids ----

constexpr int IMAGE_PATH_LONGEST = 140;

template <typename Fields> static void grid_head_fields(Fields &fields, ExecGrid &grid)
{
    fields.text(grid.name);
    fields.hex(grid.value);
    fields.hex(grid.size[0]);
    fields.hex(grid.size[1]);
    fields.hex(grid.columns);
    fields.hex(grid.rows);
}

template <typename Fields> static void grid_fields(Fields &fields, ExecGrid &grid)
{
    fields.text(grid.background, IMAGE_PATH_LONGEST);
    if (fields.since(FV_KESTO_CHANGE_TICK))
        fields.hex(grid.change_count);
    if (fields.since(FV_KESTO_EXEC_GRID_USER))
        fields.hex(grid.values[0]);
    if (fields.since(FV_KESTO_EXEC_GRID_GROUP_ID))
        fields.hex(grid.values[1]);
}

template <typename Fields> static void item_fields(Fields &fields, ExecGridItem &item)
{
    fields.hex(item.type);
    fields.hex(item.kind);
    fields.hex(item.index);
    fields.hex(item.value_d);
    fields.hex(item.value_e);
    fields.text(item.name);
    fields.text(item.image, IMAGE_PATH_LONGEST);
    fields.hex(item.value_f);
    fields.hex(item.value_g);
}

static int slot_count(const ExecGrid &grid)
{
    return grid.columns * grid.rows;
}

int show_read_exec_grid(FILE *file, int replace)
{
    constexpr uint32_t most_slots = UINT16_MAX + 1; // an item names its slot with 16 bits
    FieldReader fields(file);
    ExecGrid read = {};
    fields.hex(read.id);
    if (read.id > EXEC_GRID_MAX) {
        rf_report_error("Exec grid ID out of range");
        return 0;
    }
    ExecGrid *&slot = exec_grid_table[read.id];
    if (slot && !replace) {
        rf_report_error("Exec grid already allocated");
        return 0;
    }
    free_exec_grid(slot);
    slot = nullptr;
    grid_head_fields(fields, read);
    if (uint32_t(read.columns) * read.rows > most_slots) {
        rf_report_error("Exec grid too large");
        return 0;
    }
    slot = alloc_exec_grid(read.id, read.columns, read.rows);
    if (!slot)
        return 0;
    read.items = slot->items;
    read.change_count = slot->change_count;
    grid_fields(fields, read);
    read.has_image = read.background[0] != 0;
    read.change_count = std::max(read.change_count, 1u);
    *slot = read;
    return 1;
}

static void tidy_image_path(char *path)
{
    if (!strcasecmp(path, "(null)"))
        path[0] = 0;
    path_collapse_slashes(path);
}

int show_read_exec_grid_items(FILE *file)
{
    FieldReader fields(file);
    uint16_t id = 0, place = 0;
    fields.hex(id);
    fields.hex(place);
    ExecGrid *grid = id <= EXEC_GRID_MAX ? exec_grid_table[id] : nullptr;
    if (!grid || place >= slot_count(*grid) || grid->items[place])
        return 0;
    ExecGridItem *item = alloc_exec_grid_item(0);
    if (!item)
        return 0;
    item_fields(fields, *item);
    tidy_image_path(item->image);
    if (item->image[0])
        grid->has_image = 1;
    grid->items[place] = item;
    return 1;
}

int show_write_exec_grid(FILE *file, int id)
{
    ExecGrid *grid = id >= 0 && id <= EXEC_GRID_MAX ? exec_grid_table[id] : nullptr;
    if (!grid)
        return 0;
    FieldWriter fields(file);
    fields.put("M,");
    fields.hex(uint16_t(id));
    grid_head_fields(fields, *grid);
    grid_fields(fields, *grid);
    fields.end_record_at_field();
    for (int place = 0; place < slot_count(*grid); ++place) {
        if (!grid->items[place])
            continue;
        fields.put("N,");
        fields.hex(uint16_t(id));
        fields.hex(uint16_t(place));
        item_fields(fields, *grid->items[place]);
        fields.put(";\n");
    }
    return 1;
}

int show_write_exec_grids(FILE *file)
{
    for (int id = 0; id <= EXEC_GRID_MAX; ++id)
        show_write_exec_grid(file, id);
    return 1;
}
