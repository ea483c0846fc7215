/*
 * Reads and writes the dimmer curves of the user as 'U' records. One template, curve_fields,
 * states the order of the fields for both directions, so reader and writer can't drift apart. A
 * curve that is read is filled outside curve_table and takes its place there only when complete.
 */
#include "engine/showfile/records/curve_record.h"

#include "engine/foundation/vocabulary/format_versions.h"
#include "engine/show/heads/curves.h"
#include "engine/foundation/records/field_codec.h"

namespace
{

// The first `count` values of a table. What a record has beyond its end is dropped.
template <typename Fields, typename Each>
void table_fields(Fields &fields, int count, int per_line, Each each)
{
    for (int i = 0; i < count && fields.more(); ++i) {
        each(i);
        // With 16 per line, the line ends after values 15, 31 and so on; a table of 20 leaves its
        // last four on an open line.
        if (i % per_line == per_line - 1)
            fields.line_end();
    }
}

// Values past the table's end are still read, into `dropped`, so that the fields behind them stay
// in step.
template <typename Fields, typename Table> void value_field(Fields &fields, Table &table, int i)
{
    std::remove_cv_t<std::remove_extent_t<Table>> dropped = {};
    if (i < int(std::size(table)))
        fields.hex(table[i]);
    else
        fields.hex(dropped);
}

template <typename Fields, typename UserCurve> void curve_fields(Fields &fields, UserCurve &curve)
{
    uint32_t builtin = 0;
    uint16_t levels = curve.level_count;
    uint16_t points = curve.point_count;
    fields.text(curve.name);
    fields.hex(builtin);
    fields.hex(curve.words[0]);
    fields.hex(curve.words[1]);
    fields.hex(levels);
    fields.line_end();
    table_fields(fields, levels, 16, [&](int i) { value_field(fields, curve.levels, i); });
    fields.hex(points);
    fields.line_end();
    table_fields(fields, points, 8, [&](int i) {
        value_field(fields, curve.point_inputs, i);
        value_field(fields, curve.point_outputs, i);
    });
    if (fields.since(FV_KESTO_CURVE_POINT_TYPE))
        table_fields(fields, points, 8, [&](int i) { value_field(fields, curve.point_bytes, i); });
    // The counts are clamped only here, because the loops above must consume as many values as the
    // file holds, even beyond CURVE_POINTS.
    if constexpr (Fields::reading) {
        curve.builtin = builtin;
        curve.level_count = std::min<uint16_t>(levels, CURVE_POINTS);
        curve.point_count = std::min<uint16_t>(points, CURVE_POINTS);
    }
}

} // namespace

Curve *show_read_curve(FILE *file, int replace)
{
    FieldReader fields(file);
    uint16_t id = 0;
    fields.hex(id);
    if (id < 1 || id > USER_CURVES)
        return nullptr;
    if (curve_table[id] && !replace) {
        rf_report_error("Curve already allocated");
        return nullptr;
    }
    Curve *curve = alloc_curve(id);
    if (!curve)
        return nullptr;
    curve_fields(fields, *curve);
    // The old curve stays in the table until the new one has been read.
    free_curve(curve_table[id]);
    curve_table[id] = curve;
    dimmer_curve_names();
    return curve;
}

// Needs an existing curve: the table entry is used without a check. "U" and the id are left to the
// caller.
void show_write_curve_body(FILE *file, int id)
{
    const Curve &curve = *curve_table[id];
    FieldWriter fields(file);
    curve_fields(fields, curve);
    fields.hex(curve.change_count);
    fields.put(";\n");
}

int show_write_curve(FILE *file, int id)
{
    if (id < 1 || id > USER_CURVES || !curve_table[id] || curve_table[id]->builtin)
        return 1;
    char start[16];
    snprintf(start, sizeof start, "U,%04x,", id);
    rf_write_text(file, start);
    show_write_curve_body(file, id);
    return 1;
}

int show_write_curves(FILE *file)
{
    for (int id = 1; id <= USER_CURVES; ++id)
        show_write_curve(file, id);
    return 1;
}
