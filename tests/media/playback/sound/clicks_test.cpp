// A clip's sound on a simulated card. The test is the decoder, the screen and the stream's timer in one.
#include "media/src/playback/sound/audio_stream.h"
#include "tests/media/playback/sound/simulated_card.h"
#include "tests/support/media/sound_server.h"

extern "C" {
#include <libavutil/frame.h>
}

#include <QAbstractEventDispatcher>
#include <QCoreApplication>
#include <cmath>
#include <gtest/gtest.h>

// Drives an AudioStream step by step. play() decodes pictures with their sound and shows each one
// some pictures later, while pass() moves the card's time on and fires the stream's timers;
// heard() then gives all that came out. The tone is computed from its place in the clip, so a step
// over CLICK comes from the way the stream joins or fades the blocks.
class Clicks : public testing::Test
{
protected:
    static constexpr int RATE = SimulatedCard::RATE;
    static constexpr int PEAK = 4096;
    static constexpr int CLICK = 300;          // the tone's own steps are up to 170
    static constexpr int TICK = 10;            // ms
    static constexpr size_t DECODED_AHEAD = 3; // pictures

    Clicks()
    {
        stream.setVolume(1);
        stream.setGainPan(1, 0.5);
        open(25);
    }
    ~Clicks() override
    {
        stream.closeDevice();
        // Objects given to deleteLater() are deleted here, while the card still exists. Otherwise
        // they would wait for an event loop that doesn't run in these tests.
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }

    void open(int picturesPerSecond)
    {
        pictureLength = 1000 / picturesPerSecond;
        media++;
        decoded.clear();
        // Marks that nothing was decoded yet, so the first picture of a clip isn't announced as a
        // jump, whatever its number.
        nextPicture = -1;
        stream.start({}, float(picturesPerSecond), RATE, 1, AV_SAMPLE_FMT_S16, media);
    }

    void play(int first, int last, FrameAction atTheEnd = FrameAction::CONTINUE)
    {
        for (int number = first; number <= last; number++) {
            decode(number, number == last ? atTheEnd : FrameAction::CONTINUE);
            // A picture is shown when three more are decoded behind it. The last three stay in the
            // queue and are shown during the next play(), as with a real decoder that is ahead of
            // the screen.
            if (decoded.size() <= DECODED_AHEAD)
                continue;
            stream.synchToVideo(decoded.front(), pictureLength * 1000LL);
            decoded.pop_front();
            pass(pictureLength);
        }
    }

    void pass(int milliseconds)
    {
        for (; milliseconds > 0; milliseconds -= TICK) {
            card.play(std::min(milliseconds, TICK));
            // No event loop runs here, so the stream's timers are fired by hand, once after each
            // step of up to 10 ms.
            for (const auto &timer : QAbstractEventDispatcher::instance()->registeredTimers(&stream)) {
                QTimerEvent event(timer.timerId);
                QCoreApplication::sendEvent(&stream, &event);
            }
        }
    }

    // To the end of the sound, which mustn't click either.
    std::vector<int16_t> heard()
    {
        stream.stop();
        pass(200);
        return card.takeHeard();
    }

    // Where the sound is placed also depends a little on the real time, so single gaps aren't judged.
    static double silentShare(const std::vector<int16_t> &samples)
    {
        const std::vector<int16_t> sound = withoutSilence(samples);
        // Silence at both ends is trimmed before, so these zeros lie within the sound. If nothing
        // was heard at all, 0 / 0 gives NaN, which fails any EXPECT_LT.
        return double(std::count(sound.begin(), sound.end(), 0)) / double(sound.size());
    }

    SimulatedCard card; // first: the stream looks for devices
    const LayerContext context{2, nullptr};
    AudioStream stream{context};
    int blockLength = 1024; // in samples

private:
    void decode(int number, FrameAction action)
    {
        Frame picture(FrameKind::VIDEO, media);
        picture.setStart(number * pictureLength * 1000LL);
        picture.end = picture.start + pictureLength * 1000LL;
        picture.action = action;
        if (number != nextPicture) {
            // A break in the numbers is announced before the new sound: as a loop if the last
            // picture asked for a restart, else as a jump.
            if (nextPicture >= 0)
                stream.queueFrame(Frame(restarts ? FrameKind::LOOP : FrameKind::JUMP, media));
            // Goes back to the start of the block that holds the picture's first sample, as blocks
            // can't be cut. At 48 samples a ms, picture 3 of 40 ms each starts at sample 5760, and
            // with blocks of 1024 its sound begins at 5120.
            nextSample = number * pictureLength * (RATE / 1000) / blockLength * blockLength;
        }
        // Queues blocks until the next would start at or after the picture's end. One that reaches
        // beyond it isn't sent again for the following picture.
        for (; nextSample * 1'000'000LL / RATE < picture.end; nextSample += blockLength)
            stream.queueFrame(toneBlock());
        nextPicture = number + 1;
        restarts = action == FrameAction::RESTART;
        decoded.push_back(picture);
    }

    Frame toneBlock()
    {
        AVFrame *sound = allocFrame();
        sound->format = AV_SAMPLE_FMT_S16;
        sound->sample_rate = RATE;
        sound->nb_samples = blockLength;
        av_channel_layout_default(&sound->ch_layout, 1);
        // FFmpeg takes the size of the buffer from the format, the number of samples and the
        // channel layout, so these are set before.
        av_frame_get_buffer(sound, 0);
        auto *samples = reinterpret_cast<int16_t *>(sound->data[0]);
        // The phase follows from the sample's place in the clip, so that blocks in a row join
        // without a step.
        for (int i = 0; i < blockLength; i++)
            samples[i] = int16_t(PEAK * std::sin(2 * M_PI * 440 * (nextSample + i) / RATE));
        Frame block(FrameKind::AUDIO, media);
        block.setFrame(sound);
        block.sequence = blocks++;
        block.setStart(nextSample * 1'000'000LL / RATE);
        block.updateEnd();
        return block;
    }

    std::deque<Frame> decoded;
    int pictureLength = 0; // ms
    int64_t media = 0;
    SequenceNumber blocks = 0;
    int nextPicture = -1;
    int nextSample = 0;
    bool restarts = false;
};

TEST_F(Clicks, NoneWhileAClipPlaysWhateverTheLengthOfItsBlocks)
{
    for (const int length : {1024, 961, 1153, 4097}) { // the odd ones leave single samples after a period
        blockLength = length;
        open(25);
        play(0, 400);
        const std::vector<int16_t> sound = heard();
        EXPECT_LT(largestStep(sound), CLICK) << length;
        EXPECT_NEAR(peakOf(sound), PEAK * 0.707, 10) << length;
        // Of 401 pictures the last three aren't shown, which leaves 398 * 40 ms = 15.92 s and a
        // little more until the stream has stopped.
        EXPECT_NEAR(double(withoutSilence(sound).size()) / RATE, 16, 0.3) << length;
    }
}

TEST_F(Clicks, NoneAtLoopPoints)
{
    for (int last = 10; last < 30; last++) { // the rounds end in all phases of the tone
        for (int round = 0; round < 4; round++)
            play(last % 7, last, FrameAction::RESTART);
    }
    // Asked before heard(), which stops the stream and lets 200 ms pass, so that it covers the
    // playing alone.
    EXPECT_EQ(card.timesRunDry(), 0);
    const std::vector<int16_t> sound = heard();
    EXPECT_LT(largestStep(sound), CLICK);
    EXPECT_LT(silentShare(sound), 0.05);
}

TEST_F(Clicks, NoneAtJumps)
{
    for (int jump = 0; jump < 200; jump++) {
        // As 101 is a prime number, the first 101 jumps go to 101 different pictures. Each piece
        // is 6 to 9 pictures long.
        const int first = jump * 37 % 101;
        play(first, first + 5 + jump % 4);
    }
    EXPECT_EQ(card.timesRunDry(), 0);
    const std::vector<int16_t> sound = heard();
    EXPECT_LT(largestStep(sound), CLICK);
    EXPECT_LT(silentShare(sound), 0.15);
}

TEST_F(Clicks, NoneWhenThePictureIsHeldUpOrPaused)
{
    for (int i = 0; i < 30; i++) {
        play(20 * i, 20 * i + 9);
        // Taken before the picture is held up, for 0 to 290 ms. The stream must keep the card fed
        // by itself in that time, if need be with silence.
        const int before = card.timesRunDry();
        pass(TICK * i);
        play(20 * i + 10, 20 * i + 19);
        EXPECT_EQ(card.timesRunDry(), before) << i;
        stream.setSpeed(0);
        pass(TICK * i);
        stream.setSpeed(1);
    }
    EXPECT_LT(largestStep(heard()), CLICK);
}

TEST_F(Clicks, NoneAtAnotherLevel)
{
    constexpr float levels[] = {0.2F, 1, 0, 0.7F, 0.1F, 1, 0.5F};
    // A picture lasts 1000 / 24 = 41 ms here, or 18.04 waves, so the phase moves on by 0.04. With
    // 40 ms it would be 17.6 waves, which repeats after 5 pictures.
    open(24); // whose pictures begin in 25 phases of the tone, not in 5
    // 350 is 2 * 7 * 25, so each of the seven levels meets each phase twice.
    for (int i = 0; i < 350; i++) {
        stream.setMasterVolume(levels[i % 7]);
        play(i, i);
    }
    EXPECT_EQ(card.timesRunDry(), 0);
    const std::vector<int16_t> sound = heard();
    EXPECT_LT(largestStep(sound), CLICK);
    EXPECT_NEAR(peakOf(sound), PEAK * 0.707, 10);
}

TEST_F(Clicks, NoneAtANewClipEvenOfAnotherFrameRate)
{
    for (const int picturesPerSecond : {25, 25, 50, 20, 25, 20}) {
        // The old clip isn't stopped before, so the new one has to take over while its sound is
        // still on the card.
        open(picturesPerSecond);
        play(3, 21);
    }
    EXPECT_LT(largestStep(heard()), CLICK);
}

// Nothing can fade the sound out when the audio thread itself is held up.
TEST_F(Clicks, NoneWhenTheSoundComesBackAfterTheDeviceRanDry)
{
    for (int i = 0; i < 5; i++) {
        play(11 * i, 11 * i + 10);
        std::vector<int16_t> sound = card.takeHeard();
        EXPECT_GT(peakOf(sound), PEAK / 2);
        // The zero stands for the silence before, so that a sound which sets in at full height
        // counts as a click too.
        sound.insert(sound.begin(), 0);
        EXPECT_LT(largestStep(sound), CLICK) << i;
        // The card plays on while the timers rest, as pass() isn't used, so the stream can't
        // refill it. What is heard in this time is thrown away.
        card.play(300);
        card.takeHeard();
    }
}
