/*
 * Turns the lines of a patch list into rows with address, type, size and a placement in metres.
 * Lines are cut into cells and unsound ones dropped with a message; then two things are settled
 * from the rows as a whole, the universes behind names and the scale if the header gives none.
 * RowReader comes last, since the address and lengths of a row depend on both. Naming universes
 * also writes to the global uni_names.
 */
#include "engine/patch/import/csv_rows.h"

#include <cmath>
#include <map>
#include <set>

#include "engine/colour/gels.h"
#include "engine/display/units.h"
#include "engine/dmxnet/universes.h"
#include "engine/foundation/text/csv.h"
#include "engine/foundation/text/text.h"
#include "engine/patch/commands/address_text.h"
#include "engine/patch/import/text_file.h"
#include "engine/programmer/command_line.h"

namespace
{

constexpr int NAMED_UNIVERSES = 400;
constexpr int LONGEST_TYPE = 159, LONGEST_MANUFACTURER = 15;
static_assert(NAMED_UNIVERSES <= MAX_UNIVERSES);

struct RowCells {
    int number;
    QStringList cells; // no more than the header has
};
using UniverseSlots = std::map<QString, int>; // from 0

bool is_length(PatchField field)
{
    return field >= FIELD_X && field <= FIELD_Z;
}

// Rests on the order of PatchField: fields such as address and universe lie between the rotations
// and the directions and fall outside both ranges. A field added behind FIELD_DIRECTION_Z would
// count as placement.
bool is_placement(PatchField field)
{
    return (field >= FIELD_X && field <= FIELD_ROTATION_Z) || field == FIELD_PAN || field == FIELD_TILT ||
           field >= FIELD_DIRECTION_X;
}

// ---- Rows that can be used ----

bool is_finite_number(const QString &cell)
{
    constexpr float beyond_any_stage = 1e9f;
    static const QRegularExpression no_number(R"(^[+-]?(1\.#)?(inf|nan|ind))",
                                              QRegularExpression::CaseInsensitiveOption);
    // A NaN fails the comparison too. The text is tested as well because a cell such as "1.#INF"
    // begins like an ordinary number.
    return std::abs(parse_number_value(cell)) < beyond_any_stage && !cell.contains(no_number);
}

// Null for a sound row. One that ends among the columns of its place is sound: those read as 0.
const char *fault_of_row(const PatchHeader &header, const QString &line, const QStringList &cells)
{
    if (import_line_is_binary(line))
        return "not text";
    // A separator at the end of the line stands for one more, empty field. A field that the header
    // lacks has column -1 and so is not missed.
    const int count = cells.size() + line.endsWith(header.separator);
    for (PatchField field : {FIELD_HEAD_NUMBER, FIELD_DMX, FIELD_TYPE, FIELD_PATCH_ADDRESS})
        if (header.column_of(field) >= count)
            return "too few fields";
    for (int i = 0; i < cells.size(); ++i)
        if (is_placement(header.columns[size_t(i)]) && !is_finite_number(cells[i]))
            return "number out of range";
    return nullptr;
}

std::vector<RowCells> split_rows(const PatchHeader &header, const QStringList &lines)
{
    std::vector<RowCells> rows;
    for (int i = header.first_row; i < lines.size(); ++i) {
        if (lines[i].trimmed().isEmpty())
            continue;
        // Blank lines count in the number, which is 1 for the line behind the header. Cutting the
        // cells to the header's width is what lets later code index header.columns by cell.
        RowCells row = {i - header.first_row + 1,
                        csv_split_qstring(lines[i], header.separator).mid(0, int(header.columns.size()))};
        for (QString &cell : row.cells)
            cell = csv_cell_text(cell);
        if (const char *fault = fault_of_row(header, lines[i], row.cells))
            cmd_messagef2(1, "Row %i skipped: %s", row.number, fault);
        else
            rows.push_back(std::move(row));
    }
    return rows;
}

// ---- Named universes ----

int slot_of_letters(const QString &name)
{
    constexpr int letters = 26;
    const auto letter = [&name](int at) {
        const int value = at < name.size() ? name[at].toUpper().unicode() - 'A' : -1;
        return value < letters ? value : -1;
    };
    if (name.size() > 2)
        return -1;
    if (name.size() == 1)
        return std::max(letter(0), 0);
    return letter(1) < 0 ? 0 : std::max(letter(0), 0) * letters + letter(1);
}

// Hands out slots in three passes: numbers, then letters, then the first free slot. Of "2", "B"
// and "Foo", "2" takes slot 1, "B" wants 1 as well and gets 0 in the last pass, "Foo" gets 2. Once
// the slots are used up, a name stays out of the map and universe_named falls back to universe 1.
UniverseSlots name_universes(const std::vector<RowCells> &rows, int column)
{
    std::set<QString> names;
    for (const RowCells &row : rows)
        names.insert(row.cells.value(column).section('.', 0, 0).trimmed());
    names.erase(QString()); // a head without an address takes no universe from the others
    UniverseSlots named;
    std::vector<bool> taken(NAMED_UNIVERSES);
    const auto give_slots = [&](auto wanted_slot) {
        for (const QString &name : names) {
            const int slot = named.count(name) ? -1 : wanted_slot(name);
            if (slot < 0 || slot >= NAMED_UNIVERSES || taken[size_t(slot)])
                continue;
            taken[size_t(slot)] = true;
            named[name] = slot;
            qstr_to_cbuf(name, uni_names[slot], sizeof uni_names[slot]);
        }
    };
    give_slots([](const QString &name) { return int(name.toUShort()) - 1; });
    give_slots(slot_of_letters);
    give_slots(
        [&](const QString &) { return int(std::find(taken.begin(), taken.end(), false) - taken.begin()); });
    return named;
}

// Guesses the units in a metre from the farthest coordinate: 4500 is taken for millimetres (1000),
// 450 for centimetres (100), 12 for metres (1).
float scale_by_extent(const PatchHeader &header, const std::vector<RowCells> &rows)
{
    float extent = 0;
    for (const RowCells &row : rows)
        for (int i = 0; i < row.cells.size(); ++i)
            if (is_length(header.columns[size_t(i)]))
                extent = std::max(extent, std::abs(parse_number_value(row.cells[i])));
    return extent > 1000 ? 1000 : extent > 100 ? 100 : 1;
}

// ---- Cells ----

int whole_number(const QByteArray &text)
{
    const QByteArray digits = text.trimmed();
    const char *at = digits.constData();
    return scan_number(at);
}

bool switch_is_on(const QByteArray &text)
{
    return whole_number(text) || text.toLower() == "yes";
}

struct RowAddress {
    int64_t dmx = 0;
    bool has_universe = false; // `dmx` includes it
    int patch_address = 0;
    int universe = 0; // from 1

    // Channel index, 0 = no address. A universe written into the DMX cell wins; else the patch
    // address goes before the DMX number, and a missing universe counts as 1.
    int64_t index() const
    {
        if (has_universe)
            return dmx;
        const int64_t channel = patch_address ? patch_address : dmx;
        return channel ? address_index(std::max(universe, 1), channel) : 0;
    }
};

// "2.17", "B.5", "A : 10", "3-1", "2\1", "DMX 40", or a channel index.
void read_dmx_text(const QByteArray &text, RowAddress &address)
{
    if (text.contains("dmx") || text.contains("DMX")) {
        address.dmx = whole_number(text.mid(3));
        return;
    }
    // The sign between universe and channel is sought at places 1 to 3, so "123.5" has one,
    // "1234.5" has none and a leading minus is not taken for it.
    int sign = text.mid(1, 2) == " :" ? 2 : -1;
    for (const char candidate : {'\\', '-', '.'})
        if (sign < 0)
            sign = text.left(4).indexOf(candidate, 1);
    address.has_universe = sign >= 0;
    if (!address.has_universe) {
        address.dmx = whole_number(text);
        return;
    }
    // Letters count from A = 1, so "B.5" is universe 2, channel 5. Channel 0 makes the whole
    // address 0.
    const int universe = isalpha(uint8_t(text[0])) ? toupper(text[0]) - 'A' + 1 : whole_number(text);
    const int channel = whole_number(text.mid(sign + 1));
    address.dmx = channel ? address_index(universe, channel) : 0;
}

// Builds one row at a time. It keeps references, so header and universes must outlive it, and
// header.scale must be set before the first read, as lengths are divided by it.
class RowReader
{
public:
    RowReader(const PatchHeader &header, const UniverseSlots &universes)
        : header(header), universes(universes)
    {
    }

    PatchImportRow read(const RowCells &cells)
    {
        row = {};
        address = {};
        row.number = cells.number;
        for (int i = 0; i < cells.cells.size(); ++i) {
            const PatchField field = header.columns[size_t(i)];
            if (is_placement(field))
                read_placement(field, cells.cells[i]);
            else if (field)
                read_field(field, cells.cells[i].toUtf8());
        }
        const int64_t index = address.index();
        // Worked out after the loop, since universe, channel and size may stand in any order of
        // columns. Both ends must be valid: 4 channels at index 10 need 10 and 13. Otherwise the
        // row counts as having no address.
        row.address = chan_valid(index) && chan_valid(index + std::max(row.channels, 1) - 1) ? int(index) : 0;
        if (row.channels == 1 && !row.type.isEmpty() && row.type.size() < 3)
            row.type = "Generic_Dimmer";
        return row;
    }

private:
    void read_field(PatchField field, const QByteArray &text)
    {
        switch (field) {
        case FIELD_HEAD_NUMBER:
            // The bool serves as the start position: "#12" is read from 1, "12" from 0.
            row.head_number = uint32_t(whole_number(text.mid(text.startsWith('#'))));
            break;
        case FIELD_HEAD_NAME:
            qstr_to_cbuf(text == "-" ? QString() : QString::fromUtf8(text), row.name, sizeof row.name);
            break;
        case FIELD_DMX:
            read_dmx(text);
            break;
        case FIELD_TYPE:
            read_type(text.left(LONGEST_TYPE));
            break;
        case FIELD_GEL:
            row.gel = gel_code_parse(text);
            break;
        case FIELD_PAN_INVERT:
            row.pan_invert = switch_is_on(text);
            break;
        case FIELD_TILT_INVERT:
            row.tilt_invert = switch_is_on(text);
            break;
        case FIELD_SWAP:
            row.swap = switch_is_on(text);
            break;
        case FIELD_CHANNELS:
            row.channels = whole_number(text);
            break;
        case FIELD_PATCH_ADDRESS:
            address.patch_address = whole_number(text);
            break;
        case FIELD_PATCH_UNIVERSE:
        case FIELD_UNIVERSE:
            address.universe = header.layout == LAYOUT_HOOKUP
                                   ? universe_named(text)
                                   : whole_number(text.mid(text.contains("uni") ? 3 : 0));
            break;
        case FIELD_MANUFACTURER:
            row.manufacturer = text.mid(text.startsWith('_'), LONGEST_MANUFACTURER);
            break;
        case FIELD_MODE:
            row.mode = text.left(LONGEST_TYPE);
            break;
        default:
            break;
        }
    }

    int universe_named(const QByteArray &name) const
    {
        const auto found = universes.find(QString::fromUtf8(name).trimmed());
        return found == universes.end() ? 1 : found->second + 1;
    }

    void read_dmx(const QByteArray &text)
    {
        row.unpatched = text == "Unpatched";
        if (header.layout != LAYOUT_HOOKUP) {
            read_dmx_text(text, address);
            return;
        }
        const QByteArrayList parts = text.split('.');
        // Set even if no channel is found, so that index() goes by this cell alone. "Foo.17" gives
        // channel 17 in the universe of Foo; a cell without exactly one dot gives no address.
        address.has_universe = true;
        if (const int channel = parts.size() == 2 ? whole_number(parts[1]) : 0)
            address.dmx = address_index(universe_named(parts[0]), channel);
    }

    void read_type(const QByteArray &text)
    {
        // In this layout "Spot (24)" gives the type "Spot" and 24 channels.
        const int bracket = header.layout == LAYOUT_USER_ID ? text.indexOf('(') : -1;
        row.type = bracket < 0 ? text : text.left(bracket).trimmed();
        if (bracket >= 0)
            row.channels = whole_number(text.mid(bracket + 1));
    }

    void read_placement(PatchField field, const QString &text)
    {
        const float value = parse_number_value(text);
        row.has_placement = true;
        if (is_length(field)) {
            const bool own_unit = header.layout == LAYOUT_POSITION_COLUMNS;
            // 450 at 100 units in a metre is 4.5. With position columns the cell brings its own
            // unit and the header's scale is passed over.
            read_length(field, value / (own_unit ? length_unit_factor(text.toUtf8()) : header.scale));
        } else if (field == FIELD_ROTATION_X && header.layout == LAYOUT_STAGE_POSITIONS) {
            // Half a turn away: 200 becomes 20, 30 becomes 210.
            row.rotation.setX(value >= 180 ? value - 180 : value + 180);
        } else if (field <= FIELD_ROTATION_Z) {
            row.rotation[field - FIELD_ROTATION_X] = value;
        } else if (field >= FIELD_DIRECTION_X) {
            row.direction[field - FIELD_DIRECTION_X] = value;
        }
    }

    // Drawing programs have the height in Z.
    void read_length(PatchField field, float metres)
    {
        // X 1, Y 2, Z 5 becomes (1, 5, -2) for a hookup or symbols list, (1, 5, 2) for
        // LAYOUT_USER_ID, (1, 2, -5) for stage positions and (1, 2, 5) for the others.
        const PatchLayout layout = header.layout;
        const bool drawing = layout == LAYOUT_HOOKUP || layout == LAYOUT_SYMBOLS || layout == LAYOUT_USER_ID;
        const float mirrored = 0 - metres; // never "-0"
        if (field == FIELD_X)
            row.position.setX(metres);
        else if (field == (drawing ? FIELD_Z : FIELD_Y))
            row.position.setY(metres);
        else if (drawing)
            row.position.setZ(layout == LAYOUT_USER_ID ? metres : mirrored);
        else
            row.position.setZ(layout == LAYOUT_STAGE_POSITIONS ? mirrored : metres);
    }

    const PatchHeader &header;
    const UniverseSlots &universes;
    PatchImportRow row;
    RowAddress address;
};

} // namespace

std::optional<PatchList> patch_read_list(const QStringList &lines)
{
    PatchHeader header = patch_read_header(lines);
    const std::vector<RowCells> rows = split_rows(header, lines);
    UniverseSlots universes;
    if (header.layout == LAYOUT_HOOKUP) {
        // The universe has a column of its own or is the part before the dot in the DMX column.
        // Without either the import is given up.
        int column = header.column_of(FIELD_PATCH_UNIVERSE);
        if (column < 0 && (column = header.column_of(FIELD_DMX)) < 0) {
            cmd_report("Could not find DMX patch data in CSV file.", 1);
            return {};
        }
        universes = name_universes(rows, column);
    }
    if (!header.scale)
        header.scale = scale_by_extent(header, rows);

    PatchList list = {header.layout, {}};
    RowReader reader(header, universes);
    for (const RowCells &row : rows)
        list.rows.push_back(reader.read(row));
    return list;
}
