/*
 * Turns the text of a patch list into rows and a header that tells which field each column holds.
 * patch_read_table finds the separator, splits the text, looks for the header row, and has
 * read_header make the columns from it. There the layout is found first, as it decides how the
 * unit of length is read; the unit is then taken off the names, and only after that are they
 * matched with fields. Nothing is kept between calls: the functions share only constant tables.
 */
#include "engine/console/import/csv_header.h"

#include <algorithm>

#include "engine/console/import/text_file.h"

namespace
{

// Places without a name are null, and field_named passes over them. A column with more than nine
// names needs a larger array.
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

// Each pattern comes with how many of its unit make a metre. When several units are found in a
// header, the one that stands first here sets the scale.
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

// The whole cell must equal a name, apart from case. "X (m)" is therefore unknown until take_scale
// has made it "X".
PatchField field_named(const QString &cell)
{
    for (const ColumnNames &column : patch_import_columns)
        for (const char *name : column.names)
            if (name && !cell.compare(QLatin1String(name), Qt::CaseInsensitive))
                return column.field;
    return FIELD_NONE;
}

// The texts are searched anywhere in the line, with case, and the first test that fits wins. The
// order matters: "# of Data Channels" also contains "Channel", so a header with it, "Fixture
// Options" and "Symbol Name" is LAYOUT_HOOKUP only because that is tested first.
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

// Gives how many of the list's units make a metre, 0 when the header names no unit. The names of columns lose
// their unit.
float take_scale(PatchLayout layout, QStringList &cells)
{
    if (layout == LAYOUT_STAGE_POSITIONS) {
        // Must be looked up before the next line takes the word away. Without it the positions
        // count as centimetres, 100 to the metre.
        const bool metres = cells.contains("X Pos meter");
        cells.replaceInStrings("Pos meter", "Pos");
        return metres ? 1 : 100;
    }
    if (layout == LAYOUT_USER_ID) {
        const bool feet = cells.contains("Position, ft.");
        // The one name over three columns becomes that of the x column; name_vector_columns adds y
        // and z later.
        cells.replaceInStrings(QRegularExpression(R"(^Position, (m|ft)\.$)"), "X Pos");
        cells.replaceInStrings("Direction, deg.", "DirX");
        cells.replaceInStrings("Rotation, deg.", "RotX");
        return feet ? FEET_IN_METRE : 1;
    }
    float scale = 0;
    // Goes on after the scale is found, because each round also takes its own unit off the names:
    // "X (mm)" and "Y [ft]" become "X" and "Y". Only a unit in brackets at the end of a name is
    // removed.
    for (const auto &[word, units] : unit_words) {
        if (!scale && cells.join(' ').contains(unit_word_pattern(word)))
            scale = units;
        const QRegularExpression in_brackets(QString(R"( *[([]%1[)\]]$)").arg(word), // as in "X (m)"
                                             QRegularExpression::CaseInsensitiveOption);
        cells.replaceInStrings(in_brackets, "");
    }
    return scale;
}

// In the layout LAYOUT_USER_ID, one name stands over the three columns of x, y and z.
void name_vector_columns(PatchHeader &header)
{
    // Relies on the order of PatchField, where y and z must follow x directly. With x in column 4,
    // columns 5 and 6 become y and z, whatever they held, and a header of 6 columns grows to 7.
    for (PatchField x : {FIELD_X, FIELD_ROTATION_X, FIELD_DIRECTION_X}) {
        const int column = header.column_of(x);
        if (column < 0)
            continue;
        // The last separator of a header has no cell behind it, but the rows have one there.
        header.columns.resize(std::max(header.columns.size(), size_t(column) + 3));
        for (int axis = 1; axis < 3; ++axis)
            header.columns[size_t(column + axis)] = PatchField(x + axis);
    }
}

} // namespace

// Gives the first column with the field, or -1 when there is none.
int PatchHeader::column_of(PatchField field) const
{
    const auto found = std::ranges::find(columns, field);
    return found == columns.end() ? -1 : int(found - columns.begin());
}

namespace
{

// The column "Name" holds the type only when no other column does.
bool is_plain_name(const QString &cell)
{
    return !cell.compare("Name", Qt::CaseInsensitive);
}

PatchHeader read_header(bool report, QStringList cells)
{
    PatchHeader header;
    // The layout is read from the names as they stand in the file, so this must come before
    // take_scale changes them. `cells` is a copy, so the rows of the table keep their text.
    header.layout = report ? LAYOUT_CHANNEL_REPORT : layout_of(cells.join(','));
    header.scale = take_scale(header.layout, cells);
    // In a list with "Name" and "Type", the name is that of the head. With "Name" alone, it is the
    // type.
    const bool has_types = std::ranges::any_of(
        cells, [](const QString &cell) { return field_named(cell) == FIELD_TYPE && !is_plain_name(cell); });
    for (const QString &cell : cells) {
        const PatchField field = has_types && is_plain_name(cell) ? FIELD_HEAD_NAME : field_named(cell);
        // The first column of a field keeps it, and a later one with the same field becomes
        // FIELD_NONE. Each cell still adds one entry, so the places match the cells of the rows.
        header.columns.push_back(field && header.column_of(field) < 0 ? field : FIELD_NONE);
    }
    if (header.layout == LAYOUT_USER_ID)
        name_vector_columns(header);
    return header;
}

int columns_named_in(const QStringList &cells)
{
    // field_named serves as the test itself, with FIELD_NONE counting as false.
    return int(std::ranges::count_if(cells, field_named));
}

// The header's place among the rows, or their number when no row is a header. A title may hold a column's
// name by chance, so a row with a single name counts only in the layout of a known program.
size_t find_header(const std::vector<CsvRecord> &rows, bool report)
{
    constexpr int line_in_report = 5;
    return size_t(std::ranges::find_if(rows,
                                       [report](const CsvRecord &row) {
                                           // In a channel report, rows with a line number below 5
                                           // can't be the header. The names still have their units
                                           // here, so "X (m)" doesn't count as a column; "Head no"
                                           // and "DMX" do.
                                           return (!report || row.line >= line_in_report) &&
                                                  (columns_named_in(row.cells) > 1 ||
                                                   layout_of(row.cells.join(',')) != LAYOUT_PLAIN);
                                       }) -
                  rows.begin());
}

// The separator of the columns. Spreadsheets can name it in a line of its own, "sep=;". Else the character
// that splits the header into the most columns is taken.
QChar find_separator(const QString &text, bool report)
{
    // Only this many lines are split for the trial with each separator. A header further down
    // isn't found here, unless the text names its separator.
    constexpr int lines_with_header = 40;
    if (text.startsWith("sep=") && text.size() > 4)
        return text[4];
    const QString beginning = text.section('\n', 0, lines_with_header - 1);
    // Stays null when no separator leads to a header, which patch_read_table takes as no table.
    QChar best;
    int most = 0;
    for (const QChar separator : {',', ';', '\t'}) {
        const std::vector<CsvRecord> rows = csv_read(beginning, separator);
        const size_t header = find_header(rows, report);
        const int columns = header < rows.size() ? int(rows[header].cells.size()) : 0;
        // Only a larger number of columns wins, so on a tie the comma goes before the semicolon,
        // and that before the tab.
        if (columns > most)
            best = separator;
        most = std::max(most, columns);
    }
    return best;
}

} // namespace

// Gives nothing when no separator or no header row is found.
std::optional<PatchTable> patch_read_table(const QString &text)
{
    const bool report = text.startsWith("Channel report");
    const QChar separator = find_separator(text, report);
    if (separator.isNull())
        return {};
    PatchTable table = {{}, csv_read(text, separator)};
    const size_t header = find_header(table.rows, report);
    if (header == table.rows.size())
        return {};
    table.header = read_header(report, table.rows[header].cells);
    // Drops the header and all rows before it, so the rows left are those below it: with the
    // header at place 2, three rows go. This comes last, as read_header needs the header row.
    table.rows.erase(table.rows.begin(), table.rows.begin() + int(header) + 1);
    return table;
}
