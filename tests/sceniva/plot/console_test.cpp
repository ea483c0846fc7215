// Editing in the plot, with the test console and its demo show. Its answers are read only in `answers`, so
// they come as late as a test likes.
#include "tests/sceniva/plot/plot_test.h"

#include <QDeadlineTimer>

#include "engine/comms/comms.h"
#include "engine/foundation/host/variants.h"
#include "engine/patch/patching.h"
#include "engine/show/edits/sync.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/programmer/users.h"
#include "sceniva/plot/gismos/gismo_3d.h"
#include "sceniva/scene/engine/console_requests.h"
#include "sceniva/scene/engine/item_edits.h"
#include "sceniva/scene/focus_line_data.h"
#include "sceniva/scene/hooks.h"
#include "tests/support/sceniva/linked_console.h"
#include "tests/support/show_dump.h"

namespace Plot
{

// Drives the plot with a simulated mouse while a test console owns the show, then checks the items
// and their symbols against each other. A gesture moves the symbol at once, but the item itself
// changes only when the console's answer has been read, and the tests play on that gap with late
// answers, other people's edits, lost links and new shows. A console command likewise shows in the
// items only after `answers`, so checks come after it unless they are about the waiting itself.
// The mouse works in pixels at 40 to the metre, and plot x and y are room x and z.
MATCHER_P(IsNear, place, "")
{
    *result_listener << "is " << arg.x() << ", " << arg.y() << ", " << arg.z();
    return (arg - place).length() < 1e-3;
}

// Bases are built in the order they are named, so the link and its show exist before the plot that
// draws them, and the plot is torn down first.
class PlotConsoleTest : public testing::Test, protected LinkedConsole, protected ShownPlot
{
protected:
    PlotConsoleTest()
    {
        tick();
        // Replaces the head mode that ShownPlot sets, so trusses and risers can be picked too.
        // Tests about heads or cells switch back themselves.
        scene.setSelectMode(SELECT_ITEMS, false);
    }

    // Brings the plot level with the console. A failed assertion here ends only this helper, and
    // the test that called it runs on.
    void answers()
    {
        // One exchange may not be enough, as an answer can call for another, so it settles twice
        // before the room is polled.
        ASSERT_TRUE(console.settle() && console.settle());
        tick();
    }

    // The place in the room, also for an item that hangs on another; item_position_in_parent gives
    // the place on the carrier.
    static QVector3D where(const StageItem &item) { return {item.x, item.y, item.z}; }
    // The direction in the room of one of the item's own axes, 0 to 2 for x, y and z, read as a
    // column of its rotation.
    static QVector3D axis(const StageItem &item, int which)
    {
        return item_rotation({item.pitch, item.yaw, item.roll}).column(which).toVector3D();
    }

    // Where the turning arm's knob lies when the arm stands at this angle: 120 pixels, or 3 m in
    // the plot, from the symbol's centre. Angle 0 puts it straight below on the screen.
    QPointF knob(const StageItem &item, qreal angle) const
    {
        return symbol(item).pos() + QTransform().rotate(angle).map(QPointF(0, 120)) / SCALE;
    }

    // Turns a head by its arm through the given angles. Each is counted from where the arm stood
    // at the press, not from the angle before, so {20, 45, 70, 90} ends at 90 degrees and not at
    // 225.
    void turnByArm(uint32_t number, const std::vector<qreal> &way)
    {
        scene.selectItem(head(number).id);
        // Taken once before the press, because the symbol's rotation changes with the turn and
        // cannot serve as the zero later.
        const qreal first = symbol(head(number)).rotation();
        mouse.press(knob(head(number), first));
        for (const qreal degrees : way) {
            mouse.moveTo(knob(head(number), first + degrees));
            tick(REFRESH_ITEMS); // somebody hangs a lamp
        }
        mouse.release();
        // The items are refreshed after each round as well, so a symbol rebuilt between two
        // answers must still come out right.
        for (int answer = 0; answer < 3; ++answer) {
            ASSERT_TRUE(console.settle() && console.settle());
            tick(REFRESH_ITEMS);
        }
    }

    // A point on the gismo, in pixels from its centre. It is worked out anew at each call, since
    // the gismo moves with what it holds.
    QPointF gismoPixel(qreal x, qreal y) const { return scene.gismo()->pos() + QPointF(x, y) / SCALE; }

    StageItem &truss = *item_find_by_name("Front truss");
};

TEST_F(PlotConsoleTest, ADragEndsWhereItWasDroppedThoughTheAnswersAreLate)
{
    const QVector3D start = where(head(401));
    const QPointF from = placeOf(401), to = from + QPointF(3, -4);
    mouse.press(from);
    mouse.moveBy({40, 0});
    mouse.moveBy({-40, 0}); // over its old place
    // Twenty steps of 6 by -8 pixels make 120 by -160, which is 3 by -4 m at 40 pixels a metre.
    // The two moves before cancel out.
    for (int step = 1; step <= 20; ++step) {
        mouse.moveBy({6, -8});
        if (step == 12) {
            ASSERT_TRUE(console.settle()); // they reach the room three steps later
        }
        if (step == 15)
            tick();
    }
    mouse.release();
    // Checked before any answer to the drop is read: the symbol has to stay at the drop and not
    // jump to the older place that the console last confirmed.
    EXPECT_THAT(placeOf(401), IsAt(to.x(), to.y()));
    answers();
    EXPECT_THAT(where(head(401)), IsNear(start + QVector3D(3, 0, -4)));
    EXPECT_THAT(placeOf(401), IsAt(to.x(), to.y()));

    // A locked console refuses the undo, and the refused step must not be used up: the same undo
    // works once the lock is off. The redo below is held to the same rule.
    console_lock_state = 1;
    scene.undo();
    answers();
    EXPECT_THAT(placeOf(401), IsAt(to.x(), to.y()));
    console_lock_state = 0;
    scene.undo();
    answers();
    EXPECT_THAT(where(head(401)), IsNear(start));
    EXPECT_THAT(placeOf(401), IsAt(from.x(), from.y()));
    console_lock_state = 1;
    scene.redo();
    answers();
    EXPECT_THAT(where(head(401)), IsNear(start));
    console_lock_state = 0;
    scene.redo();
    answers();
    EXPECT_THAT(where(head(401)), IsNear(start + QVector3D(3, 0, -4)));
}

TEST_F(PlotConsoleTest, UndoGoesToWhereTheDragBeganWhoeverMovedTheItemSince)
{
    const QVector3D start = where(head(401)), dropped = start + QVector3D(3, 0, -4);
    mouse.drag(placeOf(401), placeOf(401) + QPointF(3, -4));
    answers();
    EXPECT_THAT(where(head(401)), IsNear(dropped));
    // Moves the head by 1 m along each axis. An undo that merely took off the drag's 3 and -4 m
    // would end 1 m out on each axis, so the step has to keep the place itself.
    console.run("move 401 1 1 1");
    answers();
    scene.undo();
    answers();
    EXPECT_THAT(where(head(401)), IsNear(start));
    console.run("move 401 1 1 1");
    answers();
    scene.redo();
    answers();
    EXPECT_THAT(where(head(401)), IsNear(dropped));

    console.run("load show/demo.shw"); // which has it at its old place
    ASSERT_TRUE(console.settle() && console.follow());
    tick();
    scene.undo();
    answers();
    EXPECT_THAT(where(head(401)), IsNear(start));
}

TEST_F(PlotConsoleTest, UndoFindsAHeadsOldPlaceOnItsTrussWhereverThatIsNow)
{
    // Both places are kept: the one on the truss for as long as the head hangs there, and the one
    // in the room for when its carrier is gone.
    const QVector3D start = item_position_in_parent(&head(501)), onStage = where(head(501));
    mouse.drag(placeOf(501), placeOf(501) + QPointF(1, 0));
    answers();
    const QVector3D dropped = item_position_in_parent(&head(501));
    const std::string id = " #" + std::to_string(truss.id);
    console.run("move" + id + " 0 2 1");
    console.run("turn" + id + " 30");
    answers();
    const auto offFrom = [](const QVector3D &place) {
        return (item_position_in_parent(&head(501)) - place).length();
    };
    constexpr float rounded = 0.02f; // consoles tell places in centimetres
    scene.undo();
    answers();
    EXPECT_LT(offFrom(start), rounded);
    scene.redo();
    answers();
    EXPECT_LT(offFrom(dropped), rounded);
    // The redo is asked for while the undo is still on its way, so it cannot rely on where the
    // item stands at that moment.
    scene.undo();
    scene.redo(); // before the console has answered
    answers();
    EXPECT_LT(offFrom(dropped), rounded);

    console.run("truss Other 8");
    console.run("hang Other 501");
    answers();
    const QVector3D hung = where(head(501));
    // The head has changed carriers since the drag, so a place measured on the front truss no
    // longer applies and the undo must leave it alone.
    scene.undo(); // which would take it off the other truss
    answers();
    EXPECT_THAT(where(head(501)), IsNear(hung));
    scene.redo();
    console.run("delete Other");
    answers();
    scene.undo();
    answers();
    // With the carrier deleted, the head goes back to its place in the room before the drag,
    // although the front truss has moved and turned since.
    EXPECT_THAT(where(head(501)), IsNear(onStage));
}

TEST_F(PlotConsoleTest, AClickTakesAnyHeadOfTheDemo)
{
    for (const StageItem *item = stage_items; item; item = item->next) {
        if (item->kind != ITEM_HEAD)
            continue;
        mouse.click(symbol(*item).pos());
        // Exactly one symbol may be selected, so each click must drop the head before it and must
        // not pick a neighbour that lies close by.
        EXPECT_THAT(scene.selectedSymbols(), ElementsAre(&symbol(*item))) << item->head_number;
    }
}

TEST_F(PlotConsoleTest, WhatHangsOnAMovedItemMovesOnceAtAnyDepth)
{
    console.run("truss Middle 4");
    console.run("truss Low 4");
    console.run("hang Low 401");
    answers();
    // The trusses were made by the console, so they can be found here only after its answers were
    // read.
    StageItem &middle = *item_find_by_name("Middle"), &low = *item_find_by_name("Low");
    StageItem &desk = *item_find(vis_add_object(ITEM_FORM, ITEM_CODE_CUBE, {1, 1, 1})); // carries nothing
    // This makes the chain front truss, Middle, Low, 401, and puts 402 on the desk. Middle and Low
    // are left out of the selection below, so the move has to look past the direct parent to see
    // that 401 is carried along already.
    const std::pair<StageItem *, uint32_t> hung[] = {
        {&middle, truss.id}, {&low, middle.id}, {&head(402), desk.id}};
    for (const auto &[item, parent] : hung) {
        item_set_parent(item, parent);
        sync_item_changed(item);
    }
    answers();
    const std::vector<const StageItem *> items = {&truss, &head(401), &desk, &head(402)};
    std::vector<QVector3D> starts;
    for (const StageItem *item : items) {
        starts.push_back(where(*item));
        scene.selectItem(item->id);
    }
    // Compares with the places at the start, so an item moved both by itself and by its carrier
    // would show up as twice the way.
    const auto expectMoved = [&](const QVector3D &way) {
        answers();
        for (size_t i = 0; i < items.size(); ++i)
            EXPECT_THAT(where(*items[i]), IsNear(starts[i] + way)) << item_label(items[i]->id);
    };
    mouse.press(gismoPixel(0, 0));
    mouse.moveBy({40, 40});
    mouse.release();
    // 40 by 40 pixels from the middle of the gismo are 1 m along x and 1 m along z; the height
    // stays.
    expectMoved({1, 0, 1});
    scene.undo();
    expectMoved({});
    scene.setGismoPosition();
    mouse.press(gismoPixel(60, 0));
    // 1600 pixels are 40 m, and a fortieth of that is 1 m, hence the single metre expected below.
    mouse.moveBy({40 * 40, 0}); // a fortieth of it is a step
    mouse.release();
    expectMoved({1, 0, 0});
}

TEST_F(PlotConsoleTest, ADragGoesOnWhileOthersWork)
{
    const QVector3D start = where(head(401));
    const QPointF from = placeOf(401), to = from + QPointF(3, -4);
    // With both heads selected, the drag of 401 takes 402 along, so that unpatching 402 removes
    // one of the dragged items midway.
    scene.selectItem(head(402).id);
    scene.selectItem(head(401).id);
    mouse.press(from);
    mouse.moveTo(from + QPointF(1, 1));
    // Each command changes the items under the held mouse: new ones, others rehung, new numbers,
    // the dragged head itself moved. The drag must hold on to its head when 401 becomes 901.
    for (const char *command : {"truss New 6", "hang New 403", "renumber 404 904", "renumber 401 901",
                                "move 901 0.5 1 0.5", "unpatch 402"}) {
        console.run(command);
        answers();
        mouse.moveBy({3, 3});
    }
    EXPECT_EQ(symbol(head(901)).label->text(), "901");
    mouse.moveTo(to);
    mouse.release();
    answers();
    answers();
    // The drag decides x and z, so the half metres of the other move are lost, but the 1 m of
    // height stays because a drag in this view does not touch it.
    EXPECT_THAT(where(head(901)), IsNear(start + QVector3D(3, 1, -4)));
    EXPECT_THAT(placeOf(901), IsAt(to.x(), to.y()));
    console.run("move 901 1 0 0"); // who moves it now, means it
    answers();
    answers();
    EXPECT_THAT(placeOf(901), IsAt(to.x() + 1, to.y()));

    mouse.press(placeOf(901));
    mouse.moveBy({40, 0});
    console.run("unpatch 901");
    answers();
    mouse.moveBy({40, 0});
    mouse.release();
    answers();
    // The head vanished while it was held. Neither the further move nor the release may bring back
    // its symbol or leave it in the selection.
    EXPECT_THAT(scene.selectedSymbols(), ElementsAre());
}

TEST_F(PlotConsoleTest, RedoGoesToTheDropThoughTheTrussMovedDuringTheDrag)
{
    mouse.press(placeOf(501));
    mouse.moveBy({40, 0});
    console.run("move #" + std::to_string(truss.id) + " 0 0 2");
    answers();
    mouse.moveBy({40, 0});
    mouse.release();
    answers();
    answers();
    // The truss moved 2 m along z between press and drop. The place on it must be reckoned from
    // where it is at the drop, or the redo would land 2 m away.
    const QVector3D dropped = where(head(501));
    scene.undo();
    answers();
    scene.redo();
    answers();
    EXPECT_THAT(where(head(501)), IsNear(dropped));
}

TEST_F(PlotConsoleTest, TheViewFollowsItsTrussOnceADragIsOver)
{
    scene.setAttachObject(truss.id);
    scene.setFilter(FILTER_ATTACH_OBJECT);
    fixScale();
    // The truss's angle on the screen, folded into -90 to 90 so that either end may come first:
    // 180 counts as 0 and 160 as 20.
    const auto slant = [this] { return std::fabs(std::remainder(symbol(truss).rotation(), 180)); };
    int next = 1801;
    // Turns the truss by 20 degrees and renumbers a head in the middle of a gesture. The view must
    // not turn after the truss yet, so the 20 degrees show on the screen. Each call has to name
    // the number that the last one gave: 801, then 1801, then 1802.
    const auto turnWithNews = [&](int number) {
        console.run("turn #" + std::to_string(truss.id) + " 20");
        console.run("renumber " + std::to_string(number) + " " + std::to_string(next++));
        answers();
        EXPECT_NEAR(slant(), 20, 0.1); // not under the pointer
    };
    int fits = 0;
    QObject::connect(&scene, &Scene::viewChanged, [&fits] { ++fits; });
    mouse.press(placeOf(502));
    mouse.moveBy({0, 40});
    tick(REFRESH_ITEMS); // somebody hangs a lamp, and the truss stays as it is
    mouse.release();
    answers();
    answers();
    tick();
    // The truss did not turn, so the refresh during the drag and the polls after it may add up to
    // one change of view and no more.
    EXPECT_EQ(fits, 1);

    // Measured on the truss, because the truss turns during the drag and the place in the room
    // would no longer compare.
    const QVector3D start = item_position_in_parent(&head(502));
    mouse.press(placeOf(502));
    mouse.moveBy({0, 40});
    turnWithNews(801);
    mouse.moveBy({0, 40});
    const QPointF dropped = placeOf(502);
    mouse.release();
    tick(REFRESH_ITEMS); // somebody hangs a lamp
    EXPECT_EQ(placeOf(502), dropped);
    EXPECT_NEAR(slant(), 20, 0.1); // the lamp still waits for its answer
    answers();
    answers();
    tick();
    EXPECT_NEAR(slant(), 0, 0.1);
    scene.undo();
    answers();
    EXPECT_LT((item_position_in_parent(&head(502)) - start).length(), 0.02);

    mouse.press(placeOf(502));
    mouse.moveBy({0, 40});
    turnWithNews(1801);
    // Removing the held head ends the drag without a release, and the view must then catch up just
    // as after a drop.
    console.run("unpatch 502");
    answers();
    tick();
    EXPECT_NEAR(slant(), 0, 0.1);

    scene.setGismoRotation();
    scene.selectItem(truss.id);
    // Here the truss itself is held by its ring and dragged a quarter of the way round, from the
    // right to the top, while the console turns it too.
    mouse.press(gismoPixel(105, 0));
    turnWithNews(1802);
    mouse.moveTo(gismoPixel(0, -105));
    mouse.release();
    tick();
    answers();
    tick();
    EXPECT_NEAR(slant(), 0, 0.1);
}

TEST_F(PlotConsoleTest, ADragThatTheLinkCutShortCanBeUndone)
{
    const QVector3D first = where(head(402)), second = where(head(401));
    mouse.drag(placeOf(402), placeOf(402) + QPointF(0, 2));
    answers();
    mouse.press(placeOf(401));
    mouse.moveBy({40, 0});
    answers();
    // The link starts over between two halves of the drag: the first metre has been answered, the
    // second can no longer be sent.
    comms_request_resync();
    mouse.moveBy({40, 0});
    mouse.release();
    scene.undo(); // which nobody would answer now
    ASSERT_TRUE(console.follow());
    answers();
    // Only the first metre counts, and the undo asked for meanwhile has used up no step. The next
    // one takes back 401 and leaves the older drag of 402 alone.
    EXPECT_THAT(where(head(401)), IsNear(second + QVector3D(1, 0, 0)));
    scene.undo();
    answers();
    EXPECT_THAT(where(head(401)), IsNear(second));
    EXPECT_THAT(where(head(402)), IsNear(first + QVector3D(0, 0, 2)));
}

TEST_F(PlotConsoleTest, ADragThatANewShowCutsShortCantBeUndone)
{
    bool canUndo = false;
    QObject::connect(&scene, &Scene::undoAvailableChanged, [&](bool can) { canUndo = can; });
    mouse.press(placeOf(401));
    mouse.moveBy({40, 0});
    // Stands for a new show arriving while the button is down. The release must not record a step
    // that belongs to the old one.
    tick(REFRESH_SHOW);
    mouse.release();
    EXPECT_FALSE(canUndo);
}

TEST_F(PlotConsoleTest, ASymbolGoesBackWhenTheConsoleStaysSilent)
{
    const QPointF from = placeOf(401);
    mouse.drag(from, from + QPointF(0, 2));
    EXPECT_NE(placeOf(401), from);
    // Nothing reads answers or polls the room here, so the symbol must find its way back from the
    // event loop alone. The minute is only an upper limit; the loop ends as soon as the symbol is
    // back.
    for (const QDeadlineTimer patience(60000); placeOf(401) != from && !patience.hasExpired();)
        QApplication::processEvents(QEventLoop::WaitForMoreEvents);
    EXPECT_EQ(placeOf(401), from);
}

TEST_F(PlotConsoleTest, TheArmTurnsATiltedItemAboutTheViewAndIsNoMove)
{
    console.run("turn 402 60 30");
    answers();
    scene.setElevation(ELEVATION_SIDE);
    scene.setFilter(FILTER_FLOWN);
    fixScale();
    const QVector3D start = where(head(402)), up = axis(head(402), 1);
    turnByArm(402, {20, 45, 70, 90});
    scene.undo();
    answers();
    // The undo finds no step, as a turn records none, so the whole 90 degrees are still there. The
    // side view looks along x, which makes them a plain rotation about x put on top of the tilt.
    EXPECT_LT((axis(head(402), 1) - item_rotation({90, 0, 0}).map(up)).length(), 0.02);
    EXPECT_THAT(where(head(402)), IsNear(start));
}

TEST_F(PlotConsoleTest, UndoAfterATurnOrAnArrowLeavesOlderDragsAlone)
{
    const auto drag = [this] {
        mouse.drag(placeOf(401), placeOf(401) + QPointF(0, 1));
        answers();
        answers();
        // Keeps 401 out of the turn or arrow move that follows, which is meant for 402 alone.
        scene.deselectAll();
        return where(head(401));
    };
    const QVector3D first = drag();
    turnByArm(402, {30});
    scene.undo();
    answers();
    EXPECT_THAT(where(head(401)), IsNear(first));

    const QVector3D second = drag();
    scene.setGismoPosition();
    scene.selectItem(head(402).id);
    mouse.press(gismoPixel(60, 0));
    mouse.moveBy({80, 0});
    mouse.release();
    answers();
    scene.undo();
    answers();
    EXPECT_THAT(where(head(401)), IsNear(second));
}

TEST_F(PlotConsoleTest, AHeadThatPointsStraightDownTurnsAsFarAsTheArm)
{
    console.run("truss New 4");
    console.run("hang New 501");
    answers();
    const float before = head(501).yaw;
    const qreal arm = symbol(head(501)).rotation();
    turnByArm(501, {30});
    answers();
    // The remainder takes care of a yaw that wraps: from 350 to 20 is -330, which folds to 30. The
    // sign is dropped for the yaw, but the arm on the screen must turn the right way.
    EXPECT_NEAR(std::fabs(std::remainder(head(501).yaw - before, 360.0f)), 30, 1);
    EXPECT_NEAR(std::remainder(symbol(head(501)).rotation() - arm, 360), 30, 1);
}

TEST_F(PlotConsoleTest, ATurnEndsWithTheShow)
{
    const StageItem &riser = *item_find_by_name("Keys riser");
    // The id is kept because the load replaces the items; the riser of the new show is looked up
    // by it afterwards.
    const uint32_t id = riser.id;
    scene.selectItem(id);
    const qreal first = symbol(riser).rotation();
    mouse.press(knob(riser, first));
    mouse.moveTo(knob(riser, first + 20));
    answers();
    console.run("load show/screen.shw"); // which has the same riser
    // Waits for the moment when the old show is given up and the new one is not yet complete, so
    // that the next move falls into the gap.
    ASSERT_TRUE(TestConsole::runUntil([] { return !vis_console_synced(); }));
    mouse.moveTo(knob(riser, first + 60));
    ASSERT_TRUE(console.follow());
    const float before = item_find(id)->yaw;
    tick();
    mouse.release();
    answers();
    answers();
    // The new riser has the same id, yet neither the move in the gap nor the release may turn it.
    EXPECT_EQ(item_find(id)->yaw, before);
}

TEST_F(PlotConsoleTest, AClickPlacesTheTypedHeadAtItsHeight)
{
    const float height = head(401).y;
    cmd_set_text("401");
    mouse.click({8, 8});
    answers();
    // The click gives x and z only, so the height must come from the head. The typed text is used
    // up by it.
    EXPECT_THAT(where(head(401)), IsNear(QVector3D(8, height, 8)));
    EXPECT_STREQ(cmd_line, "");
}

TEST_F(PlotConsoleTest, AnArrowMovesAlongTheCarrierWhileItIsHeld)
{
    console.run("turn #" + std::to_string(truss.id) + " 90");
    answers();
    const QVector3D start = where(head(401));
    scene.setGismoPosition();
    scene.setTransformMode(ITEM_FRAME_PARENT);
    scene.selectItem(head(401).id);
    scene.selectItem(truss.id); // which stays, as their frame
    mouse.press(gismoPixel(0, -60));
    // 80 pixels up are 2 m, so a step is 0.05 m. The move makes one step and the timer call below
    // a second, which gives the 0.10 shown; the 5 pixels sideways count for nothing.
    mouse.moveBy({5, -80}); // 2 m off: a fortieth of that is a step
    QMetaObject::invokeMethod(scene.gismo(), "timedFakeMouseClick");
    EXPECT_EQ(static_cast<Gismo3D *>(scene.gismo())->readoutText(), "0.10");
    mouse.release();
    // A timer call that comes after the release must add no third step.
    QMetaObject::invokeMethod(scene.gismo(), "timedFakeMouseClick");
    answers();
    EXPECT_THAT(where(head(401)), IsNear(start + QVector3D(0, 0, -0.1f)));
    EXPECT_EQ(scene.gismo()->pos(), placeOf(401));
}

TEST_F(PlotConsoleTest, ARingTurnsInStepsFromWhereItWasTaken)
{
    scene.setGismoRotation();
    scene.setGismoTickStr("15");
    scene.selectItem(truss.id);
    // A point on the ring, 105 pixels out. Screen y grows downwards, so the angle is negated to
    // count anticlockwise.
    const auto onRing = [this](qreal degrees) {
        const QPointF point = QTransform().rotate(-degrees).map(QPointF(105, 0));
        return gismoPixel(point.x(), point.y());
    };
    mouse.press(onRing(37));
    mouse.moveTo(onRing(50));
    answers();
    // From 37 to 62 are 25 degrees, and the nearest multiple of 15 is 30. The answer read in
    // between must not become a new zero for the turn.
    mouse.moveTo(onRing(62));
    EXPECT_EQ(static_cast<Gismo3D *>(scene.gismo())->readoutText(), "30.0°");
    mouse.release();
    answers();
    EXPECT_NEAR(truss.yaw, 30, 1e-3);
    EXPECT_NEAR(std::remainder(symbol(truss).rotation(), 180), -30, 1e-3);
}

TEST_F(PlotConsoleTest, AClickTakesAllCellsOfAFixtureOrOne)
{
    console.run("patch \"Generic_Pixel Batten_10 cells 42ch\" 20-1 900");
    console.run("move 900 0 0 -9");
    answers();
    tick(REFRESH_ITEMS);
    const PlotObjectSymbol &bar = symbol(head(900));
    scene.setSelectMode(SELECT_HEADS, false);
    mouse.click(placeOf(900));
    answers();
    const size_t parts = selectedHeads().size();
    EXPECT_GE(parts, 10u);
    EXPECT_TRUE(scene.findItem(bar.objectId)->elementAt(0)->isSelected());
    console.run("group 900");
    // The click must leave the same selection here as the command for the whole fixture leaves on
    // the console.
    EXPECT_EQ(show_dump("selection"), console.run("dump selection"));

    scene.setSelectMode(SELECT_ELEMENTS, false);
    scene.deselectAll();
    answers();
    mouse.click(bar.cells[3]->scenePos());
    answers();
    // Cells are counted from 0 and their heads from 901, so cell 3 is head 904.
    EXPECT_THAT(selectedHeads(), ElementsAre(904));
    EXPECT_TRUE(bar.cells[3]->element()->isSelected());
    EXPECT_FALSE(bar.cells[4]->element()->isSelected());
}

TEST_F(PlotConsoleTest, AFixturesAddressIsThatOfItsFirstCell)
{
    console.run("patch \"Generic_Pixel Batten_10 cells 42ch\" 20-1 900");
    answers();
    tick(REFRESH_ITEMS);
    // Channel 1 of universe 20 has the index 19 * 512 + 1 = 9729. The main head must lie
    // elsewhere, or the label would prove nothing about the first cell.
    ASSERT_NE(head(900).head_index, 19u * 512 + 1);
    scene.setDisplayMode(DISPLAY_ADDRESSES);
    EXPECT_EQ(symbol(head(900)).label->text(), "20-1");
    head_mark_unpatched(int(head(900).head_index));
    tick(REFRESH_ITEMS);
    EXPECT_EQ(labelOf(900), "");
}

TEST_F(PlotConsoleTest, ALockedConsoleLocksThePlotUntilItIsLetGo)
{
    const auto canSelect = [this](uint32_t number) {
        scene.clearSelection();
        mouse.click(placeOf(number));
        return !scene.selectedSymbols().empty();
    };
    // Ends with the lock on, so the click after the link is let go shows that the lock went with
    // it.
    for (const bool locked : {true, false, true}) {
        console.run(locked ? "lock 1" : "lock 0");
        answers();
        EXPECT_EQ(canSelect(401), !locked);
    }
    vis_stop_following();
    EXPECT_TRUE(canSelect(401));
}

TEST_F(PlotConsoleTest, TheConsoleHearsThatTheFocusLineStaysWhileItIsInUse)
{
    console.run("select 401");
    answers();
    scene.setSelectMode(SELECT_FOCUS_HOLD, false);
    mouse.click({-2, 3});
    answers();
    // The console switches the line off while the plot still holds it. The events are run next so
    // that the plot can object, and the second round of answers takes that to the console.
    console.run("focus 0 1 0 0 0 0 0 0");
    answers();
    QApplication::processEvents();
    answers();
    EXPECT_TRUE(vis_focus_line_data()->isActive());
    EXPECT_EQ(console.run("focus").substr(0, 2), "1 ");
}

TEST_F(PlotConsoleTest, ABandSelectsThereAndTheBeamsMeetAtTheTarget)
{
    scene.setSelectMode(SELECT_HEADS, false);
    console.run("select 601");
    answers();
    scene.deselectAll();
    mouse.drag({4.9, 8}, {0.9, 5.5}, 10);
    answers();
    EXPECT_THAT(selectedHeads(), ElementsAre(403, 513, 505, 404, 514));

    scene.setSelectMode(SELECT_FOCUS_ONCE, false);
    mouse.click({-2, 3});
    EXPECT_EQ(scene.selectMode(), SELECT_HEADS);
    answers();
    console.run("ticks 2");
    // Copies the console's levels for the first universe into the buffer that the plot reads, as
    // the beams follow from those and not from the click.
    std::istringstream levels(console.run("levels 1-1 512"));
    for (int channel = 0, level = 0; levels >> level; ++channel)
        dmx[size_t(channel)] = uint8_t(level);
    tick(REFRESH_ITEMS); // heads take their positions at once
    for (const uint32_t number : {403, 404}) {
        RenderObject &fixture = *scene.findItem(head(number).id);
        fixture.recomputeTransforms();
        // Follows the beam to the floor, the plane at height 0, where it must hit within 1 cm of
        // the clicked point, x = -2 and z = 3.
        const PlaneHit hit = fixture.elementAt(0)->intersectPlane({}, {0, 1, 0}, scene.projection().toPlot());
        EXPECT_LT(std::hypot(hit.x + 2, hit.y - 3), 0.01) << number;
    }
    scene.setSelectMode(SELECT_FOCUS_HOLD, false); // begins where the first head points
    EXPECT_LT((vis_focus_line_data()->endPoint1() - QVector3D(-2, 0, 3)).length(), 0.01);
}

} // namespace Plot
