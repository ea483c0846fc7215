// A device may go between any two calls. These tests pull it at the moments that a player only hits by
// chance.
#include "media/src/playback/sound/sound_device.h"

#include "media/src/playback/sound/audio_devices.h"
#include "media/src/playback/sound/pulse_recovery.h"
#include "tests/support/media/sound_server.h"
#include "tests/support/log_capture.h"
#include "tests/support/media_files.h"

#include <QPointer>
#include <QThread>
#include <QTimer>
#include <cmath>
#include <gtest/gtest.h>

static constexpr Pts_us BUFFER_LENGTH = 80'000;

// Qt learns it from the thread that talks to the sound server: while that is locked out, nothing changes.
static bool becomes_listed(const QAudioDeviceInfo &info, bool listed)
{
    return waitFor(
        [&] { return QAudioDeviceInfo::availableDevices(QAudio::AudioOutput).contains(info) == listed; });
}

TEST(SoundDevice, SoundComesBackAfterAWriteToADeviceThatHasJustGone)
{
    SoundServer server;
    NEED_SOUND(server);
    const QAudioDeviceInfo info = audioOutputDevices().value(0);
    SoundDevice device('1');
    const struct {
        bool plays;    // else the loss is found before the write
        double volume; // below the full one Qt's plugin asks for room first, in some versions always
    } cases[] = {{false, 1}, {true, 1}, {true, 0.5}};
    for (const auto &set : cases) {
        const LogCapture log;
        ASSERT_TRUE(device.open(0, SoundServer::RATE, 2'000'000));
        device.source()->setVolume(set.volume);
        ASSERT_GT(device.room(), 100);
        if (set.plays)
            device.writeSilence(device.room());
        server.unplug();
        ASSERT_TRUE(becomes_listed(info, false));

        ASSERT_EQ(device.isIdle(), !set.plays);
        EXPECT_EQ(device.writeSilence(100), 0);
        EXPECT_EQ(device.room(), 0);
        EXPECT_FALSE(device.isOpen());
        EXPECT_EQ(log.lines().filter("was lost").size(), 1);

        server.plugIn();
        ASSERT_TRUE(becomes_listed(info, true));
        ASSERT_TRUE(device.open(0, SoundServer::RATE, BUFFER_LENGTH));
        EXPECT_EQ(device.writeSilence(100), 100);
        device.close();
    }
}

// A new one takes so long that the sound would begin well behind the picture.
TEST(SoundDevice, ClipsOfTheUsualFrameRatesShareOne)
{
    SoundServer server;
    NEED_SOUND(server);
    SoundDevice device('1');
    ASSERT_TRUE(device.open(0, SoundServer::RATE, 120'000));
    const QPointer<QAudioOutput> first = device.source();
    for (const Pts_us length : {125'000, 100'000, 120'000}) {
        ASSERT_TRUE(device.open(0, SoundServer::RATE, length));
        EXPECT_EQ(device.source(), first.data()) << length;
    }
    ASSERT_TRUE(device.open(0, SoundServer::RATE, 400'000));
    EXPECT_NE(device.source(), first.data());
    device.close();
}

TEST(SoundDevice, AnOutputThatTheServerRefusesFailsToOpen)
{
    SoundServer server;
    NEED_SOUND(server);
    const QAudioDeviceInfo info = audioOutputDevices().value(0);
    const QAudioFormat format = info.preferredFormat();
    server.unplug();

    QAudioOutput refused(info, format);
    EXPECT_EQ(refused.start(), nullptr);
    EXPECT_EQ(refused.error(), QAudio::OpenError);

    server.plugIn();
    QAudioOutput taken(info, format);
    EXPECT_NE(taken.start(), nullptr);
}

// Qt's ALSA plugin would delete it in the middle of the write.
TEST(SoundDevice, AnAlsaDeviceThatIsPulledOutOutlivesTheWrite)
{
    SoundServer server;
    NEED_SOUND(server);
    QAudioDeviceInfo alsas;
    for (const QAudioDeviceInfo &info : audioOutputDevices())
        if (info.deviceName() == "pulse")
            alsas = info;
    if (alsas.isNull())
        GTEST_SKIP() << "libasound2-plugins is missing here";
    QAudioOutput output(alsas, alsas.preferredFormat());
    const QPointer<QIODevice> device = output.start();
    ASSERT_TRUE(device);
    const QByteArray silence(1000, 0);
    EXPECT_GT(device->write(silence), 0);
    server.unplug();
    EXPECT_TRUE(waitFor([&] { return !device || device->write(silence) == 0; }));
    EXPECT_TRUE(device);
}

TEST(SoundDevice, IsClosedAndStaysSoWhileQtClearsUpAfterADeadServer)
{
    SoundServer server;
    NEED_SOUND(server);
    const LogCapture log;
    const QAudioDeviceInfo info = audioOutputDevices().value(0);
    SoundDevice device('1');
    ASSERT_TRUE(device.open(0, SoundServer::RATE, BUFFER_LENGTH));
    server.kill();
    ASSERT_TRUE(waitFor([&] { return awaitsSoundServer(info); }));

    EXPECT_EQ(device.source()->state(), QAudio::StoppedState); // though nobody has asked for its room
    EXPECT_FALSE(device.open(0, SoundServer::RATE, BUFFER_LENGTH));
    EXPECT_EQ(log.lines().filter("was lost").size(), 1);
    EXPECT_EQ(log.lines().filter("isn't there any more").size(), 1);

    server.start();
    ASSERT_TRUE(waitFor([&] { return !awaitsSoundServer(info); }, 60'000));
    EXPECT_FALSE(device.isOpen());
    EXPECT_TRUE(device.open(0, SoundServer::RATE, BUFFER_LENGTH));
    device.close();
}

TEST(SoundDevice, SoundComesBackWithAServerThatWasAwayForLong)
{
    SoundServer server;
    NEED_SOUND(server);
    const QAudioDeviceInfo info = audioOutputDevices().value(0);
    SoundDevice device('1');
    ASSERT_TRUE(device.open(0, SoundServer::RATE, BUFFER_LENGTH));
    server.kill();
    ASSERT_TRUE(waitFor([&] { return awaitsSoundServer(info); }));
    EXPECT_FALSE(waitFor([&] { return !awaitsSoundServer(info); }, 6000)); // Qt's only look for it is over
    server.start();
    EXPECT_TRUE(waitFor([&] { return device.open(0, SoundServer::RATE, BUFFER_LENGTH); }));
    device.close();

    // The connection is looked at once more, while other events of this thread want the devices too.
    QTimer other;
    QObject::connect(&other, &QTimer::timeout, [] { const std::lock_guard lock(soundPluginMutex); });
    other.start(1);
    waitFor([] { return false; }, 1000);
}

// Such as that of a user whose session begins after it.
TEST(SoundDevice, SoundComesWithAServerThatIsLaterThanTheProgram)
{
    SoundServer server;
    NEED_SOUND(server);
    server.kill();
    audioOutputDevices();
    bool has_come = false;
    whenSoundServerComes([&] { has_come = true; });
    EXPECT_FALSE(waitFor([&] { return has_come; }, 2000));
    server.start();
    EXPECT_TRUE(waitFor([&] { return has_come; }));
    whenSoundServerComes({});
    SoundDevice device('1');
    EXPECT_TRUE(device.open(0, SoundServer::RATE, BUFFER_LENGTH));
    device.close();
}

// A server that has nothing left to play waits for a whole period before it begins again.
TEST(SoundDevice, EndsAlsoWhenItGotTooLittleToBegin)
{
    SoundServer server;
    NEED_SOUND(server);
    SoundDevice device('1');
    ASSERT_TRUE(device.open(0, SoundServer::RATE, BUFFER_LENGTH));
    ASSERT_EQ(device.writeSilence(100), 100);
    EXPECT_FALSE(device.hasPlayedOut());
    EXPECT_TRUE(waitFor([&] { return device.hasPlayedOut(); }));
    device.close();
}

TEST(SoundDevice, AServerThatHangsHoldsNobodyUpForLong)
{
    SoundServer server;
    NEED_SOUND(server);
    const LogCapture log;
    SoundDevice device('1');
    ASSERT_TRUE(device.open(0, SoundServer::RATE, BUFFER_LENGTH));
    device.close();
    server.hang(true);
    EXPECT_FALSE(device.open(0, SoundServer::RATE, BUFFER_LENGTH));
    server.hang(false);
    EXPECT_TRUE(waitFor([&] { return device.open(0, SoundServer::RATE, BUFFER_LENGTH); }));
    device.close();
}

TEST(SoundDevice, TakesBackWhatWasNotHeardAndGoesOnWithoutAClick)
{
    SoundServer server;
    NEED_SOUND(server);
    SoundDevice device('1');
    ASSERT_TRUE(device.open(0, SoundServer::RATE, 250'000));
    constexpr int COUNT = 5760; // 120 ms
    std::vector<int16_t> tone(2 * COUNT);
    for (size_t i = 0; i < tone.size(); i++)
        tone[i] = int16_t(8000 * std::sin(double(i / 2) / 20));
    const auto heard = [&] { return withoutSilence(sideOf(server.stopRecording(), 0)); };

    server.startRecording();
    ASSERT_EQ(device.write(tone.data(), COUNT), COUNT);
    const int back = device.takeBack(COUNT);
    EXPECT_GT(back, COUNT / 4);
    EXPECT_EQ(device.write(tone.data() + 2 * (COUNT - back), back), back);
    device.fadeOut();
    QThread::msleep(300);
    const std::vector<int16_t> whole = heard();
    EXPECT_NEAR(double(whole.size()), COUNT, 300);
    EXPECT_LT(largestStep(whole), 500); // the tone's own are up to 400

    server.startRecording();
    ASSERT_EQ(device.write(tone.data(), COUNT), COUNT);
    device.breakOff();
    QThread::msleep(300);
    const std::vector<int16_t> start = heard();
    EXPECT_LT(start.size(), size_t(COUNT * 3 / 4));
    EXPECT_LT(largestStep(start), 500);
    device.close();
}
