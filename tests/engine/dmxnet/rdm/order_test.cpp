/*
 * Checks that the device table comes out in the order of the cable, as the relay and splitter
 * procedures work it out. A script on the Line plays the special devices, rdm_proc_start begins a
 * procedure, and after the ticks uids_in_table is compared with the cable. The first test looks at
 * the request to splitters that goes ahead of a discovery.
 */
#include <gmock/gmock.h>

#include "engine/dmxnet/rdm/options.h"
#include "engine/dmxnet/rdm/procedures/device_order.h"
#include "engine/dmxnet/rdm/rdm.h"
#include "engine/show/settings/settings.h"
#include "tests/engine/dmxnet/rdm/line.h"

namespace
{
std::vector<uint64_t> uids_in_table()
{
    std::vector<uint64_t> uids;
    for (const RdmDevice &device : rdm_devices())
        uids.push_back(device.uid);
    return uids;
}
} // namespace

TEST(RdmOrder, SplittersAreReadiedBeforeADiscovery)
{
    Line line;
    EXPECT_FALSE(rdm_request_device_order(0));
    rdm_options = RDM_OPTION_DEVICE_ORDER;
    EXPECT_TRUE(rdm_request_device_order(0));
    line.tick(35);
    EXPECT_THAT(line.pids(), testing::ElementsAre(0xC8E8));
    EXPECT_EQ(line.discovery_packets, 0);
    line.tick();
    EXPECT_EQ(rdm_proc_state_get(), RDM_PROC_DISCOVERY);
}

// A closed relay ends the line, and counts the openings that it hears.
TEST(RdmOrder, RelaysTellTheirPlaceAndThatOfTheOthers)
{
    const std::vector<uint64_t> cable = {0x21A400000009, 0x100000005, 0x21A400000002, 0x21A400000007,
                                         0x100000001};
    Line line;
    for (uint64_t uid : cable)
        line.add(uid)->order = 40; // of an earlier run
    rdm_sort_devices();
    int passed = 0; // relays that let the line through
    std::map<uint64_t, int> counts;
    line.script = [&](const Asked &asked) -> std::optional<Bytes> {
        std::vector<uint64_t> reached;
        for (int relays = 0; uint64_t uid : cable) {
            // The line reaches up to and including the first closed relay: with passed at 0 that
            // is 0x21A400000009 alone, with 1 also the lamp and the relay behind it.
            if (relays <= passed || rdm_proc_state_get() != RDM_PROC_RELAY_ORDER)
                reached.push_back(uid);
            relays += rdm_maker(uid) == RDM_MAKER_RELAY;
        }
        if (asked.pid == 0xEE00) {
            passed = asked.data[0] ? 0 : passed + 1;
            // Nearer relays hear more: three openings after a reset leave the relays at 3, 2 and 1
            // along the cable.
            for (uint64_t uid : reached)
                counts[uid] = asked.data[0] ? 0 : counts[uid] + 1;
        }
        if (!std::ranges::count(reached, asked.uid))
            return Bytes();
        if (asked.pid == 0xEE01)
            return reply_packet(asked.uid, 0x21, 0xEE01, {be(counts[asked.uid], 2)});
        // An empty optional, unlike the empty Bytes above, lets the device answer for itself.
        return {};
    };
    rdm_proc_start(RDM_PROC_RELAY_ORDER, RDM_RELAY_ORDER_FIRST_STEP);
    ASSERT_TRUE(line.runUntilIdle());
    EXPECT_EQ(uids_in_table(), cable);
}

TEST(RdmOrder, SplittersNameOneAnotherAlongTheCable)
{
    // The lamps' ids fall along the cable, so a table sorted by uid would fail.
    constexpr uint64_t NANO_1 = 0xC800000009, NANO_2 = 0xC800000001, LAMP_1 = 0x100000008,
                       BETWEEN = 0x100000007, LAMP_2 = 0x100000006;
    Line line;
    line.add(NANO_1);
    int finalized = 0;
    line.script = [&](const Asked &asked) -> std::optional<Bytes> {
        Bytes data(16);
        // Four zero bytes open the good answer, where the failed one has a 1. The list runs from
        // the far end back to the splitter, so BETWEEN, named last, comes right behind NANO_1.
        if (asked.pid == 0xC8E6 && asked.uid == NANO_1) // it fails once
            data = finalized++ ? Bytes(4) + be(NANO_2, 6) + be(LAMP_2, 6) + be(BETWEEN, 6) : be(1, 4);
        return reply_packet(asked.uid, 0x31, asked.pid, {data});
    };
    rdm_proc_start(RDM_PROC_SPLITTER_ORDER, RDM_SPLITTER_ORDER_FIRST_STEP);
    line.tick(45);
    receive(reply_packet(NANO_1, 0x21, 0xC8DE, {be(NANO_1, 6) + be(LAMP_1, 6)}));
    while (rdm_proc_state_get() == RDM_PROC_SPLITTER_ORDER)
        line.tick();
    EXPECT_THAT(uids_in_table(), testing::ElementsAre(LAMP_1, NANO_1, BETWEEN, LAMP_2, NANO_2));
    EXPECT_EQ(rdm_cable_position(LAMP_2), 3);
}
