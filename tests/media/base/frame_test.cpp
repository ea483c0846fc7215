#include "media/src/base/frame.h"
#include "media/src/base/layer_context.h"
#include "media/src/playback/layer/play_mode.h"
#include "media/src/base/transition_types.h"

extern "C" {
#include <libavutil/frame.h>
}
#include <gtest/gtest.h>

static Frame sound(int samples, Pts_us start)
{
    Frame frame(FrameKind::AUDIO, 1);
    frame.setFrame(allocFrame());
    frame.frame->nb_samples = samples;
    frame.frame->sample_rate = 48000;
    frame.setStart(start);
    frame.updateEnd();
    return frame;
}

TEST(Frame, FindsTheSampleOfATime)
{
    Frame frame = sound(1024, 0);
    EXPECT_EQ(frame.end, 21312);
    EXPECT_TRUE(frame.containsTime(21312));
    EXPECT_FALSE(frame.containsTime(21313));
    frame.setPosition(480);
    EXPECT_EQ(frame.position, 9999);
    frame.setPosition(-1);
    EXPECT_EQ(frame.sampleOffset, 480);
    frame.jumpTo(5000); // that was played
    EXPECT_EQ(frame.sampleOffset, 480);
    frame.jumpTo(15000);
    EXPECT_LE(frame.position, 15000);
    EXPECT_NEAR(double(frame.position), 15000, 42);
    frame.setPosition(1022);
    EXPECT_FALSE(frame.isFinished());
    frame.setPosition(1023);
    EXPECT_TRUE(frame.isFinished());
    EXPECT_EQ(sound(1, 7).end, 7);
}

TEST(Frame, ComparesSoundWithThePicture)
{
    Frame video;
    video.setStart(40'000);
    video.end = 80'000;
    const struct {
        Pts_us start, end, position;
        SyncState state;
    } cases[] = {
        {0, 20'000, 0, SyncState::BEHIND},
        {50'000, 70'000, 50'000, SyncState::IN_STEP},
        {60'000, 100'000, 70'000, SyncState::IN_STEP},
        {60'000, 100'000, 90'000, SyncState::AHEAD},
        {90'000, 110'000, 90'000, SyncState::FUTURE},
    };
    for (const auto &c : cases) {
        Frame frame;
        frame.start = c.start;
        frame.end = c.end;
        frame.position = c.position;
        frame.compareWithVideo(video);
        EXPECT_EQ(frame.syncState, c.state) << c.start;
        EXPECT_EQ(frame.discard, c.state == SyncState::BEHIND);
    }
}

TEST(Frame, CopiesShareTheirDataUntilOneLetsGo)
{
    Frame first = sound(10, 0);
    std::deque<Frame> queue{first, first, Frame(5, 1, FrameAction::CONTINUE, 1)};
    first.setFrame(nullptr);
    EXPECT_FALSE(first.isFinished());
    EXPECT_EQ(queue[0].frame->nb_samples, 10);
    queue[2].discardIfBefore(5);
    queue[0].discard = true;
    eraseDiscarded(queue);
    EXPECT_EQ(queue.size(), 2u);
    EXPECT_EQ(queue[1].sequence, 5u);
}

TEST(LayerContext, NamesItsLayer)
{
    EXPECT_EQ(LayerContext(8, "text").id, 't');
    EXPECT_EQ(LayerContext(12, "").id, '-');
    EXPECT_EQ(LayerContext(-1, "").id, '-');
    const LayerContext copy = LayerContext::copyNamed(LayerContext(0, "a"), "1234567890123456789012345");
    EXPECT_STREQ(copy.name, "12345678901234567890");
    EXPECT_EQ(copy.id, '1');
}

TEST(DmxValues, BecomeModesTypesAndLevels)
{
    EXPECT_STREQ(playModeName(playModeFromValue(9)), "Once Blk Rstrt Up");
    EXPECT_EQ(playModeFromValue(12), PlayMode::LOOP);
    EXPECT_EQ(quickPlayModeFromValue(1), PlayMode::LOOP);
    EXPECT_STREQ(playModeName(PlayMode(12)), "<unknown mode>");
    EXPECT_FALSE(playModeMoves(PlayMode::NEXT_FRAME));

    EXPECT_STREQ(transitionTypeName(transitionTypeFromValue(300)), "Mosaic");
    EXPECT_EQ(transitionTypeFromValue(68), 0);
    EXPECT_STREQ(transitionTypeName(-1), "<unknown mode>");

    EXPECT_FLOAT_EQ(dmxLevelToFloat(0), 0);
    EXPECT_FLOAT_EQ(dmxLevelToFloat(1), 1 - 0.998039f);
    EXPECT_FLOAT_EQ(dmxLevelToFloat(255), 1);
    EXPECT_FLOAT_EQ(dmxLevelToFloat(256), 0);
}
