/*
 * Reads messages through a cursor that moves on with each field. The readers all go through
 * take(), and a read that fails leaves the cursor at the end, so the fields after it come out as
 * zero too. A caller can therefore read a run of fields and test `cut` once, as citp_open_message
 * does.
 */
#include "engine/citp/message.h"

#include <QString>
#include <algorithm>

#include "engine/foundation/wire/wire.h"
#include "engine/foundation/text/text.h"

namespace
{
// The next bytes, null when there are too few.
const uint8_t *take(CitpCursor *cursor, int count)
{
    // Compares with what is left instead of moving `at` first, so no pointer beyond the end is
    // ever formed.
    if (cursor->end - cursor->at < count) {
        cursor->at = cursor->end;
        cursor->cut = true;
        return nullptr;
    }
    const uint8_t *bytes = cursor->at;
    cursor->at += count;
    return bytes;
}
} // namespace

uint8_t citp_read_u8(CitpCursor *cursor)
{
    const uint8_t *bytes = take(cursor, 1);
    return bytes ? *bytes : 0;
}

uint16_t citp_read_u16(CitpCursor *cursor)
{
    const uint8_t *bytes = take(cursor, 2);
    return bytes ? get_le16(bytes) : 0;
}

uint32_t citp_read_u32(CitpCursor *cursor)
{
    const uint8_t *bytes = take(cursor, 4);
    return bytes ? get_le32(bytes) : 0;
}

void citp_skip(CitpCursor *cursor, int count)
{
    take(cursor, count);
}

const char *citp_read_string(CitpCursor *cursor, char (&buffer)[CITP_STRING_SIZE])
{
    int length = 0;
    // A read past the end gives zero as well, so a text without its zero still ends the loop.
    while (const uint8_t byte = citp_read_u8(cursor)) {
        if (length < CITP_STRING_SIZE - 1)
            buffer[length++] = char(byte);
    }
    buffer[length] = 0;
    return buffer;
}

const char *citp_read_ucs2(CitpCursor *cursor, char (&buffer)[CITP_UCS2_TEXT_SIZE])
{
    QString text;
    while (const uint16_t unit = citp_read_u16(cursor)) {
        // Each unit takes at least one byte as UTF-8, so units beyond this number could not fit
        // the buffer anyway.
        if (text.size() < CITP_UCS2_TEXT_SIZE)
            text += QChar(unit);
    }
    qstr_to_cbuf(text, buffer, sizeof buffer);
    return buffer;
}

bool citp_open_message(std::span<const uint8_t> bytes, CitpMessage *message)
{
    *message = {0, 0, 0, {bytes.data(), bytes.data() + bytes.size(), false}};
    CitpCursor &fields = message->fields;
    citp_skip(&fields, CITP_LAYER_OFFSET);
    message->layer = citp_read_u32(&fields);
    // With PINF the type follows the layer directly, at byte 20. Otherwise two version bytes come
    // first and it stands at 22.
    if (message->layer != CITP_PINF) {
        const int major = citp_read_u8(&fields);
        const int minor = citp_read_u8(&fields);
        message->version = major > 1 ? 2 : std::min(minor, 2);
    }
    message->type = citp_read_u32(&fields);
    return !fields.cut;
}
