/*
 * Turns the numbers and UUIDs of a head index entry into text and back. The numbers are reached by
 * the offset and size in the field table, so one pair of functions serves every numeric field, and
 * the field's kind picks the notation.
 */
#include "engine/personality/index/index_fields.h"

#include "engine/foundation/text/identifiers.h"

#include <cstdio>
#include <cstring>

// Two bytes are widened; any other size is read as four, so a numeric field must be 16 or 32 bits
// wide.
static uint32_t number(const HeadIndexEntry &entry, const HeadIndexField &field)
{
    uint16_t half;
    uint32_t word;
    if (field.size == sizeof half) {
        memcpy(&half, headidx_text(entry, field), sizeof half);
        return half;
    }
    memcpy(&word, headidx_text(entry, field), sizeof word);
    return word;
}

HeadIndexText headidx_number_text(const HeadIndexEntry &entry, const HeadIndexField &field)
{
    static constexpr const char *formats[] = {"",     "%u", "%08x",
                                              "%08x", "%x", "%04x"}; // by HeadIndexField::Kind
    // The two bits are masked in this copy and stay set in the entry.
    uint32_t value = number(entry, field);
    if (field.kind == HeadIndexField::LIBRARY_FLAGS)
        value &= ~(HEADIDX_USER_TAG | HEADIDX_LOADED);
    HeadIndexText result;
    snprintf(result.text, sizeof result.text, formats[field.kind], value);
    return result;
}

void headidx_set_number(HeadIndexEntry &entry, const HeadIndexField &field, uint32_t value)
{
    // A 16-bit field keeps the low half: 0x12345 is stored as 0x2345.
    const uint16_t half = value;
    if (field.size == sizeof half)
        memcpy(headidx_text(entry, field), &half, sizeof half);
    else
        memcpy(headidx_text(entry, field), &value, sizeof value);
}

HeadIndexText headidx_uuid_text(const uint8_t *uuid)
{
    HeadIndexText result;
    snprintf(result.text, sizeof result.text, "%s", uuid_from_bytes(uuid).toByteArray().constData());
    return result;
}

void headidx_parse_uuid(const char *text, uint8_t *uuid)
{
    uuid_to_bytes(QUuid(QByteArray(text)), uuid);
}
