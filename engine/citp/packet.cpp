/*
 * Builds messages in a fixed buffer: a begin function writes the header, the put functions append
 * fields, and msex_packet_finish fills in the size. Appending goes through take(), which refuses
 * everything once `full` is set, until a begin function or msex_put_list clears it.
 */
#include "engine/citp/packet.h"

#include <cstring>

#include "engine/foundation/wire/wire.h"

namespace
{
void begin(MsexPacket *packet, uint32_t layer)
{
    packet->length = 0;
    packet->full = false;
    msex_put_bytes(packet, "CITP\1\0", 6);
    msex_put_u16(packet, 0); // the request that it answers
    // Stands at CITP_SIZE_OFFSET: 4 letters, 2 bytes of version and 2 of the request make 8.
    msex_put_u32(packet, 0); // the size, which comes last
    msex_put_u16(packet, 1); // one part
    msex_put_u16(packet, 0); // the first
    msex_put_u32(packet, layer);
}

uint8_t *take(MsexPacket *packet, int length)
{
    // `full` stays set, so a smaller value can't slip in behind one that was left out and shift
    // the layout.
    if (packet->full || length < 0 || length > MSEX_PACKET_SIZE - packet->length) {
        packet->full = true;
        return nullptr;
    }
    uint8_t *place = packet->bytes + packet->length;
    packet->length += length;
    return place;
}
} // namespace

void msex_packet_begin(MsexPacket *packet, int version, uint32_t type)
{
    begin(packet, CITP_MSEX);
    msex_put_u8(packet, 1);
    msex_put_u8(packet, version);
    msex_put_u32(packet, type);
}

void citp_private_begin(MsexPacket *packet, uint32_t type)
{
    begin(packet, CITP_PRIVATE);
    msex_put_u8(packet, 1);
    msex_put_u8(packet, 0);
    msex_put_u32(packet, type);
}

void citp_packet_begin(MsexPacket *packet, uint32_t layer, uint32_t type)
{
    begin(packet, layer);
    msex_put_u32(packet, type);
}

void citp_peer_begin(MsexPacket *packet, uint32_t type)
{
    citp_packet_begin(packet, CITP_PINF, type);
}

void msex_put_u8(MsexPacket *packet, int value)
{
    if (uint8_t *place = take(packet, 1))
        *place = uint8_t(value);
}

void msex_put_u16(MsexPacket *packet, int value)
{
    if (uint8_t *place = take(packet, 2))
        put_le16(place, value);
}

void msex_put_u32(MsexPacket *packet, uint32_t value)
{
    if (uint8_t *place = take(packet, 4))
        put_le32(place, value);
}

void msex_put_zero_u64(MsexPacket *packet)
{
    msex_put_u32(packet, 0);
    msex_put_u32(packet, 0);
}

void msex_put_bytes(MsexPacket *packet, const void *data, int length)
{
    uint8_t *place = take(packet, length);
    // Empty data may come as a null pointer, which memcpy must not get even for zero bytes.
    if (place && length)
        memcpy(place, data, size_t(length));
}

void msex_put_string(MsexPacket *packet, const QByteArray &text)
{
    // Stops at a zero inside the text, since a reader would end there and take the rest for the
    // next fields.
    msex_put_bytes(packet, text.constData(), int(qstrnlen(text.constData(), uint(text.size()))));
    msex_put_u8(packet, 0);
}

void msex_put_ucs2(MsexPacket *packet, const QString &text)
{
    // Units go in one by one, so a text that runs out of room leaves its beginning behind.
    // msex_put_list takes such an entry back by restoring the length.
    for (const QChar unit : text)
        msex_put_u16(packet, unit.unicode());
    msex_put_u16(packet, 0);
}

std::span<const uint8_t> msex_packet_finish(MsexPacket *packet)
{
    // Writes in place, not through take(), so it works on a full packet too. The size includes the
    // header, and the span points into the packet, so it holds only until that is built anew.
    put_le32(packet->bytes + CITP_SIZE_OFFSET, uint32_t(packet->length));
    return {packet->bytes, size_t(packet->length)};
}
