// Bit arrays, masks of attributes, and the change count of show objects.
#pragma once

#include <cstdint>

// A bit array is a run of 32-bit words; bit n is bit n % 32 of word n / 32.
inline int bit_test(uint16_t n, const uint32_t *words)
{
    return (words[n / 32] >> (n % 32)) & 1u;
}
inline void bit_set(uint16_t n, uint32_t *words)
{
    words[n / 32] |= 1u << (n % 32);
}
inline void bit_clear(uint16_t n, uint32_t *words)
{
    words[n / 32] &= ~(1u << (n % 32));
}
inline void bit_toggle(uint16_t n, uint32_t *words)
{
    words[n / 32] ^= 1u << (n % 32);
}

inline void words_clear(uint32_t *words, int count)
{
    for (int i = 0; i < count; ++i)
        words[i] = 0;
}

// One bit for each of the attributes 0 to 63. An attribute of 64 or more (255 stands for none) is in no mask.
struct AttribMask {
    uint32_t words[2];
};

inline int bit_test(uint16_t n, const AttribMask &mask)
{
    return n < 64 ? bit_test(n, mask.words) : 0;
}
inline void bit_set(uint16_t n, AttribMask &mask)
{
    if (n < 64)
        bit_set(n, mask.words);
}
inline void bit_clear(uint16_t n, AttribMask &mask)
{
    if (n < 64)
        bit_clear(n, mask.words);
}
inline void bit_toggle(uint16_t n, AttribMask &mask)
{
    if (n < 64)
        bit_toggle(n, mask.words);
}

inline void mask64_copy(AttribMask &dst, const AttribMask &src)
{
    dst = src;
}
inline void mask64_clear(AttribMask &mask)
{
    mask = {};
}
inline void mask64_set_single(uint16_t n, AttribMask &mask)
{
    mask = {};
    bit_set(n, mask);
}
inline int mask64_differs(const AttribMask &a, const AttribMask &b)
{
    return a.words[0] != b.words[0] || a.words[1] != b.words[1];
}
inline int mask64_intersects(const AttribMask &a, const AttribMask &b)
{
    return (a.words[0] & b.words[0]) || (a.words[1] & b.words[1]);
}
inline void mask64_or(AttribMask &dst, const AttribMask &src)
{
    dst.words[0] |= src.words[0];
    dst.words[1] |= src.words[1];
}
inline void mask64_and_not(AttribMask &dst, const AttribMask &src)
{
    dst.words[0] &= ~src.words[0];
    dst.words[1] &= ~src.words[1];
}

// A mask that counts only while it is switched on.
struct AttribFilter {
    AttribMask mask;
    int active;
};

// Every show object that consoles keep in step counts its changes, from 1; a stored 0 is read as 1. Call this
// before a changed one is sent.
template <typename Object> void change_raise(Object &object)
{
    ++object.change_count;
    object.sync_state = -1; // other consoles don't have the change yet
}
