// RDM packets (ANSI E1.20), from the start code to the checksum.
#pragma once

#include <cstddef>
#include <cstdint>

#include "engine/dmxnet/rdm/protocol/pids.h"
#include "engine/dmxnet/rdm/protocol/uid.h"

constexpr uint8_t RDM_START_CODE = 0xCC;
constexpr uint8_t RDM_SUB_START_CODE = 0x01;
constexpr int RDM_HEADER_SIZE = 24;
constexpr int RDM_CHECKSUM_SIZE = 2;
constexpr int RDM_DATA_MAX = 231; // header and data are counted in one byte
constexpr int RDM_PACKET_MIN = RDM_HEADER_SIZE + RDM_CHECKSUM_SIZE;
constexpr int RDM_PACKET_MAX = RDM_PACKET_MIN + RDM_DATA_MAX;
constexpr int RDM_LABEL_MAX = 32;

enum RdmHeaderOffset {
    RDM_AT_SUB_START_CODE = 1,
    RDM_AT_LENGTH = 2,
    RDM_AT_DESTINATION = 3,
    RDM_AT_SOURCE = 9,
    RDM_AT_TRANSACTION = 15,
    RDM_AT_PORT_ID = 16,
    RDM_AT_RESPONSE_TYPE = 16, // a reply has it in place of the port id
    RDM_AT_MESSAGE_COUNT = 17,
    RDM_AT_SUB_DEVICE = 18,
    RDM_AT_CLASS = 20,
    RDM_AT_PID = 21,
    RDM_AT_DATA_SIZE = 23,
};

// The class of a reply is that of its request plus one.
enum RdmCommandClass : uint8_t {
    RDM_DISCOVERY = 0x10,
    RDM_DISCOVERY_RESPONSE = 0x11,
    RDM_GET = 0x20,
    RDM_GET_RESPONSE = 0x21,
    RDM_SET = 0x30,
    RDM_SET_RESPONSE = 0x31,
};

enum RdmResponseType : uint8_t { RDM_ACK = 0, RDM_ACK_TIMER = 1, RDM_NACK = 2, RDM_ACK_OVERFLOW = 3 };
enum RdmNackReason { RDM_NR_UNKNOWN_PID = 0, RDM_NR_FORMAT_ERROR = 1, RDM_NR_UNSUPPORTED_CLASS = 5 };

// A packet that was read. Its data are followed by zeros, so a field behind their end reads as 0.
struct RdmMessage {
    uint64_t destination;
    uint64_t source;
    uint8_t transaction;
    uint8_t response_type;
    uint8_t message_count; // number of messages that the device has queued
    uint16_t sub_device;   // 0 = the device itself
    uint8_t command_class;
    uint16_t pid;
    int size;
    uint8_t data[RDM_DATA_MAX];

    uint16_t word(int at) const { return get_be16(data + at); }
    uint32_t dword(int at) const { return get_be32(data + at); }
    uint64_t uid(int at) const { return rdm_uid_from_bytes(data + at); }
    // The text from `at` to the end of the data, without control characters and cut to fit.
    void text(int at, char *field, size_t field_size) const;

    bool operator==(const RdmMessage &) const = default;
};

// False for what isn't RDM, or holds fewer data than it announces. The checksum isn't looked at: every
// transport has one of its own.
bool rdm_read_message(const uint8_t *packet, int length, RdmMessage *message);

// A new request takes the next number; a reply has that of its request, and so has a request that is
// repeated.
uint8_t rdm_new_transaction();
// How much later than the other a number was given. Holds for numbers of the last seconds.
int rdm_transactions_since(uint8_t earlier, uint8_t transaction);

// `packet` holds RDM_PACKET_MAX bytes. The first two give its length with the checksum, the third the
// checksum.
int rdm_build_request(uint8_t *packet, uint64_t source, uint64_t destination, uint8_t transaction,
                      int command_class, int pid);
int rdm_finish_packet(uint8_t *packet, const uint8_t *data, int size); // at most RDM_DATA_MAX
uint16_t rdm_add_checksum(uint8_t *packet);

// The UID in an answer to DISC_UNIQUE_BRANCH; 0 when it is damaged, as by a collision.
uint64_t rdm_decode_disc_reply(const uint8_t *bytes, int length);
uint64_t rdm_decode_disc_reply_checked(const uint8_t *bytes, int length);

// CRC-16/MODBUS with its bytes swapped, so that writing it high byte first sends the low byte first.
uint16_t rdm_crc16(const uint8_t *bytes, size_t length);
