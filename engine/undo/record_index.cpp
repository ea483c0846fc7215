#include "engine/undo/record_index.h"

#include <cstring>
#include <optional>

#include "engine/foundation/records/record_file.h"

namespace
{

constexpr const char *LETTERS_WITH_SHORT_IDS = "ABCDFGKMPRSUWXZfgms";

void pass_over(FILE *file, int fields)
{
    for (; fields > 0; --fields)
        rf_read_text(file, nullptr, 0);
}

uint32_t read_version_id(FILE *file)
{
    show_file_version = rf_read_hex16(file);
    pass_over(file, 3);
    show_file_minor = rf_read_hex16(file);
    return uint32_t(show_file_minor) << 16 | show_file_version;
}

std::optional<UndoIndexEntry> read_index_entry(FILE *file, char letter, uint32_t offset)
{
    UndoIndexEntry entry = {uint8_t(letter), 0, offset};
    switch (letter) {
    case 'N':
        entry.id = rf_read_hex16(file);
        entry.id |= uint32_t(rf_read_hex16(file)) << 16;
        break;
    case 'V':
        entry.id = read_version_id(file);
        break;
    case 'k':
        pass_over(file, 2); // the cue stack or audio file of a marker set
        entry.id = rf_read_hex16(file);
        break;
    case 'u':
        entry.id = 1;
        break;
    case 'v':
        entry.id = rf_read_hex32(file);
        entry.key |= uint32_t(rf_read_hex16(file)) << 16;
        entry.key |= (rf_read_hex32(file) & 0xFF) << 8;
        break;
    case 'x':
        entry.key |= uint32_t(rf_read_hex16(file)) << 16;
        [[fallthrough]];
    case 'H':
    case 'L':
        entry.id = rf_read_hex32(file);
        break;
    default:
        if (!letter || !strchr(LETTERS_WITH_SHORT_IDS, letter))
            return std::nullopt;
        entry.id = rf_read_hex16(file);
    }
    return entry;
}

bool begin_reading_at(FILE *file, uint32_t offset)
{
    rf_scrambled_in = false;
    return !fseek(file, long(offset), SEEK_SET) && rf_begin_read(file, "undo");
}

// The offset of the next unread character: the reader takes whole lines from the file.
uint32_t reader_offset(FILE *file)
{
    return uint32_t(ftell(file) - long(strlen(rf_line + rf_pos)));
}

} // namespace

int record_file_index(FILE *file, UndoIndex &index)
{
    const long position = ftell(file);
    index.clear();
    show_file_version = 0;
    char token[rf_field_size];
    const bool readable = begin_reading_at(file, 0);
    for (uint32_t offset = 0; readable && rf_read_token(file, token); offset = reader_offset(file)) {
        if (const auto entry = read_index_entry(file, token[0], offset))
            index.push_back(*entry);
        if (!rf_record_ended)
            rf_skip_record(file);
    }
    fseek(file, position, SEEK_SET);
    return int(index.size());
}

int record_file_index_open(FILE *file, UndoIndex &index)
{
    return file ? record_file_index(file, index) : 0;
}

int record_file_index_path(const char *path, UndoIndex &index)
{
    FILE *file = fopen(path, "r");
    record_file_index_open(file, index);
    if (file)
        fclose(file);
    return 0;
}

char record_file_read_at(FILE *file, uint32_t offset)
{
    char token[rf_field_size];
    return begin_reading_at(file, offset) && rf_read_token(file, token) ? token[0] : 0;
}
