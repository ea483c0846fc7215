#pragma once
// The words of a line of the USITT ASCII Text Representation for Lighting Console Data.

#include <cstdint>

enum UsittTokenType : uint32_t {
    USITT_INVALID,
    USITT_CLEAR,
    USITT_CONSOLE,
    USITT_IDENT,
    USITT_MANUFACTURER,
    USITT_PATCH,
    USITT_SET,
    USITT_ENDDATA,
    USITT_CUE,
    USITT_GROUP,
    USITT_SUB,
    USITT_CHAN,
    USITT_DOWN,
    USITT_FOLLOWON,
    USITT_LINK,
    USITT_PART,
    USITT_TEXT,
    USITT_UP,
    USITT_KEYWORDS,
    USITT_MAKER_PRIMARY = USITT_KEYWORDS, // "$"; this and the next have the rest of the line as their text
    USITT_MAKER_SECONDARY,                // "$$"
    USITT_DECIMAL = 0x8000,
    USITT_HEXADECIMAL,
    USITT_STRING,
};

struct UsittToken {
    uint32_t type;
    float value;
    char text[16];
};

constexpr int USITT_MAX_TOKENS = 999;
extern const char usitt_keywords[USITT_KEYWORDS][20];

// Turns the line into upper case. Gives the number of tokens, -1 when there are more than USITT_MAX_TOKENS.
int usitt_tokenise_line(char *line, UsittToken *tokens);
