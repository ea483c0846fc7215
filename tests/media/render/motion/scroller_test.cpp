/*
 * Moves a Scroller by given numbers of seconds and checks the position it returns, so no real time
 * is involved. The position depends on what came before: extent, speed and direction are set
 * first, and later calls go on from where the last one stopped. Texts end at their scroll extent,
 * pictures go round in a range of 1, and SCROLL_INDEX eases to a target within a given time.
 */
#include "media/src/render/motion/scroller.h"

#include <cmath>
#include <gtest/gtest.h>

namespace
{

QPointF after(Scroller &scroller, float seconds)
{
    return scroller.advanceBy(seconds);
}

} // namespace

TEST(ScrollerTest, DoesWhatTheLoopModeSaysAtTheEnd)
{
    struct Case {
        LoopMode mode;
        double then[4]; // every 2.5 seconds after the end was reached
    };
    // At speed 2 the extent of 10 is reached after 5 seconds, and 2.5 seconds more are worth 5.
    // Looping goes on from 0, bouncing turns back.
    const Case cases[] = {
        {LoopMode::LOOP, {5, 10, 5, 10}},
        {LoopMode::BOUNCE, {5, 0, 5, 10}},
        {LoopMode::STOP, {10, 10, 10, 10}},
    };
    for (const Case &c : cases) {
        Scroller scroller;
        scroller.setLoopMode(c.mode);
        scroller.setScrollExtent(10, 3);
        scroller.setSpeedAndDirection(SCROLL_LEFT, 2);
        EXPECT_FLOAT_EQ(after(scroller, 5).x(), 10);
        for (const double expected : c.then)
            EXPECT_FLOAT_EQ(after(scroller, 2.5f).x(), expected) << loopModeName(c.mode);
    }
}

TEST(ScrollerTest, ANegativeSpeedScrollsTheOtherWay)
{
    Scroller scroller;
    scroller.setScrollExtent(10, 0);
    scroller.setSpeedAndDirection(SCROLL_LEFT, 2);
    after(scroller, 4);
    scroller.setSpeedAndDirection(SCROLL_LEFT, -2);
    // 4 seconds forward lead to 8, one second back to 6. The new speed doesn't reset the position.
    EXPECT_FLOAT_EQ(after(scroller, 1).x(), 6);
}

TEST(ScrollerTest, ATextThatFitsStandsStill)
{
    Scroller scroller;
    // No extent was set, so there is nothing to scroll.
    for (const int direction : {SCROLL_LEFT, SCROLL_RIGHT, SCROLL_UP, SCROLL_DOWN, SCROLL_TOP_LEFT}) {
        scroller.setSpeedAndDirection(direction, 3);
        EXPECT_EQ(after(scroller, 1), QPointF(0, 0)) << directionName(direction);
    }
}

TEST(ScrollerTest, EasesToACharacterAndLine)
{
    Scroller scroller;
    scroller.setScrollExtent(100, 100);
    scroller.setSpeedAndDirection(SCROLL_INDEX, 0);
    scroller.scrollTo(0, 0, 0);
    after(scroller, 0.03f);
    scroller.scrollTo(20, 8, 2);
    // A tenth of the way in time; at an even pace x would be 2 already.
    EXPECT_LT(after(scroller, 0.2f).x(), 1);
    EXPECT_NEAR(after(scroller, 0.8f).x(), 10, 0.01);
    EXPECT_EQ(after(scroller, 1), QPointF(20, 8));

    scroller.scrollTo(20, 8, 2); // where it is already
    EXPECT_EQ(after(scroller, 1), QPointF(20, 8));

    scroller.scrollTo(0, 8, 2);
    const QPointF on_the_way = after(scroller, 0.5f);
    // Breaking off an eased movement must not make the text jump: it stays where it had got to.
    scroller.setSpeedAndDirection(SCROLL_UP, 0);
    EXPECT_NEAR(after(scroller, 0).x(), on_the_way.x(), 0.01);
}

TEST(ScrollerTest, APictureScrollsRoundAndRound)
{
    Scroller scroller;
    scroller.setSpeedAndDirection(0.5f, -0.25f, SCROLL_DIAGONAL);
    after(scroller, 0);
    const QPointF position = after(scroller, 3);
    // 0.5 * 3 = 1.5 leaves 0.5, and -0.25 * 3 = -0.75 becomes 0.25, counted up from the next whole
    // picture.
    EXPECT_FLOAT_EQ(position.x(), 0.5);
    EXPECT_FLOAT_EQ(position.y(), 0.25);
}

TEST(ScrollerTest, TheEasedCurveHasAnInverse)
{
    // Takes in both ends and a value close to 0, not just the middle of the curve.
    for (const float progress : {0.0f, 0.004f, 0.3f, 0.5f, 0.777f, 1.0f})
        EXPECT_NEAR(easedCurve.inverse(easedCurve.value(progress)), progress, 0.001);
}

TEST(ScrollerTest, UnknownDirectionsScrollNowhere)
{
    EXPECT_EQ(directionFromValue(6), SCROLL_TOP_LEFT);
    // A number without a direction becomes SCROLL_NONE instead of being cast to the enum.
    EXPECT_EQ(directionFromValue(8), SCROLL_NONE);
    EXPECT_STREQ(directionName(7), "<unknown Direction>");
    EXPECT_STREQ(directionName(-1), "<unknown Direction>");
}
