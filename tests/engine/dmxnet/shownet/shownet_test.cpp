/*
 * Packs and expands levels directly, then decodes packets that crossed to a second host, then
 * packets built by hand with odd bounds. Decoding writes into an Input with 512 levels per
 * universe, which has to be cleared between rounds, or old levels would pass for new ones.
 */
#include "engine/dmxnet/shownet/shownet.h"

#include <gtest/gtest.h>
#include <random>

#include "engine/dmxnet/shownet/shownet_levels.h"
#include "engine/foundation/wire/wire.h"
#include "tests/engine/dmxnet/input.h"
#include "tests/support/two_hosts.h"

TEST(ShownetLevels, ComeBackAsTheyWent)
{
    std::mt19937 random(1);
    for (int steadiness : {1, 2, 4, 30, 600}) {
        std::vector<uint8_t> levels(512), packed(SHOWNET_PACKED_MAX), expanded(512);
        // A level is kept unless the draw is divisible by steadiness: 1 draws anew for each slot,
        // 600 makes runs about as long as the universe.
        for (size_t i = 1; i < levels.size(); ++i)
            levels[i] = random() % unsigned(steadiness) ? levels[i - 1] : uint8_t(random());
        const int length = shownet_pack(levels.data(), 512, packed.data());
        EXPECT_EQ(shownet_expand(packed.data(), length, expanded.data(), 512), 512);
        EXPECT_EQ(levels, expanded) << steadiness;
    }
    const std::vector<uint8_t> dark(512);
    uint8_t packed[SHOWNET_PACKED_MAX];
    // A run takes two bytes and its count seven bits, so 512 equal levels need five runs: 4 * 127
    // = 508, and 4 more.
    EXPECT_EQ(shownet_pack(dark.data(), 512, packed), 10);
}

TEST(Shownet, EveryLevelArrivesPackedOrNot)
{
    TwoHosts hosts;
    Input input(128, UF_SHOWNET_IN);
    ASSERT_EQ(shownet_open_socket(), 1);
    const int peer = hosts.socketThere("0.0.0.0", SHOWNET_PORT);

    std::vector<uint8_t> uneven(512), even(512, 9);
    // Neighbours differ by 7 modulo 256, so uneven has no runs to pack, while even is one long
    // run.
    for (int i = 0; i < 512; ++i)
        uneven[size_t(i)] = uint8_t(i * 7);
    for (const auto &levels : {uneven, even}) {
        ASSERT_EQ(shownet_send_dmx(levels.data(), 127, 512), SHOWNET_PACKET_SIZE);
        uint8_t packet[SHOWNET_PACKET_SIZE];
        ASSERT_EQ(TwoHosts::receive(peer, packet, sizeof packet), SHOWNET_PACKET_SIZE);

        shownet_decode(packet, sizeof packet, input.buffer(), 9);
        EXPECT_EQ(input.at(127, 512), 0) << "our own packets don't count";
        // With another address of our own, the same bytes count as a stranger's.
        net_console_ip = address("10.77.0.9");
        shownet_decode(packet, sizeof packet, input.buffer(), 9);
        EXPECT_TRUE(std::equal(levels.begin(), levels.end(), input.buffer() + 127 * 512));
        input.levels.assign(input.levels.size(), 0);
        net_console_ip = address("10.77.0.1");
    }
    EXPECT_EQ(shownet_send_dmx(even.data(), 128, 512), 0) << "the packet can't name this universe";
}

TEST(Shownet, TakesOnlyWhatCame)
{
    Input input(128, UF_SHOWNET_IN);
    // The levels lie between the bounds 11 and end, so 13 means two bytes. A length equal to
    // slots, 523 - 11 = 512, means plain levels; otherwise 0x85 repeats the next byte five times
    // and 0x04 announces four single levels. From slot 511 a run of five has room for two.
    const struct {
        const char *what;
        int first_slot, slots, end;
        std::vector<uint8_t> levels;
        int filled;
    } cases[] = {
        {"a run", 1, 512, 13, {0x85, 7}, 5},
        {"slot 0 doesn't exist", 0, 512, 13, {0x85, 7}, 0},
        {"a run past the last slot", 511, 512, 13, {0x85, 7}, 2},
        {"half a run", 1, 512, 12, {0x85}, 0},
        {"more than came", 1, 512, 0xFFFF, {0x04, 7, 7}, 2},
        {"plain, and more than came", 1, 512, 523, {7, 7, 7}, 3},
        {"an end before the start", 1, 512, 5, {0x85, 7}, 0},
    };
    for (const auto &row : cases) {
        std::vector<uint8_t> bytes(47);
        put_be16(bytes.data(), 0x808F);
        bytes[2] = 1;
        put_le16(bytes.data() + 6, row.first_slot);
        put_le16(bytes.data() + 14, row.slots);
        put_le16(bytes.data() + 22, 11);
        put_le16(bytes.data() + 24, row.end);
        bytes.insert(bytes.end(), row.levels.begin(), row.levels.end());
        input.levels.assign(input.levels.size(), 0);
        shownet_decode(bytes.data(), int(bytes.size()), input.buffer(), 9);
        // Counting over the whole buffer also catches a run that spills into the next universe.
        EXPECT_EQ(std::count(input.levels.begin(), input.levels.end(), 7), row.filled) << row.what;
    }
}
