/*
 * Checks the helpers for IPv4 addresses and masks, which hold an address as a 32-bit number with
 * its first byte on top. The mask and subnet cases write addresses as text and convert them by
 * ip(), so they lean on ip_parse, which is itself compared with a plain number.
 */
#include "engine/dmxnet/ipv4.h"

#include <gtest/gtest.h>

namespace
{
uint32_t ip(const char *text)
{
    uint32_t address;
    EXPECT_TRUE(ip_parse(text, &address)) << text;
    return address;
}
} // namespace

TEST(Ipv4, PrefixOfAMask)
{
    EXPECT_EQ(ip_mask_prefix(ip("255.255.255.252")), 30);
    EXPECT_EQ(ip_mask_prefix(ip("255.0.0.0")), 8);
    for (const char *mask : {"255.255.255.254", "255.0.255.0", "254.0.0.0", "0.0.0.0", "255.255.255.255"})
        EXPECT_EQ(ip_mask_prefix(ip(mask)), 0) << mask;
    EXPECT_EQ(ip_prefix_to_mask(20), ip("255.255.240.0"));
    EXPECT_EQ(ip_prefix_to_mask(33), ip("255.255.255.0"));
    EXPECT_EQ(ip_prefix_to_mask(0), 0u);
}

TEST(Ipv4, Texts)
{
    // Leading zeros don't make a number octal: 010 is 10, so the last byte is 0x0A.
    EXPECT_EQ(ip("192.168.001.010"), 0xC0A8010Au);
    for (const char *text : {"256.1.1.1", "1.2.3", "", "192.168.0001.010"}) {
        // Starts at 1, so that the check for 0 shows that a failed parse overwrites it.
        uint32_t address = 1;
        EXPECT_FALSE(ip_parse(text, &address)) << text;
        EXPECT_EQ(address, 0u);
    }
    // The longest text has 15 characters, which fills the buffer together with the terminating
    // zero.
    char buffer[16];
    EXPECT_STREQ(ip_to_text(0xFFFFFFFF, buffer), "255.255.255.255");
}

TEST(Ipv4, Subnets)
{
    const uint32_t wide = ip("255.255.0.0"), narrow = ip("255.255.255.0");
    EXPECT_TRUE(ip_in_subnet(ip("10.1.2.3"), narrow, ip("10.1.0.0"), wide));
    EXPECT_FALSE(ip_in_subnet(ip("10.1.2.3"), wide, ip("10.1.2.0"), narrow)); // the wider one isn't inside
    EXPECT_FALSE(ip_in_subnet(ip("10.1.2.255"), narrow, ip("10.1.0.0"), wide));
    EXPECT_TRUE(ip_is_private(ip("172.31.0.1"), narrow));
    EXPECT_FALSE(ip_is_private(ip("172.32.0.1"), narrow));

    const struct {
        const char *address, *mask, *becomes;
    } cases[] = {
        {"192.168.0.5", "255.0.0.0", "255.255.255.0"}, {"192.168.0.5", "255.255.0.0", "255.255.0.0"},
        {"172.16.0.1", "255.0.0.0", "255.255.255.0"},  {"169.254.1.1", "255.0.0.0", "255.255.0.0"},
        {"10.0.0.1", "255.255.255.0", "255.0.0.0"},    {"8.8.8.8", "128.0.0.0", "128.0.0.0"},
    };
    for (const auto &row : cases) {
        uint32_t mask = ip(row.mask);
        ip_default_mask(ip(row.address), &mask);
        EXPECT_EQ(mask, ip(row.becomes)) << row.address;
    }
}
