/*
 * Reads and builds RDM packets and decodes the special replies to discovery. A request is made in
 * two moves: rdm_build_request fills the header, then rdm_finish_packet adds the data, the sizes
 * and the checksum. Incoming bytes pass through rdm_read_message, which checks the sizes before it
 * copies anything. The CRC at the end is separate from the packet checksum, which is a plain sum.
 */
#include "engine/dmxnet/rdm/protocol/packet.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <numeric>

namespace
{
constexpr int DISC_UID_SIZE = 12; // every byte comes twice
// Six UID bytes and two checksum bytes, each doubled: 12 + 4 = 16.
constexpr int DISC_BODY_SIZE = DISC_UID_SIZE + 4;
constexpr int DISC_PREAMBLE_MAX = 7;
constexpr uint8_t DISC_PREAMBLE = 0xFE;
constexpr uint8_t DISC_SEPARATOR = 0xAA;

// Each byte of a pair carries half of the bits, and the mask drops the filler. 0xBA and 0x57 give
// 0x10 | 0x02 = 0x12.
uint64_t decode_pairs(const uint8_t *pairs, int bytes)
{
    constexpr uint8_t EVEN_BITS = 0x55, ODD_BITS = 0xAA;
    uint64_t value = 0;
    for (int i = 0; i < bytes; ++i)
        value = value << 8 | (pairs[2 * i] & EVEN_BITS) | (pairs[2 * i + 1] & ODD_BITS);
    return value;
}

// Worked out at compile time, one entry for each value of a byte; entry 1 is 0xC0C1.
constexpr std::array<uint16_t, 256> CRC_TABLE = [] {
    constexpr uint16_t REFLECTED_POLYNOMIAL = 0xA001;
    std::array<uint16_t, 256> table = {};
    for (unsigned byte = 0; byte < table.size(); ++byte) {
        uint16_t crc = uint16_t(byte);
        for (int bit = 0; bit < 8; ++bit)
            crc = crc & 1 ? crc >> 1 ^ REFLECTED_POLYNOMIAL : crc >> 1;
        table[byte] = crc;
    }
    return table;
}();
} // namespace

void RdmMessage::text(int at, char *field, size_t field_size) const
{
    // Leaves room for the closing zero that memset has put there. Control characters are dropped
    // but still count towards the limit.
    const int end = std::min(size, at + std::min(int(field_size) - 1, RDM_LABEL_MAX));
    memset(field, 0, field_size);
    for (int i = at; i < end && data[i]; ++i)
        if (data[i] >= ' ')
            *field++ = char(data[i]);
}

bool rdm_read_message(const uint8_t *packet, int length, RdmMessage *message)
{
    if (length < RDM_HEADER_SIZE || packet[RDM_AT_SUB_START_CODE] != RDM_SUB_START_CODE)
        return false;
    const int size = packet[RDM_AT_DATA_SIZE];
    // Both limits matter: the first protects message->data, the second the end of the packet. On
    // false, *message is unchanged.
    if (size > RDM_DATA_MAX || RDM_HEADER_SIZE + size > length)
        return false;
    *message = {.destination = rdm_uid_from_bytes(packet + RDM_AT_DESTINATION),
                .source = rdm_uid_from_bytes(packet + RDM_AT_SOURCE),
                .transaction = packet[RDM_AT_TRANSACTION],
                .response_type = packet[RDM_AT_RESPONSE_TYPE],
                .message_count = packet[RDM_AT_MESSAGE_COUNT],
                .sub_device = get_be16(packet + RDM_AT_SUB_DEVICE),
                .command_class = packet[RDM_AT_CLASS],
                .pid = get_be16(packet + RDM_AT_PID),
                .size = size,
                .data = {}};
    std::copy_n(packet + RDM_HEADER_SIZE, size, message->data);
    return true;
}

uint8_t rdm_new_transaction()
{
    static uint8_t next;
    return next++;
}

int rdm_transactions_since(uint8_t earlier, uint8_t transaction)
{
    // Counts across the wrap at 256: from 250 to 4 is 10. It holds for distances up to 127, and an
    // older transaction gives a negative number.
    return int8_t(transaction - earlier);
}

int rdm_build_request(uint8_t *packet, uint64_t source, uint64_t destination, uint8_t transaction,
                      int command_class, int pid)
{
    memset(packet, 0, RDM_HEADER_SIZE);
    packet[0] = RDM_START_CODE;
    packet[RDM_AT_SUB_START_CODE] = RDM_SUB_START_CODE;
    packet[RDM_AT_LENGTH] = RDM_HEADER_SIZE;
    rdm_uid_to_bytes(destination, packet + RDM_AT_DESTINATION);
    rdm_uid_to_bytes(source, packet + RDM_AT_SOURCE);
    packet[RDM_AT_TRANSACTION] = transaction;
    packet[RDM_AT_PORT_ID] = 1;
    packet[RDM_AT_CLASS] = uint8_t(command_class);
    put_be16(packet + RDM_AT_PID, pid);
    // The length includes the checksum, which is not written yet.
    return RDM_PACKET_MIN;
}

int rdm_finish_packet(uint8_t *packet, const uint8_t *data, int size)
{
    std::copy_n(data, size, packet + RDM_HEADER_SIZE);
    packet[RDM_AT_LENGTH] = uint8_t(RDM_HEADER_SIZE + size);
    packet[RDM_AT_DATA_SIZE] = uint8_t(size);
    // Has to come last, as the sum covers the data and both sizes.
    rdm_add_checksum(packet);
    return RDM_PACKET_MIN + size;
}

uint16_t rdm_add_checksum(uint8_t *packet)
{
    const int length = packet[RDM_AT_LENGTH];
    // At most 255 bytes of 255 make 65025, so the sum always fits 16 bits.
    const auto sum = uint16_t(std::accumulate(packet, packet + length, 0));
    put_be16(packet + length, sum);
    return sum;
}

uint64_t rdm_decode_disc_reply(const uint8_t *bytes, int length)
{
    // Exactly 16 bytes are taken as a body that has lost its preamble and separator.
    if (length != DISC_BODY_SIZE) {
        int preamble = 0;
        while (preamble < length && bytes[preamble] == DISC_PREAMBLE)
            ++preamble;
        // The length is tested before the separator is read, which keeps the index inside the
        // reply. A full one has 7 + 1 + 16 = 24 bytes.
        if (preamble > DISC_PREAMBLE_MAX || length - preamble <= DISC_BODY_SIZE ||
            bytes[preamble] != DISC_SEPARATOR)
            return 0;
        bytes += preamble + 1;
    }
    const auto sum = uint64_t(std::accumulate(bytes, bytes + DISC_UID_SIZE, 0));
    // The sum runs over the 12 bytes as sent, not the decoded UID. A mismatch, as when replies
    // collide, gives 0.
    return sum == decode_pairs(bytes + DISC_UID_SIZE, 2) ? decode_pairs(bytes, RDM_UID_SIZE) : 0;
}

uint64_t rdm_decode_disc_reply_checked(const uint8_t *bytes, int length)
{
    return length >= DISC_BODY_SIZE && length < RDM_PACKET_MIN ? rdm_decode_disc_reply(bytes, length) : 0;
}

uint16_t rdm_crc16(const uint8_t *bytes, size_t length)
{
    uint16_t crc = 0xFFFF;
    for (size_t i = 0; i < length; ++i)
        crc = crc >> 8 ^ CRC_TABLE[uint8_t(crc ^ bytes[i])];
    // Swaps the two bytes. The ASCII digits 1 to 9 leave 0x4B37 in the loop and return 0x374B; no
    // bytes at all return 0xFFFF.
    return uint16_t(crc << 8 | crc >> 8);
}
