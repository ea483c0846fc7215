/*
 * Cuts a line into keywords, numbers and texts. usitt_tokenise_line moves one pointer along the
 * line, and the read functions advance it past what they have used. Characters that start no token
 * are skipped, so unknown words mostly vanish instead of failing the line.
 */
#include "engine/console/import/usitt_tokens.h"

#include <algorithm>
#include <cctype>
#include <cstring>

#include "engine/foundation/text/name_keys.h"
#include "engine/foundation/text/text.h"

// Indexed by UsittTokenType, so the order must be that of the enum. "INVALID" just fills place 0;
// the search in read_token starts after it.
const char usitt_keywords[USITT_KEYWORDS][20] = {
    "INVALID", "CLEAR", "CONSOLE", "IDENT", "MANUFACTURER", "PATCH", "SET",  "ENDDATA", "CUE",
    "GROUP",   "SUB",   "CHAN",    "DOWN",  "FOLLOWON",     "LINK",  "PART", "TEXT",    "UP"};

namespace
{

constexpr char LINE_ENDS[] = "\n\r!";
constexpr double LARGEST_VALUE = 1e9; // a larger value fits no table, and no integer

double read_digits(const char *&at, int base)
{
    double value = 0;
    for (; base == 16 ? isxdigit(uint8_t(*at)) : isdigit(uint8_t(*at)); ++at)
        value = std::min(value * base + (*at <= '9' ? *at - '0' : *at - 'A' + 10), LARGEST_VALUE);
    return value;
}

// Times may have minutes and hours before them, as in "1:30.5". Two digits count after the point.
UsittToken read_decimal(const char *&at)
{
    double value = read_digits(at, 10);
    // "1:30.5" gives 1 * 60 + 30 = 90 here, and 90.5 after the fraction.
    while (*at == ':')
        value = std::min(value * 60 + read_digits(++at, 10), LARGEST_VALUE);
    if (*at == '.') {
        double weight = 0.1;
        for (int place = 0; isdigit(uint8_t(*++at)); ++place, weight /= 10)
            value += place < 2 ? (*at - '0') * weight : 0;
    }
    return {USITT_DECIMAL, float(value), {}};
}

UsittToken read_rest_of_line(const char *&at, uint32_t type)
{
    UsittToken token = {type, 0, {}};
    const size_t length = strcspn(at, LINE_ENDS);
    qstr_to_cbuf(QString::fromUtf8(at, int(length)).trimmed(), token.text, sizeof token.text);
    at += length;
    return token;
}

// Type USITT_INVALID for a character that starts no token.
UsittToken read_token(const char *&at)
{
    if (isdigit(uint8_t(*at)) || (*at == '.' && isdigit(uint8_t(at[1]))))
        return read_decimal(at);
    if (*at == '$') {
        const bool secondary = at[1] == '$';
        return read_rest_of_line(at += 1 + secondary,
                                 secondary ? USITT_MAKER_SECONDARY : USITT_MAKER_PRIMARY);
    }
    // Compares beginnings, not whole words: "CHANNEL 5" gives CHAN, then the letters NEL are
    // skipped and 5 is read.
    for (uint32_t keyword = USITT_CLEAR; keyword < USITT_KEYWORDS; ++keyword) {
        if (const size_t length = strlen(usitt_keywords[keyword]);
            !strncmp(at, usitt_keywords[keyword], length)) {
            at += length;
            return {keyword, 0, {}};
        }
    }
    if (*at++ == 'H')
        return {USITT_HEXADECIMAL, float(read_digits(at, 16)), {}};
    return {};
}

} // namespace

int usitt_tokenise_line(char *line, UsittToken *tokens)
{
    text_to_upper(line);
    int count = 0;
    // strchr also finds the terminating zero of LINE_ENDS, so the loop stops at the end of the
    // string as well as at a line end or "!".
    for (const char *at = line; !strchr(LINE_ENDS, *at);) {
        const bool is_text = count && tokens[count - 1].type == USITT_TEXT;
        const UsittToken token = is_text ? read_rest_of_line(at, USITT_STRING) : read_token(at);
        if (token.type == USITT_INVALID)
            continue;
        // Tested before the write, so 999 tokens fit and the next one gives -1.
        if (count == USITT_MAX_TOKENS)
            return -1;
        tokens[count++] = token;
    }
    return count;
}
