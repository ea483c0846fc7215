#pragma once
// Whether an address suits a device in the console's network. The first octet is a word's lowest byte.

#include <cstdint>

enum IpProblem : uint32_t {
    IP_PROBLEM_IN_USE = 0x1,
    IP_PROBLEM_BAD_MASK = 0x2,
    IP_PROBLEM_UNUSUAL_MASK = 0x4, // 2.x.x.x and 10.x.x.x go with 255.0.0.0
    IP_PROBLEM_OTHER_NETWORK = 0x8,
    IP_PROBLEM_OTHER_MASK = 0x10,
    IP_PROBLEM_RESERVED = 0x20, // also the network's own and its broadcast address
    IP_PROBLEM_UNUSUAL_NETWORK = 0x40,
};

constexpr int IP_CHECK_ANY_NETWORK = 0x1; // the address may be outside the console's network

// Bit k: octet k of the address isn't 0. Bit 4 + k: the same of the mask.
int octet_mask(uint32_t address, uint32_t mask);

// IpProblem in the lower half, and the octet_mask of the octets at fault above it. `own` is the address that
// the device has now.
uint64_t ip_check(uint32_t address, uint32_t mask, uint32_t own, int flags);
uint32_t ip_find_free(uint32_t first_host, uint32_t own); // the last one tried when there is none
