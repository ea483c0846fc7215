// Scrambled lines: no secret, only a form that people don't edit by hand.
#pragma once

#include <cstdint>

constexpr uint8_t rf_key_start = 0x35;

// Runs through all 128 values before one comes again.
constexpr uint8_t rf_next_key(uint8_t key)
{
    return (key * 5 + 37) & 0x7f;
}

inline bool rf_is_scrambled(char c)
{
    return c & 0x80;
}

// Scrambling and its reverse leave line ends as they are, and go on with the key of the line before.
inline void rf_scramble(char *text, uint8_t *key)
{
    for (; *text; ++text) {
        if (*text == '\r' || *text == '\n')
            continue;
        *text = char(((*text ^ *key) & 0x7f) | 0x80);
        *key = rf_next_key(*key);
    }
}

inline void rf_descramble(char *text, uint8_t *key)
{
    for (; *text; ++text) {
        if (*text == '\r' || *text == '\n')
            continue;
        *text = (*text ^ *key) & 0x7f;
        *key = rf_next_key(*key);
    }
}
