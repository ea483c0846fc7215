/*
 * Checks how a layer's intensity, place and volume change while it comes or goes. The tests hand
 * the time in milliseconds to tick(), whose first call starts the transition, and compare the
 * effects as rounded text.
 */
#include "media/src/playback/layer/layer_transition.h"

#include <gtest/gtest.h>

static constexpr float SAME = -9; // the transition leaves it alone

struct Moment {
    float intensity, x, y, volume;
};

static std::string text(const Moment &m)
{
    char line[80];
    // Adding 0 turns a negative zero into a plain one, which would otherwise be printed as "-0.00"
    // and differ from the expected text.
    snprintf(line, sizeof line, "%.2f at %.2f, %.2f with %.2f", double(m.intensity) + 0, double(m.x) + 0,
             double(m.y) + 0, double(m.volume));
    return line;
}

static std::string text(const LayerTransition::Effect &effect)
{
    return text(Moment{effect.intensity.value_or(SAME), effect.offsetX.value_or(SAME),
                       effect.offsetY.value_or(SAME), effect.volume});
}

TEST(LayerTransition, BringsLayersInAndOut)
{
    const struct {
        int type;
        bool in;
        // With 2 seconds from 1000 on, 1500 is a quarter of the way and 3001 just past the end.
        // Type 1 comes in from y = 1, so 0.75 is left after a quarter, and goes out towards -1, so
        // it is then at -0.25.
        Moment quarter, last;
    } cases[] = {
        {0, true, {0.25, 0, 0, 0.25}, {1, 0, 0, 1}},
        {0, false, {0.75, 0, 0, 0.75}, {0, 0, 0, 0}},
        {24, true, {0.25, 0, 0, 0.25}, {1, 0, 0, 1}},
        {1, true, {1, 0, 0.75, 0.25}, {1, 0, 0, 1}},
        {1, false, {1, 0, -0.25, 0.75}, {1, 0, -1, 0}},
        {2, true, {1, -0.75, 0, 0.25}, {1, 0, 0, 1}},
        {2, false, {1, 0.25, 0, 0.75}, {1, 1, 0, 0}},
        {3, true, {1, 0.75, 0, 0.25}, {1, 0, 0, 1}},
        {4, false, {1, 0, 0.25, 0.75}, {1, 0, 1, 0}},
        {67, true, {1, 0, 0.75, 0.25}, {1, 0, 0, 1}},
        {68, true, {SAME, SAME, SAME, 0.25}, {SAME, SAME, SAME, 1}},
    };
    for (const auto &expected : cases) {
        LayerTransition transition;
        transition.setType(expected.type);
        transition.setSeconds(2);
        transition.in = expected.in;
        transition.tick(1000);
        EXPECT_EQ(text(transition.tick(1500)), text(expected.quarter)) << expected.type;
        EXPECT_EQ(text(transition.tick(3001)), text(expected.last)) << expected.type;
        EXPECT_EQ(transition.progress(), 100);
        // The other layer may take a moment longer.
        EXPECT_EQ(text(transition.tick(3040)), text(expected.last)) << expected.type;
    }
}

TEST(LayerTransition, GoesOnWhereItWasInterrupted)
{
    LayerTransition transition;
    transition.setSeconds(10);
    transition.in = true;
    transition.tick(1000);
    // 4 of 10 seconds are 40 percent.
    transition.tick(5000);
    EXPECT_FLOAT_EQ(transition.progress(), 40);
    transition.interrupt();
    // The first tick after the interruption starts the clock anew, so the 95 seconds between don't
    // count. 3 seconds later it is at 40 + 30 = 70.
    transition.tick(100'000);
    EXPECT_FLOAT_EQ(transition.progress(), 40);
    transition.tick(103'000);
    EXPECT_FLOAT_EQ(transition.progress(), 70);
    transition.tick(106'001);
    EXPECT_EQ(transition.progress(), 100);
}

TEST(LayerTransition, IsOverAtOnceWithoutTime)
{
    // No duration is set, so the first tick already gives the final effect.
    LayerTransition transition;
    transition.in = true;
    EXPECT_EQ(text(transition.tick(1000)), text(Moment{1, 0, 0, 1}));
    EXPECT_EQ(transition.progress(), 100);
}
