/*
 * Converts IPv4 addresses between 32-bit numbers and dotted text, and UUIDs between QUuid and 16
 * raw bytes.
 */
#include "engine/foundation/text/identifiers.h"

#include "engine/foundation/text/text.h"

#include <QtEndian>
#include <cstring>

constexpr int uuid_byte_count = 16;
constexpr int dotted_address_size = 16;

const char *ip_to_cstr(uint32_t address)
{
    static thread_local char text[dotted_address_size];
    return qstrncpy(text, ip_to_bytes(address), sizeof text);
}

const char *ip_to_cstr_be(uint32_t address)
{
    static thread_local char text[dotted_address_size];
    // The swap brings the first octet into the lowest byte, where ip_to_bytes starts.
    return qstrncpy(text, ip_to_bytes(qbswap(address)), sizeof text);
}

uint32_t ip_from_text(const char *text)
{
    uint8_t octets[4] = {};
    for (int n = 0; *text && n < 4; ++text) {
        if (*text == '.')
            ++n;
        else if (*text >= '0' && *text <= '9')
            octets[n] = uint8_t(octets[n] * 10 + *text - '0');
    }
    return qFromLittleEndian<uint32_t>(octets);
}

QUuid uuid_from_bytes(const uint8_t *bytes)
{
    // Wraps the caller's bytes without a copy; the QUuid then holds its own values.
    return QUuid::fromRfc4122(
        QByteArray::fromRawData(reinterpret_cast<const char *>(bytes), uuid_byte_count));
}

void uuid_to_bytes(const QUuid &uuid, uint8_t *bytes)
{
    memcpy(bytes, uuid.toRfc4122().constData(), uuid_byte_count);
}
