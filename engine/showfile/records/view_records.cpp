// Views and texts. The other records of the header stand in files of their own.
#include "engine/showfile/records/view_records.h"

#include "engine/foundation/vocabulary/format_versions.h"
#include "engine/foundation/records/field_codec.h"
#include "engine/show/settings/views.h"

// ---- Views ----

template <typename Fields> static void window_values(Fields &fields, View &view, int first, int count)
{
    const int read = array_fields(fields, view.windows, view.window_count, [&](ViewWindow &window) {
        for (int i = first; i < first + count; ++i)
            fields.hex(window.values[i]);
    });
    // Only the first group of values sets the count, to the number of windows really read. The
    // later groups run over that count and leave it alone.
    if (!first)
        view.window_count = uint16_t(read);
}

// The 14 values of a window are spread over the record in three groups, as versions added them: 0
// to 6, 7 to 10 and 11 to 13. The first group has to come first because it settles the window
// count for the others.
template <typename Fields> static void view_fields(Fields &fields, View &view)
{
    window_values(fields, view, 0, 7);
    const int items = array_fields(fields, view.items, view.item_count, [&](ViewItem &item) {
        for (uint16_t &word : item.words)
            fields.hex(word);
        for (uint32_t &value : item.values)
            fields.hex(value);
    });
    view.item_count = uint16_t(items);
    if (fields.since(FV_KESTO_CHANGE_TICK))
        fields.hex(view.change_count);
    fields.line_end();
    if (fields.since(FV_KESTO_VIEW_PARAMS))
        window_values(fields, view, 7, 4);
    fields.hex(view.value_a);
    fields.hex(view.value_b);
    fields.line_end();
    if (fields.since(FV_KESTO_VIEWS_EXTRA_INFO))
        array_fields(fields, view.windows, view.window_count, [&](ViewWindow &window) {
            for (float &position : window.positions)
                fields.number(position);
        });
    if (fields.since(90))
        window_values(fields, view, 11, 3);
}

int show_read_view(FILE *file, int replace)
{
    FieldReader fields(file);
    uint16_t id = 0, windows = 0, items = 0;
    // The name comes before the two counts that alloc_view needs, so it waits here until there is
    // a view.
    char name[sizeof View::name];
    fields.hex(id);
    if (id > VIEW_MAX) {
        rf_report_error("Layout out of range");
        return 0;
    }
    // Keeping the view that is there counts as success.
    if (view_table[id] && !replace)
        return 1;
    // The old view goes before the counts are known, so a record with neither windows nor items
    // clears its id.
    free_view(view_table[id]);
    view_table[id] = nullptr;

    fields.text(name);
    fields.hex(windows);
    fields.hex(items);
    View *view = windows || items ? alloc_view(id, windows, items) : nullptr;
    if (!view)
        return 1;
    memcpy(view->name, name, sizeof name);
    view_fields(fields, *view);
    view->change_count = std::max(view->change_count, 1u);
    // The view enters the table only when it is filled.
    view_table[id] = view;
    return 1;
}

int show_write_view(FILE *file, int id)
{
    // The id is tested before it is used as an index; 0 is a valid view.
    View *view = id >= 0 && id <= VIEW_MAX ? view_table[id] : nullptr;
    if (!view)
        return 0;
    FieldWriter fields(file);
    fields.put("Z,");
    fields.hex(uint16_t(id));
    fields.text(view->name);
    fields.hex(view->window_count);
    fields.hex(view->item_count);
    fields.line_end();
    view_fields(fields, *view);
    fields.end_record();
    return 1;
}

int show_write_views(FILE *file)
{
    // The result is not needed: an id without a view gives 0 and is just passed over.
    for (int id = 0; id <= VIEW_MAX; ++id)
        show_write_view(file, id);
    return 1;
}

// ---- Texts ----

int show_read_text(FILE *file)
{
    FieldReader fields(file);
    uint16_t number = 0;
    // Stays 1 when the file is too old to hold a change count.
    uint32_t change_count = 1;
    char text[rf_field_size];
    fields.hex(number);
    if (number > TEXT_MAX)
        return 0;
    fields.text(text);
    if (fields.since(FV_KESTO_CHANGE_TICK))
        fields.hex(change_count);
    // The copy is made before the old text is freed, so the old one remains when the allocation
    // fails.
    char *copy = alloc_text(text);
    if (!copy)
        return 0;
    free_text(text_table[number]);
    text_table[number] = copy;
    text_change_counts[number] = std::max(change_count, 1u);
    return 1;
}

int show_write_text(FILE *file, int number)
{
    if (number < 1 || number > TEXT_MAX || !text_table[number])
        return 0;
    FieldWriter fields(file);
    fields.put("A,");
    fields.hex(uint16_t(number));
    fields.text_block(text_table[number]);
    // Written as at least 1, the same lower limit that the reader applies.
    fields.hex(std::max(text_change_counts[number], 1u));
    fields.end_record_at_field();
    return 1;
}

int show_write_texts(FILE *file)
{
    for (int number = 1; number <= TEXT_MAX; ++number)
        show_write_text(file, number);
    return 1;
}
