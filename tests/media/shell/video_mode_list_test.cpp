/*
 * Checks the lookup of a video mode for a pair of screens: each case writes a small file, loads it
 * and asks for the mode of two timings. Whatever the file doesn't settle ends in FALLBACK.
 */
#include "media/src/shell/video_mode_list.h"

#include <gtest/gtest.h>

#include "tests/support/data_directory.h"

TEST(VideoModeList, FindsTheModeOfACombination)
{
    constexpr TimingMode small{1280, 1024, 60}, large{1920, 1080, 60}, none;
    // The pair may be asked for in either order, but a line must name the smaller mode first.
    // Incomplete lines, a rate of 0 and numbers too large are passed over, and the first usable
    // line wins.
    const struct {
        const char *file;
        TimingMode first, second, mode;
    } cases[] = {
        {"# nothing\n", small, large, VideoModeList::FALLBACK},
        {"Default 1920x1080@50\n", small, large, {1920, 1080, 50}},
        {"d 1920 1080 0\n", small, large, VideoModeList::FALLBACK},
        {"1280x1024@60 1920x1080@60 -> 3840x1080@60", large, small, {3840, 1080, 60}},
        {"1920x1080@60 1280x1024@60 -> 3840x1080@60", small, large, VideoModeList::FALLBACK}, // not ascending
        {"1920x1080@60 -> 1024x600@60", none, large, {1024, 600, 60}},
        {"1920x1080@60 1280\n1920x1080@60\n1920x1080@60 1 1 1\n", none, large, {1, 1, 1}},
        {"1920x1080@60 1 1 1\n1920x1080@60 2 2 2\n", none, large, {1, 1, 1}},
        {"1920x1080@60 1 1 0\n1920x1080@60 2 2 2\n", none, large, {2, 2, 2}},
        {"1920x1080@60 1 1 99999999999\n", none, large, VideoModeList::FALLBACK},
    };
    const DataDirectory data;
    VideoModeList list;
    for (const auto &c : cases) {
        data.write("modes", c.file);
        // One list serves all cases, so load has to drop the earlier entries: the 50 Hz default
        // must not reach the third case.
        list.load(data.path("modes"));
        EXPECT_EQ(list.modeForPair(c.first, c.second), c.mode) << c.file;
    }
    list.load(data.path("missing"));
    EXPECT_EQ(list.modeForPair(none, large), VideoModeList::FALLBACK);
}
