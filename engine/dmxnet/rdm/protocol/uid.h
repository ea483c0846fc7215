// The unique id of an RDM device: the maker in bits 32 to 47 and the device below; 0 is none.
#pragma once

#include <cstdint>

#include "engine/foundation/wire/wire.h"

constexpr int RDM_UID_SIZE = 6;
constexpr uint64_t RDM_BROADCAST = 0xFFFFFFFFFFFF;
constexpr uint32_t RDM_ALL_DEVICES = 0xFFFFFFFF; // the device part of a broadcast

// Makers of line equipment that can tell the order of devices along a cable.
constexpr uint16_t RDM_MAKER_SPLITTER = 0x00C8;
constexpr uint16_t RDM_MAKER_RELAY = 0x21A4;

// The two arguments of "%04X-%08X".
#define RDM_UID_PARTS(uid) unsigned(rdm_maker(uid)), unsigned(uint32_t(uid))

constexpr uint16_t rdm_maker(uint64_t uid)
{
    return uint16_t(uid >> 32);
}

constexpr uint64_t rdm_make_uid(uint16_t maker, uint32_t device)
{
    return uint64_t(maker) << 32 | device;
}

constexpr uint64_t rdm_maker_broadcast(uint16_t maker)
{
    return rdm_make_uid(maker, RDM_ALL_DEVICES);
}

constexpr bool rdm_is_broadcast(uint64_t uid)
{
    return uint32_t(uid) == RDM_ALL_DEVICES;
}

// Whether a message for `destination` is meant for this device.
constexpr bool rdm_addresses(uint64_t destination, uint64_t uid)
{
    return destination == uid || destination == RDM_BROADCAST ||
           destination == rdm_maker_broadcast(rdm_maker(uid));
}

inline void rdm_uid_to_bytes(uint64_t uid, uint8_t *bytes)
{
    put_be16(bytes, rdm_maker(uid));
    put_be32(bytes + 2, uint32_t(uid));
}

inline uint64_t rdm_uid_from_bytes(const uint8_t *bytes)
{
    return rdm_make_uid(get_be16(bytes), get_be32(bytes + 2));
}
