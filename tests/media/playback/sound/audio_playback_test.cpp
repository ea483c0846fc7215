/*
 * Plays generated tones through AudioPlayback into a sound server that records them, and judges
 * the samples by pitch, length, peak and largest step between neighbours. Most tests call create()
 * after the check for a sound server, start a file and then wait for what the signals leave in
 * stops, seconds and level. These three are shared by a whole test, so they have to be reset
 * before a wait that is meant for a later event. Recordings hold both sides, of which sideOf()
 * takes one, and withoutSilence() trims the quiet before and after the sound.
 */
#include "media/src/playback/sound/audio_playback.h"

#include "media/src/playback/sound/audio_devices.h"
#include "media/src/playback/sound/audio_files.h"
#include "tests/support/media/clip.h"
#include "tests/support/media/sound_server.h"
#include "tests/support/log_capture.h"
#include "tests/support/media_files.h"
#include "tests/support/stall_watch.h"

#include <QCoreApplication>
#include <gtest/gtest.h>
#include <memory>

// In seconds, like the start. It lies far behind the longest tone here, of 3.0613 s, so that the
// file itself sets the end.
static constexpr uint TO_THE_END = 0xFFFFFF;
static constexpr int TONE_PEAK = 4096;  // of ffmpeg's sine
static constexpr float CENTRE = 0.707F; // in the middle each side gets this part

class AudioPlaybackTest : public testing::Test
{
protected:
    // With qApp as their context the lambdas run in its thread, even if a signal comes from
    // another one. The plain members thus need no lock, but such signals arrive only while events
    // are processed.
    void create()
    {
        playback = std::make_unique<AudioPlayback>();
        QObject::connect(playback.get(), &AudioPlayback::stopped, qApp, [this] { stops++; });
        QObject::connect(playback.get(), &AudioPlayback::progress, qApp,
                         [this](AudioPlayback::Id, float now) { seconds = now; });
        QObject::connect(playback.get(), &AudioPlayback::audioLevel, qApp,
                         [this](AudioPlayback::Id, float left, float) { level = left; });
    }

    // What was heard of a file until it ended.
    std::vector<int16_t> hear(const QString &file, uint start = 0, uint end = TO_THE_END)
    {
        // Recording begins before the file, or its first samples could be missed. The count of
        // stops is cleared before play(), as the end of an earlier file would finish the wait at
        // once.
        server.startRecording();
        stops = 0;
        playback->play(file, start, end, 1);
        EXPECT_TRUE(waitFor([this] { return stops > 0; }));
        QThread::msleep(100); // what is on its way
        return server.stopRecording();
    }

    SoundServer server;
    ClipFolder clips;
    LogCapture log;
    // Declared after the server, the clips and the log, so it is destroyed before them.
    std::unique_ptr<AudioPlayback> playback;
    int stops = 0;
    float seconds = -1;
    float level = 0;
};

TEST_F(AudioPlaybackTest, PlaysFilesOfAnyKindAtTheirPitch)
{
    NEED_SOUND(server);
    create();
    for (const char *kind : {"mono.wav|-ar 44100", "eight_bits.wav|-af pan=stereo|c0=c0|c1=c0 -c:a pcm_u8",
                             "surround.wav|-af pan=5.1|FL=c0|FR=c0", "fine.wav|-ar 96000",
                             "planar.mp3|-af pan=stereo|c0=c0|c1=c0", "short.wav|-t 0.1"}) {
        SCOPED_TRACE(kind);
        const QString text = kind;
        // The text up to the first bar is the file's name, and all the rest belongs to ffmpeg,
        // further bars included: "planar.mp3|-af pan=stereo|c0=c0|c1=c0" gives "planar.mp3" and
        // "-af pan=stereo|c0=c0|c1=c0".
        const QString name = text.section('|', 0, 0);
        const QString file = clips.makeSound(name, text.section('|', 1), 0.8);
        const std::vector<int16_t> stereo = hear(file);
        for (const int side : {0, 1}) {
            const std::vector<int16_t> heard = withoutSilence(sideOf(stereo, side));
            EXPECT_NEAR(pitchOf(heard), 440, 4);
            EXPECT_NEAR(double(heard.size()) / SoundServer::RATE, name == "short.wav" ? 0.1 : 0.8, 0.06);
            // 4096 * 0.707 is about 2896, so a peak from 2696 to 3096 passes on either side, for
            // mono files too.
            EXPECT_NEAR(peakOf(heard), TONE_PEAK * CENTRE, 200);
        }
    }
}

TEST_F(AudioPlaybackTest, AShortEffectIsHeardWhole)
{
    NEED_SOUND(server);
    create();
    for (const char *name : {"effect.wav", "effect.mp3"}) {
        const std::vector<int16_t> heard = sideOf(hear(clips.makeSound(name, "-ar 48000", 0.06)), 0);
        EXPECT_NEAR(double(withoutSilence(heard).size()) / SoundServer::RATE, 0.06, 0.01) << name;
    }
}

TEST_F(AudioPlaybackTest, AnotherLevelDoesNotClick)
{
    NEED_SOUND(server);
    create();
    playback->setLoop(true);
    playback->play(clips.makeSound("tone.wav", "-ar 48000", 2), 0, TO_THE_END, 1);
    ASSERT_TRUE(waitFor([this] { return level > 0; }));
    // A 440 Hz sine with a peak of 2896 moves by at most 2896 * 2 * pi * 440 / 48000, about 167,
    // from one sample to the next. A sudden change of gain from 1 to 0.2 at its crest would be a
    // step of some 2300.
    constexpr int audible = 300; // the tone's own steps are up to 170
    int calm = 0;
    for (int tries = 0; tries < 5; tries++) {
        const StallWatch watch;
        server.startRecording();
        for (const float gain : {0.2F, 1.0F, 0.0F, 0.7F, 0.1F, 1.0F}) {
            playback->setGainPan(gain, 0.5);
            QThread::msleep(70);
        }
        for (int i = 0; i < 60; i++) { // as by a fader, before the last level was heard
            // Gain and volume change in different rhythms, so four products take turns: 0.2, 1,
            // 0.1 and 0.5. The pauses of 0 to 11 ms let some of the changes follow each other at
            // once.
            playback->setGainPan(i % 2 ? 1 : 0.2F, 0.5);
            playback->setMasterVolume(i % 4 < 2 ? 1 : 0.5F);
            QThread::msleep(ulong(i % 12));
        }
        const std::vector<int16_t> heard = sideOf(server.stopRecording(), 0);
        if (watch.sawAStall()) // the sound may have run dry, or its new level come too late
            continue;
        EXPECT_LT(largestStep(heard), audible);
        // Counts the tries that could be judged. One without a stall is enough; if there is none,
        // the test is skipped rather than passed.
        calm++;
    }
    if (!calm)
        GTEST_SKIP() << "The computer is too busy to play sound without gaps";
}

TEST_F(AudioPlaybackTest, AFilesLevelIsNotForTheOneBefore)
{
    NEED_SOUND(server);
    create();
    const QString silence = clips.makeSound("silence.wav", "-ar 48000 -af volume=0", 1);
    playback->play(clips.makeSound("tone.wav", "-ar 48000", 3), 0, TO_THE_END, 1);
    ASSERT_TRUE(waitFor([this] { return level > 0; }));
    // The tone is muted but goes on, with most of its 3 s left. The next file holds nothing but
    // silence, so whatever is heard after play() must be the rest of the tone at a level that
    // wasn't meant for it.
    playback->setGainPan(0, 0.5);
    QThread::msleep(200);
    server.startRecording();
    playback->play(silence, 0, TO_THE_END, 1);
    QThread::msleep(200);
    EXPECT_TRUE(withoutSilence(server.stopRecording()).empty());
}

TEST_F(AudioPlaybackTest, KeepsToItsRangeAndLoopsWithoutAClick)
{
    NEED_SOUND(server);
    create();
    const QString file = clips.makeSound("tone.wav", "-ar 48000", 3.0613); // no whole number of waves
    for (const uint start : {2, 0, 1})                                     // none of them limits the next
        EXPECT_NEAR(double(withoutSilence(sideOf(hear(file, start, start + 1), 0)).size()) /
                        SoundServer::RATE,
                    1, 0.05);

    server.startRecording();
    playback->setLoop(true);
    stops = 0;
    playback->play(file, 2, TO_THE_END, 1);
    int rounds = 0;
    float last = 0;
    ASSERT_TRUE(waitFor([&] {
        // The position falls when a round begins again, for instance from 3.05 to 2. The last
        // range heard above was 1 to 2, so the position it left doesn't make the start at 2 look
        // like a new round.
        rounds += seconds < last;
        last = seconds;
        return rounds == 2;
    }));
    EXPECT_NEAR(playback->duration(), 3.06F, 0.01F);
    EXPECT_EQ(playback->startFrame(), 50);
    // Frames are counted at 25 a second here: 2 s is frame 50, and 3.0613 * 25 = 76.5 is cut to
    // 76.
    EXPECT_EQ(playback->endFrame(), 76);
    playback->stop();
    ASSERT_TRUE(waitFor([this] { return stops > 0; }));
    const std::vector<int16_t> heard = withoutSilence(sideOf(server.stopRecording(), 0));
    // Two rounds from 2 to 3.0613 s last about 2.12 s.
    EXPECT_GT(heard.size(), size_t(2 * SoundServer::RATE));
    EXPECT_LT(largestStep(heard), 300); // the tone's own are up to 170
}

// Of a short file several rounds are read ahead.
TEST_F(AudioPlaybackTest, AFileEndsWithItsRoundWhenItsLoopIsSwitchedOff)
{
    NEED_SOUND(server);
    create();
    int rounds = 0;
    float last = 0;
    // Stores the present position and compares it with the one before. With last at 0.08 and
    // seconds at 0.02 it counts a round and gives true; without a fall the right side isn't
    // evaluated and rounds stays as it is.
    const auto begins_a_round = [&] { return std::exchange(last, seconds) > seconds && ++rounds > 0; };
    playback->setLoop(true);
    playback->play(clips.makeSound("tone.wav", "-ar 48000", 0.1), 0, TO_THE_END, 1);
    ASSERT_TRUE(waitFor([&] { return begins_a_round() && rounds > 5; }));
    playback->setLoop(false);
    // Only the count starts anew. The last position is kept, so that the round under way isn't
    // counted again.
    rounds = 0;
    EXPECT_TRUE(waitFor([&] {
        begins_a_round();
        return stops > 0;
    }));
    EXPECT_LE(rounds, 1); // the next one may have begun before the request arrived
}

TEST_F(AudioPlaybackTest, AStartPointThatIsMovedCountsFromTheNextRound)
{
    NEED_SOUND(server);
    create();
    std::vector<float> times;
    QObject::connect(playback.get(), &AudioPlayback::progress, qApp,
                     [&](AudioPlayback::Id, float now) { times.push_back(now); });
    playback->setLoop(true);
    playback->play(clips.makeSound("tone.wav", "-ar 48000", 3), 0, TO_THE_END, 1);
    ASSERT_TRUE(waitFor([&] { return !times.empty(); }));
    playback->setStartFrame(50);
    // The list stops being sorted when the position first falls, that is when the second round has
    // begun.
    ASSERT_TRUE(waitFor([&] { return !std::is_sorted(times.begin(), times.end()); }));
    const auto second_round = std::is_sorted_until(times.begin(), times.end());
    // No leap forward of more than 0.2 s within the first round: it must not jump to the new start
    // while it plays.
    EXPECT_EQ(std::adjacent_find(times.begin(), second_round, [](float a, float b) { return b - a > 0.2F; }),
              second_round);
    EXPECT_LT(times.front(), 0.1F);
    // Frame 50 at 25 a second is 2 s.
    EXPECT_NEAR(*second_round, 2, 0.05F);
}

TEST_F(AudioPlaybackTest, TheEndOfAPausedFileIsNotThatOfTheNext)
{
    NEED_SOUND(server);
    create();
    const QString file = clips.makeSound("tone.wav", "-ar 48000", 1);
    playback->play(file, 0, TO_THE_END, 1);
    ASSERT_TRUE(waitFor([this] { return level > 0; }));
    // The speed isn't set back to 1 afterwards, so play() has to set the second file going by
    // itself.
    playback->setSpeed(0);
    playback->stop();
    playback->play(file, 0, TO_THE_END, 1);
    seconds = 0;
    ASSERT_TRUE(waitFor([this] { return seconds > 0.5F || stops > 0; }));
    // The count isn't cleared between the files. An end reported for the first one would show
    // here, halfway through the second, or make it 2 at the end.
    EXPECT_EQ(stops, 0);
    EXPECT_TRUE(waitFor([this] { return stops == 1; }));
}

TEST_F(AudioPlaybackTest, APauseNearTheEndLeavesTheRestToBeHeard)
{
    NEED_SOUND(server);
    create();
    server.startRecording();
    playback->play(clips.makeSound("tone.wav", "-ar 48000", 1), 0, TO_THE_END, 1);
    ASSERT_TRUE(waitFor([this] { return seconds > 0.7F; }));
    playback->setSpeed(0);
    // The device may already hold the last samples, yet the file must not count as ended while it
    // is paused.
    EXPECT_FALSE(waitFor([this] { return stops > 0; }, 500));
    playback->setSpeed(1);
    ASSERT_TRUE(waitFor([this] { return stops > 0; }));
    const std::vector<int16_t> heard = withoutSilence(sideOf(server.stopRecording(), 0));
    // One second of tone and the half second of pause within it, which withoutSilence() leaves in.
    // A lost rest would make it shorter.
    EXPECT_NEAR(double(heard.size()) / SoundServer::RATE, 1.5, 0.1);
}

TEST_F(AudioPlaybackTest, ALoopThatBeginsBehindTheEndRestsTheComputer)
{
    NEED_SOUND(server);
    create();
    int blocks = 0;
    QObject::connect(playback.get(), &AudioPlayback::progress, [&] { blocks++; });
    playback->setLoop(true);
    // The start, at 100 s, is far behind the end of the file at 1.0005 s.
    playback->play(clips.makeSound("tone.wav", "-ar 48000", 1.0005), 100, TO_THE_END, 1);
    ASSERT_TRUE(waitFor([this] { return level > 0; }));
    blocks = 0;
    waitFor([] { return false; }, 1000);
    EXPECT_GT(blocks, 0);
    // A loop over next to nothing could begin again without a rest and report progress far more
    // often than 200 times in this second.
    EXPECT_LT(blocks, 200);
}

TEST_F(AudioPlaybackTest, FollowsVolumeGainAndPan)
{
    NEED_SOUND(server);
    create();
    const QString file = clips.makeSound("tone.wav", "-af pan=stereo|c0=c0|c1=c0", 2);
    playback->setLoop(true);
    playback->play(file, 0, TO_THE_END, 1);
    ASSERT_TRUE(waitFor([this] { return level > 0; }));
    struct {
        float gain, pan, master;
        // In these cases a side gets gain * master * 1.414 * its share of the pan: 1 * 0.5 * 1.414
        // * 0.5 = 0.354 in the middle, and 2 * 1 * 1.414 * 1 = 2.828 on the far left. The loudest
        // peak, about 11600, still fits into 16 bits.
        double left, right;
    } const cases[] = {{1, 0.5, 0.5, 0.354, 0.354}, {2, 0, 1, 2.828, 0}, {0.5, 1, 1, 0, 0.707}};
    for (const auto &set : cases) {
        playback->setGainPan(set.gain, set.pan);
        playback->setMasterVolume(set.master);
        QThread::msleep(1000); // what the device held
        server.startRecording();
        QThread::msleep(200);
        const std::vector<int16_t> heard = server.stopRecording();
        EXPECT_NEAR(peakOf(sideOf(heard, 0)), set.left * TONE_PEAK, 100);
        EXPECT_NEAR(peakOf(sideOf(heard, 1)), set.right * TONE_PEAK, 100);
        server.startRecording();
    }
    playback->setSpeed(0.5);
    // A level of -1 tells that there is no sound at all, here because the speed isn't 1.
    EXPECT_TRUE(waitFor([this] { return level == -1; }));
}

TEST_F(AudioPlaybackTest, EndsWhenTheDeviceIsUnplugged)
{
    NEED_SOUND(server);
    create();
    playback->setLoop(true);
    playback->play(clips.makeSound("tone.wav", "-ar 48000", 2), 0, TO_THE_END, 1);
    ASSERT_TRUE(waitFor([this] { return level > 0; }));
    server.unplug();
    EXPECT_TRUE(waitFor([this] { return stops > 0; }));
    for (int i = 0; i < 3; i++) { // the next ones don't find it either
        stops = 0;
        playback->play(clips.path("tone.wav"), 0, TO_THE_END, 1);
        // Each request has to be answered with stopped even without a device, or whoever waits for
        // the end would wait forever. The log, however, gets a single line for all three.
        EXPECT_TRUE(waitFor([this] { return stops > 0; }));
    }
    EXPECT_EQ(log.lines().filter("was lost").size(), 1);
    EXPECT_EQ(log.lines().filter("isn't there any more").size(), 1);
}

TEST_F(AudioPlaybackTest, PlaysAFileThatIsAskedForRightAfterAChangeOfDevice)
{
    NEED_SOUND(server);
    create();
    const QString file = clips.makeSound("tone.wav", "-ar 48000", 1);
    playback->setLoop(true);
    for (int i = 0; i < 3; i++) { // the later requests wait while the first device opens
        playback->setDevice(0);
        playback->play(file, 0, TO_THE_END, 1);
    }
    EXPECT_TRUE(waitFor([this] { return seconds > 0.5F; }));
    // A request that a later one replaces must not report an end, as that would be taken for the
    // end of the file now playing.
    EXPECT_EQ(stops, 0);
}

TEST_F(AudioPlaybackTest, EndsWithoutADevice)
{
    create();
    playback->setDevice(1000);
    const QString file = clips.makeSound("tone.wav", "", 0.1);
    for (int i = 0; i < 3; i++) {
        stops = 0;
        playback->play(file, 0, TO_THE_END, 1);
        EXPECT_TRUE(waitFor([this] { return stops > 0; }));
    }
    // Which of the two messages comes depends on whether the computer has any device. This test
    // doesn't ask for the sound server, so either will do, but just once for three files.
    EXPECT_EQ(log.lines().filter("Chosen audio device out of range.").size() +
                  log.lines().filter("Can't play audio - no output device").size(),
              1);
    playback->play(clips.path("missing.wav"), 0, TO_THE_END, 1);
    EXPECT_TRUE(waitFor([this] { return log.lines().filter("Couldn't play").size() == 1; }));
}

TEST_F(AudioPlaybackTest, ListsTheSystemsDeviceFirst)
{
    NEED_SOUND(server);
    ASSERT_FALSE(audioOutputDevices().isEmpty());
    EXPECT_EQ(audioOutputDevices()[0].deviceName(), "test");
    EXPECT_EQ(defaultAudioDeviceIndex(), 0);
    server.unplug();
    // An unplugged device keeps its place in the list, so an index chosen before still means the
    // same one.
    EXPECT_EQ(audioOutputDevices()[0].deviceName(), "test");
}

TEST(AudioFiles, AreKnownByTheirSuffix)
{
    for (const char *name : {"a.wav", "a.mp3", "b/a.mp4.m4a", "a.wma"})
        EXPECT_TRUE(isAudioOnlyFile(name)) << name;
    // Capitals don't match, a name without a dot has no suffix, and of several suffixes the last
    // one counts.
    for (const char *name : {"a.WAV", "a", "wav", "a.wav.mp4", "a.mov"})
        EXPECT_FALSE(isAudioOnlyFile(name)) << name;
}
