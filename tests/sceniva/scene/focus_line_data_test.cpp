/*
 * Checks the data behind the focus line and the calibration rectangle, without drawing either. A
 * FocusLineData keeps its ends, angles and length in agreement and tells by signals which of them
 * changed. It can be a line or a point, and editors can hold it active for a while. Lines from a
 * console arrive through vis_focus_line_from_console and end up in the object that
 * vis_focus_line_data returns.
 */
#include "sceniva/scene/focus_line_data.h"

#include <QCoreApplication>

#include <random>

#include <gmock/gmock.h>

#include "sceniva/scene/calibration_rectangle_data.h"
#include "sceniva/scene/hooks.h"

using testing::ElementsAre;
using Vis::FocusLineData;

namespace
{

// The names of the signals that came, in order.
struct Signals {
    // The connected functions keep a pointer to this object, so it must stay in its place while
    // the line can still send signals.
    explicit Signals(FocusLineData &line)
    {
        const auto note = [this](const char *name) { return [this, name] { list.push_back(name); }; };
        QObject::connect(&line, &FocusLineData::activeChanged, note("active"));
        QObject::connect(&line, &FocusLineData::isLineChanged, note("form"));
        QObject::connect(&line, &FocusLineData::allChanged, note("all"));
        QObject::connect(&line, &FocusLineData::xPositionChanged, note("x"));
        QObject::connect(&line, &FocusLineData::yRotationChanged, note("turn"));
        QObject::connect(&line, &FocusLineData::lengthChanged, note("length"));
        QObject::connect(&line, &FocusLineData::lineChanged, note("line"));
        QObject::connect(&line, &FocusLineData::recalcLine, note("focus"));
    }
    // Empties the list too, so that each check sees only the signals since the last one.
    std::vector<std::string> take() { return std::exchange(list, {}); }
    std::vector<std::string> list;
};

} // namespace

TEST(FocusLineData, TellsOnlyWhatChanged)
{
    FocusLineData line;
    Signals signals_(line);
    line.setXPosition(0);
    EXPECT_THAT(signals_.take(), ElementsAre());
    // While the line is inactive a move doesn't ask for a new focus. Once it is active, the turn
    // below does.
    line.setXPosition(2);
    EXPECT_THAT(signals_.take(), ElementsAre("x", "all"));
    line.setActive(true);
    EXPECT_THAT(signals_.take(), ElementsAre("focus", "line", "active"));
    // Angles are wrapped into half a turn either way: 270 - 360 = -90.
    line.setYRotation(270);
    EXPECT_EQ(line.yRotation(), -90);
    EXPECT_THAT(signals_.take(), ElementsAre("turn", "focus", "line", "all"));
    // Only x differs, from 2 to 1, so there is no "turn". There is no "focus" either, unlike after
    // a change made here.
    line.setAll({1, 0, 0}, -90, 0, line.length(), line.isLine(), false, true); // from the console
    EXPECT_THAT(signals_.take(), ElementsAre("x", "line", "all"));
}

TEST(FocusLineData, APointHasNoLength)
{
    FocusLineData line;
    EXPECT_FALSE(line.isLine());
    line.setIsLine(true);
    EXPECT_EQ(line.length(), 5);
    line.setIsLine(false);
    EXPECT_EQ(line.length(), 0);
    line.setIsLine(true);
    EXPECT_EQ(line.length(), 5);
    line.setIsLine(false);
    // A point has both its ends in one place, so setting the first one takes the second along.
    line.setV1({1, 2, 3});
    EXPECT_EQ(line.position(), QVector3D(1, 2, 3));
    EXPECT_EQ(line.endPoint2(), QVector3D(1, 2, 3));
}

TEST(FocusLineData, AnglesAndEndsAreTheSameLine)
{
    // The fixed seed gives the same points in each run, so a failure can be repeated by its index.
    std::mt19937 random(1);
    std::uniform_real_distribution<float> metres(-10, 10);
    const auto point = [&] { return QVector3D(metres(random), metres(random), metres(random)); };
    // Every fourth pair is one unit apart along an axis, and i % 3 picks which: 0 gives x, 4 gives
    // y and 8 gives z.
    for (int i = 0; i < 200; ++i) {
        // Some of them along an axis, where the angles are at their limits.
        const QVector3D a = point(), b = i % 4 ? point() : a + QVector3D(i % 3 == 0, i % 3 == 1, i % 3 == 2);
        FocusLineData line, again;
        line.setIsLine(true);
        line.setEndpoints(a, b, false);
        // Rebuilds the line from its angles and length alone. Both ends have to come back in the
        // same order, with a small tolerance for rounding.
        again.setAll(line.position(), line.yRotation(), line.zRotation(), line.length(), true, false, true);
        EXPECT_LT((again.endPoint1() - a).length(), 0.001f) << i;
        EXPECT_LT((again.endPoint2() - b).length(), 0.001f) << i;
    }
}

TEST(FocusLineData, BumpsToRoundValues)
{
    // Steps end on even numbers. A value that is already even moves on by 2, so 4 goes to 6 or 2,
    // while -3 goes up to 0 and down to -4.
    const struct {
        float from;
        bool up;
        float to;
    } cases[] = {{3, true, 4}, {4, true, 6}, {-3, true, 0}, {3, false, 2}, {4, false, 2}, {-3, false, -4}};
    for (const auto &c : cases) {
        FocusLineData line;
        line.setZPosition(c.from);
        line.bumpZPosition(c.up);
        EXPECT_EQ(line.position().z(), c.to) << c.from;
    }
    FocusLineData line;
    line.setYRotation(100);
    line.bumpYRotation(true);
    // 180 and -180 are the same direction, so either sign will do.
    EXPECT_EQ(std::abs(line.yRotation()), 180);
}

TEST(FocusLineData, StaysWhileSomebodyEditsIt)
{
    FocusLineData line;
    Signals signals_(line);
    line.setActive(true);
    // Editors are counted, so it takes two decEditors to let go. The wish to be inactive is
    // remembered meanwhile and carried out from the event loop.
    line.incEditors();
    line.incEditors();
    line.setActive(false);
    EXPECT_TRUE(line.isActive());
    line.decEditors();
    line.decEditors();
    EXPECT_TRUE(line.isActive()); // another editor may take over at once
    signals_.take();
    QCoreApplication::processEvents();
    EXPECT_FALSE(line.isActive());
    EXPECT_THAT(signals_.take(), ElementsAre("active"));
}

TEST(FocusLineData, ComesFromTheConsole)
{
    // The first value switches the line on, the next three are its position, and the seventh is
    // its length. The flag in the last one makes it a point.
    vis_focus_line_from_console({1, 1, 2, 3, 30, 0, 4, 0});
    const FocusLineData &line = *vis_focus_line_data();
    EXPECT_TRUE(line.isActive() && line.isLine());
    EXPECT_EQ(line.position(), QVector3D(1, 2, 3));
    EXPECT_NEAR((line.endPoint1() - line.endPoint2()).length(), 4, 1e-5);
    vis_focus_line_from_console({0, 1, 2, 3, 30, 0, 4, FOCUS_LINE_POINT});
    EXPECT_FALSE(line.isActive() || line.isLine());
}

TEST(CalibrationRectangleData, TellsChangesOnce)
{
    Vis::CalibrationRectangleData rectangle;
    int changes = 0;
    QObject::connect(&rectangle, &Vis::CalibrationRectangleData::allChanged, [&] { ++changes; });
    // The second round sets the same values and must stay silent. The first one changes several of
    // them but sends a single signal.
    for (int i = 0; i < 2; ++i)
        rectangle.setAll({1, 0, 2}, 0, 45, 0, 3, 4);
    EXPECT_EQ(changes, 1);
    EXPECT_EQ(rectangle.length(), 3);
    EXPECT_EQ(rectangle.width(), 4);
}
