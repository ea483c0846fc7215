/*
 * Turns the text of a patch list into import rows with console addresses, metres and the console's
 * axes. patch_read_list() leads: the table is split, blank rows go and bad ones get a fault, lost
 * zeros come back into channels, universe names get slots, and the unit is settled. Only then does
 * RowReader go through the cells of each row, since it needs the slots and the scale ready. A row
 * with a fault stays in the list without cells, so the caller can report it. For a hookup list the
 * names also go into uni_names.
 */
#include "engine/console/import/csv_rows.h"

#include <cmath>
#include <map>
#include <set>

#include "engine/colour/gels.h"
#include "engine/console/import/text_file.h"
#include "engine/display/units.h"
#include "engine/foundation/text/csv.h"
#include "engine/foundation/text/text.h"
#include "engine/show/heads/address_text.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/settings/universes.h"

namespace
{

constexpr int NAMED_UNIVERSES = 400;
constexpr int LONGEST_TYPE = 159, LONGEST_MANUFACTURER = 15;
static_assert(NAMED_UNIVERSES <= MAX_UNIVERSES);

// The number counts the rows below the header, blank ones included, so that messages point at the
// right row of the list.
struct RowCells {
    int number;
    const char *fault;
    QStringList cells; // no more than the header has, and none when the row has a fault
};
using UniverseSlots = std::map<QString, int>; // from 0

bool is_length(PatchField field)
{
    return field >= FIELD_X && field <= FIELD_Z;
}

// Relies on the order of PatchField. The last test has no upper end, so a field added behind
// FIELD_DIRECTION_Z counts as placement too.
bool is_placement(PatchField field)
{
    return (field >= FIELD_X && field <= FIELD_ROTATION_Z) || field == FIELD_PAN || field == FIELD_TILT ||
           field >= FIELD_DIRECTION_X;
}

// ---- Rows that can be used ----

bool is_finite_number(const QString &cell)
{
    constexpr float beyond_any_stage = 1e9f;
    // The text is tested as well as the value, because "1.#INF" and "-1.#IND" begin with an
    // ordinary number. A value that is NaN fails the comparison below in itself.
    static const QRegularExpression no_number(R"(^[+-]?(1\.#)?(inf|nan|ind))",
                                              QRegularExpression::CaseInsensitiveOption);
    return std::abs(parse_number_value(cell)) < beyond_any_stage && !cell.contains(no_number);
}

// Null for a sound row.
const char *fault_of_row(const PatchHeader &header, const QStringList &cells)
{
    if (import_line_is_binary(cells.join(' ')))
        return "not text";
    for (int i = 0; i < cells.size(); ++i)
        if (is_placement(header.columns[size_t(i)]) && !is_finite_number(cells[i]))
            return "number out of range";
    return nullptr;
}

std::vector<RowCells> usable_rows(const PatchTable &table)
{
    std::vector<RowCells> rows;
    for (size_t i = 0; i < table.rows.size(); ++i) {
        // Cells beyond the last column of the header are dropped first: a row with text only out
        // there counts as blank and is left out.
        const QStringList cells = table.rows[i].cells.mid(0, int(table.header.columns.size()));
        const char *fault = fault_of_row(table.header, cells);
        if (!cells.join("").isEmpty())
            rows.push_back({int(i) + 1, fault, fault ? QStringList() : cells});
    }
    return rows;
}

// A spreadsheet takes "1.100" for a number and writes "1.1". It has done so where some channels have zeros in
// front, as in "1.001", and none has one behind.
void restore_channels(std::vector<RowCells> &rows, int column)
{
    constexpr int digits = 3;
    static const QRegularExpression address(R"(^\d+\.(\d{1,3})$)");
    // A list with "1.001" and "1.1" has lost its zeros, and "1.1" becomes "1.100". One "1.010"
    // shows that zeros survived, and nothing is changed. Without a DMX column the index is -1,
    // value() gives an empty text, and again nothing changes.
    bool had_zeros = false, lost_zeros = true;
    for (const RowCells &row : rows) {
        const QString channel = address.match(row.cells.value(column)).captured(1);
        had_zeros |= channel.size() == digits && channel.startsWith('0');
        lost_zeros &= !channel.endsWith('0');
    }
    for (RowCells &row : rows) {
        const QString channel = address.match(row.cells.value(column)).captured(1);
        if (had_zeros && lost_zeros && !channel.isEmpty())
            row.cells[column] += QString(digits - channel.size(), '0');
    }
}

// ---- Named universes ----

int slot_of_letters(const QString &name)
{
    // Letters count as digits of base 26, small or capital: "C" gives 2, and "BC" gives 1 * 26 + 2
    // = 28. Names longer than two characters give -1 and wait for the pass that takes the first
    // free slot.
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

// "A.17" is channel 17 of the universe called "A".
struct NamedAddress {
    QString universe; // empty = none
    QByteArray channel;
};

NamedAddress split_named_address(const QString &text)
{
    // The last sign divides, so "Stage.A/17" gives "Stage.A" and "17". Without a sign the -1 makes
    // the universe empty and the channel the whole text.
    const int sign = std::max(
        {text.lastIndexOf('.'), text.lastIndexOf(':'), text.lastIndexOf('/'), text.lastIndexOf('\\')});
    return {text.left(std::max(sign, 0)).trimmed(), text.mid(sign + 1).toUtf8()};
}

UniverseSlots name_universes(const PatchHeader &header, const std::vector<RowCells> &rows)
{
    // A set gives each name once and in sorted order, so the slots don't depend on the order of
    // the rows.
    std::set<QString> names;
    for (const RowCells &row : rows) {
        for (const PatchField field : {FIELD_PATCH_UNIVERSE, FIELD_UNIVERSE})
            names.insert(row.cells.value(header.column_of(field)));
        names.insert(split_named_address(row.cells.value(header.column_of(FIELD_DMX))).universe);
    }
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
    // Numbers come first, so that "3" gets slot 2 before a letter can take it. Other text reads as
    // 0 and gives -1.
    give_slots([](const QString &name) { return int(name.toUShort()) - 1; });
    give_slots(slot_of_letters);
    // What is left takes the first free slot: with "1" and "A" in a list, "1" holds slot 0, so "A"
    // ends in slot 1. When all are taken this gives 400, which is out of range, and the name gets
    // no slot.
    give_slots(
        [&](const QString &) { return int(std::find(taken.begin(), taken.end(), false) - taken.begin()); });
    return named;
}

float scale_by_extent(const PatchHeader &header, const std::vector<RowCells> &rows)
{
    // The farthest coordinate of the whole list decides for all rows: 12.5 is taken as metres, 850
    // as centimetres and 4500 as millimetres, which makes 4.5 metres.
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

// "#12", and "2,500" as spreadsheets may write 2500.
uint32_t listed_head_number(QString text)
{
    static const QRegularExpression thousands(R"(^#?\d{1,3}(,\d{3})+$)");
    // Only groups of three digits count as thousands: "#2,500" gives 2500, while "12,5" keeps its
    // comma.
    if (thousands.match(text).hasMatch())
        text.remove(',');
    return uint32_t(whole_number(text.mid(text.startsWith('#')).toUtf8()));
}

bool switch_is_on(const QByteArray &text)
{
    return whole_number(text) || text.toLower() == "yes";
}

// Gathers the address cells of one row, which may come in any order of columns. A default value
// means that nothing was written, an empty optional that the text was not understood; one such
// cell makes the whole address invalid.
struct RowAddress {
    std::optional<WrittenAddress> dmx = WrittenAddress(), patch = WrittenAddress();
    std::optional<int> universe = 0; // of the column; 0 = none

    int index() const
    {
        if (!dmx || !patch || !universe)
            return ADDRESS_INVALID;
        const WrittenAddress &written = dmx->universe || !patch->channel ? *dmx : *patch;
        if (!written.channel && !written.universe.value_or(0)) // "0.0" too
            return 0;
        // A channel up to the size of a universe takes the universe of the column, or 1. A larger
        // one is an index over all universes and must agree with the column: with 512 channels
        // each, 513 beside universe 2 is accepted, beside universe 3 it is invalid.
        if (written.universe || !*universe || written.channel <= CHANNELS_IN_UNIVERSE)
            return written.index(std::max(*universe, 1));
        // Some lists have channel indices, and the universe beside them.
        return address_universe(written.channel) == *universe ? written.index() : ADDRESS_INVALID;
    }
};

// An empty cell, and one with a mere dash, say that there is none.
bool is_written(const QByteArray &text)
{
    return std::any_of(text.begin(), text.end(), [](char c) { return isalnum(uint8_t(c)); });
}

// Reads one row after another into the same two members. Header and slots are held by reference,
// so they must outlive the reader, and header.scale must not be 0 by the time read() divides by
// it.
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
        row.fault = cells.fault;
        for (int i = 0; i < cells.cells.size(); ++i) {
            const PatchField field = header.columns[size_t(i)];
            if (is_placement(field))
                read_placement(field, cells.cells[i]);
            else if (field)
                read_field(field, cells.cells[i].toUtf8());
        }
        row.address = address.index();
        // The last channel must exist as well: a head of 4 channels at 510 needs 513. An unknown
        // count of 0 is taken as 1, and 64 bits keep a huge count from overflowing.
        if (row.address > 0 && !chan_valid(int64_t(row.address) + std::max(row.channels, 1) - 1))
            row.address = ADDRESS_INVALID;
        // A type of one or two letters, such as "D", becomes the generic dimmer when the row has a
        // single channel.
        if (row.channels == 1 && !row.type.isEmpty() && row.type.size() < 3)
            row.type = "Generic_Dimmer";
        return row;
    }

private:
    void read_field(PatchField field, const QByteArray &text)
    {
        switch (field) {
        case FIELD_HEAD_NUMBER:
            row.head_number = listed_head_number(QString::fromUtf8(text));
            break;
        case FIELD_HEAD_NAME:
            qstr_to_cbuf(text == "-" ? QString() : QString::fromUtf8(text), row.name, sizeof row.name);
            break;
        case FIELD_DMX:
            read_address(text, address.dmx);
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
            read_address(text, address.patch);
            break;
        case FIELD_PATCH_UNIVERSE:
        case FIELD_UNIVERSE:
            if (is_written(text))
                address.universe = header.layout == LAYOUT_HOOKUP ? universe_named(QString::fromUtf8(text))
                                                                  : read_listed_universe(text);
            note_address(text);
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

    void note_address(const QByteArray &text)
    {
        // Joined in the order of the columns, understood or not, since messages quote it: "2" and
        // "17" give "2 17".
        row.address_text += (row.address_text.isEmpty() ? "" : " ") + text;
    }

    int universe_named(const QString &name) const
    {
        const auto found = universes.find(name);
        return found == universes.end() ? 1 : found->second + 1;
    }

    void read_address(const QByteArray &text, std::optional<WrittenAddress> &written)
    {
        note_address(text);
        row.unpatched |= text == "Unpatched";
        if (row.unpatched || !is_written(text))
            return;
        const NamedAddress named = split_named_address(QString::fromUtf8(text));
        // With "A" in slot 0, "A.17" of a hookup list gives channel 17 in universe 1. In other
        // layouts the whole text goes to read_listed_address().
        const bool has_name = header.layout == LAYOUT_HOOKUP && !named.universe.isEmpty();
        written = read_listed_address(has_name ? named.channel : text);
        if (written && has_name)
            written->universe = universe_named(named.universe);
    }

    void read_type(const QByteArray &text)
    {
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
            read_length(field, value / (own_unit ? length_unit_factor(text.toUtf8()) : header.scale));
        } else if (field == FIELD_ROTATION_X && header.layout == LAYOUT_STAGE_POSITIONS) {
            // Half a turn, which keeps angles between 0 and 360 in that range: 90 becomes 270, and
            // 200 becomes 20.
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
        // A point (2, 3, 5) becomes (2, 5, -3) for hookup and symbol lists, (2, 5, 3) with
        // LAYOUT_USER_ID, (2, 3, -5) with LAYOUT_STAGE_POSITIONS, and stays as it is otherwise.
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

std::optional<PatchList> patch_read_list(const QString &text)
{
    std::optional<PatchTable> table = patch_read_table(text);
    if (!table) {
        cmd_report("No line of this file names the columns of a patch list", 1);
        return {};
    }
    PatchHeader &header = table->header;
    std::vector<RowCells> rows = usable_rows(*table);
    // Must come before anything reads an address: "1.1" would otherwise be channel 1 instead of
    // 100.
    restore_channels(rows, header.column_of(FIELD_DMX));
    UniverseSlots universes;
    if (header.layout == LAYOUT_HOOKUP) {
        const auto has = [&header](PatchField field) { return header.column_of(field) >= 0; };
        // Tested before name_universes(), so that a list without addresses leaves uni_names alone.
        if (!has(FIELD_DMX) && !has(FIELD_PATCH_UNIVERSE)) {
            cmd_report("Could not find DMX patch data in CSV file.", 1);
            return {};
        }
        universes = name_universes(header, rows);
    }
    if (!header.scale)
        header.scale = scale_by_extent(header, rows);

    PatchList list = {header.layout, {}};
    RowReader reader(header, universes);
    for (const RowCells &row : rows)
        list.rows.push_back(reader.read(row));
    return list;
}
