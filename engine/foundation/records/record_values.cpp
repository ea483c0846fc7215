// The fields of a record.
#include <algorithm>
#include <charconv>
#include <cstdlib>
#include <cstring>

#include "engine/foundation/records/record_file.h"
#include "engine/foundation/records/record_line.h"

namespace
{

constexpr int longest_field = rf_field_size - 1;
// An escape takes up to five characters for a letter of two bytes.
constexpr int escaped_size = longest_field * 5 / 2 + 1;

// The characters that end a run of plain text: outside and inside quotes.
struct Stops {
    bool plain[256] = {};
    bool quoted[256] = {};

    constexpr Stops()
    {
        for (unsigned char c : {'\0', '\t', '\r', '\n', '"'})
            plain[c] = quoted[c] = true;
        for (unsigned char c : {' ', ',', ';', '\\'})
            plain[c] = true;
    }
};
constexpr Stops stops;

void report_long_text()
{
    rf_report_error("A text is longer than 159 characters");
}

// The text of a field while it is read. Its trailing blanks go, but not those that stood between quotes.
struct FieldText {
    char *buffer;
    int longest = longest_field;
    int length = 0;
    int kept = 0;
    bool too_long = false;

    void add(const char *text, int count)
    {
        const int room = longest - length;
        if (count > room) {
            count = room;
            too_long = true;
        }
        memcpy(buffer + length, text, size_t(count));
        length += count;
        kept = length;
    }

    void add_blank()
    {
        if (length && length < longest)
            buffer[length++] = ' ';
    }

    void finish()
    {
        buffer[kept] = 0;
        if (too_long)
            report_long_text();
    }
};

int read_field(FILE *file, FieldText &text)
{
    for (;;) {
        const char *from = rf_line + rf_pos;
        const char *to = from;
        const bool *stop = rf_quoted ? stops.quoted : stops.plain;
        while (!stop[uint8_t(*to)])
            ++to;
        if (to != from)
            text.add(from, int(to - from));
        rf_pos = int(to - rf_line) + 1;

        switch (*to) {
        case ',':
        case ';':
            text.finish();
            if (*to == ';')
                rf_record_ended = true;
            return *to;
        case ' ':
            text.add_blank();
            break;
        case '"':
            rf_quoted = !rf_quoted && !text.length;
            break;
        case '\\':
        case 0:
            if (rf_take_line(file))
                break;
            text.finish();
            rf_report_cut_record(file);
            return 0;
        }
    }
}

// False, with an empty text, when the record or the input has ended.
bool next_field(FILE *file, char *buffer, int longest = longest_field)
{
    rf_quoted = false;
    buffer[0] = 0;
    if (rf_record_ended || rf_eof)
        return false;
    FieldText text{buffer, longest};
    read_field(file, text);
    return true;
}

int hex_digit(char c)
{
    if (c >= '0' && c <= '9')
        return c - '0';
    c |= 0x20;
    return c >= 'a' && c <= 'f' ? c - 'a' + 10 : -1;
}

// Like scanf's "%x" of that width: blanks, a sign and "0x" may stand before the digits.
uint64_t parse_hex(const char *text, int width)
{
    while (*text == ' ')
        ++text;
    const char *end = text + strnlen(text, size_t(width));
    const bool negative = *text == '-';
    if (*text == '-' || *text == '+')
        ++text;
    if (end - text > 2 && text[0] == '0' && (text[1] | 0x20) == 'x')
        text += 2;
    uint64_t value = 0;
    std::from_chars(text, end, value, 16);
    return negative ? 0 - value : value;
}

// Most numbers stand in the line as digits and a comma, and can be read in place.
template <typename Number> Number read_hex(FILE *file, int width)
{
    if (!rf_record_ended && !rf_eof) {
        uint64_t value = 0;
        const char *from = rf_line + rf_pos;
        const char *to = from;
        for (int digit; (digit = hex_digit(*to)) >= 0 && to - from < width; ++to)
            value = value << 4 | unsigned(digit);
        if (*to == ',') {
            rf_quoted = false;
            rf_pos += int(to - from) + 1;
            return Number(value);
        }
    }
    char text[rf_field_size];
    return next_field(file, text) ? Number(parse_hex(text, width)) : Number(0);
}

float parse_float(const char *text, size_t width)
{
    while (*text == ' ')
        ++text;
    const char *end = text + strnlen(text, width);
    if (*text == '+')
        ++text;
    float value = 0;
    std::from_chars(text, end, value);
    return value;
}

// A cut can fall inside a character of several bytes: what is left of it goes.
void drop_half_character(char *text, size_t length)
{
    size_t start = length;
    while (start && length - start < 4 && (text[start - 1] & 0xc0) == 0x80)
        --start;
    if (!start || !(text[start - 1] & 0x80))
        return;
    const auto lead = uint8_t(text[start - 1]);
    const size_t needed = lead >= 0xf0 ? 4 : lead >= 0xe0 ? 3 : 2;
    if (lead >= 0xc0 && length - (start - 1) < needed)
        text[start - 1] = 0;
}

} // namespace

int rf_read_field(FILE *file, char *buffer)
{
    FieldText text{buffer};
    return read_field(file, text);
}

uint8_t rf_read_hex8(FILE *file)
{
    return read_hex<uint8_t>(file, 16);
}

uint16_t rf_read_hex16(FILE *file)
{
    return read_hex<uint16_t>(file, 16);
}

uint32_t rf_read_hex32(FILE *file)
{
    return read_hex<uint32_t>(file, 8);
}

uint64_t rf_read_hex64(FILE *file)
{
    return read_hex<uint64_t>(file, 16);
}

int32_t rf_read_int(FILE *file)
{
    char text[rf_field_size];
    if (!next_field(file, text))
        return 0;
    return int32_t(strtoll(text, nullptr, 10));
}

float rf_read_float(FILE *file)
{
    char text[rf_field_size];
    return next_field(file, text) ? parse_float(text, 8) : 0;
}

float rf_read_coded_float(FILE *file)
{
    char text[rf_field_size];
    if (!next_field(file, text))
        return 0;
    rf_decode_float_text(text);
    return parse_float(text, rf_field_size);
}

void rf_read_text(FILE *file, char *dst, size_t size)
{
    char text[escaped_size];
    next_field(file, text, escaped_size - 1);
    if (!dst || !size)
        return;
    utf8_unescape(text);
    const size_t length = strlen(text);
    if (length > longest_field)
        report_long_text();
    const size_t kept = std::min({length, size_t(longest_field), size - 1});
    memcpy(dst, text, kept);
    dst[kept] = 0;
    // A text that was cut, here or by the writer before, may end inside a character.
    if (kept < length || length == longest_field)
        drop_half_character(dst, kept);
}

int rf_read_string(FILE *file, char *dst)
{
    rf_quoted = false;
    dst[0] = 0;
    return rf_record_ended || rf_eof ? 1 : rf_read_field(file, dst);
}

void rf_unread_field()
{
    if (rf_pos > 0 && rf_line[rf_pos - 1] == ';')
        rf_record_ended = false;
    int pos = rf_pos - 2;
    while (pos >= 0 && rf_line[pos] != ',')
        --pos;
    rf_pos = pos + 1;
}
