// The library reports: one line for each fixture of the head index, in five tables for a spreadsheet.

#include "engine/personality/edit/check.h"

#include "engine/foundation/vocabulary/attributes.h"
#include "engine/foundation/vocabulary/fixture.h"
#include "engine/personality/edit/error_names.h"
#include "engine/personality/index/index.h"
#include "engine/personality/library/attributes.h"
#include "engine/personality/library/library.h"
#include "engine/show/heads/queries.h"
#include "engine/show/heads/ranges.h"
#include "engine/show/settings/data_dir.h"

#include <QHash>
#include <algorithm>
#include <cstring>

namespace
{

// A comma in a name would move the columns behind it.
QByteArray cell(const char *text)
{
    return QByteArray(text).replace(',', ' ');
}

// Starts a line with the columns that the reports share and leaves it open behind a comma. The
// temporary cells live until fprintf returns, so their constData() stays valid for the call.
void write_names(FILE *file, const Personality &p)
{
    fprintf(file, "%s,%s,%s,%i,", cell(p.manufacturer).constData(), cell(p.short_name).constData(),
            cell(p.mode).constData(), p.channel_count);
}

bool has_attribute(const Personality &p, int attribute)
{
    return p.attribute_channels[attribute] != PERSON_NO_CHANNEL;
}

// Pan alone isn't enough: the fixture also needs cyan or the first colour attribute.
bool is_mover(const Personality &p)
{
    return has_attribute(p, ATTRIB_PAN) && (has_attribute(p, ATTRIB_CYAN) || has_attribute(p, ATTRIB_COL1));
}

// The first table entry with the shape gives the name, and a shape that isn't in the table gives
// an empty cell.
const char *shape_text(const Personality &p)
{
    if (p.body.shape == SHAPE_NONE)
        return is_mover(p) ? "None (Mover)" : "None";
    for (const FixtureTypeName &type : fixture_type_names)
        if (type.shape == p.body.shape)
            return type.name;
    return "";
}

// "Dup (4-8)": the cells of each part. A single part has to be split when its attributes come in different
// numbers.
QByteArray duplicate_text(const Personality &p)
{
    const int parts = std::min(pers_part_count(&p), PERSON_PARTS);
    QByteArray text = "Dup";
    if (parts > 1) {
        for (int i = 0; i < parts; ++i)
            text += (i ? "-" : " (") + QByteArray::number(p.parts[i].element_count);
        return text + ")";
    }
    // Attributes that occur once or not at all don't matter here. Counts of 4, 1 and 4 give "Dup",
    // while 4 and 8 give "Dup (Needs FNs)".
    int repeated = 0;
    for (int attribute = 0; attribute < ATTRIB_RESERVED; ++attribute) {
        const int count = p.parts[0].attribute_counts[attribute];
        if (count <= 1)
            continue;
        if (repeated && count != repeated)
            return text + " (Needs FNs)";
        repeated = count;
    }
    return text;
}

// The options are tried in this order and the first one set gives the text. The "-E" is added even
// when none is set, which leaves "-E" alone.
QByteArray repeat_text(const Personality &p)
{
    QByteArray text;
    if (p.options & HEAD_OPTIONS_REPEAT)
        text = "Repeat";
    else if (p.options & HEAD_OPTIONS_BEFORE)
        text = "Before";
    else if (p.options & HEAD_OPTIONS_AFTER)
        text = "After";
    else if (p.options & HEAD_OPTIONS_MULTI)
        text = "Multi";
    else if (p.options & HEAD_OPTIONS_DUP)
        text = duplicate_text(p);
    return p.options2 & HEAD_OPTIONS2_HAD_EXTRA ? text + "-E" : text;
}

// ---- person_errors.csv ---------------------------------------------------------------------------------

void write_errors_header(FILE *file)
{
    fprintf(file, "Man,Name,Mode,Num Chans,Shape,Rep Type,Extra Heads,Extra Chans,Num Ranges,Num Palettes,"
                  "Num Macros,Num Icons,Col Mode,CIE Range,Num Emitters,Errors,");
    // The titles run from the highest bit down, and write_errors_row has to use the same order to
    // keep its cells below them.
    for (int bit = PERSON_ERROR_COUNT - 1; bit >= 0; --bit)
        fprintf(file, "%s,", person_error_names[bit].column);
    fputc('\n', file);
}

void write_errors_row(FILE *file, const Personality &p)
{
    const int icons =
        std::count_if(p.ranges, p.ranges + p.range_count, [](const auto &range) { return range.icon; });
    // Emitters without a luminosity are left out, so this can be lower than emitter_count.
    const int emitters = std::count_if(p.emitters, p.emitters + p.emitter_count,
                                       [](const auto &emitter) { return emitter.luminosity > 0; });
    write_names(file, p);
    fprintf(file, "%s,%s,%i,%i,%i,%i,%i,%i,", shape_text(p), repeat_text(p).constData(), p.element_count,
            p.element_channels, p.range_count, p.preset_count, p.macro_count, icons);
    fprintf(file, "%s,%s,%i,%s,", pers_colour_mix_text(&p), pers_cie_range_text(&p), emitters,
            p.error_bits ? "ERRORS" : "");
    for (int bit = PERSON_ERROR_COUNT - 1; bit >= 0; --bit)
        fprintf(file, "%s,", p.error_bits & 1u << bit ? person_error_names[bit].column : "");

    // Builds the file stem that the names call for, such as "A_B", or "A_B_C" with a mode. It is
    // compared with the real stem before cell() changes any commas, so a comma alone is no
    // mismatch.
    QByteArray stem = QByteArray(p.manufacturer) + "_" + p.short_name;
    if (*p.mode)
        stem += QByteArray("_") + p.mode;
    fprintf(file, "%s,%s,%s,\n", cell(stem).constData(), cell(p.file_stem).constData(),
            stem == p.file_stem ? "" : "Mismatch");
}

// ---- multi.csv -----------------------------------------------------------------------------------------

void write_multi_row(FILE *file, const Personality &p)
{
    // Fixtures without either option get no line at all, so this table has fewer rows than the
    // summary.
    if (!(p.options & (HEAD_OPTIONS_BEFORE | HEAD_OPTIONS_AFTER)))
        return;
    write_names(file, p);
    fprintf(file, "%s,%i,%i,%s,%s,%s\n", repeat_text(p).constData(), p.element_count, p.element_channels,
            cell(p.element_manufacturer).constData(), cell(p.element_short_name).constData(),
            cell(p.element_mode).constData());
}

// ---- summary.csv ---------------------------------------------------------------------------------------

void write_summary_header(FILE *file)
{
    fprintf(file,
            "Man,Name,Mode,Num chans,Mover,Phys data,Power pos,Controls Pos,ESTA id,RDM fix id, RDM person,"
            "Pan Invert,Tilt Invert,Col Mix,XY Range\n");
}

void write_summary_row(FILE *file, const Personality &p)
{
    write_names(file, p);
    // The first two cells are 1 or 0; one head dimension other than 0 is enough for the physical
    // data to count as present.
    fprintf(file, "%i,%i,%i,%i,%i,%i,%i,", is_mover(p),
            p.body.head_width || p.body.head_depth || p.body.head_height,
            int(p.body.sockets[PERSON_SOCKET_POWER_PLACE]), int(p.body.sockets[PERSON_SOCKET_CONTROLS_PLACE]),
            p.esta_id, p.rdm_model, p.rdm_personality);
    fprintf(file, "%s,%s,%s,%s\n", p.options2 & HEAD_OPTIONS2_INV_PAN ? "PInv" : "",
            p.options2 & HEAD_OPTIONS2_INV_TILT ? "TInv" : "", pers_colour_mix_text(&p),
            pers_cie_range_text(&p));
}

// ---- functions.csv -------------------------------------------------------------------------------------

constexpr int function_columns = 5;

void write_functions_header(FILE *file)
{
    fprintf(file, "Man,Name,Mode,Num chans,Num Fns,Fn1,Fn2,Fn3,Fn4,Fn5,");
    // One column for each channel number, which write_functions_row fills from the left.
    for (int channel = 1; channel <= 512; ++channel)
        fprintf(file, "%i,", channel);
    fputc('\n', file);
}

// Parts are stored from 0 but numbered from 1 here, so a stored 2 gives 3. The 0 is kept for
// channels that belong to no element.
int part_of(const PersonChannel &channel)
{
    return channel.element ? int(channel.type2 >> PERSON_PART_SHIFT & PERSON_PART_MASK) + 1 : 0;
}

bool part_has_attribute(const Personality &p, int part, uint32_t attribute)
{
    return std::any_of(p.channels, p.channels + p.channel_count, [=](const PersonChannel &channel) {
        // Channels flagged CHAN_16LO are skipped, so one of them alone doesn't give the part its
        // letter.
        return channel.attribute == attribute && part_of(channel) == part && !(channel.type & CHAN_16LO);
    });
}

// Writes one cell without its comma: the part's name if it has one, its span, a letter for each
// attribute found, and the type. A span of 4 with intensity, cyan, magenta and yellow gives "4
// IRGB" before the type. `part` counts from 1.
void write_part(FILE *file, const Personality &p, int part)
{
    static constexpr struct {
        int attribute;
        char letter;
    } letters[] = {{ATTRIB_INTENSITY, 'I'}, {ATTRIB_SHUT, 'S'},   {ATTRIB_CYAN, 'R'},
                   {ATTRIB_MAGENTA, 'G'},   {ATTRIB_YELLOW, 'B'}, {ATTRIB_WHITE, 'W'}};
    const PersonPart &row = p.parts[part - 1];
    if (*row.name)
        fprintf(file, "%s ", cell(row.name).constData());
    fprintf(file, "%i ", pers_element_span(&p, part));
    for (const auto &entry : letters)
        if (part_has_attribute(p, part, entry.attribute))
            fputc(entry.letter, file);
    fprintf(file, " (%s)", pers_part_type_name(row.type));
}

void write_functions_row(FILE *file, const Personality &p)
{
    const int parts = pers_part_count(&p);
    write_names(file, p);
    fprintf(file, "%i,", parts);
    // The five columns are written even for fewer parts, to keep the channels behind them in
    // place. Parts from the sixth on show up only in the count before.
    for (int part = 1; part <= function_columns; ++part) {
        if (part <= parts)
            write_part(file, p, part);
        fputc(',', file);
    }
    for (int i = 0; i < p.channel_count; ++i) {
        const PersonChannel &channel = p.channels[i];
        // Channel i lands in the column titled i + 1. The brackets hold part, element and
        // attribute, so element 2 of part 1 starts with "1.2" and a channel without an element
        // with "0.0".
        fprintf(file, "%s (%i.%i %s),", cell(channel.name).constData(), part_of(channel), channel.element,
                attr_short_name(channel.attribute));
    }
    fputc('\n', file);
}

// ---- attributes.csv ------------------------------------------------------------------------------------

void write_attributes_header(FILE *file)
{
    fprintf(file, "Man,Name,Mode,Num chans,attrib,name\n");
}

// Writes a line for each channel it keeps, so a fixture can take many lines or none.
void write_attributes_rows(FILE *file, const Personality &p)
{
    for (int i = 0; i < p.channel_count; ++i) {
        const PersonChannel &channel = p.channels[i];
        // Elements after the first are left out, as are channels flagged CHAN_16LO; channels
        // without an element have 0 and stay in.
        if (channel.type & CHAN_16LO || channel.element > 1)
            continue;
        write_names(file, p);
        fprintf(file, "%s,%s\n", attr_short_name(channel.attribute), cell(channel.name).constData());
    }
}

// ---- All of them ---------------------------------------------------------------------------------------

struct Report {
    const char *name;
    // Null for a table without a title line.
    void (*header)(FILE *);
    void (*rows)(FILE *, const Personality &);
    // Stays null until the file is open, which tells the closing loop what it has to close.
    FILE *file;
};

// Makes a fixture of the index the one in the head editor, so that only one is loaded at a time.
Personality *load_next(const HeadIndexEntry &entry)
{
    // A personality that is still in use stays loaded, and just the editor's pointer to it is
    // dropped.
    if (head_editor_person && !head_editor_person->use_count)
        pers_unload(head_editor_person, false);
    head_editor_person = nullptr;
    // The path stays in head_editor_path, where pers_library_reports needs it to save the same
    // fixture.
    pers_hed_path(entry.file_stem, head_editor_path, sizeof head_editor_path);
    head_editor_flags = 0;
    head_editor_person = pers_load_file(head_editor_path);
    return head_editor_person;
}

} // namespace

// Writes all five tables in one pass over the head index, loading each fixture once. It takes over
// the head editor: what was there is replaced, and the result of the last load is left in it.
void pers_library_reports()
{
    Report reports[] = {
        {"heads/person_errors.csv", write_errors_header, write_errors_row, nullptr},
        {"heads/multi.csv", nullptr, write_multi_row, nullptr},
        {"heads/summary.csv", write_summary_header, write_summary_row, nullptr},
        {"heads/functions.csv", write_functions_header, write_functions_row, nullptr},
        {"heads/attributes.csv", write_attributes_header, write_attributes_rows, nullptr},
    };
    bool opened = true;
    // Once one file fails to open, the `&&` keeps the others from being opened, and neither titles
    // nor rows are written. Files opened before that are already emptied by then.
    for (Report &report : reports)
        opened = opened && (report.file = fopen(datadir_show_file(report.name).toUtf8(), "w"));
    for (Report &report : reports)
        if (opened && report.header)
            report.header(report.file);

    for (int i = 0; opened && i < head_index_count; ++i) {
        Personality *p = load_next(head_index[i]);
        // A fixture that can't be loaded is missing from every table, and the run goes on with the
        // next.
        if (!p)
            continue;
        // The reports can change the library here: a fixture with this flag that has extra heads
        // neither before nor after is written back to the file it came from.
        if (p->options2 & HEAD_OPTIONS2_HAD_EXTRA &&
            !(p->options & (HEAD_OPTIONS_BEFORE | HEAD_OPTIONS_AFTER)))
            pers_save_file(head_editor_path, p);
        // Has to come before the rows, because write_errors_row prints from error_bits.
        pers_check(p);
        for (Report &report : reports)
            report.rows(report.file, *p);
    }
    // Runs after a failed opening too, so that the files opened until then get closed.
    for (Report &report : reports)
        if (report.file)
            fclose(report.file);
}

// Counts index entries by fixture, where manufacturer, name and mode are compared without regard
// to case. A fixture's entries count as long as they have the mode of its first one.
int headidx_fixture_count()
{
    // By manufacturer and name: the mode seen so far, until a second one ends the counting.
    QHash<QByteArray, QByteArray> modes;
    int count = 0;
    for (int i = 0; i < head_index_count; ++i) {
        const HeadIndexEntry &entry = head_index[i];
        // The line break keeps the two names apart, so that "ab" with "c" and "a" with "bc" give
        // different keys.
        const QByteArray fixture = (QByteArray(entry.manufacturer) + '\n' + entry.name).toLower();
        const QByteArray mode = QByteArray(entry.mode).toLower();
        const auto seen = modes.find(fixture);
        if (seen == modes.end())
            modes.insert(fixture, mode);
        else if (*seen != mode)
            *seen = "\n";
        // For one fixture with the modes A, A, B and A this adds 2: B replaces the stored mode by
        // a line break, which the last A no longer matches.
        if (modes.value(fixture) == mode)
            ++count;
    }
    return count;
}
