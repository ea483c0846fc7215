/*
 * Runs a Playback tick by tick against a real decoder whose frame requests are caught before
 * anything answers them. play() opens the clip, connects the recorders and starts the playback;
 * tick() then acts as clock and layer, asking for a frame and reporting it as drawn at once. The
 * tests change mode, speed or limits between ticks and compare the requested frames, the clock
 * periods and the direction. Some call prepareFrame() and renderedFrame() themselves, to have
 * frames drawn late.
 */
#include "media/src/playback/layer/playback.h"

#include "media/src/playback/decode/media_decoder.h"
#include "media/src/render/gl/enableable.h"
#include "tests/support/media/clip.h"

#include <QCoreApplication>
#include <gtest/gtest.h>

class Switch : public Enableable
{
public:
    bool isEnabled() const override { return on; }
    void setEnabled(bool enabled) override { on = enabled; }

    bool on = false;
};

// A playback at the clock's and the layer's hands. The decoder has 30 frames and writes down what it is asked
// for.
class PlaybackTest : public testing::Test
{
protected:
    void play(PlayMode mode, uint start, uint end, float speed = 1)
    {
        decoder.open(clips.make("clip.mov", "-c:v mjpeg", 30));
        // Takes all receivers off the signal, so that a request ends in the recorder connected
        // next.
        QObject::disconnect(&decoder, &MediaDecoder::seekToAndGetFrameRequest, nullptr, nullptr);
        // A lambda connected without a context object is called directly, so request is already
        // filled when the emitting call returns.
        QObject::connect(&decoder, &MediaDecoder::seekToAndGetFrameRequest,
                         [this](const Frame &r) { request = r; });
        playback = std::make_unique<Playback>(&renderer, LayerContext(), &decoder, start, end, speed, mode);
        QObject::connect(playback.get(), &Playback::speedChange,
                         [this](const LayerContext &, float period) { periods.push_back(period); });
        QObject::connect(playback.get(), &Playback::directionChange,
                         [this](bool forward) { isForward = forward; });
        // Comes after the connections, so that the first period is recorded too.
        playback->start();
    }

    // "0 1 2 STOP" for as many ticks as there are frames. Each is drawn at once.
    std::string tick(int ticks, float intensity = 1)
    {
        std::string text;
        for (int i = 0; i < ticks; i++) {
            // Sequence 0 stands for no request. The real numbers start at 1, because sequence is
            // incremented before use.
            request = {};
            playback->prepareFrame(++sequence, LayerIndex(0), intensity);
            if (request.sequence == 0)
                continue;
            // Reports the frame as drawn before the next tick, so a stop takes effect at once and
            // the remaining ticks add nothing to the text.
            playback->renderedFrame(request);
            text += (text.empty() ? "" : " ") + std::to_string(request.frameNumber);
            if (request.action != FrameAction::CONTINUE)
                text += frameActionName(request.action);
        }
        return text;
    }

    ClipFolder clips;
    Switch renderer;
    MediaDecoder decoder{LayerContext()};
    // Declared after the renderer and the decoder, whose addresses it is given, so that it is
    // destroyed before them.
    std::unique_ptr<Playback> playback;
    Frame request;
    SequenceNumber sequence = 0;
    // Every period announced, in order: 40 at speed 1, 80 at half speed and 0 while the clock has
    // nothing to do.
    std::vector<float> periods;
    bool isForward = false;
};

TEST_F(PlaybackTest, StopsAtTheEndAndGoesOnWhenThatMoves)
{
    play(PlayMode::ONCE, 0, 3);
    EXPECT_TRUE(renderer.on);
    EXPECT_EQ(tick(9), "0 1 2 3STOP");
    EXPECT_EQ(periods, (std::vector<float>{40, 0}));
    // The run goes on from where it stood, so frame 3 is asked for once more.
    playback->setEndFrame(6);
    EXPECT_EQ(tick(9), "3 4 5 6STOP");
    // The new end lies before the current frame 6, which is pulled back to 2 and shown as a run of
    // one frame.
    playback->setEndFrame(2);
    EXPECT_EQ(tick(9), "2STOP");
    playback->setMode(PlayMode::ONCE_BLACK);
    EXPECT_EQ(tick(9), "0 1 2STOP_BLACK");
    EXPECT_EQ(periods, (std::vector<float>{40, 0, 40, 0, 40, 0, 40, 0}));
}

TEST_F(PlaybackTest, TurnsAndTakesTheTurnsBackWithTheMode)
{
    play(PlayMode::BOUNCE, 0, 4);
    EXPECT_EQ(tick(6), "0 1 2 3 4REVERSE 3");
    EXPECT_FALSE(isForward);
    // A positive speed does not undo the turn: the playback is on its way back and goes on from 2
    // to 0.
    playback->setSpeed(2);
    EXPECT_EQ(tick(2), "2 0REVERSE");
    EXPECT_TRUE(isForward);
    EXPECT_EQ(tick(2), "2 4REVERSE");
    // The bounce at 4 has already chosen 2 as the next frame. The new mode goes forward again from
    // there, to 4 and then 0.
    playback->setMode(PlayMode::LOOP);
    EXPECT_TRUE(isForward);
    EXPECT_EQ(tick(3), "2 4RESTART 0");
    EXPECT_EQ(periods.back(), 40); // two frames at once, in the same time
}

TEST_F(PlaybackTest, HoldsAndGoesOn)
{
    play(PlayMode::LOOP, 0, 20);
    EXPECT_EQ(tick(3), "0 1 2");
    playback->setSpeed(0);
    EXPECT_EQ(tick(3), "");
    playback->setSpeed(0.5);
    EXPECT_EQ(tick(2), "3 4");
    EXPECT_EQ(periods, (std::vector<float>{40, 0, 80}));
    // Pausing holds the frame that was due next, 5, and not the last one drawn.
    playback->setMode(PlayMode::PAUSE);
    EXPECT_EQ(tick(3), "5STOP");
    playback->setMode(PlayMode::NEXT_FRAME);
    EXPECT_EQ(tick(3), "6STOP");
    playback->setMode(PlayMode::LAST_FRAME);
    EXPECT_EQ(tick(3), "20STOP");
    playback->setMode(PlayMode::LOOP);
    EXPECT_EQ(tick(2), "0 1");
}

TEST_F(PlaybackTest, StaysBlackOnceItHasEndedSo)
{
    play(PlayMode::ONCE_BLACK, 0, 3);
    EXPECT_EQ(tick(9), "0 1 2 3STOP_BLACK");
    playback->setSpeed(1.0001F);
    EXPECT_EQ(tick(3), "");
    // None of these changes may light the clip again, not even an end moved before the frame it
    // stopped at. Only a mode that does not end black does.
    playback->setSpeed(0);
    playback->setSpeed(1);
    playback->setMode(PlayMode::ONCE_BLACK_RESTART_UP);
    playback->setEndFrame(2);
    EXPECT_EQ(tick(3), "");
    EXPECT_EQ(periods, (std::vector<float>{40, 0}));
    playback->setMode(PlayMode::LOOP);
    EXPECT_EQ(tick(4), "0 1 2RESTART 0");
}

// The clock may tick between any two calls.
TEST_F(PlaybackTest, GoesOnFromTheFrameThatAPauseHasHeld)
{
    play(PlayMode::LOOP, 0, 20);
    EXPECT_EQ(tick(3), "0 1 2");
    playback->setMode(PlayMode::PAUSE);
    EXPECT_EQ(tick(1), "3STOP");
    playback->setSpeed(0);
    EXPECT_EQ(tick(1), "");
    // The speed is still 0, so the new mode keeps holding frame 3. That is already drawn and is
    // not asked for again.
    playback->setMode(PlayMode::BOUNCE);
    EXPECT_EQ(tick(1), "");
    playback->setSpeed(1);
    EXPECT_EQ(tick(2), "3 4");
}

// Else a clip that is chosen at speed 0 stays black.
TEST_F(PlaybackTest, ShowsTheFrameThatSpeedZeroHolds)
{
    play(PlayMode::LOOP, 7, 20, 0);
    EXPECT_EQ(tick(3), "7STOP");
    // Frame 7 now lies outside the range, so the held picture moves to 9 and has to be fetched.
    playback->setStartFrame(9);
    EXPECT_EQ(tick(3), "9STOP");
    EXPECT_EQ(periods.back(), 0);

    // The held frame is drawn once more before the clock ticks.
    const Frame held = request = Frame(sequence, 9, FrameAction::STOP, 1);
    playback->setSpeed(1);
    // This frame still carries STOP from the time at speed 0, but the run has gone on since and
    // must not be halted by it.
    playback->renderedFrame(held);
    EXPECT_EQ(tick(2), "9 10");
}

// What is held has to be there when the layer comes up, or for the first time.
TEST_F(PlaybackTest, GetsThePictureThatItHoldsInTheDark)
{
    play(PlayMode::LOOP, 0, 20);
    playback->setSpeed(0);
    EXPECT_EQ(tick(3), "0STOP");
    playback->setSpeed(1);
    // At intensity 0 the frames are still requested and the position moves on.
    EXPECT_EQ(tick(3, 0), "0 1 2");
    playback->setSpeed(0);
    playback->setMode(PlayMode::PAUSE);
    EXPECT_EQ(tick(3, 0), "3STOP");
    EXPECT_EQ(periods.back(), 0);
}

// Both limits often change in one DMX frame, or in two, and either may come first.
TEST_F(PlaybackTest, ALimitIsRememberedWhileTheOtherHoldsItBack)
{
    play(PlayMode::LOOP, 2, 4);
    // The start cannot pass the end, so for now the range is frame 4 alone.
    playback->setStartFrame(11);
    EXPECT_EQ(tick(2), "4STOP");
    // The remembered 11 takes effect as soon as the end leaves room for it.
    playback->setEndFrame(13);
    EXPECT_EQ(tick(4), "11 12 13RESTART 11");
    // Now the end is the limit that comes first, below the start of 11. Once the start is 5 the
    // range is 5 to 6, and the run goes on at 6.
    playback->setEndFrame(6);
    playback->setStartFrame(5);
    EXPECT_EQ(tick(3), "6RESTART 5 6RESTART");
}

TEST_F(PlaybackTest, AnOldStopFrameDoesNotStopTheNextRun)
{
    play(PlayMode::ONCE, 0, 1);
    // Called without tick(), so that both frames stay undrawn until the mode has changed.
    playback->prepareFrame(++sequence, LayerIndex(0), 1);
    const Frame before = request;
    playback->prepareFrame(++sequence, LayerIndex(0), 1);
    const Frame stop = request;
    EXPECT_EQ(stop.action, FrameAction::STOP);
    playback->setMode(PlayMode::LOOP); // before these frames are drawn
    playback->prepareFrame(++sequence, LayerIndex(0), 1);
    EXPECT_EQ(request.frameNumber, 0u);
    // Both belong to the run before the mode change. The stop among them is ignored and the loop
    // goes on with 1.
    playback->renderedFrame(before);
    playback->renderedFrame(stop);
    EXPECT_EQ(tick(3), "1RESTART 0 1RESTART");
}

TEST_F(PlaybackTest, SkippedFramesPassWithoutARequest)
{
    play(PlayMode::ONCE, 0, 3);
    // Each skip moves on by one frame, here over 0 and 1, so the next tick asks for 2.
    playback->skipFrame(1, LayerIndex(0));
    playback->skipFrame(2, LayerIndex(0));
    EXPECT_EQ(request.sequence, 0u);
    EXPECT_EQ(tick(1), "2");
    playback->skipFrame(4, LayerIndex(0));
    playback->skipFrame(5, LayerIndex(0)); // the last is still shown
    EXPECT_EQ(tick(1), "3STOP");
}

// The clips of one cue begin with the same frame, and in slow motion the clock comes back late.
TEST_F(PlaybackTest, AsksOnceForAFirstFrameThatIsNotDueYet)
{
    play(PlayMode::LOOP, 0, 9);
    // The tick with sequence 1 asks for frame 0 already, but marks it for sequence 3. Ticks 2 and
    // 3 then ask for nothing, and 4 and 5 get frames 1 and 2.
    playback->beginAt(3);
    EXPECT_EQ(tick(1), "0");
    EXPECT_EQ(request.sequence, 3u);
    EXPECT_EQ(tick(2), "");
    EXPECT_EQ(tick(2), "1 2");
}

TEST_F(PlaybackTest, ClosesTheFileAfterAnError)
{
    play(PlayMode::LOOP, 0, 3);
    emit decoder.error(5);
    // The file is not closed inside the signal but only when the event loop runs, so it is still
    // open here.
    EXPECT_TRUE(decoder.isOpen());
    QCoreApplication::processEvents();
    EXPECT_FALSE(decoder.isOpen());
    EXPECT_EQ(tick(1), "");
}
