#include "media/src/shell/output_place.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <random>

namespace
{

const ScreenArea DESK{"desk", {0, 0, 1280, 720}}, DESK_BESIDE{"desk", {1920, 0, 1280, 720}};
const ScreenArea LEFT{"beam", {0, 0, 1920, 1080}}, RIGHT{"beam", {1280, 0, 1920, 1080}};
const ScreenArea SMALL_LEFT{"beam", {0, 0, 1024, 768}}, DESK_BESIDE_SMALL{"desk", {1024, 0, 1280, 720}};
const ScreenArea THIRD{"third", {0, 2000, 800, 600}}, OTHER_PORT{"beam 2", RIGHT.area};
const QRect ON_DESK(20, 30, 600, 440), ON_RIGHT(1300, 30, 600, 440), FAR_RIGHT(2580, 30, 600, 440);

// Where the window goes after the screens have changed.
std::optional<QRect> change(OutputPlace &place, const ScreenAreas &now, const QRect &window,
                            bool fills = true)
{
    place.watch(now);
    return place.settle(window, fills, now);
}

// Where a desktop has a window of that place: mirrored screens lie on one another.
QRect shown(const QRect &window, bool fills, const ScreenAreas &screens)
{
    const auto there = std::find_if(screens.begin(), screens.end(), [&window](const ScreenArea &screen) {
        return screen.area.contains(window.center());
    });
    const QRect screen = there == screens.end() ? screens.first().area : there->area;
    return fills ? screen : there == screens.end() ? QRect(screen.topLeft(), window.size()) : window;
}

} // namespace

TEST(OutputPlace, HoldsWhileItsScreenIsOff)
{
    const struct {
        const char *when;
        QRect chosen;
        ScreenAreas at, now;
        std::optional<QRect> goes;
    } cases[] = {
        {"off since the start", ON_RIGHT, {DESK}, {DESK}, {}},
        {"on after the start", ON_RIGHT, {DESK}, {DESK, RIGHT}, ON_RIGHT},
        {"dropped out", ON_RIGHT, {DESK, RIGHT}, {DESK}, {}},
        {"back at the other side", ON_RIGHT, {DESK, RIGHT}, {DESK_BESIDE, LEFT}, ON_DESK},
        {"back, and smaller",
         FAR_RIGHT,
         {DESK, RIGHT},
         {DESK_BESIDE_SMALL, SMALL_LEFT},
         QRect(0, 0, 600, 440)},
        {"the desk lies where it was", ON_DESK, {DESK_BESIDE, LEFT}, {DESK}, {}},
        {"off since the start, and the desk lies where it was",
         ON_DESK,
         {DESK},
         {DESK_BESIDE, LEFT},
         ON_DESK},
        {"on the desk", ON_DESK, {DESK}, {DESK, RIGHT}, {}},
        {"on another port", ON_RIGHT, {DESK, RIGHT}, {DESK, OTHER_PORT}, ON_RIGHT},
        {"on another port, and at the other side",
         ON_DESK,
         {DESK_BESIDE, LEFT},
         {DESK, OTHER_PORT},
         ON_RIGHT},
        {"off, and another screen moved to its place",
         ON_RIGHT,
         {DESK, RIGHT, THIRD},
         {DESK, {"third", RIGHT.area}},
         {}},
        {"a new desk on the left of the only screen", ON_DESK, {LEFT}, {DESK, RIGHT}, ON_RIGHT},
    };
    for (const auto &c : cases) {
        OutputPlace place(c.chosen, {}, c.at);
        EXPECT_EQ(change(place, c.now, ON_DESK), c.goes) << c.when;
    }

    OutputPlace place(ON_RIGHT, {}, {DESK, RIGHT});
    place.watch({DESK}); // for a moment, but the desktop has moved the window
    EXPECT_EQ(change(place, {DESK, RIGHT}, DESK.area), ON_RIGHT);
    change(place, {{":0", {0, 0, 3200, 1080}}}, ON_RIGHT); // no screen at all
    EXPECT_EQ(change(place, {DESK, RIGHT}, ON_RIGHT), ON_RIGHT);
    change(place, {RIGHT}, {0, 0, 3200, 1080}); // the same, though the last one is still named
    EXPECT_EQ(change(place, {DESK, RIGHT}, DESK.area), ON_RIGHT);
}

TEST(OutputPlace, KnowsTheScreenOfTheLastRun)
{
    const ScreenArea newLeft{"new", {0, 0, 1280, 720}};
    const struct {
        const char *when;
        QRect rect;
        ScreenArea last;
        ScreenAreas at;
        QRect starts;
        ScreenAreas now;
        std::optional<QRect> goes;
    } cases[] = {
        {"alone, and a monitor comes on the left",
         ON_DESK,
         LEFT,
         {LEFT},
         ON_DESK,
         {RIGHT, newLeft},
         ON_RIGHT},
        {"first of both", ON_RIGHT, RIGHT, {LEFT}, ON_DESK, {DESK, RIGHT}, ON_RIGHT},
        {"last of both", ON_RIGHT, RIGHT, {DESK}, ON_RIGHT, {DESK, RIGHT}, ON_RIGHT},
        {"no screen at all at first",
         ON_RIGHT,
         RIGHT,
         {{":0", {0, 0, 3200, 1080}}},
         ON_DESK,
         {DESK, RIGHT},
         ON_RIGHT},
        {"its place was the desk's at first", ON_DESK, LEFT, {DESK}, ON_DESK, {DESK_BESIDE, LEFT}, ON_DESK},
        {"another one was in its place at first",
         ON_RIGHT,
         RIGHT,
         {DESK, OTHER_PORT},
         ON_RIGHT,
         {DESK, {"beam", {3200, 0, 1920, 1080}}, OTHER_PORT},
         ON_RIGHT.translated(1920, 0)},
        {"the user has put it on the desk",
         ON_DESK,
         DESK,
         {DESK},
         ON_DESK,
         {DESK_BESIDE, LEFT},
         ON_DESK.translated(1920, 0)},
        {"the next venue has the projector on the desk's port",
         ON_RIGHT,
         {"desk", RIGHT.area},
         {DESK, RIGHT},
         ON_RIGHT,
         {DESK, RIGHT, THIRD},
         {}},
    };
    for (const auto &c : cases) {
        OutputPlace place(c.rect, c.last, c.at);
        EXPECT_EQ(place.rect(), c.starts) << c.when;
        EXPECT_EQ(change(place, c.now, c.starts), c.goes) << c.when;
    }
}

TEST(OutputPlace, StaysWhereTheUserHasTakenIt)
{
    OutputPlace place(ON_DESK, {}, {DESK, RIGHT});
    place.follow(RIGHT.area, true, {DESK, RIGHT}); // as a full screen
    EXPECT_EQ(place.rect(), ON_RIGHT) << "for the next start";
    EXPECT_EQ(change(place, {DESK, RIGHT, THIRD}, RIGHT.area), std::nullopt);
    EXPECT_EQ(change(place, {DESK, RIGHT}, RIGHT.area), std::nullopt);
    EXPECT_EQ(change(place, {DESK}, DESK.area), std::nullopt);
    EXPECT_EQ(change(place, {DESK, RIGHT}, DESK.area), ON_RIGHT);

    place.follow(ON_DESK, false, {DESK, RIGHT}); // dragged to the desk, which is off now and then
    EXPECT_EQ(change(place, {LEFT}, LEFT.area), std::nullopt);
    EXPECT_EQ(change(place, {DESK_BESIDE, LEFT}, LEFT.area), ON_DESK.translated(1920, 0));
}

// The projector of the last venue isn't there any more.
TEST(OutputPlace, TheUserGivesItANewPlaceWhileItsOwnIsMissing)
{
    const ScreenAreas screens{DESK_BESIDE_SMALL, SMALL_LEFT};
    const QRect onBeam(100, 100, 600, 440), onDesk(1200, 100, 600, 440), last(5000, 30, 600, 440);
    OutputPlace place(last, {}, screens);
    place.follow(onDesk, false, screens);
    EXPECT_EQ(place.rect(), last) << "it only waits there";
    place.follow(onBeam, false, screens);
    EXPECT_EQ(place.rect(), onBeam);
    EXPECT_EQ(place.previous(), last);
    place.follow(onDesk, false, screens);
    EXPECT_EQ(place.rect(), onDesk);
}

TEST(OutputPlace, OnlyTheUserTakesItFromItsScreen)
{
    const ScreenAreas desktops[] = {
        {DESK, RIGHT},
        {DESK_BESIDE, LEFT},
        {DESK},
        {DESK, LEFT},
        {DESK, SMALL_LEFT},
        {DESK, {"beam", {0, 0, 640, 480}}},
        {DESK, {"beam", {0, 0, 1280, 720}}},
    };
    std::mt19937 random(1);
    for (const bool fills : {true, false}) {
        for (const auto &[chosen, screen] : {std::pair(ON_RIGHT, "beam"), std::pair(ON_DESK, "desk")}) {
            OutputPlace place({}, {}, desktops[0]);
            place.choose(chosen, desktops[0]);
            QRect window = shown(chosen, fills, desktops[0]);
            for (int i = 0; i < 1000; ++i) {
                const size_t now = random() % std::size(desktops);
                place.watch(desktops[now]);
                window = shown(window, fills, desktops[now]);
                while (const auto rect = place.settle(window, fills, desktops[now]))
                    window = shown(*rect, fills, desktops[now]);
                place.follow(window, fills, desktops[now]);
                ASSERT_EQ(place.screen().name, screen) << "after desktop " << now;
            }
            change(place, desktops[0], window, fills);
            EXPECT_EQ(place.rect(), chosen);
        }
    }
}
