/*
 * Reads and writes 16-bit and 32-bit numbers byte by byte, so neither the byte order of the
 * machine nor the alignment of the pointer matters. The caller must provide the two or four bytes.
 */
#pragma once
// Numbers in packets.

#include <cstdint>

inline uint16_t get_be16(const uint8_t *at)
{
    return uint16_t(at[0] << 8 | at[1]);
}

inline uint16_t get_le16(const uint8_t *at)
{
    return uint16_t(at[1] << 8 | at[0]);
}

inline uint32_t get_be32(const uint8_t *at)
{
    // The cast comes before the shift because a uint16_t would be promoted to signed int.
    return uint32_t(get_be16(at)) << 16 | get_be16(at + 2);
}

inline uint32_t get_le32(const uint8_t *at)
{
    return uint32_t(get_le16(at + 2)) << 16 | get_le16(at);
}

inline void put_be16(uint8_t *at, int value)
{
    // Only the low 16 bits are kept: 0x12345 is stored as 0x23, 0x45.
    at[0] = uint8_t(value >> 8);
    at[1] = uint8_t(value);
}

inline void put_le16(uint8_t *at, int value)
{
    at[0] = uint8_t(value);
    at[1] = uint8_t(value >> 8);
}

inline void put_be32(uint8_t *at, uint32_t value)
{
    put_be16(at, int(value >> 16));
    put_be16(at + 2, int(value & 0xFFFF));
}

inline void put_le32(uint8_t *at, uint32_t value)
{
    put_le16(at, int(value & 0xFFFF));
    put_le16(at + 2, int(value >> 16));
}
