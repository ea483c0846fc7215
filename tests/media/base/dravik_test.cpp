/*
 * Runs the driver of the Dravik interface against RecordingUsb, which keeps the reports sent to it
 * and hands out those that a test has queued. The first two tests use the driver's thread, which
 * switching the mode starts, and wait for its effects with comesTrue. The DravikMessages tests
 * call the link themselves, so that they decide how many passes it makes.
 */
#include "engine/dmxnet/input_stats.h"
#include "engine/dmxnet/rdm/controller/direct_ports.h"
#include "engine/foundation/time/engine_tick.h"
#include "media/src/base/dravik/dravik_link.h"
#include "media/src/base/dravik/dravik_notifier.h"
#include "tests/support/media/recording_usb.h"

#include <gtest/gtest.h>
#include <numeric>

namespace
{
// Gives 1, 2, 3 and so on, so that a shifted or missing byte shows. After 255 comes 0: 512 bytes
// run through all values twice.
QByteArray counting(int length)
{
    QByteArray bytes(length, 0);
    std::iota(bytes.begin(), bytes.end(), 1);
    return bytes;
}

// The pointer is good only while the array lives unchanged.
const uint8_t *unsignedBytes(const QByteArray &bytes)
{
    return reinterpret_cast<const uint8_t *>(bytes.constData());
}

// The mode has to be set first, because applyDravikOutput acts on it.
void switchDravik(DravikMode mode)
{
    interfaceMode = mode;
    applyDravikOutput();
}
} // namespace

TEST(Dravik, SendsFramesInNineReportsComesBackAfterUnpluggingAndStopsDark)
{
    const auto usb = RecordingUsb::install();
    const QByteArray levels = counting(512), dark(512, 0),
                     outputMode = QByteArray::fromHex("060000010000000000");
    setDravikFrame(unsignedBytes(levels));
    switchDravik(DRAVIK_OUTPUT);
    ASSERT_TRUE(comesTrue([&] { return usb->lastFrameIs(levels); }));
    // The first frame is dark even though levels were set before the start.
    EXPECT_EQ(usb->frames().front(), dark);
    const std::vector<QByteArray> reports = usb->reports();
    EXPECT_EQ(reports[0], outputMode);
    // Report 0 sets the mode and reports 1 to 9 carry the dark frame, so the levels begin at 10. A
    // report holds up to 57 levels, then their count, 0x39 = 57, and their offset in two bytes.
    EXPECT_EQ(reports[10], '\x0c' + levels.left(57) + QByteArray::fromHex("390000"));
    // The ninth report has the 56 levels that remain of 512 and a zero to fill it up. Its count is
    // 0x38 = 56 and its offset 0x01C8 = 456 = 8 * 57.
    EXPECT_EQ(reports[18], '\x0c' + levels.right(56) + QByteArray::fromHex("003801c8"));
    EXPECT_EQ(rdm_direct_ports().size(), 1u);

    usb->plugged = false;
    ASSERT_TRUE(comesTrue([] { return !dravikConnected(); }));
    EXPECT_TRUE(rdm_direct_ports().empty());
    const size_t before = usb->reports().size();
    usb->plugged = true;
    // One report for the mode and nine for a frame make 10, so by then a whole frame has gone out
    // again.
    ASSERT_TRUE(comesTrue([&] { return usb->reports().size() > before + 9; }));
    EXPECT_EQ(usb->reports()[before], outputMode);
    EXPECT_TRUE(usb->lastFrameIs(levels));

    stopDravikThread(true);
    EXPECT_TRUE(usb->lastFrameIs(dark));
    EXPECT_EQ(usb->reports().back(), QByteArray::fromHex("060000000000000000"));
    EXPECT_EQ(usb->releases, 1);
    // Nothing starts after that stop: a new start would take the interface and release it a second
    // time.
    switchDravik(DRAVIK_OUTPUT);
    stopDravikThread(false);
    EXPECT_EQ(usb->releases, 1) << "it has started again";
}

TEST(Dravik, TakesLevelsInAndRefusesThoseBeyondTheUniverse)
{
    const auto usb = RecordingUsb::install();
    // 500 + 57 goes beyond 512 and 58 levels are more than a report holds, so both are refused;
    // 456 + 56 = 512 just fits.
    usb->send(DRAVIK_LEVELS_IN, 500, QByteArray(57, 9));
    usb->send(DRAVIK_LEVELS_IN, 0, QByteArray(58, 9));
    usb->send(DRAVIK_LEVELS_IN, 456, QByteArray(56, 7));
    switchDravik(DRAVIK_INPUT);
    engine_tick = 77;
    uint8_t buffer[512] = {};
    ASSERT_TRUE(comesTrue([&] { return dravikPollInput(buffer), buffer[511]; }));
    EXPECT_EQ(QByteArray(reinterpret_cast<char *>(buffer), 512), QByteArray(456, 0) + QByteArray(56, 7));
    EXPECT_EQ(universe_rx_tick[0], 77u);
    switchDravik(DRAVIK_OFF);
    // Byte 3 of the mode report is 2 for input, where output has 1.
    EXPECT_EQ(usb->reports().front().at(3), 2);
    EXPECT_TRUE(usb->frames().empty());
}

// Without the driver's thread, a frame's time at a time.
class DravikMessages : public testing::Test
{
protected:
    DravikMessages()
    {
        link.transport = usb;
        link.reset(&notifier);
        // Counts the end of each request, whether a reply came or the wait ran out.
        QObject::connect(&notifier, &DravikNotifier::flush_rdm, [this] { ++answers; });
    }
    // The bytes live only until the call returns. The first of them, 1, stands where the start
    // code is.
    void ask(int length) { notifier.queueRequest({unsignedBytes(counting(length)), size_t(length)}, 1); }

    const std::shared_ptr<RecordingUsb> usb = std::make_shared<RecordingUsb>();
    DravikNotifier notifier;
    DravikLink link;
    int answers = 0;
};

TEST_F(DravikMessages, EachRequestGoesWithoutItsStartCodeAndGetsOneAnswer)
{
    ask(58);
    ask(26);
    ASSERT_TRUE(link.findDravikDevice());
    usb->send(DRAVIK_MESSAGE_IN, 0, counting(57));
    // The reply goes on at offset 57, and its 3 bytes leave the report unfilled, which ends it.
    usb->send(DRAVIK_MESSAGE_IN, 57, counting(3));
    for (int i = 0; i < 100 && answers < 2; ++i) // the second stays unanswered
        link.serve(DRAVIK_OUTPUT);
    usb->send(DRAVIK_MESSAGE_IN, 0, counting(30)); // too late
    link.serve(DRAVIK_OUTPUT);
    EXPECT_EQ(answers, 2);

    const std::vector<QByteArray> reports = usb->reports();
    // 0x37 is 55: the 58 bytes without the start code and the two of the checksum. For the request
    // of 26 it is 23 = 0x17.
    EXPECT_EQ(reports.at(1), QByteArray::fromHex("0a013701").leftJustified(17, 0));
    EXPECT_EQ(reports.at(2).mid(1, 58), counting(58).mid(1) + char(57));
    // The 57 bytes filled the report before exactly, so an empty one follows, with count 0 and
    // offset 0x39 = 57.
    EXPECT_EQ(reports.at(3).right(3).toHex(), "000039");
    EXPECT_EQ(reports.at(4).left(4).toHex(), "0a011701");
    EXPECT_EQ(reports.at(5)[58], 25);
}

TEST_F(DravikMessages, AnOldInterfaceCarriesNoneAndTheQueueIsBounded)
{
    usb->generation = 7;
    // One more than the queue takes, and each longer than the 256 bytes that are kept of a
    // request.
    for (int i = 0; i < 11; ++i)
        ask(300);
    ASSERT_TRUE(link.findDravikDevice());
    link.serve(DRAVIK_OUTPUT);
    EXPECT_FALSE(link.servesRdm());
    EXPECT_EQ(usb->frames().size(), 1u);
    // All ten are still there: the pass sent its frame of levels and left the requests alone.
    for (int i = 0; i < 10; ++i)
        EXPECT_EQ(notifier.takeRequest().value().bytes.size(), 256u);
    EXPECT_FALSE(notifier.takeRequest());
}
