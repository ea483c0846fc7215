#include "engine/dmxnet/ipv4.h"

#include <bit>
#include <cstdio>
#include <cstring>

namespace
{
constexpr uint32_t address(int a, int b, int c, int d)
{
    return uint32_t(a) << 24 | uint32_t(b) << 16 | uint32_t(c) << 8 | uint32_t(d);
}

struct PrivateRange {
    uint32_t network;
    int prefix;
    int usual_prefix; // what a mask that is too short becomes
    bool always;      // masks that are long enough are replaced, too
};

constexpr PrivateRange private_ranges[] = {
    {address(172, 16, 0, 0), 12, 24, false},  {address(192, 168, 0, 0), 16, 24, false},
    {address(10, 0, 0, 0), 8, 8, true},       {address(2, 0, 0, 0), 8, 8, true},
    {address(169, 254, 0, 0), 16, 16, false},
};
} // namespace

int ip_mask_prefix(uint32_t mask)
{
    int zeros = std::countr_zero(mask);
    if (zeros < 2 || zeros > 24 || std::countl_one(mask) != 32 - zeros)
        return 0;
    return 32 - zeros;
}

int ip_mask_prefix_even(uint32_t mask)
{
    return mask & 1 ? 0 : ip_mask_prefix(mask);
}

uint32_t ip_prefix_to_mask(int prefix)
{
    if (prefix > 32 || prefix < 0)
        return address(255, 255, 255, 0);
    return prefix ? ~0u << (32 - prefix) : 0;
}

char *ip_to_text(uint32_t ip, char *buffer)
{
    snprintf(buffer, 16, "%d.%d.%d.%d", ip >> 24, ip >> 16 & 0xFF, ip >> 8 & 0xFF, ip & 0xFF);
    return buffer;
}

int ip_parse(const char *text, uint32_t *ip)
{
    unsigned a, b, c, d;
    *ip = 0;
    if (strlen(text) >= 16 || sscanf(text, "%u.%u.%u.%u", &a, &b, &c, &d) != 4)
        return 0;
    if (a > 255 || b > 255 || c > 255 || d > 255)
        return 0;
    *ip = address(int(a), int(b), int(c), int(d));
    return 1;
}

bool ip_in_subnet(uint32_t a, uint32_t mask_a, uint32_t b, uint32_t mask_b)
{
    int prefix_a = ip_mask_prefix(mask_a);
    int prefix_b = ip_mask_prefix(mask_b);
    if (!prefix_a || !prefix_b || prefix_a < prefix_b)
        return false;
    return (a & mask_b) == (b & mask_b) && (a & ~mask_a) != ~mask_a;
}

bool ip_is_private(uint32_t ip, uint32_t mask)
{
    for (const PrivateRange &range : private_ranges)
        if (ip_in_subnet(ip, mask, range.network, ip_prefix_to_mask(range.prefix)))
            return true;
    return false;
}

void ip_default_mask(uint32_t ip, uint32_t *mask)
{
    for (const PrivateRange &range : private_ranges) {
        uint32_t range_mask = ip_prefix_to_mask(range.prefix);
        if ((ip & range_mask) == range.network && (range.always || *mask < range_mask))
            *mask = ip_prefix_to_mask(range.usual_prefix);
    }
}
