// The nested PDUs of ANSI E1.33, which RDMnet and LLRP share. Each starts with its flags and its length.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

using AcnCid = std::array<uint8_t, 16>; // names a program or device
using AcnBytes = std::span<const uint8_t>;

constexpr uint8_t ACN_PACKET_ID[12] = "ASC-E1.17";
constexpr uint8_t ACN_PDU_FLAGS = 0xF0;
constexpr int ACN_PDU_HEADER = 3;

// RDMnet and LLRP messages have a preamble of 16 bytes; then comes the root PDU with its vector and the
// sender's CID.
constexpr int ACN_AT_ROOT_VECTOR = 19;
constexpr int ACN_AT_SENDER = 23;
constexpr int ACN_AT_ROOT_DATA = 39;

// Puts a message together, high bytes first.
struct AcnWriter {
    std::vector<uint8_t> bytes;

    AcnWriter &number(uint64_t value, int size);
    AcnWriter &data(AcnBytes more);
    AcnWriter &zeros(int count);
    std::vector<uint8_t> pdu() const; // flags, length, and what was written
};

std::vector<uint8_t> acn_root_pdu(uint32_t vector, AcnBytes data);
AcnCid acn_read_cid(const uint8_t *at);
