/*
 * Checks how incoming DMX levels are cut into windows and handed to the controllers of the layers.
 * The fixture gives the decoder a clock that moves at each reading and controllers that write down
 * what they get; a test then fills dmx_input_buffer or sends sACN packets, lets the decoder run
 * and compares the records. Layers are set before build(), and unbuild() comes before they are
 * replaced. The input buffer is global, so a test has to write the part it compares.
 */
#include "media/src/playback/dmx/dmx_decoder.h"

#include "engine/dmxnet/sacn/sacn_packet.h"
#include "engine/show/settings/universes.h"
#include "media/src/base/layer_context.h"
#include "media/src/playback/dmx/layer_controller.h"
#include "media/src/playback/dmx/media_layer_personality.h"
#include "media/src/playback/dmx/output_layer_personality.h"
#include "media/src/playback/dmx/quick_mode_layer_personality.h"
#include "media/src/playback/dmx/text_layer_personality.h"
#include "media/src/base/configuration.h"
#include "media/src/base/engine_setup.h"
#include "tests/support/data_directory.h"
#include "tests/support/log_capture.h"
#include "tests/support/two_hosts.h"

#include <QCoreApplication>
#include <QDir>
#include <QThread>
#include <cstring>
#include <gtest/gtest.h>

namespace
{

// time() is asked at delivery, so the list shows whether levels still carry the moment of their
// decoding rather than that of their arrival.
struct Recorder : LayerController {
    void dmxChanged(const QByteArray &levels) override
    {
        received += levels;
        times += time();
    }
    QList<QByteArray> received;
    QList<TimeMs> times;
};

// Moves on by 30 ms at each reading, so its value also counts the readings: passes that give 30,
// 60 and 90 have read it once each.
struct Clock : TimeSource {
    TimeMs time() override { return now += 30; }
    TimeMs now = 0;
};

class DMXDecoderTest : public testing::Test
{
protected:
    DMXDecoderTest()
    {
        // The next path is relative, so the working directory must be the test's own folder first.
        QDir::setCurrent(data.path());
        QDir().mkpath("user/firmware");
        EXPECT_TRUE(initPlayerEngine());
        configuration = std::make_unique<Configuration>();
        configuration->setDmxProtocol(DMX_SACN);
        decoder = std::make_unique<DMXDecoder>(configuration.get(), &clock);
        // Each signal adds an entry, false too: the size counts the signals, the entries tell
        // whether levels differed.
        QObject::connect(decoder.get(), &DMXDecoder::gotData, [this](bool differs) { news += differs; });
    }

    void fill()
    {
        for (int i = 0; i < DMXDecoder::TEXT_SLOT; ++i)
            setLayer(i, new MediaLayerPersonality(LayerContext(i, "layer")));
        setLayer(DMXDecoder::TEXT_SLOT, new TextLayerPersonality);
        setLayer(DMXDecoder::OUTPUT_SLOT, new OutputLayerPersonality);
        decoder->build();
    }
    void setLayer(int index, LayerPersonality *personality)
    {
        controllers[index] = new Recorder;
        decoder->setLayer(index, personality, controllers[index]);
        decoder->setControllerEnabled(index, true);
    }

    DataDirectory data;
    TwoHosts hosts;
    Clock clock;
    std::unique_ptr<Configuration> configuration;
    // Declared after the clock and the configuration, whose pointers it was given, so it is
    // destroyed before them.
    std::unique_ptr<DMXDecoder> decoder;
    Recorder *controllers[DMXDecoder::SLOT_COUNT] = {};
    QList<bool> news;
};

} // namespace

TEST_F(DMXDecoderTest, EachLayerGetsItsChannels)
{
    configuration->setDmxChannelOffset(77); // counts in quick mode only
    // Each window of 50 channels gets a level of its own: 0 to 49 hold 0, 50 to 99 hold 1 and so
    // on. A window that is off by one channel would show two levels.
    for (int i = 0; i < 512; ++i)
        dmx_input_buffer[i] = uint8_t(i / 50);
    fill();
    decoder->decode();

    // Windows don't follow the order of the slots: output takes channels 0 to 49, text 50 to 99
    // and media layer 7 has 450 to 499, whose level is 9.
    const int order[] = {DMXDecoder::OUTPUT_SLOT, DMXDecoder::TEXT_SLOT, 0, 1, 2, 3, 4, 5, 6, 7};
    for (int i = 0; i < DMXDecoder::SLOT_COUNT; ++i)
        EXPECT_EQ(controllers[order[i]]->received, QList<QByteArray>{QByteArray(50, char(i))}) << i;
    const auto *last = static_cast<MediaLayerPersonality *>(decoder->personality(7));
    EXPECT_EQ(last->file.value, 9);
    EXPECT_EQ(controllers[7]->time(), 30);
    EXPECT_EQ(decoder->personality(10), nullptr);
}

TEST_F(DMXDecoderTest, QuickModeReadsFromTheConfiguredChannelOn)
{
    configuration->setOption(VO_QUICK_MODE, true);
    configuration->setDmxChannelOffset(510);
    // Channels 510 to 516 run across the end of the first 512. The levels begin at 1, as a zero
    // would end the string they are compared with.
    for (int i = 0; i < 7; ++i)
        dmx_input_buffer[510 + i] = uint8_t(i + 1);
    setLayer(0, new QuickModeLayerPersonality(LayerContext(0, "quick")));
    decoder->build();
    decoder->decode();
    EXPECT_EQ(controllers[0]->received, QList<QByteArray>{"\1\2\3\4\5\6\7"});

    // Back to the full mode.
    decoder->unbuild();
    configuration->setOption(VO_QUICK_MODE, false);
    fill();
    decoder->decode();
    ASSERT_EQ(controllers[9]->received.size(), 1);

    // A console asks for the quick mode. Until the layers are those of it, they keep their channels.
    configuration->setOption(VO_QUICK_MODE, true);
    decoder->decode();
    EXPECT_EQ(controllers[9]->received.last(), controllers[9]->received.first());
}

// The configured universe becomes the engine's first one, whatever its number.
TEST_F(DMXDecoderTest, TellsWhenPacketsCome)
{
    const LogCapture log;
    // Counted from 0: 6 is sACN universe 7, as in the packet and its multicast group.
    configuration->setDmxUniverse(6);
    fill();
    decoder->enabled = true;
    decoder->onReadDmx(); // nothing came yet

    uint8_t packet[SACN_HEADER_SIZE + 512] = {};
    const uint8_t cid[SACN_CID_SIZE] = {1};
    const int fd = hosts.socketThere("10.77.0.2", SACN_PORT);
    // Packets take a moment to arrive, so this waits up to 100 x 10 ms for news. The sequence
    // number has to rise, as sACN receivers drop packets that are older than the last.
    const auto send = [&](int sequence, uint8_t level) {
        sacn_init_packet(packet, cid, "desk", SACN_DEFAULT_PRIORITY, 7, 512, uint8_t(sequence), 0);
        // Index 100 is the first channel after the windows of output and text, hence the intensity
        // of media layer 0.
        packet[SACN_HEADER_SIZE + 100] = level;
        TwoHosts::send(fd, "239.255.0.7", SACN_PORT, packet, sizeof packet);
        const int before = news.size();
        for (int pass = 0; pass < 100 && news.size() == before; ++pass) {
            QThread::msleep(10);
            decoder->onReadDmx();
        }
    };
    send(1, 255);
    EXPECT_EQ(static_cast<MediaLayerPersonality *>(decoder->personality(0))->intensity.value, 1);
    send(2, 255);
    // Nothing is waiting here, so this adds no entry to the news.
    decoder->onReadDmx();
    send(3, 0);
    EXPECT_EQ(news, QList<bool>({true, false, true}));

    for (int i = 0; i < 1000; ++i) // 30 s, in which consoles would have sent again
        decoder->decode();
    // One line for 30 s of silence: the message isn't repeated every 10 s.
    EXPECT_EQ(log.lines().filter("evels"), QStringList("No levels for 10 s"));
    send(4, 0);
    EXPECT_EQ(log.lines().filter("evels come").size(), 1);
}

// What is on its way to a layer stays whole, knows when it came, and doesn't reach it once it is disabled.
TEST_F(DMXDecoderTest, LevelsOnTheirWayAreTheControllersOwn)
{
    fill();
    QThread thread;
    decoder->moveToThread(&thread);
    thread.start();
    // The call blocks until the pass is over, so the buffer isn't rewritten while it is read. The
    // deliveries wait in the main thread's queue; if they pointed into the buffer, all three would
    // show the last level.
    const auto decode = [&](uint8_t level) {
        std::memset(dmx_input_buffer, level, 512);
        QMetaObject::invokeMethod(decoder.get(), &DMXDecoder::decode, Qt::BlockingQueuedConnection);
    };
    for (uint8_t level = 1; level <= 3; ++level)
        decode(level);
    thread.quit();
    thread.wait();
    decoder->unbuild();
    // The deliveries are queued already: unbuilding must not lose them, disabling must stop those
    // for layer 1.
    decoder->setControllerEnabled(1, false);
    QCoreApplication::processEvents();
    EXPECT_EQ(controllers[0]->received,
              QList<QByteArray>({QByteArray(50, 1), QByteArray(50, 2), QByteArray(50, 3)}));
    EXPECT_EQ(controllers[0]->times, QList<TimeSource::TimeMs>({30, 60, 90}));
    EXPECT_TRUE(controllers[1]->received.isEmpty());

    decoder->setControllerEnabled(1, true);
    // Enabling twice must not deliver twice.
    decoder->setControllerEnabled(1, true);
    decoder->build();
    // Called directly: the decoder still belongs to the finished thread, where a blocking queued
    // call would wait for ever.
    decoder->decode();
    QCoreApplication::processEvents();
    EXPECT_EQ(controllers[1]->received.size(), 1);
}
