/*
 * Checks the console in the role of RDM devices, one for a patched head, that answer other
 * controllers. Requests are only queued on arrival; rdmresp_poll() then works them off, changes
 * the devices and sends the answers, so each test queues first and polls before it looks. The
 * devices are rebuilt from the patch and the modes of the universes.
 */
#include <gmock/gmock.h>

#include "engine/dmxnet/artnet/artnet.h"
#include "engine/dmxnet/rdm/rdm.h"
#include "engine/dmxnet/rdm/responder/file_transfer.h"
#include "engine/patch/edit/moving.h"
#include "engine/personality/index/index.h"
#include "tests/engine/dmxnet/rdm/line.h"
#include "tests/support/console.h"
#include "tests/support/two_hosts.h"

namespace
{
class RdmResponder : public testing::Test
{
protected:
    RdmResponder()
    {
        // The mode has to be set before the rebuild, which makes the devices.
        for (int universe : {0, 1})
            univ_set_mode(universe, US_MODE_RDM_RESPONDER);
        rdmresp_rebuild();
    }
    // Builds a request with the helper for replies: the controller is the sender and uid the
    // receiver. The ip is where the answer goes.
    static void queue(uint64_t uid, int command_class, int pid, const Bytes &data = {}, uint32_t ip = 0)
    {
        const Bytes packet = reply_packet(0x7FF000000001, command_class, pid, {data}, uid);
        rdmresp_queue_request(packet.data(), int(packet.size()), ip);
    }

    Console console{2, {{0}, {4}}};
};
} // namespace

TEST_F(RdmResponder, EachControllerGetsItsOwnAnswerAndOnlyFromItsDevice)
{
    TwoHosts hosts;
    uni_setup_flags[0] = universe_flags[0] = UF_ENABLED | UF_ARTNET_IN;
    ASSERT_TRUE(artnet_open_socket());
    const int controllers[] = {hosts.socketThere("10.77.0.2", ARTNET_PORT),
                               hosts.socketThere("10.77.0.3", ARTNET_PORT),
                               hosts.socketThere("10.77.0.4", ARTNET_PORT)};
    // The first two go to all devices and get no answer, so the first packet this controller
    // receives must be the one for its third request.
    queue(0x1FFFFFFFF, 0x20, 0x0060, {}, address("10.77.0.2"));
    queue(0x1FFFFFFFF, 0x30, 0x1000, {1}, address("10.77.0.2"));
    queue(0x100000003, 0x10, 0x0002, {}, address("10.77.0.2"));
    queue(0x100000001, 0x30, 0x00F0, {9}, address("10.77.0.3"));
    queue(0x100000001, 0x30, 0x0082, {'A'}, address("10.77.0.4")); // names are the show's
    rdmresp_poll();

    const Bytes expected[] = {reply_packet(0x100000003, 0x11, 0x0002, {be(5, 2), 2}, 0x7FF000000001),
                              reply_packet(0x100000001, 0x31, 0x00F0, {be(1, 2), 2}, 0x7FF000000001),
                              reply_packet(0x100000001, 0x31, 0x0082, {be(0, 2), 2}, 0x7FF000000001)};
    for (int i = 0; i < 3; ++i) {
        uint8_t packet[600];
        const int length = TwoHosts::receive(controllers[i], packet, sizeof packet);
        ASSERT_GT(length, 24);
        // The RDM data follow 24 bytes of Art-Net header and lack the start code, which is put
        // back for the comparison.
        EXPECT_EQ(Bytes{0xCC} + Bytes(packet + 24, packet + length), expected[i]);
    }
    EXPECT_TRUE(rdmresp_devices[0].identify && rdmresp_devices[1].identify);
    // The refused request for address 9 has changed nothing.
    EXPECT_EQ(rdmresp_devices[0].start_address, 1);
}

TEST_F(RdmResponder, TheyFollowThePatchAndKeepTheirUniverse)
{
    rdmresp_devices[0].ftc_block_size = rdmresp_devices[1].ftc_block_size = 10;
    patch_move_head(3, 520, MOVE_REFUSE);
    rdmresp_poll();
    EXPECT_TRUE(rdmresp_find(0x100000003)); // until there is an index
    headidx_alloc(1);
    head_index_count = 1;
    rdmresp_poll();
    rdm_start_discovery(RDM_ALL_UNIVERSES);
    // The UID ends in the channel of the head: 520 is 0x208, and with 512 channels a universe it
    // lies in the second.
    EXPECT_EQ(rdmresp_uid_at(1, 0), 0x100000208u);
    EXPECT_EQ(rdm_find_device(0x100000208)->universe, 1);
    // The head that stayed keeps its device with the size set above; the moved one has a new
    // device with the initial 224.
    EXPECT_EQ(rdmresp_find(0x100000001)->ftc_block_size, 10);
    EXPECT_EQ(rdmresp_find(0x100000208)->ftc_block_size, 224);
}

TEST_F(RdmResponder, WhatAPeerCanMakeGrowIsBounded)
{
    for (int address = 1; address <= 5000; ++address)
        queue(0x100000001, 0x30, 0x00F0, be(address, 2));
    rdmresp_poll();
    // The addresses count the requests, so the last one applied tells how many were kept: those
    // that came first, while the rest were dropped.
    EXPECT_EQ(rdmresp_devices[0].start_address, RDM_RESPONDER_QUEUE_MAX);

    rdmresp_devices[0].ftc_flags = 0;
    // A transfer announced with 0xFFFFFFFF must not begin, so the state stays idle.
    queue(0x100000001, 0x30, 0x1200, Bytes{1, 0, 1, 0, 0, 0} + be(0xFFFFFFFF, 4) + Bytes(20));
    rdmresp_poll();
    EXPECT_EQ(rdmresp_devices[0].ftc_state, FTC_IDLE);
}
