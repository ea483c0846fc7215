/*
 * Builds lists of picture times from parts of steady pace and checks which frame rate is read from
 * them, next to the rate that the file names. The named rate is what is left when there are no
 * times.
 */
#include "media/src/convert/picture_rate.h"

#include <gtest/gtest.h>

TEST(PictureRate, IsThatOfWhatMoves)
{
    struct Part {
        int pictures;
        double length; // of each, in ms
    };
    const struct {
        const char *what;
        std::vector<Part> parts;
        int early; // every other picture, in ms
        AVRational named;
        double rate;
    } cases[] = {
        {"a film", {{200, 40}}, 0, {25, 1}, 25},
        {"a slow one", {{60, 500}}, 0, {2, 1}, 2},
        {"a phone's", {{300, 1000.0 / 30}}, 6, {30000, 1001}, 30000.0 / 1001},
        {"a phone's that gets darker", {{90, 1000.0 / 30}, {100, 1000.0 / 15}}, 6, {20, 1}, 30},
        {"a screen that mostly stands still", {{5, 10000}, {120, 1000.0 / 60}, {5, 10000}}, 0, {65, 50}, 60},
        {"a browser's, which names its clock", {{200, 1000.0 / 30}}, 1, {1000, 1}, 30},
        {"a GIF with a pause", {{10, 100}, {1, 3000}, {9, 100}}, 0, {15, 4}, 30},
        {"a GIF of three pictures", {{1, 100}, {1, 3000}, {1, 100}}, 0, {15, 16}, 30},
    };
    for (const auto &c : cases) {
        std::vector<double> times;
        double time = 0;
        // Every second picture of a part comes early: with 6 ms at 30 per second, the times are 0,
        // 27.3, 66.7 and 94 ms. The time runs on from part to part, so a pause shifts what
        // follows.
        for (const Part &part : c.parts)
            for (int i = 0; i < part.pictures; ++i, time += part.length / 1000)
                times.push_back(time - (i % 2) * c.early / 1000.0);
        EXPECT_DOUBLE_EQ(av_q2d(steadyRateOf(times, c.named)), c.rate) << c.what;
    }
    EXPECT_DOUBLE_EQ(av_q2d(steadyRateOf({}, {25, 1})), 25) << "times that can't be read";
}
