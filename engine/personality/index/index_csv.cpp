// "headindex.csv", the cache of the index, and "libheadindex.csv", the index of the packed library in the
// same form: a line for each entry, without a header.

#include "engine/personality/index/index.h"

#include "engine/foundation/files/replace_file.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/records/record_file.h"
#include "engine/foundation/text/csv.h"
#include "engine/personality/index/index_array.h"
#include "engine/personality/index/index_fields.h"

#include <cinttypes>
#include <cstdlib>
#include <cstring>

static constexpr int line_size = 10000;

static bool is_origin(const HeadIndexField &field)
{
    return field.offset == offsetof(HeadIndexEntry, origin_stem);
}

// ---- Writing -------------------------------------------------------------------------------------------

static void write_text(FILE *file, const char *text)
{
    // The reader takes plain texts as they are, and commas only between quotes.
    if (strpbrk(text, ",\"\r\n"))
        fprintf(file, "\"%s\",", text_unquoted(text));
    else
        fprintf(file, "%s,", text);
}

static void write_field(FILE *file, const HeadIndexEntry &entry, const HeadIndexField &field)
{
    if (field.kind != HeadIndexField::TEXT)
        fprintf(file, "%s,", headidx_number_text(entry, field).text);
    else if (is_origin(field) && strchr(entry.origin_stem, ','))
        fputc(',', file);
    else
        write_text(file, headidx_text(entry, field));
}

int headidx_write(const char *path)
{
    ReplaceFile target(QString::fromUtf8(path));
    FILE *file = target.stream();
    if (!file)
        return 0;
    host_log_debug("Starting write of head index file");
    for (int i = 0; i < head_index_count; ++i) {
        const HeadIndexEntry &entry = head_index[i];
        for (const HeadIndexField &field : headidx_fields)
            write_field(file, entry, field);
        for (const uint16_t channel : entry.attribute_channel) {
            if (channel != HEADIDX_NO_CHANNEL)
                fprintf(file, "%i", channel + 1);
            fputc(',', file);
        }
        fprintf(file, "%" PRIu64 ",%s\n", entry.library_offset, headidx_uuid_text(entry.uuid).text);
    }
    if (!target.finish()) {
        host_log_debug("Failed to write the head index file %s", path);
        return 0;
    }
    host_log_debug("Completed write of head index file");
    return 1;
}

// ---- Reading -------------------------------------------------------------------------------------------

namespace
{

// Takes a line apart, field by field.
class CsvLine
{
public:
    explicit CsvLine(const char *line) : line(line) {}

    void text(char *field, size_t size) { line += csv_next_field(line, 0, field, int(size)); }
    uint32_t number(int base)
    {
        if (*line == ',') { // most are empty: a fixture has few of the 64 attributes
            ++line;
            return 0;
        }
        char field[32];
        text(field, sizeof field);
        return strtoul(field, nullptr, base);
    }
    uint64_t wide_number()
    {
        char field[32];
        text(field, sizeof field);
        return strtoull(field, nullptr, 10);
    }

private:
    const char *line; // the rest of the line
};

} // namespace

static void read_entry(const char *text, HeadIndexEntry &entry)
{
    CsvLine line(text);
    for (const HeadIndexField &field : headidx_fields) {
        if (field.kind == HeadIndexField::TEXT)
            line.text(headidx_text(entry, field), is_origin(field) ? HEADIDX_CSV_ORIGIN_SIZE : field.size);
        else
            headidx_set_number(entry, field, line.number(field.kind == HeadIndexField::COUNT ? 10 : 16));
    }
    headidx_clean_stem(entry.file_stem);
    for (uint16_t &channel : entry.attribute_channel) {
        const uint32_t number = line.number(10);
        channel = number ? number - 1 : HEADIDX_NO_CHANNEL;
    }
    entry.library_offset = line.wide_number();
    char uuid[64];
    line.text(uuid, sizeof uuid);
    headidx_parse_uuid(uuid, entry.uuid);
}

// Reads a line without its end. False at the end of the file, and when the line is longer than any entry or,
// cut off, stops in the middle of one.
static bool read_line(FILE *file, char (&line)[line_size], bool &damaged)
{
    if (!fgets(line, sizeof line, file))
        return false;
    const size_t length = strcspn(line, "\r\n");
    const bool ended = line[length] || (length && length < sizeof line - 1 && line[length - 1] == '}');
    damaged = !ended;
    line[length] = 0;
    return !damaged;
}

int headidx_read_csv(const char *path, bool *cut)
{
    const std::lock_guard lock(head_index_lock);
    headidx_alloc(0);
    FILE *file = fopen(path, "rb");
    if (!file)
        return 0;

    static char line[line_size];
    bool damaged = false;
    int count = 0;
    while (read_line(file, line, damaged))
        ++count;
    if (damaged)
        host_log_debug("The head index file %s is damaged behind line %d", path, count);
    if (cut)
        *cut = damaged;
    HeadIndexBlock block = headidx_make_block(count + 1);
    rewind(file);
    for (int i = 0; block && i < count && read_line(file, line, damaged); ++i)
        read_entry(line, block[i]);
    fclose(file);

    if (!block)
        return 0;
    headidx_replace(std::move(block), count);
    return count;
}
