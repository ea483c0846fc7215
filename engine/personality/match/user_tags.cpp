/*
 * Flips a flag on entries of the head index and carries the flags through a CSV file. A toggle
 * changes the index in memory, tells the host and saves. Each save writes the file anew from the
 * index, so a row that was read but has no entry there is gone afterwards.
 */
#include "engine/personality/match/user_tags.h"

#include "engine/foundation/files/replace_file.h"
#include "engine/foundation/files/text_lines.h"
#include "engine/foundation/host/host.h"
#include "engine/personality/index/index_array.h"
#include "engine/personality/match/csv_row.h"

#include <strings.h>

static bool is_tagged(const HeadIndexEntry &entry)
{
    return entry.library_flags & HEADIDX_USER_TAG;
}

int headidx_user_tags(const char *manufacturer, const char *name, const char *mode)
{
    // An empty text fits everything, so an empty manufacturer would reach the whole index.
    if (!manufacturer || !*manufacturer)
        return 0;
    const auto fits = [](const char *wanted, const char *text) {
        return !wanted || !*wanted || !strcasecmp(wanted, text);
    };
    int count = 0;
    bool tag = false;
    for (HeadIndexEntry &entry : headidx_entries()) {
        if (!fits(manufacturer, entry.manufacturer) || !fits(name, entry.name) || !fits(mode, entry.mode))
            continue;
        // The first match sets the goal for all. If three matches are tagged, untagged and tagged,
        // the first is to be cleared, so the other tagged one is cleared too and the middle one
        // stays as it is.
        if (count++ == 0)
            tag = !is_tagged(entry);
        if (is_tagged(entry) != tag)
            entry.library_flags ^= HEADIDX_USER_TAG;
    }
    if (!count) {
        host_info_message("No heads found");
        return 0;
    }
    host_info_message(tag ? "Set User tag for %i heads" : "Cleared User tag for %i heads", count);
    headidx_save_user_tags();
    return count;
}

int headidx_toggle_user_tag(const char *file)
{
    HeadIndexEntry *entry = headidx_find_by_file(file);
    if (!entry)
        return 0;
    entry->library_flags ^= HEADIDX_USER_TAG;
    host_info_message(is_tagged(*entry) ? "Set User tag for %s" : "Cleared User tag for %s", file);
    headidx_save_user_tags();
    return 1;
}

int headidx_read_user_tags(const char *path)
{
    const TextLines file = text_lines_read(path);
    for (const QByteArray &line : file.lines) {
        char manufacturer[50], name[50], mode[50];
        CsvRow(line) >> manufacturer >> name >> mode;
        // Sets the flag instead of flipping it, so a row that occurs twice does no harm.
        if (HeadIndexEntry *entry = headidx_find_by_names(manufacturer, name, mode))
            entry->library_flags |= HEADIDX_USER_TAG;
    }
    return bool(file);
}

int headidx_write_user_tags(const char *path)
{
    ReplaceFile file(path);
    for (const HeadIndexEntry &entry : headidx_entries())
        if (file.stream() && is_tagged(entry))
            fprintf(file.stream(), "%s,%s,%s\n", entry.manufacturer, entry.name, entry.mode);
    return file.finish();
}

int headidx_save_user_tags()
{
    return headidx_write_user_tags(headidx_folder_file("userheads.csv"));
}
