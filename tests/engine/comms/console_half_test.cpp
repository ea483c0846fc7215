/*
 * Plays a visualiser on a second host that talks to the console's side of the link. Packets go
 * through real sockets, and wyg_receive() takes them in on the test's own thread. The first test
 * has an outside visualiser select heads, set levels and name a group, with lengths that don't
 * match the packets. The second checks the universes sent out, first as a broadcast and then to a
 * visualiser that has polled with the session's net id.
 */
#include "engine/comms/vislink/console_half.h"

#include <gtest/gtest.h>

#include "engine/comms/vislink/link_socket.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/foundation/vocabulary/attributes.h"
#include "engine/show/heads/heads.h"
#include "engine/show/palettes/groups.h"
#include "engine/show/settings/options.h"
#include "tests/support/console.h"
#include "tests/support/messages.h"
#include "tests/support/show_dump.h"
#include "tests/support/two_hosts.h"

namespace
{

// Members are built before the constructor's body runs, so wyg_poll() finds the two hosts already
// set up. UF_WYG_OUT on universe 1 is what makes the console obey the visualiser, as the end of
// the first test shows.
class ConsoleHalf : public testing::Test
{
protected:
    ConsoleHalf()
    {
        engine_tick = 100;
        universe_flags[1] = UF_WYG_OUT;
        net_session_mode = 1;
        wyg_poll();
    }

    // The fields begin at offset 10.
    void tell(VislinkType type, const QByteArray &hex, int port = VISLINK_PORT) const
    {
        // Ten zero bytes keep room for the header, which is written once the whole size is known.
        QByteArray packet = QByteArray(10, 0) + QByteArray::fromHex(hex);
        vislink_put_header(reinterpret_cast<uint8_t *>(packet.data()), type, packet.size());
        TwoHosts::send(visualiser, "10.77.0.1", port, packet.constData(), packet.size());
        // The packet may not have arrived yet, so this tries again until one has been taken.
        while (!wyg_receive())
            usleep(1000);
    }

    Console desk{3, {{ATTRIB_INTENSITY}}};
    TwoHosts hosts;
    // Needs hosts, so it must be declared after it.
    const int visualiser = hosts.socketThere("0.0.0.0", VISLINK_PORT);
};

} // namespace

TEST_F(ConsoleHalf, ObeysAnOutsideVisualiserNoFurtherThanItsPacketsGo)
{
    // Each step starts from the selection that the one before left. The first packet carries three
    // heads, but its length of 9 covers the command byte and two of them, so the third is ignored.
    // In the third step the length reaches past the packet: the whole head is deselected and the
    // cut one is skipped.
    const struct {
        VislinkType type;
        const char *fields;
        std::vector<uint32_t> selected;
    } steps[] = {
        {VISLINK_WYG_COMMAND, "0000 0900 24 00000300 00000100 00000200", {3, 1}},
        {VISLINK_WYG_COMMAND, "0000 0000 23 00000300", {3, 1}},
        {VISLINK_WYG_COMMAND, "0000 ffff 23 00000300 000001", {1}},
        {VISLINK_WYG_SELECT, "0080 ffff 0000 01000000 0200 0090", {1, 2}},
        {VISLINK_WYG_COMMAND, "0000 0000 41 000000 4d696e65", {1, 2}},
        {VISLINK_WYG_SELECT, "0000 0000 0100 00000000", {2}},
        {VISLINK_WYG_SET_LEVELS, "0080 ffff 0200 0200 7f00 ffff 0100", {2}},
        {VISLINK_WYG_COMMAND, "0000 0100 22", {}},
    };
    for (const auto &step : steps) {
        tell(step.type, step.fields);
        EXPECT_EQ(comms_selected_heads(), step.selected) << step.fields;
    }
    EXPECT_EQ(head_table[3].prog_level, 0x7f);
    ASSERT_NE(group_table[1], nullptr);
    // The bytes 4d696e65 in the fifth step are this name in ASCII.
    EXPECT_STREQ(group_table[1]->name, "Mine");

    // Drops what the steps above reported, so that only the patch check's message is compared.
    take_messages();
    tell(VISLINK_WYG_PATCH_CHECK, "0100");
    EXPECT_EQ(take_messages(), std::vector<std::string>{"No patch check file"});
    universe_flags[1] = 0;
    tell(VISLINK_WYG_SELECT, "0000 0000 0100 01000000");
    // Nothing was selected after the last step, so this shows that the packet was ignored once the
    // flag was cleared.
    EXPECT_EQ(selected_heads, nullptr);
}

TEST_F(ConsoleHalf, FeedsAVisualiserThatPollsWithItsNetId)
{
    std::vector<uint8_t> levels(1025, 9);
    uint8_t packet[600];
    wyg_send_universes(levels.data());
    // The 512 levels start at offset 14 and end at 525. One zero byte follows them.
    ASSERT_EQ(TwoHosts::receive(visualiser, packet, sizeof packet), 527);
    EXPECT_TRUE(packet[10] == 1 && packet[14] == 9 && packet[526] == 0);
    wyg_receive(); // its own broadcast

    net_session_id = 5;
    // 44 hex digits are 22 bytes, which puts the net id at offset 32 after the header.
    const QByteArray before_net_id(44, '0');
    // Net id 4 belongs to another session, so this poll doesn't count as a visualiser's.
    tell(VISLINK_POLL, before_net_id + "0400 0000", VISLINK_POLL_PORT);
    EXPECT_FALSE(vislink_vis_present());
    tell(VISLINK_POLL, before_net_id + "0500 0000", VISLINK_POLL_PORT);
    dmx_second_buffer = levels.data();
    // Marks universe 1 as one to send. Its levels begin at offset 34 in this kind of packet.
    vislink_universe_marks[1] = 1;
    vislink_send_console_universes(nullptr);
    ASSERT_EQ(TwoHosts::receive(visualiser, packet, sizeof packet), 547);
    EXPECT_TRUE(packet[10] == 1 && packet[12] == 3 && packet[34] == 9);
    // 167 ticks without a poll, and the visualiser counts as gone.
    engine_tick += 167;
    EXPECT_FALSE(vislink_vis_present());
}
