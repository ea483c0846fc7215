// Every line of a file is checked before the first one is taken in.

#include "engine/console/exchange/csv_exchange.h"

#include "engine/foundation/files/paths.h"
#include "engine/foundation/files/text_lines.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/text/csv.h"
#include "engine/foundation/text/numbers.h"
#include "engine/foundation/text/text.h"
#include "engine/foundation/vocabulary/fixture.h"
#include "engine/personality/edit/edit.h"
#include "engine/personality/index/index_array.h"
#include "engine/personality/library/library.h"
#include "engine/show/programmer/command_line.h"

#include <strings.h>

namespace
{

constexpr int longest_import_line = 999;
constexpr size_t most_import_lines = 9999;
// Channels times steps; the times of the steps aren't counted.
constexpr int most_macro_values = 40;

constexpr char bad_channel[] = "the fixture has no such channel";
constexpr char bad_value[] = "a value is out of range";

// One record of the file, as cleaned text and as numbers. Both lists have one item per cell, so
// the same field index serves for either.
class ImportLine
{
public:
    // A field that is no number repeats the number before it, which may stand in the line before. Where
    // blanks count, an empty one is 0.
    ImportLine(const QStringList &cells, int name_field, bool blanks_count, int &last_number)
    {
        for (const QString &cell : cells)
            fields += cell.toUtf8().replace("\t", "").replace("\"", "");
        // Where blanks count, "3,Open,,255" gives the numbers 3, 3, 0 and 255. The name isn't
        // parsed, so that one like "50%" can't become the number that later fields repeat.
        for (int i = 0; i < size(); ++i) {
            if (blanks_count && fields[i].trimmed().isEmpty())
                last_number = 0;
            else if (i != name_field)
                last_number = text_to_int(fields[i], last_number);
            numbers.push_back(last_number);
        }
    }

    int size() const { return fields.size(); }
    QByteArray text(int field) const { return fields.value(field); }
    // A field that the line leaves out reads as 0, so the checks may ask for fields beyond its
    // end.
    int number(int field) const { return field < size() ? numbers[size_t(field)] : 0; }
    bool within(int field, int highest) const { return number(field) >= 0 && number(field) <= highest; }
    // From 0, while the file counts from 1. Both 0 and 1 give the first channel, and so does a
    // negative number, which the fault checks therefore have to test for themselves.
    int channel(int field) const { return std::max(number(field), 1) - 1; }

    template <typename Value> void take(int field, Value &value) const
    {
        // A field left out keeps what the new record already holds. The cast narrows without a
        // check, so limits have to be tested in the fault function beforehand.
        if (field < size())
            value = Value(number(field));
    }

private:
    QList<QByteArray> fields;
    std::vector<int> numbers;
};

// How files of ranges, palettes and macros differ.
struct ImportKind {
    int name_field;
    bool blanks_count;
    // Enough for a line that is known to be complete; field_count applies to a last line without a
    // line end.
    int fewest_fields;
    int (*field_count)(const ImportLine &); // of a whole line
    // Null when the line is acceptable, else the text for the message.
    const char *(*fault)(const ImportLine &, const Personality &);
    // Runs only after every line has passed, and may still leave a line out.
    void (*insert)(const ImportLine &, Personality *, int position);
};

// ---- Ranges ----

enum RangeField {
    R_CHANNEL,
    R_NAME,
    R_LOW,
    R_HIGH,
    R_FLAGS,
    R_ICON,
    R_LINKED_CHANNEL,
    R_LINKED_VALUE,
    R_END
};

const char *range_fault(const ImportLine &line, const Personality &personality)
{
    // This is -1 for a personality without channels, so that every range is refused.
    const int last = personality.channel_count - 1;
    const bool linked = line.number(R_FLAGS) & PERSON_RANGE_LINKED;
    // A linked range must point at a channel that exists. Without the flag the number is kept as
    // it is and only has to fit in 16 bits.
    if (line.number(R_CHANNEL) < 0 || line.channel(R_CHANNEL) > last ||
        !line.within(R_LINKED_CHANNEL, linked ? last : UINT16_MAX))
        return bad_channel;
    const bool sound = line.within(R_LOW, UINT8_MAX) && line.within(R_HIGH, UINT8_MAX) &&
                       line.within(R_FLAGS, UINT16_MAX) && line.within(R_LINKED_VALUE, UINT8_MAX);
    return sound ? nullptr : bad_value;
}

void insert_range_line(const ImportLine &line, Personality *personality, int position)
{
    if (!pers_insert_range(personality, position))
        return;
    PersonRange &range = personality->ranges[position];
    range.channel = uint16_t(line.channel(R_CHANNEL));
    headidx_set_text(range.name, line.text(R_NAME));
    range.second_name[0] = 0; // pers_insert_range copied the second name of the range before
    line.take(R_LOW, range.low);
    line.take(R_HIGH, range.high);
    line.take(R_FLAGS, range.flags);
    line.take(R_ICON, range.icon);
    line.take(R_LINKED_CHANNEL, range.linked_channel);
    line.take(R_LINKED_VALUE, range.linked_value);
}

// ---- Palettes ----

enum PaletteField { P_TYPE, P_NAME, P_COUNT, P_ICON, P_ENTRIES };

int palette_field_count(const ImportLine &line)
{
    // A count of 3 needs 4 + 2 * 3 = 10 fields. The clamp keeps a huge count from overflowing the
    // multiplication.
    return P_ENTRIES + 2 * std::clamp(line.number(P_COUNT), 0, longest_import_line);
}

const char *palette_fault(const ImportLine &line, const Personality &)
{
    // Only the values are checked, which are the second field of each pair. A channel that the
    // personality lacks is no fault; insert_palette_line deals with it.
    for (int field = P_ENTRIES + 1; field < palette_field_count(line); field += 2)
        if (!line.within(field, UINT8_MAX))
            return bad_value;
    return line.number(P_COUNT) < 0 ? bad_value : nullptr;
}

uint32_t palette_class(const char *word)
{
    // Colour isn't in the list because it is the result for any word that matches none of these,
    // whatever the case of its letters.
    for (const uint32_t options :
         {PRESET_OPTIONS_DIM, uint32_t(PRESET_OPTIONS_BEAM), uint32_t(PRESET_OPTIONS_POS)})
        if (!strcasecmp(word, csv_palette_type_word(options)))
            return options;
    return PRESET_OPTIONS_COLOUR;
}

// "26", "h1a" or "0x1a"
uint32_t palette_icon(const ImportLine &line)
{
    // The prefix is looked for in the first two characters only: 'h' stands first in "h1a" and 'x'
    // second in "0x1a", and both give 26. Without a prefix the number is decimal.
    const QByteArray text = line.text(P_ICON).toLower();
    for (int i = 0; i < std::min(text.size(), 2); ++i)
        if (text[i] == 'h' || text[i] == 'x')
            return uint32_t(strtoul(text.constData() + i + 1, nullptr, 16));
    return uint32_t(line.number(P_ICON));
}

void insert_palette_line(const ImportLine &line, Personality *personality, int position)
{
    Preset *preset = pers_new_preset(personality, position);
    if (!preset)
        return;
    // Only the class bits are replaced; the other options stay as pers_new_preset set them.
    preset->options = uint16_t((preset->options & ~PRESET_OPTIONS_CLASS) | palette_class(line.text(P_TYPE)));
    headidx_set_text(preset->name, line.text(P_NAME));
    // With more entries than the personality has channels, the preset takes only its type and name
    // from the line.
    if (line.number(P_COUNT) > personality->channel_count)
        return;
    // Go on with the returned pointer only, since the call may give back another preset pointer or
    // null.
    preset = pers_preset_set_size(personality, preset, line.number(P_COUNT));
    if (!preset)
        return;
    preset->icon = palette_icon(line);
    for (int i = 0; i < preset->count; ++i) {
        const int field = P_ENTRIES + 2 * i;
        // A channel of 0, or one beyond the personality, leaves the entry's channel as
        // pers_preset_set_size set it. The value is taken all the same.
        if (line.number(field) && line.within(field, personality->channel_count))
            preset->entries[i].channel = uint32_t(line.channel(field));
        line.take(field + 1, preset->entries[i].value);
    }
}

// ---- Macros ----

enum MacroField {
    M_NAME,
    M_CHANNEL_COUNT,
    M_CHANNELS,
    M_STEP_COUNT = M_CHANNELS + CSV_MACRO_CHANNELS,
    M_STEPS
};

bool macro_fits(const ImportLine &line)
{
    // The counts are bounded before they are multiplied, so the product can't overflow. 10
    // channels with 4 steps just fit; 10 with 5 don't.
    return line.within(M_CHANNEL_COUNT, CSV_MACRO_CHANNELS) && line.within(M_STEP_COUNT, UINT8_MAX) &&
           line.number(M_CHANNEL_COUNT) * line.number(M_STEP_COUNT) <= most_macro_values;
}

int macro_field_count(const ImportLine &line)
{
    // Each step has its time and one value per channel: 2 channels and 3 steps need 13 + 3 * 3 =
    // 22 fields. A macro that doesn't fit needs only the 13 before the steps, so its size alone
    // never makes it incomplete.
    return M_STEPS + (macro_fits(line) ? line.number(M_STEP_COUNT) * (line.number(M_CHANNEL_COUNT) + 1) : 0);
}

// A DMX value, or at the start of a step its time in tenths of a second.
int macro_cell(const ImportLine &line, int field)
{
    // The remainder is the place within the step, and 0 is the time. With 2 channels the times are
    // in fields 13, 16 and 19.
    if ((field - M_STEPS) % (line.number(M_CHANNEL_COUNT) + 1))
        return line.number(field);
    // The time is parsed again from the text because number() holds whole numbers. Both "2.5" and
    // "2,5" become 25.
    const QByteArray seconds = line.text(field).replace(',', '.');
    return truncate_to<int>(text_to_float(seconds) * 10 + 0.001); // 0.7 is a little less as a float
}

const char *macro_fault(const ImportLine &line, const Personality &personality)
{
    if (!macro_fits(line))
        return nullptr; // a macro that is too large is left out, but doesn't stop the import
    // A macro stores each channel from 0 in one byte, so channel 256 of the file is the last it
    // can reach.
    const int reachable = std::min(int(personality.channel_count), UINT8_MAX + 1);
    for (int i = 0; i < line.number(M_CHANNEL_COUNT); ++i)
        if (!reachable || !line.within(M_CHANNELS + i, reachable))
            return bad_channel;
    // The cells are stored as bytes too, which limits a step's time to 25.5 seconds.
    for (int field = M_STEPS; field < macro_field_count(line); ++field)
        if (macro_cell(line, field) < 0 || macro_cell(line, field) > UINT8_MAX)
            return bad_value;
    return nullptr;
}

void insert_macro_line(const ImportLine &line, Personality *personality, int position)
{
    if (!macro_fits(line))
        return;
    PersonMacro *macro = pers_add_macro(personality, pers_macro_at(personality, position - 1),
                                        line.number(M_STEP_COUNT), line.number(M_CHANNEL_COUNT));
    if (!macro)
        return;
    headidx_set_text(macro->name, line.text(M_NAME));
    // Channels first, then the steps: the layout that write_macros reads. The buffer has to hold
    // the counts passed to pers_add_macro, as the loops below do no bounds check.
    uint8_t *cell = macro->data;
    for (int i = 0; i < macro->channel_count; ++i)
        *cell++ = uint8_t(line.channel(M_CHANNELS + i));
    for (int field = M_STEPS; field < macro_field_count(line); ++field)
        *cell++ = uint8_t(macro_cell(line, field));
}

// ---- The file ----

QByteArray import_path()
{
    if (*cmd_line)
        return cmd_line;
    return QByteArray(head_editor_path, path_extension_dot(head_editor_path)) + ".csv";
}

int refuse_import(const QByteArray &path, const QByteArray &reason)
{
    cmd_messagef2(1, "Nothing imported from %s: %s", path.constData(), reason.constData());
    // Always 0, so that import_csv can return the call directly.
    return 0;
}

int import_csv(Personality *personality, int position, const ImportKind &kind)
{
    if (!personality)
        return 0;
    const QByteArray path = import_path();
    const TextLines file = text_lines_read(path, longest_import_line);
    if (file.fault)
        return refuse_import(path, file.fault);
    if (file.lines.size() > most_import_lines)
        return refuse_import(path, "it has too many lines");

    const QByteArrayList text(file.lines.begin(), file.lines.end());
    const std::vector<CsvRecord> records = csv_read(text_decode(text.join('\n')));
    std::vector<ImportLine> lines;
    // Declared outside the loop because a number can carry over from one line to the next.
    int last_number = 0;
    for (const CsvRecord &record : records) {
        // A record of empty cells is passed over without touching last_number.
        if (record.cells.join("").isEmpty())
            continue;
        const ImportLine &line =
            lines.emplace_back(record.cells, kind.name_field, kind.blanks_count, last_number);
        // People leave the last fields out; a line that also lacks its end was cut.
        const bool may_be_cut = &record == &records.back() && !file.last_line_ended;
        // A range line that has its line end may stop after the high value, with 4 fields; a last
        // line without one needs all 8.
        const bool whole = line.size() >= (may_be_cut ? kind.field_count(line) : kind.fewest_fields);
        if (const char *fault = whole ? kind.fault(line, *personality) : "it is incomplete") {
            const QByteArray reason = "line " + QByteArray::number(record.line) + ": " + fault;
            host_log_debug("Could not read %s: %s", path.constData(), reason.constData());
            return refuse_import(path, reason);
        }
    }
    // Nothing in the personality has changed up to here. Each line gets the position after the
    // last, which keeps the order of the file.
    for (const ImportLine &line : lines)
        kind.insert(line, personality, position++);
    return 1;
}

} // namespace

int pers_ranges_import(Personality *personality, int first_position)
{
    const auto field_count = [](const ImportLine &) { return int(R_END); };
    if (!import_csv(personality, first_position,
                    {R_NAME, true, R_FLAGS, field_count, range_fault, insert_range_line}))
        return 0;
    // The ranges of a channel have to follow one another, wherever the new ones were put.
    std::stable_sort(personality->ranges, personality->ranges + personality->range_count,
                     [](const PersonRange &a, const PersonRange &b) { return a.channel < b.channel; });
    // Sorting moved the ranges, so the index has to be built again afterwards. The stable sort
    // keeps the order of ranges within a channel.
    return pers_index_ranges(personality);
}

int pers_palettes_import(Personality *personality, int first_position)
{
    return import_csv(personality, first_position,
                      {P_NAME, false, P_ICON, palette_field_count, palette_fault, insert_palette_line});
}

int pers_macros_import(Personality *personality, int first_position)
{
    return import_csv(personality, first_position,
                      {M_NAME, false, M_STEPS, macro_field_count, macro_fault, insert_macro_line});
}
