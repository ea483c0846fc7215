/*
 * Fills label_table from the text file of an editing program, with times in hundredths of a
 * second. label_track_import() tells three forms apart by the path and the first line, and hands
 * the lines to the reader for that form. The readers take cells with value(), which gives an empty
 * text for a missing one, so short lines still make an entry.
 */
#include "engine/console/import/label_track.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "engine/console/import/text_file.h"
#include "engine/foundation/files/paths.h"
#include "engine/foundation/text/csv.h"
#include "engine/foundation/text/text.h"
#include "engine/show/programmer/command_line.h"

std::vector<LabelEntry> label_table;

namespace
{

LabelEntry labelled(QString label, QString text)
{
    LabelEntry entry = {};
    qstr_to_cbuf(label.replace('"', '\''), entry.label, sizeof entry.label);
    qstr_to_cbuf(text.replace('"', '\''), entry.text, sizeof entry.text);
    return entry;
}

int32_t seconds_in_hundredths(const QString &text)
{
    const float hundredths = parse_number_value(text) * 100;
    // A float beyond the range of int32_t can't be cast, so such a time becomes 0, as does NaN.
    // "12.5" gives 1250.
    return std::abs(hundredths) < float(INT32_MAX) ? int32_t(hundredths) : 0;
}

int32_t clock_in_hundredths(const QString &text)
{
    return parse_time_hundredths(text.toUtf8(), 0);
}

LabelEntry read_track_line(const QStringList &fields)
{
    LabelEntry entry = labelled(fields.value(2), fields.value(2));
    entry.start = seconds_in_hundredths(fields.value(0));
    entry.end = seconds_in_hundredths(fields.value(1));
    return entry;
}

LabelEntry read_marker_line(const QStringList &fields)
{
    // "M3" alone tells nothing.
    static const QRegularExpression counted("^M[0-9].{0,2}$");
    // A counter gets the text behind it: "M3" with "Chorus" is labelled "M3 Chorus". Any other
    // label stays as it is.
    const QString label = fields.value(0), text = fields.value(1);
    LabelEntry entry =
        labelled(!text.isEmpty() && label.contains(counted) ? label + ' ' + text : label, text);
    entry.start = clock_in_hundredths(fields.value(2));
    entry.end = clock_in_hundredths(fields.value(3));
    entry.colour = fields.value(5).toUInt(nullptr, 16);
    return entry;
}

LabelEntry read_plain_line(const QStringList &fields)
{
    LabelEntry entry = labelled(fields.value(1), fields.value(2));
    entry.start = clock_in_hundredths(fields.value(0));
    entry.number = fields.value(3).toInt();
    return entry;
}

// A line may have another separator than the header.
QStringList fields_of(const QString &line, QChar usual)
{
    QChar separator = usual;
    for (const QChar other : {',', ';'})
        if (!line.contains(separator))
            separator = other;
    QStringList fields = csv_split_qstring(line, separator);
    std::ranges::transform(fields, fields.begin(), csv_cell_text);
    return fields;
}

// Each line is a label of its own, also one that begins with a quote: people write what is sung.
void read_label_list(const QStringList &lines)
{
    // A first line with "#" belongs to a marker list. The first line is never a label here; in a
    // plain list the second one is left out too when its second cell has "TRANSCRIPT".
    const bool markers = lines[0].startsWith('#');
    const QChar separator = csv_separator(lines[0]);
    for (int i = 1; i < lines.size(); ++i) {
        const QStringList fields = fields_of(lines[i], separator);
        if (markers)
            label_table.push_back(read_marker_line(fields));
        else if (i > 1 || !fields.value(1).contains("TRANSCRIPT"))
            label_table.push_back(read_plain_line(fields));
    }
}

} // namespace

int label_track_import(const char *path)
{
    if (!path_exists_or_resource(QString::fromUtf8(path)))
        return 0;
    // Emptied before reading, so a file that can't be read leaves no labels, while a path that
    // doesn't exist keeps the old ones.
    label_track_free();
    const std::optional<QStringList> lines = import_read_lines(path);
    if (!lines)
        return 0;
    const QString header = lines->value(0);
    // A track with tabs has no header, so its first line is a label as well.
    if (strstr(path, "Label Track") || (header.contains('\t') && !header.contains(','))) {
        for (const QString &line : *lines)
            label_table.push_back(read_track_line(line.split('\t')));
    } else if (!lines->isEmpty()) {
        read_label_list(*lines);
    }
    return 1;
}

int label_track_free()
{
    label_table = {};
    return 1;
}
