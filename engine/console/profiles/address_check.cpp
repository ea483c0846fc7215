/*
 * Judges an address and mask for a device, and searches the console's network for a free one.
 * ip_check returns at once when the mask or the network is wrong, because the later tests build on
 * them; after that it collects problems. ip_find_free runs it on one host after another. Addresses
 * and masks are in network byte order throughout, apart from the table of reserved ranges and the
 * host numbers.
 */
#include "engine/console/profiles/address_check.h"

#include <algorithm>
#include <arpa/inet.h>
#include <bit>

#include "engine/dmxnet/artnet/artnet_nodes.h"
#include "engine/dmxnet/devices/tnet_devices.h"
#include "engine/services/media_servers.h"
#include "engine/show/settings/options.h"

namespace
{

constexpr uint32_t FIRST_OCTET = 0xFF;

struct ReservedRange {
    uint32_t first; // as it is written: the first octet on top
    int bits;
};
constexpr ReservedRange reserved_ranges[] = {
    {0xE0000000, 4}, {0x64400000, 10}, {0xC0000000, 24}, {0xC0586300, 24}, {0xA9FE0000, 16}};

uint32_t mask_of_length(int bits)
{
    // The shift is done in 64 bits because a length of 0 shifts by 32, which a 32-bit value
    // doesn't allow. A length of 10 gives 255.192.0.0.
    return htonl(uint32_t(~0ull << (32 - bits)));
}

uint64_t ip_problem(IpProblem problem, uint32_t address_bits, uint32_t mask_bits)
{
    return uint64_t(octet_mask(address_bits, mask_bits)) << 32 | problem;
}

uint64_t reserved_problems(uint32_t address, uint32_t mask)
{
    const uint32_t host = address & ~mask;
    // Host bits that are all 0 or all 1 mean the network itself or its broadcast address. The
    // octets at fault are then those of the host part.
    uint64_t problems = !host || host == ~mask ? ip_problem(IP_PROBLEM_RESERVED, ~mask, 0) : 0;
    for (const ReservedRange &range : reserved_ranges)
        if ((address & mask_of_length(range.bits)) == htonl(range.first))
            problems |= ip_problem(IP_PROBLEM_RESERVED, mask_of_length(range.bits), 0);
    return problems;
}

bool address_is_taken(uint32_t address)
{
    for (int node = 0; node < artnet_max_nodes(); ++node)
        if (bool unused; address && artnet_get_node(node, &unused, &unused) == address)
            return true;
    // Held until the return value has been worked out, so it covers both searches below.
    const std::lock_guard lock(media_preview_lock);
    return address == option_ip ||
           std::ranges::any_of(tnet_device_table,
                               [=](const TolvNetDevice &device) {
                                   return device.flags & TD_ONLINE && device.ip == address;
                               }) ||
           std::ranges::any_of(media_servers, [=](const MediaServerEntry &server) {
               return server.flags & MEDIA_ENABLED && server.address == address;
           });
}

} // namespace

int octet_mask(uint32_t address, uint32_t mask)
{
    const uint64_t octets = uint64_t(mask) << 32 | address;
    int result = 0;
    for (int octet = 0; octet < 8; ++octet)
        if (uint8_t(octets >> 8 * octet))
            result |= 1 << octet;
    return result;
}

uint64_t ip_check(uint32_t address, uint32_t mask, uint32_t own, int flags)
{
    if (const uint32_t stray = mask & ~mask_of_length(std::countl_one(ntohl(mask))))
        return ip_problem(IP_PROBLEM_BAD_MASK, 0, stray);
    if (!(flags & IP_CHECK_ANY_NETWORK)) {
        if (mask != option_subnet_mask)
            return ip_problem(IP_PROBLEM_OTHER_MASK, 0, mask ^ option_subnet_mask);
        if (const uint32_t outside = (address ^ option_ip) & mask)
            return ip_problem(IP_PROBLEM_OTHER_NETWORK, outside, 0);
    }

    uint64_t problems = reserved_problems(address, mask);
    if (const uint32_t first = address & FIRST_OCTET; first != 2 && first != 10)
        problems |= ip_problem(IP_PROBLEM_UNUSUAL_NETWORK, FIRST_OCTET, 0);
    else if (mask != FIRST_OCTET)
        problems |= ip_problem(IP_PROBLEM_UNUSUAL_MASK, 0, mask ^ FIRST_OCTET);
    // The device's present address is left out of the search, as the device itself would be found
    // there.
    if (address != own && address_is_taken(address))
        problems |= ip_problem(IP_PROBLEM_IN_USE, ~mask, 0);
    return problems;
}

uint32_t ip_find_free(uint32_t first_host, uint32_t own)
{
    constexpr uint32_t of_every_host =
        IP_PROBLEM_BAD_MASK | IP_PROBLEM_UNUSUAL_MASK | IP_PROBLEM_UNUSUAL_NETWORK;
    const uint32_t mask = option_subnet_mask;
    const auto address_of = [mask](uint32_t host) { return (option_ip & mask) | (htonl(host) & ~mask); };
    // Counts in 64 bits, since with a mask of 0 a 32-bit count could never pass the limit.
    for (uint64_t tried = 0; tried <= ntohl(~mask); ++tried) {
        const uint32_t address = address_of(first_host + uint32_t(tried));
        const uint64_t problems = ip_check(address, mask, own, 0);
        if (!problems)
            return address;
        if (problems & of_every_host)
            break;
    }
    // After a full round this is the host tried last, because the numbers wrap.
    return address_of(first_host - 1);
}
