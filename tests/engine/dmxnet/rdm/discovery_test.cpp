/*
 * Drives RDM discovery and the status poll against simulated lines, and checks which devices reach
 * the device table and how much traffic that takes. Tests fill line.devices, start a search and
 * let it run by deliveries or ticks. The Line has to exist before the search starts, as its
 * constructor registers the port that the engine sends on.
 */
#include <gmock/gmock.h>
#include <random>

#include "engine/dmxnet/rdm/controller/parameters.h"
#include "engine/dmxnet/rdm/controller/requests.h"
#include "engine/dmxnet/rdm/options.h"
#include "engine/dmxnet/rdm/procedures/direct_discovery.h"
#include "engine/dmxnet/rdm/rdm.h"
#include "engine/show/settings/settings.h"
#include "tests/engine/dmxnet/rdm/line.h"

TEST(RdmDiscovery, FindsAllOnALineWithCollisionsAndDevicesThatDontMute)
{
    Line line;
    std::mt19937_64 random(1);
    while (line.devices.size() < 200) { // a few makers, and neighbours among them
        const uint64_t uid = rdm_make_uid(uint16_t(0x1000 + random() % 5 * 0x1111), uint32_t(random()));
        line.devices[uid];
        // When the size is a multiple of 20 this adds a neighbour that differs in the last bit
        // alone; otherwise it names uid again and adds nothing.
        line.devices[line.devices.size() % 20 ? uid : uid ^ 1];
    }
    const uint64_t silent = 0x100000000005, never_muted = 0x211100000009;
    line.devices[silent].muting = LineDevice::IGNORES_MUTE;
    line.devices[never_muted].muting = LineDevice::CONFIRMS_ONLY;

    EXPECT_STREQ(rdm_start_discovery(0), "Requested nodes to perform RDM discovery Uni 1");
    // No tick passes here: the replies alone have to bring on the next packets until the search
    // ends by itself.
    while (rdm_direct_discovery_busy())
        line.deliver();
    EXPECT_LT(line.discovery_packets, 30000);
    // The silent device answers the search but never confirms a mute, so it must stay out of the
    // table.
    for (const auto &[uid, device] : line.devices)
        EXPECT_EQ(rdm_find_device(uid) != nullptr, uid != silent) << std::hex << uid;
    EXPECT_EQ(rdm_device_count, int(line.devices.size()) - 1);
    EXPECT_TRUE(std::ranges::is_sorted(rdm_devices(), {}, &RdmDevice::uid));

    ASSERT_TRUE(line.runUntilIdle());
    EXPECT_TRUE(rdm_devices_complete());
    EXPECT_STREQ(rdm_find_device(never_muted)->device_label, "unnamed");
    EXPECT_EQ(std::ranges::count(line.pids(), 0x0080), 5); // once for each maker's model
}

TEST(RdmDiscovery, AnEmptyLineTakesTwoPasses)
{
    EXPECT_STREQ(rdm_start_discovery(RDM_ALL_UNIVERSES), "No RDM nodes or ports");
    Line line;
    rdm_start_discovery(RDM_ALL_UNIVERSES);
    EXPECT_TRUE(line.runUntilIdle(5));
    EXPECT_EQ(line.discovery_packets, 4);
}

TEST(RdmDiscovery, ALostPacketDoesNotStopThePortForGood)
{
    Line line;
    RdmDevice *device = line.add(0x100000001);
    // A lost packet brings no reply at all, not even the empty one that stands for silence, so the
    // search must get over it without being called.
    line.loses_packets = true;
    rdm_start_discovery(0);
    line.loses_packets = false;
    rdm_set_dmx_address(device, 8);
    line.tick(20);
    EXPECT_TRUE(line.asked.empty()); // the line belongs to the search
    ASSERT_TRUE(line.runUntilIdle(200));
    rdm_set_dmx_address(device, 9);
    line.runUntilIdle();
    EXPECT_EQ(device->start_address, 9);
}

TEST(RdmDiscovery, AnAnswerFromBeforeTheSearchHidesNoDevice)
{
    for (int late : {0, 1, 2}) {
        Line line;
        const RdmDevice *known = line.add(0x100000001, {.late = late, .twice = true});
        rdm_get_device_info(known);
        line.tick();
        // The device table is not part of the Line, so each round takes fresh ids: 0x100000010,
        // 0x200000020, 0x300000030.
        const uint64_t first_new = 0x100000010 * uint64_t(late + 1);
        for (uint64_t uid = first_new; uid < first_new + 5; ++uid)
            line.devices[uid];
        rdm_start_discovery(0);
        ASSERT_TRUE(line.runUntilIdle());
        for (uint64_t uid = first_new; uid < first_new + 5; ++uid)
            EXPECT_TRUE(rdm_find_device(uid)) << late << std::hex << " " << uid;
    }
}

TEST(RdmDiscovery, AStatusPollNoticesWhoIsGone)
{
    Line line;
    for (uint64_t uid = 0x100000001; uid <= 0x100000020; ++uid)
        line.add(uid, {.absent = uid < 0x100000020});
    rdm_options = RDM_OPTION_POLL;
    line.tick(999);
    EXPECT_TRUE(line.asked.empty());
    // runUntilIdle ticks once before it looks, so a poll that starts at tick 1000 is under way at
    // the first check.
    ASSERT_TRUE(line.runUntilIdle());
    EXPECT_EQ(rdm_count_responding(), 1);
    EXPECT_TRUE(rdm_find_device(0x100000020)->flags & RDM_RESPONDING); // although it was asked late
}
