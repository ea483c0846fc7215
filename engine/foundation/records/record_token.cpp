// Records: their type tokens, their ends, and passing them on to another file.
#include <cstring>

#include "engine/foundation/records/record_file.h"
#include "engine/foundation/records/record_line.h"

// Whether rf_pos stands inside quotes. It outlasts a line, so a quoted text can run over several.
bool rf_quoted;
bool rf_expanded_personality;

namespace
{

constexpr int longest_token = rf_field_size - 1;

void note_comment(const char *backslash)
{
    // Without the first test, a backslash at the very end of the line would start the search
    // behind the terminating zero.
    if (backslash[1] && strstr(backslash + 2, "Expanded personality from heads.all"))
        rf_expanded_personality = true;
}

// Passes over the current record; false at the end of the input.
bool skip_to_record_end(FILE *file)
{
    rf_quoted = false;
    for (;;) {
        const char c = rf_line[rf_pos];
        // A backslash outside quotes starts a comment, so the rest of the line goes unseen, even a
        // ';'.
        if (!c || (c == '\\' && !rf_quoted)) {
            if (!rf_take_line(file))
                return false;
            continue;
        }
        ++rf_pos;
        if (c == '"')
            rf_quoted = !rf_quoted;
        if (c == ';' && !rf_quoted) {
            rf_record_ended = true;
            return true;
        }
    }
}

// Passes lines on to `out` for as long as it lives.
class PassingThrough
{
public:
    PassingThrough(FILE *out, int from)
    {
        rf_pass_through.out = out;
        rf_pass_through.from = from;
    }
    ~PassingThrough() { rf_pass_through.out = nullptr; }
};

} // namespace

void rf_skip_record(FILE *file)
{
    if (!skip_to_record_end(file))
        rf_report_cut_record(file);
}

void rf_next_record(FILE *file)
{
    if (!rf_eof)
        rf_skip_record(file);
}

// Reads the type token of the next record, after skipping what is left of the one before. Returns
// 1 even for an empty token if ',' or ';' ends it, 0 when the input ends before any character of
// it. `buffer` needs rf_field_size bytes; characters that don't fit are dropped.
int rf_next_token(FILE *file, char *buffer)
{
    buffer[0] = 0;
    if (!rf_record_ended)
        rf_skip_record(file);
    rf_record_ended = false;
    rf_quoted = false;

    int count = 0;
    while (!rf_eof) {
        const char c = rf_line[rf_pos];
        if (!c || (c == '\\' && !rf_quoted)) {
            if (c)
                note_comment(rf_line + rf_pos);
            rf_take_line(file);
            continue;
        }
        ++rf_pos;
        if (c == '"') {
            rf_quoted = !rf_quoted;
        } else if (c == ',' || c == ';') {
            // Within quotes ',' and ';' end nothing and are dropped: a"b,c"d, gives "abcd".
            if (rf_quoted)
                continue;
            rf_record_ended = c == ';';
            buffer[count] = 0;
            return 1;
        } else if (!strchr(" \t\r\n\\", c) && count < longest_token) {
            buffer[count++] = c;
        }
    }
    buffer[count] = 0;
    if (count)
        rf_report_cut_record(file);
    return count > 0;
}

int rf_read_token(FILE *file, char *buffer)
{
    // Without a buffer nothing is read: the record is only marked as open, so that its fields can
    // be read from rf_pos on.
    if (!buffer) {
        rf_record_ended = false;
        return 1;
    }
    buffer[0] = 0;
    return rf_eof ? 0 : rf_next_token(file, buffer);
}

// Returns ';' when the record was copied to its end, 1 when nothing was left to copy, 0 when it
// didn't fit or the input ended. Comments are left out.
int rf_read_record_raw(FILE *file, char *buffer, size_t size)
{
    if (size)
        buffer[0] = 0;
    if (rf_record_ended || rf_eof)
        return 1;

    size_t length = 0;
    // Copying begins at the head of the line, not at rf_pos, so what was read from this line
    // before comes along.
    int from = 0;
    rf_quoted = false;
    for (;;) {
        const char c = rf_line[rf_pos];
        const bool line_ends = !c || (c == '\\' && !rf_quoted);
        const bool record_ends = c == ';' && !rf_quoted;
        if (c == '"')
            rf_quoted = !rf_quoted;
        if (!line_ends)
            ++rf_pos;
        if (!line_ends && !record_ends)
            continue;

        if (record_ends)
            rf_record_ended = true;
        const size_t piece = size_t(rf_pos - from);
        if (length + piece >= size) {
            rf_report_error("Record too long");
            return 0; // the rest of the token is skipped like any other field
        }
        memcpy(buffer + length, rf_line + from, piece);
        length += piece;
        buffer[length] = 0;
        if (record_ends)
            return ';';
        if (!rf_take_line(file)) {
            rf_report_cut_record(file);
            return 0;
        }
        from = 0;
    }
}

int rf_copy_token(FILE *in, FILE *out, char *buffer)
{
    if (!out || !buffer)
        return rf_read_token(in, buffer);
    // Only lines left behind go out here; the line that holds the token waits for
    // rf_copy_record_rest, which starts at `written`.
    const PassingThrough passing(out, rf_pos);
    return rf_read_token(in, buffer);
}

int rf_copy_record_rest(FILE *in, FILE *out)
{
    if (rf_eof)
        return 0;
    const PassingThrough passing(out, rf_pass_through.written);
    if (!rf_record_ended && !skip_to_record_end(in)) {
        rf_report_cut_record(in);
        return 0;
    }
    if (out) {
        // The line is cut behind the ';' for the write and then mended, as another record may
        // follow. From "A,1;B,2;" the first call writes "A,1;" and sets `written` to 4, where the
        // second one starts.
        const char behind = rf_line[rf_pos];
        rf_line[rf_pos] = 0;
        rf_write_text(out, rf_line + rf_pass_through.from);
        rf_line[rf_pos] = behind;
    }
    rf_pass_through.written = rf_pos;
    return 1;
}

// Unlike rf_copy_record_rest, this writes only the lines it leaves behind, not the one in which
// the record ends.
int rf_copy_to_record_end(FILE *in, FILE *out)
{
    if (rf_eof)
        return 0;
    const PassingThrough passing(out, rf_pos);
    if (!rf_record_ended && !skip_to_record_end(in)) {
        rf_report_cut_record(in);
        return 0;
    }
    return 1;
}
