/*
 * Sends looks to a device as snapshots, fetches them back and stores new ones there. The fixture
 * ties the console's first two universes to the node's first two ports, and look gives levels that
 * can be computed again for any snapshot and universe. The tests drive the tnet_ calls until a
 * status text tells the end of a run, then compare the node's records with the console's cues and
 * playbacks.
 */
#include <QFile>

#include "engine/dmxnet/devices/tnet_snapshot_cues.h"
#include "engine/dmxnet/devices/tnet_snapshots.h"
#include "engine/show/cues/cues.h"
#include "engine/show/cues/stacks.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/settings/universes.h"
#include "tests/engine/dmxnet/devices/node_test.h"
#include "tests/support/source_tree.h"

class SnapshotTest : public NodeTest
{
protected:
    SnapshotTest()
    {
        QFile::copy(source_path("data/user/show/heads/Generic_Dimmer.hed"),
                    patch.data.path("show/heads/Generic_Dimmer.hed"));
        // Art-Net 0 and 1 are what the node's constructor gave its first two ports, so each
        // console universe has its port.
        for (int universe : {0, 1}) {
            uni_setup_flags[universe] = UF_ARTNET_OUT;
            univ_set_out_address(universe, universe);
        }
        // It shares universe 0 with the first port, so only its direction tells that it has no
        // levels to keep.
        node.setPort(3, 2, 2, 0); // its last port is an input
    }

    // The offsets run from 1 * 11 = 11 to 10 * 11 + 5 = 115 without a repeat, so a mixed-up number
    // or universe shows in the levels.
    static Bytes look(int snapshot, int universe)
    {
        Bytes levels(512);
        for (size_t i = 0; i < levels.size(); ++i)
            levels[i] = uint8_t(i * 3 + size_t(snapshot * 11 + universe * 5));
        return levels;
    }

    SimulatedNode node{hosts, "10.77.0.2", 9, 0x5103, 4};
};

TEST_F(SnapshotTest, TenGoOutAndComeBackEqualWhileTheTableIsSortedAnew)
{
    ASSERT_TRUE(tnet_patch_dimmers_if_empty(2));
    for (int n = 1; n <= 10; ++n) {
        for (int universe : {0, 1})
            ASSERT_TRUE(cue_import_dmx(n, universe, look(n, universe).data(), nullptr, 0,
                                       ("Look " + std::to_string(n)).c_str()));
        tnet_place_snapshot_cue(TNET_SOURCE_PLAYBACKS, n - 1, n);
    }
    int count = 0;
    // Counts records and confirmations alike, so either may be the one that has to be made good.
    node.loses = [&](int opcode) { return opcode >= 0x0505 && opcode <= 0x0508 && ++count % 13 == 0; };
    ASSERT_TRUE(tnet_send_snapshots(found(node), TNET_SOURCE_PLAYBACKS));
    run(node, 3);
    // These ids sort before the node's 9 and shift its entry in the middle of the run, which is
    // why the device is looked up again below.
    tnet_add_device(1, 99, 0x419B);
    tnet_add_device(2, 99, 0x419B);
    ASSERT_TRUE(runUntilStatus(node, "Sending scenes to device complete")) << net_status_text;
    // Ten snapshots for four ports each; the input gets its record too, but with byte 12 left at
    // 0.
    ASSERT_EQ(node.snapshots.size(), 40u);
    // Ports count from 1 in the records, so this is the second port, with universe 1.
    const Bytes &record = node.snapshots[{3, 2}];
    EXPECT_EQ(Bytes(&record[13], &record[525]), look(3, 1));
    EXPECT_STREQ(reinterpret_cast<const char *>(&record[1037]), "Look 3");
    EXPECT_EQ((node.snapshots[{3, 4}][12]), 0);

    // With the cues gone, what is compared at the end can only have come from the device.
    for (int n = 1; n <= 10; ++n) {
        stack_drop(n);
        cue_remove(n, 1);
    }
    ASSERT_TRUE(tnet_retrieve_snapshots(found(node), TNET_SOURCE_PLAYBACKS));
    ASSERT_TRUE(runUntilStatus(node, "Retrieved all scenes from device")) << net_status_text;
    for (int n = 1; n <= 10; ++n) {
        for (int universe : {0, 1}) {
            Bytes levels(512), second(512);
            int value;
            char name[16];
            ASSERT_TRUE(cue_export_dmx(tnet_snapshot_cue(0, n - 1, false), universe, levels.data(),
                                       second.data(), &value, name));
            EXPECT_EQ(levels, look(n, universe));
            EXPECT_EQ(name, "Look " + std::to_string(n));
        }
    }
}

TEST_F(SnapshotTest, FetchingChangesOnlyWhatTheDeviceHolds)
{
    ASSERT_TRUE(tnet_patch_dimmers_if_empty(2));
    for (int n = 1; n <= 9; ++n) { // the tenth playback is empty
        ASSERT_TRUE(cue_import_dmx(n, 0, look(n, 0).data(), nullptr, 0, "Mine"));
        tnet_place_snapshot_cue(TNET_SOURCE_PLAYBACKS, n - 1, n);
        // A second step in each stack, so that a playback built anew by the fetch would show in
        // its step count.
        ASSERT_TRUE(stack_add_cue(pb_stack(n - 1)->id, 1, 0));
    }
    const auto steps = [] {
        std::vector<std::pair<int, int>> all;
        for (int playback = 0; playback < 10; ++playback)
            if (const CueStack *stack = pb_stack(playback))
                all.emplace_back(stack->id, stack->step_count);
        return all;
    };
    const auto before = steps();
    // The device holds snapshot 3 alone, with levels that cue 3 doesn't have: on channel 100
    // look(7, 1) gives 300 + 77 + 5 = 382, or 126 in a byte, against 77 from look(3, 0).
    Bytes &scene = node.snapshots[{3, 1}] = Bytes(1053);
    setNumber(scene, 2, 2, 3);
    setNumber(scene, 8, 2, 1);
    scene[12] = 1;
    std::ranges::copy(look(7, 1), &scene[13]);
    ASSERT_TRUE(tnet_retrieve_snapshots(found(node), TNET_SOURCE_PLAYBACKS));
    ASSERT_TRUE(runUntilStatus(node, "Retrieved all scenes from device")) << net_status_text;
    EXPECT_EQ(steps(), before);
    EXPECT_EQ(cue_table[3]->channels[100].value, look(7, 1)[100]);
    EXPECT_EQ(cue_table[4]->channels[100].value, look(4, 0)[100]);

    // The tenth playback is empty, so this one would need a new cue, which can't be recorded now.
    node.snapshots[{10, 1}] = scene;
    setNumber(node.snapshots[{10, 1}], 2, 2, 10);
    option_programming = 1; // recording is disabled
    ASSERT_TRUE(tnet_retrieve_snapshots(found(node), TNET_SOURCE_PLAYBACKS));
    EXPECT_TRUE(runUntilStatus(node, "Retrieving scenes from device failed")) << net_status_text;
}

TEST_F(SnapshotTest, ARunEndsWhenTheDeviceFallsSilent)
{
    TolvNetDevice *device = found(node);
    // The records arrive and only their confirmations are lost, so the node hears the first one
    // three times before the run fails.
    node.loses = [](int opcode) { return opcode == 0x0508; };
    ASSERT_TRUE(tnet_send_snapshots(device, TNET_SOURCE_PLAYBACKS));
    EXPECT_TRUE(runUntilStatus(node, "Sending scenes to device failed"));
    EXPECT_EQ(node.heard[0x0505], 3);
    // With no universe going out, there is nothing to fetch for, and the call refuses at once.
    uni_setup_flags[0] = uni_setup_flags[1] = 0;
    EXPECT_FALSE(tnet_retrieve_snapshots(device, TNET_SOURCE_PLAYBACKS));
}

TEST_F(SnapshotTest, StoringTakesTheOutputs)
{
    const TolvNetDevice *device = found(node);
    EXPECT_FALSE(tnet_store_snapshot(device, 11, "", 0));
    EXPECT_STREQ(net_status_text, "Invalid Scene ID");
    ASSERT_TRUE(tnet_store_snapshot(device, 4, "A name that is too long", 0x0708));
    ASSERT_TRUE(runUntil(node, [&] { return node.heard[0x0504]; }));
    const Bytes &frame = node.last[0x0504];
    ASSERT_EQ(frame.size(), 42u);
    // The scene 4 stands at 2, the time 0x0708 at 4 with its low byte first, and the port count 4
    // at 8. One byte for each port follows: 1 for the three outputs and 0 for the input.
    EXPECT_EQ(Bytes(&frame[0], &frame[14]), (Bytes{0, 0, 4, 0, 8, 7, 0, 0, 4, 0, 1, 1, 1, 0}));
    // The name has 16 bytes, from 26 to the end at 42, and is cut to 15 characters to leave room
    // for the closing zero.
    EXPECT_STREQ(reinterpret_cast<const char *>(&frame[26]), "A name that is ");
}
