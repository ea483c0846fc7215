/*
 * Brings the next line of a record file or a memory block into rf_line, where the record readers
 * take it from rf_pos on. rf_begin_read resets the state and loads the first line; rf_take_line
 * then fetches the following ones, and first writes the line it leaves to the pass-through file if
 * one is set. The state is one set of globals, so only one input can be read at a time. Scrambled
 * lines must come in order, because the key runs on from line to line.
 */
#include "engine/foundation/records/record_line.h"

#include <cstring>

#include "engine/foundation/records/record_file.h"
#include "engine/foundation/records/scramble.h"

char rf_line[rf_line_size];
int rf_pos;
bool rf_record_ended;
bool rf_eof;
bool rf_was_cut;
int rf_line_number;
bool rf_scrambled_in;
uint8_t rf_key_in = rf_key_start;
bool rf_bytewise;
uint16_t show_file_version;
uint16_t show_file_minor;
PassThrough rf_pass_through;

namespace
{

constexpr int longest_line = rf_line_size - 1;

struct MemoryInput {
    const char *data;
    size_t length;
    size_t position;
};
MemoryInput rf_mem_in;

// A longer line comes in pieces. Only the first byte of a true line tells whether it is scrambled: a piece
// can begin inside a name with other letters than ASCII.
bool at_line_start = true;

// The next three functions put a line into rf_line and return its length, -1 at the end of the input. The
// length counts a zero byte and, where it is known, what stands behind it.

int read_file_line(FILE *file)
{
    if (!fgets(rf_line, rf_line_size, file))
        return -1;
    // fgets doesn't tell how much it read, but a line without '\n' that is neither full nor the
    // last must hold a zero byte. One is then added to the length: "ab\0cd\n" gives 3 against a
    // strlen of 2, and rf_read_line reports it.
    const int length = int(strlen(rf_line));
    const bool whole = length == longest_line || (length && rf_line[length - 1] == '\n') || feof(file);
    return whole ? length : length + 1;
}

int read_file_bytes(FILE *file)
{
    int length = 0;
    int c = 0;
    while (length < longest_line && c != '\n' && (c = getc_unlocked(file)) != EOF)
        rf_line[length++] = char(c);
    rf_line[length] = 0;
    return length ? length : -1;
}

int read_memory_line()
{
    size_t length = rf_mem_in.length - rf_mem_in.position;
    if (!length)
        return -1;
    const char *from = rf_mem_in.data + rf_mem_in.position;
    if (length > longest_line)
        length = longest_line;
    if (const void *end = memchr(from, '\n', length))
        length = size_t(static_cast<const char *>(end) - from) + 1;
    memcpy(rf_line, from, length);
    rf_line[length] = 0;
    rf_mem_in.position += length;
    return int(length);
}

bool rf_read_line(FILE *file)
{
    const int length = !file         ? read_memory_line()
                       : rf_bytewise ? read_file_bytes(file)
                                     : read_file_line(file);
    if (length < 0) {
        rf_eof = true;
        rf_line[0] = 0;
        rf_pos = 0;
        return false;
    }
    // The key starts with the first scrambled line, so plain lines may stand before it.
    if (at_line_start && !rf_scrambled_in && rf_is_scrambled(rf_line[0])) {
        rf_scrambled_in = true;
        rf_restart_key_in();
    }
    at_line_start = length < longest_line || rf_line[longest_line - 1] == '\n';
    ++rf_line_number;
    rf_pos = 0;
    rf_pass_through.written = 0;
    if (int(strlen(rf_line)) < length)
        rf_report_error("Not a text: a zero byte hides the rest of the line");
    return true;
}

bool line_is_empty()
{
    return !rf_line[strspn(rf_line, "\r\n")];
}

} // namespace

void rf_restart_key_in()
{
    rf_key_in = rf_key_start;
}

int rf_begin_read(FILE *file, const char *)
{
    rf_line_number = 0;
    rf_eof = false;
    rf_was_cut = false;
    rf_record_ended = true;
    rf_pass_through = {};
    at_line_start = true;
    if (!rf_read_line(file))
        return 0;
    // rf_read_line restarts the key only when it switches rf_scrambled_in on; if that was on
    // already, this does it.
    if (rf_is_scrambled(rf_line[0])) {
        rf_restart_key_in();
        rf_restart_key_out();
    }
    if (rf_scrambled_in)
        rf_descramble(rf_line, &rf_key_in);
    return 1;
}

bool rf_take_line(FILE *file)
{
    do {
        // The old line must go out before rf_read_line overwrites it. `from` counts for that line
        // only, the next ones go out whole.
        if (rf_pass_through.out) {
            rf_write_text(rf_pass_through.out, rf_line + rf_pass_through.from);
            rf_pass_through.from = 0;
        }
        if (!rf_read_line(file))
            return false;
    } while (rf_scrambled_in && line_is_empty());
    if (rf_scrambled_in)
        rf_descramble(rf_line, &rf_key_in);
    return true;
}

void rf_report_cut_record(FILE *file)
{
    if (!file)
        return;
    rf_was_cut = true;
    rf_report_error("The file ends in the middle of a record");
}

const char *rf_line_buffer()
{
    return rf_line;
}

void rf_set_version(int version, int minor)
{
    show_file_version = uint16_t(version);
    show_file_minor = uint16_t(minor);
}

void rf_open_memory_read(const void *data, size_t length, int version, int minor)
{
    // The block isn't copied, so it must stay in place while it is read. Null data counts as an
    // empty block.
    rf_mem_in = {static_cast<const char *>(data), data ? length : 0, 0};
    rf_scrambled_in = false;
    rf_set_version(version, minor);
}
