#include "engine/dmxnet/sacn/sacn_packet.h"

#include <algorithm>
#include <cstring>

#include "engine/foundation/wire/wire.h"

namespace
{
constexpr char ACN_ID[12] = "ASC-E1.17";
constexpr uint32_t ROOT_DATA = 4;
constexpr uint32_t ROOT_EXTENDED = 8;
constexpr uint32_t FRAMING_DATA = 2;
constexpr uint32_t FRAMING_SYNC = 1;
constexpr uint8_t DMP_SET_PROPERTY = 2;
constexpr uint8_t DMP_ADDRESS_TYPE = 0xA1;
constexpr int NAME_SIZE = 64;

// Offsets from the start of the packet.
constexpr int ROOT = 16;
constexpr int CID = 22;
constexpr int FRAMING = 38;
constexpr int NAME = 44;
constexpr int PRIORITY = 108;
constexpr int SYNC_ADDRESS = 109;
constexpr int SEQUENCE = 111;
constexpr int OPTIONS = 112;
constexpr int UNIVERSE = 113;
constexpr int DMP = 115;
constexpr int PROPERTY_COUNT = 123;
constexpr int START_CODE = 125;

void start_pdu(uint8_t *pdu, int length)
{
    sacn_pdu_set_flags(pdu, false, false, false);
    sacn_pdu_set_length(pdu, uint32_t(length), false);
}

void start_packet(uint8_t *packet, int size, uint32_t root_vector, const uint8_t *cid)
{
    memset(packet, 0, size_t(size));
    put_be16(packet, 0x0010);
    memcpy(packet + 4, ACN_ID, sizeof ACN_ID);
    start_pdu(packet + ROOT, size - ROOT);
    put_be32(packet + ROOT + 2, root_vector);
    memcpy(packet + CID, cid, SACN_CID_SIZE);
}

// The first byte of a PDU says which of its parts it brings itself.
constexpr uint8_t PDU_HAS_VECTOR = 0x40, PDU_HAS_HEADER = 0x20, PDU_HAS_DATA = 0x10;
constexpr uint8_t PDU_PARTS = PDU_HAS_VECTOR | PDU_HAS_HEADER | PDU_HAS_DATA;
constexpr uint32_t FIRST_GROUP = 0xEFFF0000; // 239.255.0.0
} // namespace

void sacn_pdu_set_flags(uint8_t *pdu, bool inherit_vector, bool inherit_header, bool inherit_data)
{
    pdu[0] = uint8_t((pdu[0] & ~PDU_PARTS) | (inherit_vector ? 0 : PDU_HAS_VECTOR) |
                     (inherit_header ? 0 : PDU_HAS_HEADER) | (inherit_data ? 0 : PDU_HAS_DATA));
}

void sacn_pdu_set_length(uint8_t *pdu, uint32_t length, bool own_bytes)
{
    constexpr uint32_t SHORT_MAX = 4095;
    const uint8_t flags = pdu[0] & PDU_PARTS;
    if (length + own_bytes <= SHORT_MAX) {
        put_be16(pdu, int(length + own_bytes));
        pdu[0] |= flags;
        return;
    }
    length += own_bytes ? 2 : 0;
    pdu[0] = uint8_t(0x80 | flags | (length >> 16 & 0xF));
    put_be16(pdu + 1, int(length & 0xFFFF));
}

void sacn_init_packet(uint8_t *packet, const uint8_t *cid, const char *name, int priority, int universe,
                      int slot_count, int options, int sync_universe)
{
    const int size = SACN_HEADER_SIZE + slot_count;
    start_packet(packet, SACN_HEADER_SIZE, ROOT_DATA, cid);
    start_pdu(packet + ROOT, size - ROOT);

    start_pdu(packet + FRAMING, size - FRAMING);
    put_be32(packet + FRAMING + 2, FRAMING_DATA);
    memcpy(packet + NAME, name, strnlen(name, NAME_SIZE - 1));
    packet[PRIORITY] = uint8_t(priority);
    put_be16(packet + SYNC_ADDRESS, sync_universe);
    packet[OPTIONS] = uint8_t(options);
    put_be16(packet + UNIVERSE, universe);

    start_pdu(packet + DMP, size - DMP);
    packet[DMP + 2] = DMP_SET_PROPERTY;
    packet[DMP + 3] = DMP_ADDRESS_TYPE;
    put_be16(packet + DMP + 6, 1); // address increment
    put_be16(packet + PROPERTY_COUNT, slot_count + 1);
}

void sacn_set_sequence(uint8_t *packet, int sequence)
{
    packet[SEQUENCE] = uint8_t(sequence);
}

void sacn_build_sync(uint8_t *packet, const uint8_t *cid, int sequence, int sync_universe)
{
    start_packet(packet, SACN_SYNC_SIZE, ROOT_EXTENDED, cid);
    start_pdu(packet + FRAMING, SACN_SYNC_SIZE - FRAMING);
    put_be32(packet + FRAMING + 2, FRAMING_SYNC);
    packet[FRAMING + 6] = uint8_t(sequence);
    put_be16(packet + FRAMING + 7, sync_universe);
}

bool sacn_parse(const uint8_t *packet, int length, SacnData *data)
{
    if (length < START_CODE || memcmp(packet + 4, ACN_ID, sizeof ACN_ID) ||
        get_be32(packet + ROOT + 2) != ROOT_DATA || get_be32(packet + FRAMING + 2) != FRAMING_DATA)
        return false;
    const uint8_t *dmp = packet + DMP;
    if (dmp[2] != DMP_SET_PROPERTY || dmp[3] != DMP_ADDRESS_TYPE || get_be16(dmp + 4) != 0 ||
        get_be16(dmp + 6) != 1)
        return false;

    data->cid = packet + CID;
    memcpy(data->source_name, packet + NAME, NAME_SIZE);
    data->source_name[NAME_SIZE - 1] = 0;
    data->priority = packet[PRIORITY];
    data->options = packet[OPTIONS];
    data->sequence = packet[SEQUENCE];
    data->universe = get_be16(packet + UNIVERSE);
    data->start_code = length > START_CODE ? packet[START_CODE] : 0;
    // The packet's own count includes the start code, and may claim more than came.
    data->slot_count =
        std::clamp(get_be16(packet + PROPERTY_COUNT) - 1, 0, std::max(length - SACN_HEADER_SIZE, 0));
    data->levels = packet + SACN_HEADER_SIZE;
    return true;
}

bool sacn_parse_checked(const uint8_t *packet, int length, SacnData *data)
{
    return length >= START_CODE && get_be16(packet) == 0x0010 && sacn_parse(packet, length, data);
}

uint32_t sacn_group(int universe)
{
    if (universe < 1 || universe > 63999)
        return 0;
    return FIRST_GROUP | uint32_t(universe);
}
