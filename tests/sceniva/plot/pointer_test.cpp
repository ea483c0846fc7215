// The mouse in a plot that has no console: heads are selected here, and nothing moves.
#include "tests/sceniva/plot/plot_test.h"

#include <QToolTip>

#include "engine/show/programmer/command_line.h"
#include "engine/show/programmer/users.h"
#include "engine/show/settings/options.h"
#include "sceniva/scene/focus_line_data.h"
#include "sceniva/scene/hooks.h"

namespace Plot
{

// A plain click toggles the head it hits and leaves the others selected, and a click on nothing
// clears nothing. So 101, clicked again after the click at 0, -3, goes out and 103 stays.
TEST_F(PlotTest, AClickSelectsTheNearestHead)
{
    mouse.click(placeOf(101));
    EXPECT_THAT(selectedHeads(), ElementsAre(101));
    mouse.click(placeOf(103) + QPointF(0, 0.7), Qt::ShiftModifier);
    EXPECT_THAT(selectedHeads(), ElementsAre(101, 103));
    mouse.click({0, -3});
    mouse.click(placeOf(101));
    EXPECT_THAT(selectedHeads(), ElementsAre(103));
    mouse.click(symbol(head(301)).cells[2]->scenePos(), Qt::ShiftModifier); // a cell stands for its fixture
    EXPECT_THAT(selectedHeads(), ElementsAre(103, 301));
    // The lock is on at 2 as well as at 1, so this click must add nothing.
    console_lock_state = 2;
    mouse.click(placeOf(105));
    EXPECT_THAT(selectedHeads(), ElementsAre(103, 301));
}

TEST_F(PlotTest, AClickTakesTheHeadWhoseLabelIsOnTop)
{
    item_set_transform(&head(101), 5, 6, 0, 0, 45, 0); // its corner is under the label of 102
    const struct {
        bool scaled;
        float distance;
        qreal click;
        uint32_t selected;
    } cases[] = {{false, 0.36f, 0.22, 102}, {true, 0.26f, 0.22, 101}}; // a scaled label lies below 101
    for (const auto &[scaled, distance, click, selected] : cases) {
        // The plan's y is the item's z. The click lies 0.22 from the centre of 101, and 0.14 from
        // that of 102 at 0.36, or 0.04 at 0.26. Head 102 is nearer both times, yet 101 wins the
        // second case: distance alone does not decide.
        item_set_transform(&head(102), 5, 6, distance, 0, 0, 0);
        scene.setTransformText(scaled);
        scene.deselectAll();
        tick(REFRESH_MOVED);
        EXPECT_EQ(labelOf(102), "102");
        mouse.click({5, click});
        EXPECT_THAT(selectedHeads(), ElementsAre(selected));
    }
}

TEST_F(PlotTest, ARubberBandSelectsFromLeftToRight)
{
    for (const SelectMode mode : {SELECT_HEADS, SELECT_ELEMENTS}) {
        scene.deselectAll();
        tick();
        scene.setSelectMode(mode, false);
        mouse.press({6, -2});
        for (const qreal x : {4, 2, 0, -2, 0}) { // over 104, and back
            mouse.moveTo({x, 2});
            tick();
        }
        // While the button is down the heads stand in the order in which the band reached them;
        // the release sorts them by place, leftmost first.
        EXPECT_THAT(selectedHeads(), ElementsAre(101, 102, 103));
        mouse.release();
        EXPECT_THAT(selectedHeads(), ElementsAre(103, 102, 101));
    }
    scene.deselectAll();
    tick();
    scene.setOptions(KeepSelectionOrder);
    mouse.drag({6, -1}, {0, 3}, 20);
    EXPECT_THAT(selectedHeads(), ElementsAre(101, 102, 103));
}

TEST_F(PlotTest, PickedHeadsGoIntoACommandThatWaitsForThem)
{
    cmd_set_text("5@old");
    scene.room()->updateArdovaAction(true);
    mouse.click(placeOf(104));
    EXPECT_STREQ(cmd_line, "5@104");
    // Runs of numbers are joined by >, so the text depends on when the band meets 301: after 104
    // the run stays whole, between 103 and 104 it is broken in two.
    mouse.drag({6, -2}, {-2, 5}, 20);
    EXPECT_THAT(cmd_line,
                testing::AnyOf(testing::StrEq("5@101>104,301"), testing::StrEq("5@101>103,301,104")));
    EXPECT_THAT(selectedHeads(), ElementsAre());
    scene.room()->updateArdovaAction(false);
    EXPECT_EQ(scene.selectMode(), SELECT_HEADS);
}

TEST_F(PlotTest, ADraggedSymbolGoesBackWithoutAConsole)
{
    bool canUndo = false;
    QObject::connect(&scene, &Scene::undoAvailableChanged, [&](bool can) { canUndo = can; });
    scene.setSelectMode(SELECT_ITEMS, false);
    mouse.press(placeOf(101));
    mouse.moveBy({3, 3}); // still a click
    EXPECT_THAT(placeOf(101), IsAt(5, 0));
    // Far enough for a drag: the symbol follows the mouse, but with no console to carry out the
    // move the release puts it back and leaves nothing to undo.
    mouse.moveTo({2, 3});
    EXPECT_THAT(placeOf(101), IsAt(2, 3));
    mouse.release();
    EXPECT_THAT(placeOf(101), IsAt(5, 0));
    EXPECT_FALSE(canUndo);
    EXPECT_EQ(QToolTip::text(), "Only a linked console can move items.");
}

TEST_F(PlotTest, AClickThatShakesLeavesOneOfSeveralItemsSelected)
{
    scene.setSelectMode(SELECT_ITEMS, false);
    scene.selectItem(head(101).id);
    scene.selectItem(head(102).id);
    mouse.press(placeOf(101));
    mouse.moveBy({2, 1});
    mouse.release();
    EXPECT_THAT(scene.selectedSymbols(), ElementsAre(&symbol(head(101))));
}

TEST_F(PlotTest, TheTrussBesideASelectedHeadCanBeTaken)
{
    scene.setSelectMode(SELECT_ITEMS, false);
    mouse.click(placeOf(102));
    mouse.click(placeOf(102) + QPointF(0.7, 0)); // within the gizmo's reach
    EXPECT_THAT(scene.selectedSymbols(), ElementsAre(&symbol(truss)));
}

TEST_F(PlotTest, AnObjectThatAnotherShowMakesADrapeLetsClicksThrough)
{
    const StageItem &deck = add(ITEM_FORM, ITEM_CODE_CUBE, {0, 0, 0}, {14, 1, 10});
    StageItem &wide = add(ITEM_FORM, ITEM_CODE_CUBE, {4, 0, 3}, {1.5f, 1, 1});
    scene.setSelectMode(SELECT_ITEMS, false);
    tick(REFRESH_ITEMS);
    mouse.click({4, 3});
    EXPECT_THAT(scene.selectedSymbols(), ElementsAre(&symbol(wide)));
    scene.clearSelection();
    // The record keeps its id while its kind changes, so a symbol known by its id alone would go
    // on catching the mouse. The point 4, 3 lies within both forms.
    wide.category = ITEM_DRAPE;
    tick(REFRESH_SHOW);
    mouse.click({4, 3});
    EXPECT_THAT(scene.selectedSymbols(), ElementsAre(&symbol(deck)));
}

// The symbols are rebuilt between press and release, so neither the band nor the drag may depend
// on one from before. The band still ends with its three heads, the drag with 101 at its old
// place.
TEST_F(PlotTest, OutlastsARebuildUnderTheMouse)
{
    mouse.press({6, -2});
    mouse.moveTo({2, 2});
    tick(REFRESH_SHOW);
    mouse.moveTo({0, 2});
    mouse.release();
    EXPECT_THAT(selectedHeads(), ElementsAre(103, 102, 101));

    scene.setSelectMode(SELECT_ITEMS, false);
    mouse.press(placeOf(101));
    mouse.moveTo({2, 3});
    tick(REFRESH_SHOW);
    mouse.moveTo({2, 4});
    mouse.release();
    EXPECT_THAT(placeOf(101), IsAt(5, 0));
    mouse.press(placeOf(102)); // the next drag starts from its own place
    mouse.moveBy({40, 0});
    EXPECT_THAT(placeOf(102), IsAt(4, 0));
}

TEST_F(PlotTest, ABandTakesItemsUnlessTheConsoleIsLocked)
{
    scene.setSelectMode(SELECT_ITEMS, false);
    const QPointF place = placeOf(101);
    // Locked comes first: items taken in the other pass would stay selected and spoil the check
    // for an empty selection.
    for (const bool locked : {true, false}) {
        console_lock_state = locked;
        mouse.drag(place - QPointF(1, 2), place + QPointF(1, 2));
        EXPECT_EQ(scene.selectedSymbols().empty(), locked);
    }
}

TEST_F(PlotTest, DeleteTakesOneItemUnlessTheConsoleIsLocked)
{
    scene.setSelectMode(SELECT_ITEMS, false);
    scene.selectSingleItem(head(101).id);
    tick(REFRESH_ITEMS);
    scene.selectItem(head(102).id);
    QKeyEvent key(QEvent::KeyPress, Qt::Key_Delete, Qt::NoModifier);
    for (const bool locked : {true, false}) {
        console_lock_state = locked;
        QApplication::sendEvent(&view, &key);
        EXPECT_EQ(item_find_for_head_number(101) != nullptr, locked);
        EXPECT_TRUE(item_find_for_head_number(102));
    }
}

TEST_F(PlotTest, TheFocusLineFollowsItsHandles)
{
    const Vis::FocusLineData &line = *vis_focus_line_data();
    const auto inPlan = [](const QVector3D &point) { return QPointF(point.x(), point.z()); };
    scene.setSelectMode(SELECT_FOCUS_LINE, false);
    EXPECT_EQ(scene.selectMode(), SELECT_HEADS); // there is nothing to focus
    sel_add_head_number(101);
    tick();
    scene.setSelectMode(SELECT_FOCUS_LINE, false);
    // The line starts with its ends at -2.5 and 2.5. Its middle carries it whole by 1, 2, so the
    // ends are next found at -1.5 and 3.5 and dragged one at a time.
    mouse.drag({0, 0}, {1, 2});
    mouse.drag({-1.5, 2}, {-3, 2});
    mouse.drag({3.5, 2}, {3, 2});
    EXPECT_THAT(inPlan(line.endPoint1()), IsAt(-3, 2));
    EXPECT_THAT(inPlan(line.endPoint2()), IsAt(3, 2));
    // The middle is now at 0, 2 and each half is 3 long. Pulling the knob from above the middle to
    // its right takes the first end from the left to the top, to y = 2 - 3 = -1.
    mouse.drag({0, 0.5}, {1.5, 2}); // the knob, a quarter turn clockwise
    EXPECT_THAT(inPlan(line.endPoint1()), IsAt(0, -1));
    tick(REFRESH_ITEMS);
    QApplication::processEvents();
    EXPECT_TRUE(line.isActive());

    scene.setSelectMode(SELECT_FOCUS_HOLD, false);
    // In plan this sets x to 2 and z to 3. The click from the front then sets x to 1 and the
    // height to 1.5, as the scene's y runs downwards, and z stays 3.
    mouse.click({2, 3});
    scene.setElevation(ELEVATION_FRONT);
    fixScale();
    mouse.click({1, -1.5}); // it keeps its depth
    EXPECT_LT((line.endPoint1() - QVector3D(1, 1.5, 3)).length(), 1e-3);

    sel_clear_all();
    tick();
    QApplication::processEvents();
    EXPECT_EQ(scene.selectMode(), SELECT_HEADS);
    EXPECT_FALSE(line.isActive());
}

} // namespace Plot
