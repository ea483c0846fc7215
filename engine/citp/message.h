#pragma once
// Reads CITP, the protocol between consoles, visualisers and media servers. Numbers are little-endian.
//
// Every message has a header of 20 bytes that names its layer: PINF tells who is there, MSEX tells of media,
// and "Tolv" is our own. Then follow its kind and its fields.

#include <cstdint>
#include <span>

// Four letters as they read in memory.
constexpr uint32_t citp_code(const char (&text)[5])
{
    return uint32_t(uint8_t(text[0])) | uint32_t(uint8_t(text[1])) << 8 | uint32_t(uint8_t(text[2])) << 16 |
           uint32_t(uint8_t(text[3])) << 24;
}

// Server information names its formats backwards, so some ask for their pictures and label them like that.
constexpr bool citp_is_jpeg(uint32_t format)
{
    return format == citp_code("JPEG") || format == citp_code("GEPJ");
}

constexpr uint32_t CITP_PINF = citp_code("PINF");
constexpr uint32_t CITP_MSEX = citp_code("MSEX");
constexpr uint32_t CITP_FPTC = citp_code("FPTC"); // the patch, and ...
constexpr uint32_t CITP_CAEX = citp_code("CAEX"); // ... pictures and places, with an outside visualiser
constexpr uint32_t CITP_PRIVATE = citp_code("Tolv");

constexpr int CITP_SIZE_OFFSET = 8;
constexpr int CITP_LAYER_OFFSET = 16;
constexpr int CITP_HEADER_SIZE = 24; // the least that a message has, with its kind
constexpr int CITP_MESSAGE_MAX = 128 * 1024;

// A place in a message. Reading beyond the end gives zeros and sets `cut`.
struct CitpCursor {
    const uint8_t *at;
    const uint8_t *end;
    bool cut;
};

uint8_t citp_read_u8(CitpCursor *cursor);
uint16_t citp_read_u16(CitpCursor *cursor);
uint32_t citp_read_u32(CitpCursor *cursor);
void citp_skip(CitpCursor *cursor, int count);

constexpr int CITP_STRING_SIZE = 128;
constexpr int CITP_UCS2_TEXT_SIZE = 100;

// Texts that end with a zero. What doesn't fit the buffer is left out, and the whole text is passed.
const char *citp_read_string(CitpCursor *cursor, char (&buffer)[CITP_STRING_SIZE]);
const char *citp_read_ucs2(CitpCursor *cursor, char (&buffer)[CITP_UCS2_TEXT_SIZE]); // as UTF-8

struct CitpMessage {
    uint32_t layer;
    uint32_t type;
    int version; // of MSEX: 0, 1 or 2 for 1.0, 1.1 and 1.2
    CitpCursor fields;
};

// False when it is shorter than its headers.
bool citp_open_message(std::span<const uint8_t> bytes, CitpMessage *message);
