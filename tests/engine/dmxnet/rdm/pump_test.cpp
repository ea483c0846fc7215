/*
 * Drives the controller's request pump against a simulated line and checks which questions go out,
 * in what order and what becomes of the answers. Requests wait in a ring; ticking the line lets
 * the pump send them, and the line records each question it is asked. A test's script may answer
 * in place of a device, and where it returns nothing the device answers for itself. Tests also
 * hand replies straight to the receiver, to try ones nobody is waiting for.
 */
#include <gmock/gmock.h>

#include "engine/dmxnet/rdm/controller/parameters.h"
#include "engine/dmxnet/rdm/controller/pump.h"
#include "engine/dmxnet/rdm/controller/requests.h"
#include "engine/dmxnet/rdm/details.h"
#include "tests/engine/dmxnet/rdm/line.h"

using testing::ElementsAre;

namespace
{
constexpr uint64_t FIRST = 0x123400000001, SECOND = 0x123400000002;
}

TEST(RdmPump, EachLabelGoesToItsOwnDevice)
{
    Line line;
    // Both requests are queued before the first tick, so a mix-up of targets would show in the
    // labels.
    RdmDevice *first = line.add(FIRST), *second = line.add(SECOND);
    rdm_set_device_label(first, "Left");
    rdm_set_device_label(second, "Right");
    line.runUntilIdle();
    EXPECT_EQ(line.devices[FIRST].label, "Left");
    EXPECT_STREQ(first->device_label, "Left");
    EXPECT_STREQ(second->device_label, "Right");
}

TEST(RdmPump, OnlyTheAskedDeviceEndsTheWait)
{
    Line line;
    rdm_get_dmx_address(line.add(FIRST, {.absent = true}));
    rdm_get_device_label(line.add(SECOND));
    line.tick();
    // The awaited device is absent while the other one sends an answer and then an ack timer for
    // the same parameter. Taking either as the awaited reply would end the wait or stretch it.
    receive(reply_packet(SECOND, 0x21, 0x00F0, {be(5, 2), 0, 3}));
    receive(reply_packet(SECOND, 0x21, 0x00F0, {be(0xFFFF, 2), 1}));
    line.tick(2);
    EXPECT_THAT(line.pids(), ElementsAre(0x00F0));
    line.tick(4); // it is asked once for a queued message, then given up
    EXPECT_THAT(line.pids(), ElementsAre(0x00F0, 0x0020, 0x0082));
    EXPECT_EQ(line.asked[1].uid, FIRST);
}

TEST(RdmPump, AnAckTimerHoldsTheRingAndItsAnswerIsFetched)
{
    Line line;
    RdmDevice *device = line.add(FIRST);
    line.script = [](const Asked &asked) -> std::optional<Bytes> {
        // An ack timer counts in tenths of a second, so 20 means two seconds: after 66 ticks the
        // pump still holds, and two ticks later it has fetched the answer as a queued message.
        if (asked.pid == 0x00F0)
            return reply_packet(FIRST, 0x21, 0x00F0, {be(20, 2), 1});
        if (asked.pid == 0x0020)
            return reply_packet(FIRST, 0x21, 0x00F0, {be(77, 2)});
        return {};
    };
    rdm_get_dmx_address(device);
    rdm_get_device_label(device);
    line.tick(66);
    EXPECT_THAT(line.pids(), ElementsAre(0x00F0));
    line.tick(2);
    EXPECT_THAT(line.pids(), ElementsAre(0x00F0, 0x0020, 0x0082));
    EXPECT_EQ(device->start_address, 77);
}

TEST(RdmPump, OnlyTheDeviceThatAsksForTimeIsKeptWaiting)
{
    Line line;
    const RdmDevice *busy = line.add(FIRST), *other = line.add(SECOND);
    line.script = [](const Asked &asked) -> std::optional<Bytes> {
        // Each question gets the longest delay there is, 6553.5 seconds.
        if (asked.uid == FIRST)
            return reply_packet(FIRST, asked.command_class + 1, asked.pid, {be(0xFFFF, 2), 1});
        return {};
    };
    rdm_get_dmx_address(busy);
    rdm_get_device_label(busy);
    rdm_get_device_label(other);
    line.tick(3);
    EXPECT_THAT(line.pids(), ElementsAre(0x00F0, 0x0082));
    ASSERT_TRUE(line.runUntilIdle(400));
    // The device is given up long before its delay is over, and its waiting label request goes
    // with it. The next request adds no question either.
    EXPECT_FALSE(busy->flags & RDM_RESPONDING);
    rdm_get_device_label(busy);
    line.runUntilIdle();
    EXPECT_THAT(line.pids(), ElementsAre(0x00F0, 0x0082, 0x0020));

    line.script = nullptr;
    // After this pause it is asked again and answers normally.
    line.tick(2000);
    rdm_get_device_label(busy);
    line.runUntilIdle();
    EXPECT_STREQ(busy->device_label, "unnamed");
}

TEST(RdmPump, AnOverflowIsAskedAgainAndAnnouncedMessagesAreFetched)
{
    Line line;
    RdmDevice *device = line.add(FIRST, {.values = {{0x0600, {1}}, {0x8001, be(300, 2)}}});
    int part = 0;
    line.script = [&part](const Asked &asked) -> std::optional<Bytes> {
        // The first part says that more follows, so the same question is put again. The second
        // part announces one message, which is fetched before the parameters are read.
        if (asked.pid == 0x0050)
            return reply_packet(FIRST, 0x21, 0x0050,
                                part++ ? Reply{be(0x8001, 2), 0, 1} : Reply{be(0x0600, 2), 3});
        if (asked.pid == 0x0051)
            return reply_packet(FIRST, 0x21, 0x0051,
                                {asked.data + Bytes{2, 5, 3, 0, 0, 0} + Bytes(12) + chars("Fan")});
        return {};
    };
    rdm_request_parameters(device);
    line.runUntilIdle();
    // Only the maker's own parameter, 0x8001, is asked for a description; the name of 0x0600 is
    // known already.
    EXPECT_THAT(line.pids(), ElementsAre(0x0050, 0x0050, 0x0020, 0x0600, 0x0051, 0x8001));
    EXPECT_STREQ(rdm_param_descs[0].description, "Pan invert");
    char text[RDM_VALUE_TEXT_SIZE];
    rdm_param_value_text(text, rdm_param_values[1].raw, 1);
    EXPECT_STREQ(text, "300 (0x012c)");
}

TEST(RdmPump, OnlyAnUnknownLabelIsNotAskedForAgain)
{
    Line line;
    RdmDevice *device = line.add(FIRST);
    // Reason 0 is an unknown parameter and sets the flag; reason 1 is a format error and leaves it
    // clear. It goes first, while the flag is still unset.
    for (int reason : {1, 0}) {
        receive(reply_packet(FIRST, 0x21, 0x0082, {be(reason, 2), 2}));
        EXPECT_EQ(rdm_find_personality_desc(device, 1)->flags, reason ? 0u : RDM_MODEL_HAS_NO_LABEL);
    }
}

TEST(RdmPump, AFullRingRefusesAndKeepsItsOrder)
{
    Line line;
    RdmDevice *device = line.add(FIRST);
    int queued = 0;
    while (rdm_get_slot_description(device, queued))
        ++queued;
    EXPECT_EQ(queued, 999);
    // Five ticks send five questions and free five places: 999 + 5 = 1004.
    line.tick(5);
    while (rdm_get_slot_description(device, queued))
        ++queued;
    line.runUntilIdle();
    ASSERT_EQ(line.asked.size(), 1004u);
    // Each question carries its slot number, so a lost, doubled or swapped one shows at once.
    for (size_t i = 0; i < line.asked.size(); ++i)
        ASSERT_EQ(line.asked[i].data, be(i, 2));
}

TEST(RdmPump, ABroadcastGoesOutOnceALineAndIsNotWaitedFor)
{
    Line line;
    line.add(FIRST);
    rdm_identify_all_off();
    rdm_get_device_label(line.add(SECOND));
    // Two ticks suffice for both questions only if nothing is awaited after the first.
    line.tick(2);
    EXPECT_THAT(line.pids(), ElementsAre(0x1000, 0x0082));
    EXPECT_EQ(line.asked[0].uid, RDM_BROADCAST);
}
