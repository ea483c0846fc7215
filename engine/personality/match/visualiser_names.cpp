/*
 * Turns the fixture names of two visualisers into file stems of the library. Index entries that
 * carry a visualiser's own name are preferred, with a dimmer, the rows of `wygheads` or the
 * general name match to fall back on. The rows are read when a match first needs them and dropped
 * when their file is made anew. The checks run the same matchers over a whole table while
 * `headmap_report_file` points to a report.
 */
#include "engine/personality/match/visualiser_names.h"

#include "engine/foundation/files/replace_file.h"
#include "engine/foundation/files/text_lines.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/text/numbers.h"
#include "engine/personality/index/index_array.h"
#include "engine/personality/library/library.h"
#include "engine/personality/match/csv_row.h"
#include "engine/show/programmer/command_line.h"

#include <strings.h>

std::vector<WygHead> wygheads;

namespace
{

constexpr char wyg_table_name[] = "wygheads.csv";

int give_stem(char *out, const char *stem)
{
    headidx_set_text(out, HEADMAP_STEM_SIZE, stem);
    return *out != 0;
}

int give_dimmer(char *out)
{
    return give_stem(out, "Generic_Dimmer");
}

// The first fitting entry in index order wins. Entries without a stem are skipped, since an empty
// `out` means no match, and `out` is emptied when nothing fits.
template <typename Test> int give_first_entry(char *out, Test test)
{
    for (const HeadIndexEntry &entry : headidx_entries())
        if (*entry.file_stem && test(entry))
            return give_stem(out, entry.file_stem);
    return give_stem(out, "");
}

bool count_fits(const HeadIndexEntry &entry, int channels)
{
    return !channels || entry.channel_count == channels;
}

// What follows a '#' tells the variants of one type apart.
QByteArray wyg_type(const char *name)
{
    // "Spot#2" gives "Spot", and a name without '#' is kept whole.
    return QByteArray(name, int(strcspn(name, "#")));
}

// Has `match` try every line of a table while the matcher's decisions go into a report.
template <typename Match>
int check_table(const char *table, const char *report_name, const char *done, Match match)
{
    const TextLines file = text_lines_read(headidx_folder_file(table));
    // A table that couldn't be opened counts as success, while one that was opened but not read
    // gives 0.
    if (!file)
        return !file.opened;
    ReplaceFile report(headidx_folder_file(report_name));
    if (!report.stream())
        return 0;
    headmap_report_file = report.stream();
    for (const QByteArray &line : file.lines)
        match(CsvRow(line));
    // The report ends with this function, so the shared pointer has to be cleared on the way out,
    // or later matches would write to a stream that is gone.
    headmap_report_file = nullptr;
    if (!report.finish())
        return 0;
    cmd_report(done, 0);
    return 1;
}

} // namespace

// ---- Matching ----

int headmap_match_wyg(char *out, const char *name, int channels)
{
    const QByteArray type = wyg_type(name);
    // Compares the whole name with its '#' part. An entry for a generic dimmer is accepted
    // whatever its channel count.
    const auto same_name = [&](const HeadIndexEntry &entry) {
        return *entry.wyg_name && !strcasecmp(entry.wyg_name, name) &&
               (count_fits(entry, channels) || pers_is_generic_dimmer_stem(entry.file_stem));
    };
    const auto same_type = [&](const HeadIndexEntry &entry) {
        return *entry.wyg_name && count_fits(entry, channels) && !strcasecmp(wyg_type(entry.wyg_name), type);
    };
    // Two passes over the index, so that the exact name wins even if another variant stands before
    // it. "Spot#1" takes an entry "Spot#2" only if no "Spot#1" fits.
    if (give_first_entry(out, same_name) || give_first_entry(out, same_type))
        return 1;
    if (!strcasecmp(name, "Dimmer"))
        return give_dimmer(out);
    // If the table is missing or has no lines, it stays empty and the next call that gets here
    // tries to read it again.
    if (wygheads.empty())
        wygheads_load();
    // The first row of this type decides, even if its names then lead to no fixture.
    for (const WygHead &row : wygheads)
        if (!strcasecmp(row.wyg_name, type))
            return headmap_match(out, row.manufacturer, row.name, "", channels) != nullptr;
    return 0;
}

int headmap_match_or_generic(char *out, const char *manufacturer, const char *name, int channels)
{
    // Without a manufacturer the general match is left out, and the name is taken as one of WYG's.
    return (*manufacturer && headmap_match(out, manufacturer, name, "", channels)) ||
           headmap_match_wyg(out, name, channels);
}

int headmap_match_capture(char *out, const char *manufacturer, const char *name, const char *mode,
                          int channels)
{
    const auto same_names = [&](const HeadIndexEntry &entry) {
        return *entry.capture_name && !strcasecmp(entry.capture_name, name) &&
               !strcasecmp(entry.capture_manufacturer, manufacturer) && count_fits(entry, channels);
    };
    if (give_first_entry(out, same_names))
        return 1;
    // One channel gives the dimmer without asking the general match. A count of 0 means any, so it
    // goes to the general match.
    return channels == 1 ? give_dimmer(out)
                         : headmap_match(out, manufacturer, name, mode, channels) != nullptr;
}

int headidx_find_by_label(char *out, const char *label, int channels)
{
    // The entry's names are joined, instead of the label being split, because both parts may
    // contain spaces. "Spot 300" by "Acme" fits the label "Spot 300 Acme".
    const auto same_label = [&](const HeadIndexEntry &entry) {
        return *entry.capture_name && count_fits(entry, channels) &&
               !strcasecmp(QByteArray(entry.capture_name) + ' ' + entry.capture_manufacturer, label);
    };
    return give_first_entry(out, same_label) || (channels == 1 && give_dimmer(out));
}

// ---- WYG's table ----

void wygheads_free()
{
    wygheads = {};
}

int wygheads_load()
{
    wygheads_free();
    const TextLines file = text_lines_read(headidx_folder_file(wyg_table_name));
    for (const QByteArray &line : file.lines) {
        WygHead &row = wygheads.emplace_back();
        CsvRow(line) >> row.manufacturer >> row.name >> row.wyg_name;
    }
    return int(wygheads.size());
}

int headidx_make_wygheads()
{
    const TextLines source = text_lines_read(headidx_folder_file("FixtureTypeNamesFull.txt"));
    if (!source) {
        cmd_report("Could not open input file FixtureTypeNamesFull.txt", 1);
        return 0;
    }
    ReplaceFile table(headidx_folder_file(wyg_table_name));
    QByteArray previous;
    for (size_t i = 1; table.stream() && i < source.lines.size(); ++i) { // behind the heading
        char manufacturer[160], name[160], wyg_name[160];
        CsvRow(source.lines[i]) >> manufacturer >> name >> wyg_name;
        const QByteArray row =
            QByteArray(manufacturer) + ',' + QByteArray(name) + ',' + wyg_type(wyg_name) + ",\n";
        // Variants become equal once the '#' part is cut off, so "Spot#1" and "Spot#2" with the
        // same names give one row. Only neighbours are compared; equal rows further apart all
        // stay.
        if (row != previous)
            fputs(row, table.stream());
        previous = row;
    }
    if (!table.finish()) {
        cmd_report("Could not open output file wygheads.csv", 1);
        return 0;
    }
    // The rows in memory are from the old table. Once they are dropped, the next match that needs
    // them reads the new one.
    wygheads_free();
    cmd_report("Created wygheads.csv", 0);
    return 1;
}

// ---- Reports ----

int headidx_check_wyg()
{
    host_info_message("Checking WYG mapping");
    headmap_cache_clear();
    return check_table(wyg_table_name, "wygreport.csv", "Mapped Wyg personalities", [](CsvRow row) {
        char manufacturer[50], name[50], stem[HEADMAP_STEM_SIZE];
        row >> manufacturer >> name;
        // The table has no channel counts, so any count is allowed. The stem is thrown away, as
        // only the report matters here.
        headmap_match_or_generic(stem, manufacturer, name, 0);
    });
}

int headidx_check_capture()
{
    host_info_message("Checking Capture mapping");
    return check_table("captureheads.csv", "capturereport.csv", "Mapped Capture personalities",
                       [](CsvRow row) {
                           char manufacturer[50], name[50], mode[50], channels[16], stem[HEADMAP_STEM_SIZE];
                           row >> manufacturer >> name >> mode >> channels;
                           headmap_match_capture(stem, manufacturer, name, mode, text_to_int(channels));
                       });
}
