#include "media/src/shell/output_place.h"

#include <gtest/gtest.h>

TEST(OutputPlace, HoldsWhileItsScreenIsOff)
{
    const ScreenArea desk{"desk", {0, 0, 1280, 720}};
    const ScreenArea left{"beam", {0, 0, 1024, 768}}, right{"beam", {1280, 0, 1024, 768}};
    const ScreenArea deskBeside{"desk", {1024, 0, 1280, 720}};
    const QRect onDesk(20, 30, 600, 440), onRight(1300, 30, 600, 440);

    const struct {
        const char *when;
        QRect chosen;
        ScreenAreas at, now;
        std::optional<QRect> found;
    } cases[] = {
        {"off since the start", onRight, {desk}, {desk}, {}},
        {"on after the start", onRight, {desk}, {desk, right}, onRight},
        {"dropped out", onRight, {desk, right}, {desk}, {}},
        {"back at the other side", onRight, {desk, right}, {deskBeside, left}, onDesk},
        {"the desk lies where it was", onDesk, {deskBeside, left}, {desk}, {}},
        {"off since the start, and the desk lies where it was", onDesk, {desk}, {deskBeside, left}, onDesk},
        {"one screen only", onDesk, {desk}, {desk}, onDesk},
    };
    for (const auto &c : cases) {
        OutputPlace place;
        place.restore(c.chosen, c.at);
        EXPECT_EQ(place.find(c.now), c.found) << c.when;
    }
}

TEST(OutputPlace, TheUsersChoiceHoldsOnTheOperatorsScreenAndOnASmallerOne)
{
    const ScreenArea desk{"desk", {0, 0, 1280, 720}}, deskBeside{"desk", {1920, 0, 1280, 720}};
    const ScreenArea left{"beam", {0, 0, 1920, 1080}}, right{"beam", {1280, 0, 1920, 1080}};
    const ScreenArea smaller{"beam", {0, 0, 1024, 768}}, deskBesideThat{"desk", {1024, 0, 1280, 720}};
    const QRect onDesk(20, 30, 600, 440), farRight(1280 + 1300, 30, 600, 440);
    OutputPlace place;
    place.restore(farRight, {desk, right});
    EXPECT_EQ(place.find({deskBesideThat, smaller}), QRect(0, 0, 600, 440));

    place.restore(farRight, {desk, right});
    place.follow(onDesk, {desk, right}); // dragged there
    EXPECT_EQ(place.find({left}), std::nullopt);
    EXPECT_EQ(place.find({deskBeside, left}), onDesk.translated(1920, 0));
}
