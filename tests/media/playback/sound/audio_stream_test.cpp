// Clips with sound on a layer, with the real clock and a device that is listened to.
#include "media/src/playback/sound/audio_devices.h"
#include "media/src/playback/layer/media_layer.h"
#include "media/src/playback/clock/timing_engine.h"
#include "media/src/render/output/framebuffer_pixmap.h"
#include "tests/support/media/clip.h"
#include "tests/support/media/clocked_layer.h"
#include "tests/support/media/sound_server.h"
#include "tests/support/log_capture.h"
#include "tests/support/media_files.h"
#include "tests/support/stall_watch.h"

#include <QCoreApplication>
#include <QThread>
#include <algorithm>
#include <gtest/gtest.h>

static constexpr int STREAM_TONE_PEAK = 4096;

// Runs a layer as a window would: the clock asks for pictures, each render is counted in drawn,
// and each swap is answered at once with a vertical sync, so that the engine goes on without a
// screen. The layer's sound goes to the server, and the last level reported stays in level, where
// -1 stands for no sound.
class AudioStreamTest : public testing::Test
{
protected:
    AudioStreamTest()
    {
        // A window that draws and swaps at once.
        Engine *engine = clock.engine();
        connectToClock(layer, engine, context);
        QObject::connect(engine, &Engine::render, &layer, [this](SequenceNumber frame) {
            layer.render({}, frame);
            drawn++;
        });
        QObject::connect(engine, &Engine::swapBuffer, engine, [engine] { engine->verticalSynch(0); });
        QObject::connect(&layer, &MediaLayer::audioLevel, &layer,
                         [this](LayerIndex, bool, float left, float) { level = left; });
        layer.setIntensity(1);
        layer.setAudioGainPan(1, 0.5);
        // Started when the signals are connected, so that no picture is asked for without somebody
        // to draw it.
        clock.start();
        engine->enableRendering(true);
    }
    // Stopped before the members go: the layer is destroyed first, and the clock must not ask it
    // for pictures any more.
    ~AudioStreamTest() override { clock.stop(); }

    void draw(int pictures)
    {
        // Counts from now on, so pictures drawn before the call don't help.
        const int until = drawn + pictures;
        EXPECT_TRUE(waitFor([&] { return drawn >= until; }));
    }

    SoundServer server; // first: the layer looks for devices
    LogCapture log;
    ClipFolder clips;
    const LayerContext context{2, nullptr};
    TimingEngine clock;
    MediaLayer layer{context};
    int drawn = 0;
    float level = 0;
};

TEST_F(AudioStreamTest, LoopsAndJumpsWithoutAClick)
{
    NEED_SOUND(server);
    const QString clip = clips.makeWithSound("clip.mov", "-c:v mjpeg -c:a pcm_s16le");
    layer.setMedia(clip, 3, 25, PlayMode::LOOP, false, 1); // no whole number of waves
    ASSERT_TRUE(waitFor([this] { return level > 0; }));
    // Gaps are looked for in the log below, so messages of this level are switched on before the
    // part that is judged.
    Logger::instance()->setLevelEnabled(LEVEL_AUDIO, true);
    const StallWatch watch;
    server.startRecording();
    draw(60);
    layer.setMedia(clip, 50, 72, PlayMode::LOOP, false, 1);
    draw(60);
    // Until the next call the start, 80, lies behind the end, 72. The layer has to bear this for a
    // moment without a click.
    layer.setStartFrame(80); // a jump
    layer.setEndFrame(99);
    draw(30);
    const bool gaps = !log.lines().filter("Audio buffer underrun").isEmpty();
    const std::vector<int16_t> heard = withoutSilence(sideOf(server.stopRecording(), 1));
    // Gaps are excused only together with a stall of the computer. Without one they fail the test
    // in the next check.
    if (gaps && watch.sawAStall())
        GTEST_SKIP() << "The computer is too busy to play sound without gaps";
    EXPECT_FALSE(gaps);
    EXPECT_NEAR(peakOf(heard), STREAM_TONE_PEAK * 0.707, 300);
    EXPECT_LT(largestStep(heard), 350); // the tone's own are up to 170
}

TEST_F(AudioStreamTest, ComesBackAfterJumpsAndAfterThePictureWasHeldUp)
{
    NEED_SOUND(server);
    layer.setMedia(clips.makeWithSound("clip.mov", "-c:v mjpeg -c:a pcm_s16le"), 0, -1, PlayMode::LOOP, false,
                   1);
    for (const uint start : {0U, 60U, 10U}) {
        layer.setStartFrame(start);
        draw(5);
        // The test's own thread sleeps, and as the layer is drawn from its events, no picture is
        // shown for 300 ms.
        QThread::msleep(300); // the device runs dry
        draw(5);
        // Cleared after the pictures, so that a level from before the pause can't end the wait.
        level = 0;
        EXPECT_TRUE(waitFor([this] { return level > 0; })) << start;
    }
}

TEST_F(AudioStreamTest, IsSilentUnlessItPlaysForwardsAtNormalSpeed)
{
    NEED_SOUND(server);
    const QString clip = clips.makeWithSound("clip.mov", "-c:v mjpeg -c:a pcm_s16le");
    layer.setMedia(clip, 0, -1, PlayMode::LOOP, false, 1);
    ASSERT_TRUE(waitFor([this] { return level > 0; }));
    for (const float speed : {2.0F, 0.0F, -1.0F}) {
        // Twice the speed, a standstill and backwards playing each have to report -1, and the
        // return to 1 has to bring the sound back every time.
        layer.setSpeed(speed);
        EXPECT_TRUE(waitFor([this] { return level == -1; })) << speed;
        layer.setSpeed(1);
        EXPECT_TRUE(waitFor([this] { return level > 0; })) << speed;
    }
    // Played once, the clip comes to its end, which must be told both by audioStopped and by the
    // level, in either order.
    layer.setPlayMode(PlayMode::ONCE);
    bool stopped = false;
    QObject::connect(&layer, &MediaLayer::audioStopped, [&] { stopped = true; });
    EXPECT_TRUE(waitFor([&] { return stopped && level == -1; }));
}

TEST_F(AudioStreamTest, ThePicturesGoOnWithoutTheDevice)
{
    NEED_SOUND(server);
    const QString clip = clips.makeWithSound("clip.mov", "-c:v mjpeg -c:a pcm_s16le", 20);
    layer.setMedia(clip, 0, -1, PlayMode::LOOP, false, 1);
    ASSERT_TRUE(waitFor([this] { return level > 0; }));
    server.unplug();
    ASSERT_TRUE(waitFor([this] { return level == -1; }));
    // The picture must not wait for a sound that no longer comes.
    draw(30);
    for (int i = 0; i < 3; i++) { // the next clips don't find it either
        layer.setMedia(clip, 0, -1, PlayMode::LOOP, false, 1);
        draw(20);
    }
    const auto lines = [this](const char *text) { return log.lines().filter(text).size(); };
    EXPECT_TRUE(waitFor([&] { return lines("isn't there any more") == 1; }));
    EXPECT_EQ(lines("was lost"), 1);
    server.plugIn();
    // Qt may need a while to list the device again. A request made before that wouldn't find it.
    EXPECT_TRUE(waitFor([] {
        return QAudioDeviceInfo::availableDevices(QAudio::AudioOutput).contains(audioOutputDevices()[0]);
    }));
    emit layer.setAudioDevice(0); // sound comes back while the clip plays
    EXPECT_TRUE(waitFor([this] { return level > 0; }));
}

// Else the status display tells of a film whose sound fails.
TEST_F(AudioStreamTest, APhotoAfterAFilmHasNoSoundToMiss)
{
    NEED_SOUND(server);
    bool has_sound = false;
    QObject::connect(&layer, &MediaLayer::audioLevel, &layer,
                     [&](LayerIndex, bool hasAudio) { has_sound = hasAudio; });
    const QString film = clips.makeWithSound("film.mov", "-c:v mjpeg -c:a pcm_s16le");
    const QString song = clips.makeSound("song.wav", "", 20);
    const QString photo = clips.make("photo.png", "-frames:v 1", 1);
    // A film and a song are each followed by a photo, and the film by an empty path as well.
    for (const auto &[loud, next] : {std::pair(film, photo), {film, QString()}, {song, photo}}) {
        layer.setMedia(loud, 0, -1, PlayMode::LOOP, false, 1);
        // The level alone won't do: it may be left over from the round before. The flag is false
        // at the start of each round.
        ASSERT_TRUE(waitFor([&] { return has_sound && level > 0; }));
        layer.setMedia(next, 0, -1, PlayMode::LOOP, false, 1);
        EXPECT_TRUE(waitFor([&] { return !has_sound; }));
        // Just lets events pass for 300 ms, in which a late report of the old sound could set the
        // flag again.
        waitFor([] { return false; }, 300); // the last word of the sound
        EXPECT_FALSE(has_sound);
    }
}

TEST_F(AudioStreamTest, FilesWithSoundAloneGoToTheChosenDevice)
{
    NEED_SOUND(server);
    // The device is chosen before there is a file. The message shows that the choice reached the
    // player of the song, which is started afterwards.
    emit layer.setAudioDevice(1000);
    layer.setMedia(clips.makeSound("song.wav", "", 1), 0, -1, PlayMode::LOOP, false, 1);
    EXPECT_TRUE(
        waitFor([this] { return log.lines().filter("Chosen audio device out of range.").size() == 1; }));
}

TEST_F(AudioStreamTest, FilesWithSoundAloneKeepToTheFramesOfTheirRange)
{
    NEED_SOUND(server);
    const QString song = clips.makeSound("song.wav", "", 2);
    bool ended = false;
    QObject::connect(&layer, &MediaLayer::mediaMode,
                     [&](LayerIndex, MediaMode now) { ended = now == MediaMode::NONE; });
    server.startRecording();
    layer.setMedia(song, 5, 20, PlayMode::ONCE, false, 1);
    ASSERT_TRUE(waitFor([&] { return ended; }));
    // Without the gaps that a busy computer leaves.
    const std::vector<int16_t> all = sideOf(server.stopRecording(), 0);
    // Zeros are left out one by one, also within the sound, as a gap must not count as playing.
    // The few that the tone has of its own at its crossings hardly matter.
    const auto heard = all.size() - size_t(std::count(all.begin(), all.end(), 0));
    // Frames 5 to 20 are 16, both ends included, which is 0.64 s at 25 a second. The tolerance is
    // a single frame.
    EXPECT_NEAR(double(heard) / SoundServer::RATE, 0.64, 0.04);
}

TEST_F(AudioStreamTest, ASpeakerShowsSoundAlone)
{
    NEED_SOUND(server);
    MediaMode mode = MediaMode::NONE;
    QObject::connect(&layer, &MediaLayer::mediaMode, [&](LayerIndex, MediaMode now) { mode = now; });
    FramebufferPixmap thumbnail(LayerContext(), 100, 100, 0, 0, 1, 1);
    layer.thumbnailTarget = &thumbnail;
    const QString song = clips.makeSound("song.wav", "", 1);
    layer.setMedia(song, 0, -1, PlayMode::LOOP, false, 1);
    ASSERT_TRUE(waitFor([&] { return mode == MediaMode::AUDIO; }));
    layer.render({}, 1);
    const QImage first = thumbnail.toImage();
    EXPECT_EQ(first.size(), QSize(100, 100));
    EXPECT_TRUE(waitFor([&] {
        layer.render({}, 1);
        // The thumbnail moves with the sound, so a later one has to differ from the first.
        return thumbnail.toImage() != first;
    }));

    layer.setActive(false);
    EXPECT_TRUE(waitFor([&] {
        layer.render({}, 1);
        return mode == MediaMode::NONE;
    }));
    // A layer that isn't active must not begin a new song either.
    layer.setMedia(song, 0, -1, PlayMode::LOOP, false, 1);
    layer.render({}, 1);
    EXPECT_EQ(mode, MediaMode::NONE);
    // The layer outlives the thumbnail, which belongs to this function, so the pointer is taken
    // back before the end.
    layer.thumbnailTarget = nullptr;
}
