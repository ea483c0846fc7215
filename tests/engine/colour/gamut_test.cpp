/*
 * Asks the gamut solver for emitter levels and mixes them back to see that colour and light are
 * right. How bright the answer can be is held against brightest(), a search by force. The solver
 * keeps its own list of emitters, with repeats dropped and Y scaled, so sums use solver.emitters
 * and not the list that went in. A Y of -1 means no answer. The last test covers the bounded least
 * squares alone.
 */
#include "engine/colour/gamut.h"

#include <algorithm>
#include <cmath>
#include <random>

#include <gtest/gtest.h>

#include "engine/colour/bvls.h"

namespace
{

const std::vector<XyYColour> EIGHT = {
    {0.70f, 0.30f, 21}, {0.17f, 0.70f, 71},
    {0.14f, 0.04f, 7},  {0.56f, 0.43f, 30}, // red, green, blue, amber
    {0.31f, 0.33f, 90}, {0.41f, 0.54f, 60},
    {0.09f, 0.40f, 30}, {0.16f, 0.01f, 2}, // white, lime, cyan, indigo
};

// The most light that makes this colour, from every way to leave two emitters free and the others off or
// full.
double brightest(const CIEGamutSolver &solver, double x, double y)
{
    const auto &e = solver.emitters;
    // The light is linear in the levels, and x and y tie them by two equations, so the maximum is
    // reached with at most two levels strictly between off and full. This stays -1 if no choice
    // makes the colour.
    double best = -1;
    for (size_t a = 0; a < e.size(); ++a)
        for (size_t b = a + 1; b < e.size(); ++b)
            for (uint32_t full = 0; full < 1u << e.size(); ++full) {
                if (full >> a & 1 || full >> b & 1)
                    continue;
                // Both colour differences of the mix have to vanish.
                double dx = 0, dy = 0, light = 0;
                for (size_t i = 0; i < e.size(); ++i)
                    if (full >> i & 1) {
                        // xy mix with weights of Y / y, so each emitter pulls by that weight times
                        // its distance from the target.
                        dx += e[i].Y * (e[i].x - x) / e[i].y;
                        dy += e[i].Y * (e[i].y - y) / e[i].y;
                        light += e[i].Y;
                    }
                double ax = (e[a].x - x) / e[a].y, ay = (e[a].y - y) / e[a].y;
                double bx = (e[b].x - x) / e[b].y, by = (e[b].y - y) / e[b].y;
                // Cramer's rule gives the light of the two free emitters. If they are in line with
                // the target, d is 0 and the division gives an infinity or NaN, which the range
                // check below refuses.
                double d = ax * by - ay * bx;
                double la = (-dx * by + dy * bx) / d, lb = (-ax * dy + ay * dx) / d;
                if (la >= 0 && la <= e[a].Y && lb >= 0 && lb <= e[b].Y)
                    best = std::max(best, light + la + lb);
            }
    return best;
}

} // namespace

// For three to eight emitters as they are in fixtures and for odd ones: whatever colour the set can make
// comes out exactly, and no levels make it brighter.
TEST(GamutSolver, AnyColourInTheHullComesOutAtItsBrightest)
{
    std::mt19937 random(7);
    std::uniform_real_distribution<float> unit(0, 1);
    for (int set = 0; set < 60; ++set) {
        std::vector<XyYColour> emitters = EIGHT;
        // Odd sets get random emitters with y from 0.02 to 0.32, so never 0, and Y from 1 to 100.
        if (set % 2)
            for (XyYColour &e : emitters)
                e = {0.05f + 0.6f * unit(random), 0.02f + 0.3f * unit(random),
                     std::pow(10.0f, 2 * unit(random))};
        std::shuffle(emitters.begin(), emitters.end(), random);
        emitters.resize(3 + set % 6);
        CIEGamutSolver solver(emitters);

        // n counts the points inside the gamut; one outside is drawn again without counting.
        for (int n = 0; n < 40;) {
            float x = 0.75f * unit(random), y = 0.75f * unit(random);
            if (solver.inGamut(x, y) < 0)
                continue;
            ++n;
            EmitterLevels levels = solver.levelsFor(x, y);
            ASSERT_EQ(levels.levels.size(), emitters.size()) << set << ": " << x << " " << y;
            for (float level : levels.levels)
                ASSERT_TRUE(level >= 0 && level <= 1) << level;
            XyYColour mixed = solver.mix(levels.levels);
            ASSERT_NEAR(mixed.x, x, 0.0005) << set;
            ASSERT_NEAR(mixed.y, y, 0.0005) << set;
            ASSERT_NEAR(mixed.Y, levels.Y, 1e-4);
            // With eight emitters the search solves 28 pairs times 64 ways to set the others, 1792
            // in all, so points 5 to 40 go without it.
            if (emitters.size() < 8 || n < 5) {
                ASSERT_NEAR(levels.Y, brightest(solver, x, y), 1e-3) << set << ": " << x << " " << y;
            }
        }
    }
}

TEST(GamutSolver, TheBuiltInOneIsSrgb)
{
    const CIEGamutSolver &solver = default_gamut_solver();
    // White needs all three emitters full, and their scaled Y then add up to 1.
    EmitterLevels white = solver.levelsFor(0.3127f, 0.3290f);
    for (float level : white.levels)
        EXPECT_NEAR(level, 1, 0.002);
    EXPECT_NEAR(white.Y, 1, 0.002);
    EXPECT_EQ(solver.levelsFor(0.9f, 0.2f).levels, (std::vector<float>{1, 0, 0})); // beyond the red corner

    // At saturation 0 the hue, here 200, makes no difference: the result is white.
    XyPair red = solver.xyFromHueSaturation(0, 1), centre = solver.xyFromHueSaturation(200, 0);
    EXPECT_NEAR(red.x, 0.64, 1e-5);
    EXPECT_NEAR(centre.x, 0.3127, 1e-3);
    HueSaturation green = solver.hueSaturation(0.30f, 0.60f);
    EXPECT_NEAR(green.hue, 120, 0.01);
    EXPECT_NEAR(green.saturation, 1, 1e-4);
}

TEST(GamutSolver, HueAndSaturationGoBothWays)
{
    // Amber lies just outside the line from red to green, 0.43 against 0.406 at x 0.56, so this
    // hull has four corners, with white inside.
    CIEGamutSolver solver{std::span(EIGHT).first(5)};
    // Starting at 5 keeps the hues away from the jump between 360 and 0, where a plain difference
    // would fail.
    for (float hue = 5; hue < 360; hue += 30)
        for (float saturation : {0.2f, 0.9f}) {
            XyPair xy = solver.xyFromHueSaturation(hue, saturation);
            HueSaturation back = solver.hueSaturation(xy.x, xy.y);
            EXPECT_NEAR(back.hue, hue, 0.1);
            EXPECT_NEAR(back.saturation, saturation, 1e-3);
        }
}

TEST(GamutSolver, TradingEmittersKeepsTheColour)
{
    CIEGamutSolver solver(EIGHT);
    EmitterLevels start = solver.levelsFor(0.35f, 0.36f);
    // Y isn't halved along with the levels, so the light is compared through mix() below.
    for (float &level : start.levels)
        level *= 0.5f;
    // 0.5 has to give the levels back as they are, while 0 and 1 trade until an emitter is off or
    // full.
    EXPECT_EQ(solver.solveLevels(start, 0.5f).levels, start.levels);
    XyYColour before = solver.mix(start.levels);
    for (float parameter : {0.0f, 1.0f}) {
        EmitterLevels traded = solver.solveLevels(start, parameter);
        EXPECT_NE(traded.levels, start.levels);
        auto [low, high] = std::minmax_element(traded.levels.begin(), traded.levels.end());
        EXPECT_TRUE(std::fabs(*low) < 1e-5 || std::fabs(*high - 1) < 1e-5);
        EXPECT_GT(*low, -1e-5);
        EXPECT_LT(*high, 1 + 1e-5);
        XyYColour after = solver.mix(traded.levels);
        EXPECT_NEAR(after.x, before.x, 1e-3);
        EXPECT_NEAR(after.y, before.y, 1e-3);
        EXPECT_NEAR(after.Y, before.Y, 1e-3);
    }
    EmitterLevels dark = {std::vector<float>(8, 0), 0}, none;
    EXPECT_EQ(solver.solveLevels(dark, 1).levels, dark.levels);
    EXPECT_EQ(solver.solveLevels(none, 1).Y, -1);
}

TEST(GamutSolver, OneAndTwoEmitters)
{
    CIEGamutSolver one(std::vector<XyYColour>{{0.4f, 0.4f, 30}});
    EXPECT_EQ(one.levelsFor(0.1f, 0.1f).levels, std::vector<float>{1});
    EXPECT_EQ(one.closestPoint(0.1f, 0.1f).x, 0.4f);

    // Also one above the other, where only y tells them apart.
    for (XyYColour second :
         {XyYColour{0.5f, 0.4f, 10}, {0.3f, 0.4f, 10}, {0.4f, 0.2f, 10}, {0.4f, 0.6f, 10}}) {
        XyYColour first = {0.4f, 0.4f, 10};
        CIEGamutSolver two(std::vector{first, second});
        float x = (first.x + second.x) / 2, y = (first.y + second.y) / 2;
        XyYColour half = two.mix(two.levelsFor(x, y).levels);
        EXPECT_NEAR(half.x, x, 1e-5);
        EXPECT_NEAR(half.y, y, 1e-5);
        // This target lies as far beyond the second emitter as the first lies before it, so the
        // second alone comes nearest.
        EXPECT_EQ(two.levelsFor(2 * second.x - first.x, 2 * second.y - first.y).levels,
                  (std::vector<float>{0, 1}));
    }
}

TEST(GamutSolver, SetsThatNoFixtureShouldHave)
{
    XyYColour red = {0.64f, 0.33f, 20}, green = {0.30f, 0.60f, 70}, blue = {0.15f, 0.06f, 10};
    EXPECT_EQ(CIEGamutSolver(std::vector<XyYColour>{}).levelsFor(0.3f, 0.3f).Y, -1);
    EXPECT_EQ(CIEGamutSolver(std::vector{red, green, XyYColour{0.15f, 0.06f, 0}}).levelsFor(0.4f, 0.4f).Y,
              -1);
    EXPECT_EQ(CIEGamutSolver(std::vector<XyYColour>{{0.3f, 0.3f, 0}, {0.4f, 0.3f, 0}}).hull().size(), 4u);

    // The second red is dropped and not added to the first: 20 / (20 + 70 + 10) = 0.2.
    CIEGamutSolver repeated(std::vector{red, green, red, blue});
    EXPECT_EQ(repeated.emitters.size(), 3u);
    EXPECT_NEAR(repeated.emitters[0].Y, 0.2, 1e-6);

    // On one line, without a y, and more than fit.
    std::vector<XyYColour> many;
    for (int i = 0; i < 40; ++i)
        many.push_back({0.2f + 0.01f * i, i % 3 ? 0.3f : 0.0f, 5});
    for (size_t count : {3, 4, 17, 40}) {
        CIEGamutSolver odd{std::span(many).first(count)};
        EXPECT_LE(odd.emitters.size(), 16u);
        // No result is compared here: with odd emitters the calls only have to come back.
        odd.solveLevels(odd.levelsFor(0.25f, 0.3f), 1);
        odd.hueSaturation(0.25f, 0.3f);
    }
}

TEST(BoundedLeastSquares, StaysInTheBox)
{
    Eigen::MatrixXd a(3, 2);
    a << 1, 0, 0, 1, 1, 1;
    Eigen::VectorXd inside = bvls_solve(a, a * Eigen::Vector2d(0.25, 0.75), 0, 1);
    EXPECT_NEAR(inside[0], 0.25, 1e-12);
    EXPECT_NEAR(inside[1], 0.75, 1e-12);

    // Held at 1, the first leaves the second to fit x1 + 1 = 3 and x1 = 0 as well as it can.
    Eigen::VectorXd bound = bvls_solve(a, Eigen::Vector3d(3, 0, 2), 0, 1);
    // Without bounds the answer is (8/3, -1/3), and clipping each value alone would give (1, 0).
    // With the first held at 1, the rows left want the second to be 0 and 2 - 1 = 1, and 0.5 is
    // halfway.
    EXPECT_NEAR(bound[0], 1, 1e-12);
    EXPECT_NEAR(bound[1], 0.5, 1e-12);
}
