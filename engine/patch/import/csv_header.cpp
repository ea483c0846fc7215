/*
 * Reads the top of a patch list and works out the separator, the layout, the unit of lengths and
 * the field of each column. The order of steps matters: the layout is judged from the header line
 * as written, then take_scale may rewrite that line into plain column names, and after that it is
 * split and looked up in the table of names. The result has one entry for each cell of the header,
 * known or not, so that cells of a row can be matched by index.
 */
#include "engine/patch/import/csv_header.h"

#include <algorithm>

#include "engine/patch/import/text_file.h"

namespace
{

// Unfilled places in names are null, which field_named skips. A tenth name for a field needs a
// longer array.
struct ColumnNames {
    PatchField field;
    const char *names[9];
};

// clang-format off
constexpr ColumnNames patch_import_columns[] = {
    {FIELD_HEAD_NUMBER, {"Head no", "Headno", "Hdno", "Hd no", "Headnum", "Fixture ID", "Channel", "Spot",
                         "User ID"}},
    {FIELD_HEAD_NAME, {"Head name", "Hd name", "Headname", "Hdname", "Short Name", "Purpose"}},
    {FIELD_DMX, {"DMX no", "DMXno", "DMX num", "DMX", "DMX Patch", "DMX Channel", "Patch", "Address",
                 "DMX Address"}},
    {FIELD_TYPE, {"Head type", "Headtype", "Hd type", "Hdtype", "Fixture", "Type", "Name", "Instrument Type",
                  "Model"}},
    {FIELD_GEL, {"gel", "colour", "Filter"}},
    {FIELD_PAN_INVERT, {"Pinv", "P inv", "Pan inv", "Paninv", "Pani", "Pan i"}},
    {FIELD_TILT_INVERT, {"Tinv", "T inv", "Tilt inv", "Tiltinv", "Tilti", "Tilt i"}},
    {FIELD_SWAP, {"Swap", "Flip"}},
    {FIELD_CHANNELS, {"Num chans", "Num channels", "Chans", "Numchans", "# of Data Channels", "Channel Count",
                      "DMX Channels"}},
    {FIELD_X, {"X", "X Location", "X Pos", "X Position", "Position X"}},
    {FIELD_Y, {"Y", "Y Location", "Y Pos", "Y Position", "Position Y"}},
    {FIELD_Z, {"Z", "Z Location", "Z Pos", "Z Position", "Position Z"}},
    {FIELD_ROTATION_X, {"RotX", "X Rot", "X Rotation", "Rotation X"}},
    {FIELD_ROTATION_Y, {"RotY", "Y Rot", "Y Rotation", "Rotation Y"}},
    {FIELD_ROTATION_Z, {"RotZ", "Z Rot", "Z Rotation", "Rotation Z"}},
    {FIELD_PATCH_ADDRESS, {"Patch Address"}},
    {FIELD_PATCH_UNIVERSE, {"Patch Universe"}},
    {FIELD_PAN, {"Pan"}},
    {FIELD_TILT, {"Tilt"}},
    {FIELD_MANUFACTURER, {"Manufacturer", "Man"}},
    {FIELD_UNIVERSE, {"Universe", "DMX Line"}},
    {FIELD_MODE, {"Mode"}},
    {FIELD_DIRECTION_X, {"DirX"}},
    {FIELD_DIRECTION_Y, {"DirY"}},
    {FIELD_DIRECTION_Z, {"DirZ"}},
};
// clang-format on

constexpr float FEET_IN_METRE = 3.28084f;

// Patterns with the number of such units in a metre. take_scale stops at the first hit, so a
// header with both mm and m counts as millimetres.
constexpr std::pair<const char *, float> unit_words[] = {
    {"mill[ei]met(re|er)s?", 1000},
    {"mm", 1000},
    {"centimet(re|er)s?", 100},
    {"cm", 100},
    {"met(re|er)s?", 1},
    {"m", 1},
    {"f(oo|ee)t", FEET_IN_METRE},
    {"ft", FEET_IN_METRE},
    {"inch(es)?", 39.37008f},
    {"in", 39.37008f},
};

// The whole cell must match, apart from case: "Patch" is a DMX address, "Patch Universe" is not.
PatchField field_named(const QString &cell)
{
    for (const ColumnNames &column : patch_import_columns)
        for (const char *name : column.names)
            if (name && !cell.compare(QLatin1String(name), Qt::CaseInsensitive))
                return column.field;
    return FIELD_NONE;
}

// The first hit wins. "# of Data Channels" also contains "Channel", so a line with that, "Fixture
// Options" and "Symbol Name" is a hookup.
PatchLayout layout_of(const QString &line)
{
    const auto has = [&line](const char *text) { return line.contains(QLatin1String(text)); };
    if ((has("Hookup") && has("Circuit Name")) || (has("# of Data Channels") && has("Fixture Options")))
        return LAYOUT_HOOKUP;
    if (has("Channel") && (has("Symbol Name") || has("Vertical Focus Angle")))
        return LAYOUT_SYMBOLS;
    if ((has("Position on Stage") && has("Fixture Library Revision")) || (has("DMX Line") && has("X Pos")))
        return LAYOUT_STAGE_POSITIONS;
    if ((has("Position, m.") || has("Position, ft.")) && has("UserID"))
        return LAYOUT_USER_ID;
    return has("Position X") && has("Position Y") && has("Position Z") ? LAYOUT_POSITION_COLUMNS
                                                                       : LAYOUT_PLAIN;
}

// Two layouts write the unit into the names of their columns. Those get their plain names.
float take_scale(PatchLayout layout, QString &line)
{
    if (layout == LAYOUT_STAGE_POSITIONS) {
        // "X Pos meter" gives 1 and is cut to "X Pos", a name in the table. Without it the lengths
        // count as centimetres.
        const bool metres = line.contains("X Pos meter");
        line.replace("Pos meter", "Pos");
        return metres ? 1 : 100;
    }
    if (layout == LAYOUT_USER_ID) {
        const bool feet = line.contains("Position, ft.");
        // The patterns take in the quotes and the comma between them. The line is later split
        // without regard to quotes, so "Position, m." would become two cells and shift the columns
        // behind it.
        line.replace(QRegularExpression(R"(" ?Position, (m|ft)\.")"), "X Pos");
        line.replace(QRegularExpression(R"(" ?Direction, deg\.")"), "DirX");
        line.replace(QRegularExpression(R"(" ?Rotation, deg\.")"), "RotX");
        return feet ? FEET_IN_METRE : 1;
    }
    for (const auto &[word, scale] : unit_words)
        if (line.contains(unit_word_pattern(word)))
            return scale;
    return 0;
}

// One name stands over three columns.
void name_vector_columns(PatchHeader &header)
{
    // With "X Pos" in column 5, columns 6 and 7 become Y and Z, whatever they held. This counts on
    // the three axes being neighbours in PatchField.
    for (PatchField x : {FIELD_X, FIELD_ROTATION_X, FIELD_DIRECTION_X}) {
        const int column = header.column_of(x);
        for (int axis = 1; column >= 0 && axis < 3 && size_t(column + axis) < header.columns.size(); ++axis)
            header.columns[size_t(column + axis)] = PatchField(x + axis);
    }
}

} // namespace

int PatchHeader::column_of(PatchField field) const
{
    const auto found = std::ranges::find(columns, field);
    return found == columns.end() ? -1 : int(found - columns.begin());
}

QString csv_cell_text(const QString &cell)
{
    const QString text = cell.trimmed();
    // A lone quote is both first and last character, hence the length test.
    if (text.size() < 2 || !text.startsWith('"') || !text.endsWith('"'))
        return text;
    return text.mid(1, text.size() - 2).replace("\"\"", "\"").trimmed();
}

PatchHeader patch_read_header(const QStringList &lines)
{
    // Counted from 0: the header is the fifth line and the rows start at index 5.
    constexpr int header_line_of_report = 4;
    const QString first = lines.value(0);
    const bool report = first.startsWith("Channel report");
    const int header_line = report ? header_line_of_report : 0;
    QString line = lines.value(header_line);

    PatchHeader header;
    header.separator = first.count(';') > first.count(',') ? ';' : ',';
    header.first_row = header_line + 1;
    header.layout = report ? LAYOUT_CHANNEL_REPORT : layout_of(line);
    header.scale = take_scale(header.layout, line);
    for (const QString &cell : line.split(header.separator)) {
        const PatchField field = field_named(csv_cell_text(cell));
        // A second column for the same field becomes FIELD_NONE, so the first one keeps it. The
        // entry is added all the same, or later indexes would shift.
        header.columns.push_back(field && header.column_of(field) < 0 ? field : FIELD_NONE);
    }
    if (header.layout == LAYOUT_USER_ID)
        name_vector_columns(header);
    return header;
}
