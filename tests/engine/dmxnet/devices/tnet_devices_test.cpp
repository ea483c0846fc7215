/*
 * Checks how the engine finds nodes, sets them up and forgets them again. A test puts a
 * SimulatedNode on the second host, lets both sides run until the engine knows it, and gives an
 * order through the tnet_ functions. It then compares what the node took over with what the device
 * table says. Edits pass through the shared tnet_edit_copy, filled between tnet_begin_edit and
 * tnet_apply_edit. Lost frames and dead devices are played by the node's own loses and silent.
 */
#include <cstring>

#include "engine/dmxnet/devices/tnet_products.h"
#include "engine/show/settings/universes.h"
#include "tests/engine/dmxnet/devices/node_test.h"
#include "tests/support/test_console.h"

TEST_F(NodeTest, ANodeIsDetectedFollowedToItsNewAddressAndAgesOut)
{
    SimulatedNode node(hosts, "10.77.0.2", 7, 0x5103, 4);
    node.setPort(2, 3, 3, 41);
    TolvNetDevice *device = found(node);
    ASSERT_TRUE(device);
    EXPECT_STREQ(device->name, "Stage left");
    EXPECT_EQ(device->id, 7);
    ASSERT_EQ(device->port_count, 4);
    EXPECT_EQ(device->ports[2].direction, NET_PORT_OUTPUT_3);
    EXPECT_EQ(device->ports[2].universe, 41);
    EXPECT_EQ(device->ports[2].port_class, 11u);
    EXPECT_TRUE(tnet_node_present());
    // The frame has room for two entries of 17 bytes, not for the 200 it claims. The tenth name
    // fills its 16 bytes without a closing zero, so 15 characters are expected.
    Bytes names = {0, 0, 10, 0, 200, 0, 1}; // from the tenth on, and a count that lies
    names.resize(6 + 2 * 17, 'x');
    node.send(0x050C, names);
    EXPECT_TRUE(runUntil(
        node, [&] { return device->snapshot_names[9] == std::string(15, 'x'); }, 50));

    tnet_begin_edit(device);
    tnet_edit_copy.ip = address("10.77.0.4");
    ASSERT_TRUE(tnet_apply_edit(device));
    run(node, 250);
    EXPECT_EQ(node.ip, address("10.77.0.4"));
    // Only the mac ties the node to its old entry's address now; it must be followed there and not
    // be listed a second time.
    node.moveTo(address("10.77.0.5")); // now by itself
    EXPECT_EQ(found(node), device);
    EXPECT_EQ(tnet_online_count(), 1);
    EXPECT_FALSE(tnet_address_anomaly);

    // After 300 without a word it is still online, after 440 its entry is free.
    node.silent = true;
    run(node, 300);
    EXPECT_EQ(tnet_online_count(), 1);
    run(node, 140);
    EXPECT_EQ(tnet_device_table[0].flags, 0u);
}

// Address, name and a universe change in one edit. The node closes its old socket when it moves,
// so a setting sent to the old address after that would never be heard.
TEST_F(NodeTest, ANewNameArrivesWithANewAddress)
{
    const std::pair<int, int> products[] = {{0x342A, 4}, {0x334A, 5}, {0x5103, 4}, {0x5201, 0}};
    for (const auto &[product, ports] : products) {
        SimulatedNode node(hosts, "10.77.0.2", 7, product, ports);
        TolvNetDevice *device = found(node);
        tnet_begin_edit(device);
        tnet_edit_copy.ip = address("10.77.0.4");
        strcpy(tnet_edit_copy.name, "Balcony");
        tnet_edit_copy.ports[1].universe = 41;
        ASSERT_TRUE(tnet_apply_edit(device));
        run(node, 250);
        EXPECT_EQ(node.ip, address("10.77.0.4")) << std::hex << product;
        EXPECT_EQ(node.name, "Balcony") << std::hex << product;
        // The 0x5201 has no ports, so there is no ports[1] to look at.
        EXPECT_TRUE(!ports || number(node.ports[1], 20, 2) == 41) << std::hex << product;
        EXPECT_STREQ(device->name, "Balcony") << std::hex << product;
        // The next node comes with the same id and address and must not meet this entry.
        ASSERT_TRUE(tnet_remove_device(device));
    }
}

TEST_F(NodeTest, ASetUpArrivesAlthoughItsFramesAreLostTwice)
{
    SimulatedNode node(hosts, "10.77.0.2", 1, 0x5101, 5), other(hosts, "10.77.0.3", 2, 0x5101, 5);
    found(other);
    TolvNetDevice *device = found(node);
    int lost = 0;
    // The other node's report arrives while the engine waits for this node's ports to come back,
    // and must not be taken for them.
    node.loses = [&](int opcode) {
        if (opcode == 0x0302)
            other.report(); // which says nothing of this one's ports
        // With five port frames to a round, the first round is lost whole, the second loses two
        // and the third arrives. Other opcodes don't advance the count.
        return opcode == 0x0301 && ++lost <= 7;
    };
    ASSERT_TRUE(tnet_configure_ports(device, TNET_START_ABSOLUTE | 21, TNET_SACN_OUT, 0));
    run(node, 600);
    for (uint32_t k = 0; k < 5; ++k) {
        const Bytes &port = node.ports[k];
        EXPECT_EQ(Bytes(port.begin(), port.begin() + 12),
                  (Bytes{uint8_t(k), 1, 0, 3, 176, 0, 56, 0, 12, 0, 0, 2}));
        EXPECT_EQ(number(port, 20, 2), 21 + k);
        EXPECT_EQ(device->ports[k].universe, 21 + k);
    }
    EXPECT_EQ(node.heard[0x0302], 3); // and no more once the echo is right
}

TEST_F(NodeTest, ADeviceSetUpBeforeItCameGetsItsSettingsAndRoomForItsPorts)
{
    // The entry is made for another product than the one that comes, so its port count has to grow
    // to five.
    ASSERT_TRUE(tnet_add_device(5, TNET_ARTNET_OUT, 0x419B));
    SimulatedNode node(hosts, "10.77.0.2", 5, 0x334A, 5);
    // The 11 fits the two ports of the product it was added as: 5 * 2 = 10 for the first port, 11
    // for the second.
    ASSERT_TRUE(runUntil(node, [&] { return number(node.ports[1], 20, 2) == 11; }));
    EXPECT_EQ(tnet_device_table[0].port_count, 5);
    EXPECT_EQ(tnet_device_table[0].ports[4].port_class, 2u);
    EXPECT_TRUE(tnet_node_acknowledged());
    run(node, 300);
    EXPECT_EQ(tnet_device_table[0].ip, address("10.77.0.2"));
    EXPECT_EQ(node.ip, address("10.77.0.2"));
    EXPECT_EQ(node.name, "Stage left");
    EXPECT_EQ(node.heard[0x0302], 1); // once it has them it is left alone
    node.silent = true;
    run(node, 500);
    // A device found on the network loses its entry when it falls silent; one that was added by
    // hand goes back to waiting.
    EXPECT_EQ(tnet_device_table[0].flags, TD_USED | TD_TOLVNET_MODE | TD_PENDING);
}

// The boot loader's report carries no ports. The settings made beforehand have to outlive it, or
// the later edit, which touches only the name, would send the node wrong ports: 5 * 4 = 20 and up
// is expected.
TEST_F(NodeTest, ADeviceSetUpBeforeItCameIsEditedAfterItsBootLoaderHasReported)
{
    ASSERT_TRUE(tnet_add_device(5, TNET_ARTNET_OUT, 0x5103));
    SimulatedNode node(hosts, "10.77.0.2", 5, 0x5103, 4);
    TolvNetDevice *device = found(node);
    node.product = 0x5100;
    node.report();
    ASSERT_TRUE(runUntil(node, [&] { return device->product == 0x5100; }));
    node.product = 0x5103;
    node.report();
    ASSERT_TRUE(runUntil(node, [&] { return device->port_count == 4; }));
    tnet_begin_edit(device);
    strcpy(tnet_edit_copy.name, "Balcony");
    ASSERT_TRUE(tnet_apply_edit(device));
    ASSERT_TRUE(runUntil(
        node, [&] { return node.name == "Balcony"; }, 50));
    run(node, 5);
    for (uint32_t k = 0; k < 4; ++k) {
        EXPECT_EQ(node.ports[k][1], NET_PORT_OUTPUT);
        EXPECT_EQ(number(node.ports[k], 20, 2), 20 + k);
    }
}

// Both nodes listen to the group of id 5, so an order to move that went there without naming its
// receiver would put both on one address.
TEST_F(NodeTest, NodesWithOneIdKeepTheirAddresses)
{
    SimulatedNode first(hosts, "10.77.0.2", 5, 0x334A, 5), second(hosts, "10.77.0.3", 5, 0x334A, 5);
    found(first);
    found(second);
    ASSERT_TRUE(tnet_configure_ports(found(first), 1, TNET_ARTNET_OUT, 0));
    ASSERT_TRUE(tnet_add_device(5, TNET_ARTNET_OUT, 0x334A)); // which is there already
    // The second node is pumped by hand, as run is given only the first.
    for (int i = 0; i < 300; ++i) {
        run(first, 1);
        second.pump();
    }
    EXPECT_EQ(first.ip, address("10.77.0.2"));
    EXPECT_EQ(second.ip, address("10.77.0.3"));
    EXPECT_EQ(tnet_online_count(), 2);

    tnet_begin_edit(found(first));
    tnet_edit_copy.ip = address("10.77.0.4");
    ASSERT_TRUE(tnet_apply_edit(found(first)));
    // The first order is lost, so the move has to come from a repetition, and that one too must
    // leave the second node where it is.
    first.loses = [](int opcode) { return opcode == 0x0101; }; // the order to move
    run(first, 1);
    first.loses = [](int) { return false; };
    EXPECT_TRUE(runUntil(
        first, [&] { return second.pump(), first.ip == address("10.77.0.4"); }, 300));
    EXPECT_EQ(second.ip, address("10.77.0.3"));
}

TEST_F(NodeTest, AddingTheIdOfAFreshNodeLeavesItItsAddress)
{
    SimulatedNode node(hosts, "10.77.0.2", 5, 0x334A, 5);
    found(node);
    ASSERT_TRUE(tnet_add_device(5, TNET_ARTNET_OUT, 0x334A));
    run(node, 300);
    EXPECT_EQ(node.ip, address("10.77.0.2"));
}

// The id is added with sACN although the node already sends out Art-Net from universe 70; what the
// node has must win.
TEST_F(NodeTest, AddingTheIdOfANodeThatWasSetUpLeavesItsOutputsAlone)
{
    const struct {
        const char *ip;
        int id, product;
    } cases[] = {{"10.77.0.2", 5, 0x334A}, {"10.77.0.3", 6, 0x5101}};
    for (const auto &[ip, id, product] : cases) {
        SimulatedNode node(hosts, ip, id, product, 5);
        ASSERT_TRUE(tnet_configure_ports(found(node), TNET_START_ABSOLUTE | 70, TNET_ARTNET_OUT, 0));
        run(node, 150);
        const std::vector<Bytes> ports = node.ports;
        ASSERT_EQ(number(ports[1], 20, 2), 71u);
        ASSERT_TRUE(tnet_add_device(id, TNET_SACN_OUT, product));
        // The ports are compared after each step, because a wrong setting that is soon put right
        // again would escape a single look at the end.
        for (int i = 0; i < 250; ++i) {
            run(node, 1);
            EXPECT_EQ(node.ports, ports) << product << ' ' << i;
        }
    }
}

TEST_F(NodeTest, TheTestConsoleSetsANodeUp)
{
    TestConsole console(hosts);
    SimulatedNode node(hosts, "10.77.0.3", 7, 0x5103, 4);
    // The console does its own running here, so the node is pumped inside the condition.
    const auto eventually = [&](const std::function<bool()> &condition) {
        return TestConsole::runUntil([&] { return node.pump(), condition(); });
    };
    console.run("nodes");
    EXPECT_TRUE(eventually([&] {
        return console.run("nodes").starts_with(
            "7 \"Stage left\" Lorvex 4 10.77.0.3 online oA0 oA1 oA2 oA3\n");
    }));
    console.run("set-node 7 1 31");
    // The universes count up from the given 31, so the fourth port has 34.
    EXPECT_TRUE(eventually([&] { return number(node.ports[3], 20, 2) == 34; }));
    console.run("edit-node 7 10.77.0.4 \"Stage right\"");
    EXPECT_TRUE(eventually([&] { return node.ip == address("10.77.0.4"); }));
}

TEST_F(NodeTest, PortModesDealOutUniverses)
{
    uni_setup_flags[0] = UF_ARTNET_OUT;
    uni_setup_flags[1] = UF_SACN_OUT;
    univ_set_out_address(0, 300);
    univ_set_out_address(1, 8);
    // Each text lists direction, protocol and universe by port: 0x342A from start 5 gets 5 * 4 =
    // 20 and up. In the last case the ports follow the console's own universes, set above to 300
    // and 8, where sACN shows 9 for the stored 8, and the block of 2 makes the third and fourth
    // port repeat the first two.
    const struct {
        int product, start, mode, block;
        const char *ports;
    } cases[] = {
        {0x342A, 5, TNET_ARTNET_OUT, 0, "oA20 oA21 oA22 oA23 "},
        {0x334A, 1, TNET_SACN_IN, 0, "iS6 iS7 iS8 iS9 iS5 "},
        {0x5002, 3, TNET_ARTNET_IN, 0, "iA0 iA1 "},
        {0x5001, 3, TNET_ARTNET_IN, 0, "oA4 iA3 "},
        {0x419B, TNET_START_ABSOLUTE | 9, TNET_SACN_SPLIT, 0, "oS9 oS9 "},
        {0x5103, 0, TNET_MATCH_CONSOLE, 2, "oA300 oS9 oA300 oS9 "},
    };
    for (const auto &c : cases) {
        ASSERT_TRUE(tnet_add_device(1, 99, c.product));
        // The first entry is the right one because each round removes its device again.
        TolvNetDevice *device = &tnet_device_table[0];
        ASSERT_TRUE(tnet_configure_ports(device, c.start, c.mode, c.block));
        std::string ports;
        // Direction 1 gives o and 2 gives i; protocol 2 gives A and 3 gives S.
        for (const NetPort &port : std::span(device->ports, device->port_count))
            ports += std::string{" oi"[port.direction], "  AS"[port.protocol]} +
                     std::to_string(port.universe) + ' ';
        EXPECT_EQ(ports, c.ports);
        EXPECT_TRUE(tnet_remove_device(device));
    }
    EXPECT_FALSE(tnet_add_device(100, 0, 0x5103));
    EXPECT_STREQ(net_status_text, "Invalid ID");
}
