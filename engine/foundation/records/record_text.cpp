// Texts in record files: quoting, escapes, coded numbers.
#include <cstring>

#include "engine/foundation/records/record_file.h"

namespace
{

constexpr uint32_t no_character = 0xfffd;

// The next character of a UTF-8 text, U+FFFD for bytes that are none.
uint32_t next_character(const char **text)
{
    const auto *bytes = reinterpret_cast<const uint8_t *>(*text);
    // Only one byte is passed until the whole sequence proves good, so reading goes on right
    // behind a bad byte.
    ++*text;
    if (bytes[0] < 0x80)
        return bytes[0];
    const int more = bytes[0] >= 0xf0 ? 3 : bytes[0] >= 0xe0 ? 2 : 1;
    if (bytes[0] < 0xc2 || bytes[0] > 0xf4)
        return no_character;
    // The mask keeps the lead byte's own bits. For the bytes C3 A9 `more` is 1, C3 & 1F gives 3,
    // and 3 << 6 | 29 gives E9.
    uint32_t value = bytes[0] & (0x3f >> more);
    for (int i = 1; i <= more; ++i) {
        // The terminating zero fails this test too, so a text that ends inside a character isn't
        // read past its end.
        if ((bytes[i] & 0xc0) != 0x80)
            return no_character;
        value = value << 6 | (bytes[i] & 0x3f);
    }
    // The smallest value for each length: a character coded in more bytes than it needs is
    // refused.
    static constexpr uint32_t least[] = {0, 0x80, 0x800, 0x10000};
    if (value < least[more] || value > 0x10ffff || (value >= 0xd800 && value < 0xe000))
        return no_character;
    *text += more;
    return value;
}

// Writes 2 to 4 bytes and returns how many; 0 for what is no character beyond ASCII.
int put_character(uint32_t value, char *dst)
{
    if (value < 0x80 || value > 0x10ffff || (value >= 0xd800 && value < 0xe000))
        return 0;
    const int size = value < 0x800 ? 2 : value < 0x10000 ? 3 : 4;
    for (int i = size - 1; i > 0; --i, value >>= 6)
        dst[i] = char(0x80 | (value & 0x3f));
    // The low byte of 0xf00 >> size is the lead mark: C0, E0 or F0 for 2, 3 or 4 bytes.
    dst[0] = char((0xf00 >> size) | value);
    return size;
}

// Takes capital letters only, as "%X" writes them, so a small letter behind an escape ends it.
int hex_value(char c)
{
    if (c >= '0' && c <= '9')
        return c - '0';
    return c >= 'A' && c <= 'F' ? c - 'A' + 10 : -1;
}

char unquoted_character(char c)
{
    if (c == '"')
        return '\'';
    return c == '\t' || c == '\r' || c == '\n' ? ' ' : c;
}

constexpr size_t result_size = 1024;

// Room for a result that lasts for some calls.
char *next_result()
{
    constexpr int count = 32; // rf_quote_ascii takes two
    // The buffers go round in turn: a result is overwritten by the 32nd call after it on the same
    // thread.
    static thread_local char results[count][result_size];
    static thread_local unsigned next = 0;
    return results[next++ % count];
}

} // namespace

const char *text_unquoted(const char *text)
{
    char *unquoted = next_result();
    snprintf(unquoted, result_size, "%s", text ? text : "");
    for (char *c = unquoted; *c; ++c)
        *c = unquoted_character(*c);
    return unquoted;
}

const char *rf_quote_text(const char *text, int longest)
{
    char *const quoted = next_result();
    // Leaves room for a doubled '~' and the terminating zero. `longest` counts bytes of the
    // source, so the result can be longer than that.
    char *const end = quoted + result_size - 2;
    char *to = quoted;
    for (int i = 0; text && i < longest && text[i] && to < end; ++i) {
        if (text[i] == '~')
            *to++ = '~';
        *to++ = unquoted_character(text[i]);
    }
    *to = 0;
    return quoted;
}

const char *rf_quote_ascii(const char *text)
{
    char *quoted = next_result();
    utf8_escape(text_unquoted(text), quoted, result_size);
    return quoted;
}

void text_make_printable(char *text)
{
    // Bytes from 0x80 up are caught whether char is signed or not, and a letter of two bytes
    // becomes two '?'.
    for (; *text; ++text)
        if ((*text < 0x20 || *text > 0x7e) && *text != '\r' && *text != '\n')
            *text = '?';
}

void utf8_escape(const char *src, char *dst, size_t size)
{
    if (!size)
        return;
    char *const end = dst + size - 1;
    char *to = dst;
    while (*src && to < end) {
        const uint32_t value = next_character(&src);
        if (value < 0x80 && value != '~') {
            *to++ = char(value);
            continue;
        }
        // The reader takes hexadecimal digits as long as they come, and one ';' behind them.
        const bool separate = hex_value(*src) >= 0 || *src == ';';
        char escape[16];
        // U+00E9 before 'A' gives "~E9;A", before 'x' only "~E9x".
        const int length = value == '~' ? snprintf(escape, sizeof escape, "~~")
                                        : snprintf(escape, sizeof escape, separate ? "~%X;" : "~%X", value);
        // An escape goes in whole or not at all, since a part of it would be read as something
        // else.
        if (length <= end - to) {
            memcpy(to, escape, size_t(length));
            to += length;
        } else {
            *to++ = '?';
        }
    }
    *to = 0;
    text_make_printable(dst);
}

QByteArray utf8_escape_bytes(const char *src)
{
    char escaped[1000];
    utf8_escape(src, escaped, sizeof escaped);
    return escaped;
}

// Works in place, because an escape is longer than what it stands for: "~80" takes three bytes and
// yields two, "~10000" takes six and yields four.
void utf8_unescape(char *text)
{
    char *from = strchr(text, '~');
    if (!from)
        return;
    char *to = from;
    while (*from) {
        if (*from != '~') {
            *to++ = *from++;
            continue;
        }
        if (from[1] == '~') {
            *to++ = '~';
            from += 2;
            continue;
        }
        uint32_t value = 0;
        int digits = 0;
        for (; digits < 6 && hex_value(from[1 + digits]) >= 0; ++digits)
            value = value << 4 | unsigned(hex_value(from[1 + digits]));
        char character[4];
        // With fewer than two digits, or a value that put_character refuses, the '~' stays as
        // plain text.
        const int size = digits >= 2 ? put_character(value, character) : 0;
        if (!size) {
            *to++ = *from++;
            continue;
        }
        memcpy(to, character, size_t(size));
        to += size;
        from += 1 + digits;
        if (*from == ';')
            ++from;
    }
    *to = 0;
}

// The place in the text goes into the code, so equal digits come out different: "1.0" becomes
// "534".
void rf_code_float_text(char *text)
{
    for (int i = 0; text[i]; ++i)
        text[i] = char((text[i] + i + 3) ^ 1);
}

// Undoes the steps in reverse order: '4' at place 2 is 0x34, with the bit flipped 0x35, less 2 and
// 3 it is '0'.
void rf_decode_float_text(char *text)
{
    for (int i = 0; text[i]; ++i)
        text[i] = char((text[i] ^ 1) - i - 3);
}
