/*
 * Checks the addresses of universes, the counting of foreign senders and the choice of network
 * interfaces for each kind of traffic. The state is global: the tables of universes and
 * interfaces, the options and engine_tick, which the tests set directly. The use of an interface
 * isn't derived on reading, so net_iface_usage_update has to follow a change of the universes'
 * setup.
 */
#include "engine/show/settings/universes.h"

#include <gtest/gtest.h>

#include "engine/dmxnet/input_stats.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/show/settings/interfaces.h"
#include "engine/show/settings/options.h"
#include "tests/engine/dmxnet/input.h"
#include "tests/support/two_hosts.h"

TEST(Universes, AddressesKeepTheirPartsApart)
{
    // Sets all 15 bits of the address. Parts of the output address, the input address and some
    // flags share storage, so a part that is too wide would show in its neighbour.
    universe_set_out_address(399, 0x7FFF);
    universe_set_in_address(399, 0x1234);
    EXPECT_EQ(universe_out_address(399), 0x7FFF);
    EXPECT_EQ(universe_in_address(399), 0x1234);
    EXPECT_EQ(univ_out_address(399), 0);
    universe_nets[399] |= UN_VISUALISER;
    universe_subnets[399] |= US_SEPARATE_INPUT;
    // Clearing the output address must spare the input address and the flag.
    universe_set_out_address(399, 0);
    EXPECT_EQ(universe_in_address(399), 0x1234);
    EXPECT_TRUE(universe_nets[399] & UN_VISUALISER);

    // Valid numbers are 0 to 399. Outside of them a write has no effect and a read gives 0.
    for (int outside : {-1, 400}) {
        universe_set_in_address(outside, 5);
        EXPECT_EQ(universe_in_address(outside), 0);
    }
}

TEST(Universes, ASecondSenderOnOurAddressCountsOnceASecond)
{
    Input input(4, UF_ARTNET_IN);
    universe_flags[3] = UF_ENABLED | UF_ARTNET_OUT;
    universe_set_out_address(3, 1);
    engine_tick = 100;
    // Three packets in the same tick count as one conflict. They count for universe 3 as well,
    // since it sends on address 1.
    for (int i = 0; i < 3; ++i)
        dmx_input_stats(1, 7, i, UF_ARTNET_OUT, 1);
    EXPECT_EQ(universe_conflicts[1], 1u);
    EXPECT_EQ(universe_conflicts[3], 1u);
    // 34 ticks later the time for one count is over, and the same sender counts again.
    engine_tick += 34;
    dmx_input_stats(1, 7, 0, UF_ARTNET_OUT, 1);
    EXPECT_EQ(universe_conflicts[3], 2u);
    dmx_input_stats(1, 8, 0, UF_ARTNET_OUT, 2); // another source, on an address that we don't send
    EXPECT_EQ(universe_conflicts[1], 3u);
    EXPECT_EQ(universe_conflicts[3], 2u);
}

TEST(Interfaces, ThePrimaryAddressGetsItsUsualMask)
{
    // The mask that is passed in gives way to the one of the address's class: 8 bits for 10.x, 16
    // for 172.16.x and 24 for 192.168.x.
    const struct {
        const char *ip, *mask, *becomes;
    } cases[] = {
        {"10.1.2.3", "255.255.0.0", "255.0.0.0"},
        {"192.168.1.5", "255.255.0.0", "255.255.255.0"},
        {"172.16.0.1", "255.255.0.0", "255.255.0.0"},
    };
    for (const auto &row : cases) {
        net_set_primary(address(row.ip), address(row.mask), 0);
        EXPECT_EQ(net_iface_table[0].mask, address(row.becomes)) << row.ip;
    }
}

TEST(Interfaces, EachKindOfTrafficHasItsInterfaces)
{
    EXPECT_TRUE(net_is_own_address(address("127.0.0.1"), NET_SACN));
    EXPECT_TRUE(net_iface_list(NET_ARTNET).empty());

    net_set_primary(address("10.0.0.1"), 0, 0);
    NetIface &control = net_iface_table[NET_IFACE_CONTROL];
    control.address = address("192.168.250.1");
    control.mask = address("255.255.255.0");
    control.flags = NIF_CONTROL | NIF_HAS_DMX;
    control.usage = NIU_ENABLED;
    control.port = 2;
    EXPECT_EQ(net_iface_list(NET_ARTNET).size(), 1u);
    // The control interface carries Art-Net only with this option, so the list grows from one
    // entry to two. sACN stays on the primary interface.
    option_net_host = NET_HOST_ARTNET_ON_CONTROL;
    EXPECT_EQ(net_iface_list(NET_ARTNET).size(), 2u);
    EXPECT_EQ(net_iface_list(NET_SACN).size(), 1u);
    EXPECT_TRUE(net_iface_list(6).empty());
    EXPECT_TRUE(net_is_own_address(address("192.168.250.1"), NET_ARTNET));
    // The address is our own just for the traffic that uses its interface.
    EXPECT_FALSE(net_is_own_address(address("192.168.250.1"), NET_SACN));

    EXPECT_EQ(net_iface_for_port(2), NET_IFACE_CONTROL);
    EXPECT_EQ(net_iface_broadcast_for_port(2), address("192.168.250.255"));
    EXPECT_EQ(net_iface_broadcast_for_port(3), address("10.255.255.255"));

    uni_setup_nets[1] = 1; // the zone of port 2
    uni_setup_flags[1] = UF_PATHPORT_OUT;
    net_iface_usage_update();
    EXPECT_TRUE(control.usage & NIU_PATHPORT);
    EXPECT_EQ(net_iface_list(NET_PATHPORT).size(), 2u);
    EXPECT_EQ(net_iface_list(NET_SACN).size(), 1u);
    // Replaces the Pathport flag, so the next update has to work out the use of the interface
    // anew.
    uni_setup_flags[1] = UF_SACN_OUT;
    net_iface_usage_update();
    EXPECT_EQ(net_iface_list(NET_SACN).size(), 2u) << "what we send there is our own";
}
