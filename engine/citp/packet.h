#pragma once
// Builds CITP messages.

#include <QString>
#include <cstdint>
#include <span>

#include "engine/citp/message.h"

constexpr int MSEX_PACKET_SIZE = 65536;

// A value that doesn't fit is left out whole, and sets `full`.
struct MsexPacket {
    uint8_t bytes[MSEX_PACKET_SIZE];
    int length;
    bool full;
};

void msex_packet_begin(MsexPacket *packet, int version, uint32_t type); // of MSEX 1.`version`
void citp_private_begin(MsexPacket *packet, uint32_t type);
void citp_packet_begin(MsexPacket *packet, uint32_t layer, uint32_t type);
void citp_peer_begin(MsexPacket *packet, uint32_t type);

void msex_put_u8(MsexPacket *packet, int value);
void msex_put_u16(MsexPacket *packet, int value);
void msex_put_u32(MsexPacket *packet, uint32_t value);
void msex_put_zero_u64(MsexPacket *packet);
void msex_put_bytes(MsexPacket *packet, const void *data, int length);
void msex_put_string(MsexPacket *packet, const QByteArray &text); // 8-bit, with its zero
void msex_put_ucs2(MsexPacket *packet, const QString &text);      // with its zero

// Puts a count of 8 or 16 bits, and as many of the entries as both the count and the packet can hold.
template <typename Entries, typename PutEntry>
void msex_put_list(MsexPacket *packet, bool wide, const Entries &entries, PutEntry put_entry)
{
    const int limit = wide ? 0xFFFF : 0xFF;
    const int place = packet->length;
    const auto put_count = [&](int count) {
        wide ? msex_put_u16(packet, count) : msex_put_u8(packet, count);
    };
    put_count(0);
    int count = 0;
    for (const auto &entry : entries) {
        const int before = packet->length;
        if (count == limit || packet->full)
            break;
        put_entry(entry);
        if (packet->full) {
            packet->length = before;
            break;
        }
        ++count;
    }
    const int length = packet->length;
    packet->length = place;
    packet->full = false;
    put_count(count);
    packet->length = length;
}

// The message, with its size written.
std::span<const uint8_t> msex_packet_finish(MsexPacket *packet);
