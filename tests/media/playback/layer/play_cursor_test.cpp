/*
 * Checks the arithmetic that picks the next frame and the action at a limit, with no decoder,
 * clock or drawing involved. run() plays a cursor by hand and writes the frames down as text,
 * which the first test compares with a table of modes, ranges and speeds. The later tests call the
 * setters directly and look at the range, the returned flag and the current frame.
 */
#include "media/src/playback/layer/play_cursor.h"

#include <gtest/gtest.h>

// Reverses as a playback does.
static std::string run(PlayCursor cursor, int requests)
{
    // Indexed by the value of FrameAction, so the letters have to keep the order of that enum.
    static const char *const NAMES[] = {"", "r", "v", "s", "b"};
    std::string text;
    for (int i = 0; i < requests; i++) {
        const FrameAction action = cursor.action();
        text += (i ? " " : "") + std::to_string(cursor.current) + NAMES[int(action)];
        if (action == FrameAction::STOP || action == FrameAction::STOP_BLACK)
            break;
        // The cursor only asks for the turn. With the speed negated before advance(), 3v is
        // followed by 2.
        if (action == FrameAction::REVERSE)
            cursor.setSpeed(-cursor.speed);
        cursor.advance();
    }
    return text;
}

TEST(PlayCursor, AsksForTheFramesOfEachMode)
{
    // A step that lands on the limit marks that frame, as in 3r 0. One that would pass it marks
    // the first frame of the next round instead: 0 to 9 at speed 2 goes from 8 to 0r.
    const struct {
        PlayMode mode;
        uint32_t start, end;
        float speed;
        const char *frames; // r: starts again, v: turns, s: stops, b: stops and goes black
    } runs[] = {
        {PlayMode::ONCE, 0, 3, 1, "0 1 2 3s"},
        {PlayMode::ONCE, 0, 9, 3, "0 3 6 9s"},
        {PlayMode::ONCE, 0, 3, -1, "3 2 1 0s"},
        {PlayMode::ONCE_BLACK, 2, 4, 1, "2 3 4b"},
        {PlayMode::ONCE_BLACK_RESTART_UP, 2, 4, 1, "2 3 4b"},
        {PlayMode::LOOP, 0, 3, 1, "0 1 2 3r 0 1 2 3r 0"},
        {PlayMode::LOOP, 0, 9, 2, "0 2 4 6 8 0r 2 4 6"},
        {PlayMode::LOOP, 0, 3, -1, "3 2 1 0r 3 2 1 0r 3"},
        {PlayMode::LOOP_RESTART_UP, 1, 8, -5, "8 3 8r 3 8r 3 8r 3 8r"},
        {PlayMode::BOUNCE, 0, 3, 1, "0 1 2 3v 2 1 0v 1 2"},
        {PlayMode::LOOP, 4, 4, 1, "4s"},
        {PlayMode::BOUNCE, 4, 4, 1, "4s"},
        {PlayMode::LOOP, 0, 9, 0, "0s"},
        {PlayMode::FIRST_FRAME, 2, 7, 1, "2s"},
        {PlayMode::LAST_FRAME, 2, 7, 1, "7s"},
        {PlayMode::PAUSE, 2, 7, -1, "7s"},
    };
    for (const auto &expected : runs)
        EXPECT_EQ(run(PlayCursor(100, expected.mode, expected.start, expected.end, expected.speed), 9),
                  expected.frames)
            << playModeName(expected.mode) << " x" << expected.speed;
}

TEST(PlayCursor, KeepsTheRangeInsideTheMedia)
{
    // Media without frames count as one frame, so the range 5 to 9 shrinks to frame 0.
    const PlayCursor empty(0, PlayMode::LOOP, 5, 9, 1);
    EXPECT_EQ(empty.count, 1u);
    EXPECT_EQ(empty.start + empty.end + empty.current, 0u);
    // When the limits cross, the start wins and the end is raised to it.
    const PlayCursor crossed(100, PlayMode::LOOP, 50, 20, 1);
    EXPECT_EQ(crossed.start, 50u);
    EXPECT_EQ(crossed.end, 50u);

    // A backward run begins at the end, so current goes along when the end is cut to 99 and then
    // to 49.
    PlayCursor cursor(100, PlayMode::LOOP, 0, 500, -1);
    EXPECT_EQ(cursor.end, 99u);
    cursor.setCount(50);
    EXPECT_EQ(cursor.end, 49u);
    EXPECT_EQ(cursor.current, 49u);
    cursor.setEnd(500);
    EXPECT_EQ(cursor.end, 49u);
}

TEST(PlayCursor, AsksForFractionsOfTheSpeedBetweenFrames)
{
    // Pairs of speed and effective speed. Whole steps beyond the first are dropped, while fraction
    // and sign stay: 2.5 gives 1.5 and -3 gives -1.
    const float speeds[][2] = {{2, 1}, {2.5, 1.5}, {-3, -1}, {1.5, 1.5}, {0.25, 0.25}, {0, 0}};
    for (const auto &[speed, effective] : speeds)
        EXPECT_EQ(PlayCursor(100, PlayMode::LOOP, 0, 99, speed).effectiveSpeed(), effective);
}

TEST(PlayCursor, TellsWhenAMovedLimitSetsAStoppedClipGoing)
{
    // Puts the cursor on the limit that its direction runs into: the end going forwards, the start
    // going backwards.
    const auto stopped = [](PlayMode mode, uint32_t start, uint32_t end, float speed) {
        PlayCursor cursor(100, mode, start, end, speed);
        cursor.current = speed > 0 ? end : start;
        return cursor;
    };
    EXPECT_TRUE(stopped(PlayMode::ONCE, 0, 9, 1).setEnd(20));
    EXPECT_TRUE(stopped(PlayMode::ONCE, 5, 9, -1).setStart(2));
    EXPECT_TRUE(stopped(PlayMode::LOOP, 4, 4, 1).setEnd(20));
    EXPECT_FALSE(stopped(PlayMode::LOOP, 4, 4, 1).setEnd(4));
    // A clip that has ended black stays so when the end moves away from it.
    EXPECT_FALSE(stopped(PlayMode::ONCE_BLACK, 0, 9, 1).setEnd(20));
    // The start is not the limit of a forward run, so moving it sets nothing going.
    EXPECT_FALSE(stopped(PlayMode::ONCE, 0, 9, 1).setStart(2));
    PlayCursor cursor = stopped(PlayMode::ONCE_BLACK, 0, 9, 1);
    EXPECT_TRUE(cursor.setEnd(5)); // it stood behind that
    EXPECT_EQ(cursor.current, 5u);
}

TEST(PlayCursor, NextFrameGoesOneOnAndNotPastTheLimit)
{
    PlayCursor cursor(100, PlayMode::PAUSE, 2, 4, 1);
    for (const uint32_t frame : {3u, 4u, 4u}) {
        // Setting the same mode again is not ignored: each call is one step, from 2 to 3 to 4, and
        // then stays at 4.
        cursor.setMode(PlayMode::NEXT_FRAME);
        EXPECT_EQ(cursor.current, frame);
    }
    // Only the sign of the speed counts here, so -2 still goes back by one frame.
    cursor.setSpeed(-2);
    for (const uint32_t frame : {3u, 2u, 2u}) {
        cursor.setMode(PlayMode::NEXT_FRAME);
        EXPECT_EQ(cursor.current, frame);
    }
}
