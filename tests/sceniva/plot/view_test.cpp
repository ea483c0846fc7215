/*
 * Tests the plot's view: the steps and labels of its rulers, the coordinates its frame shows for
 * an item, what is painted beneath the items, and how zoom and scroll behave. The tests change the
 * scene or the view, let the change take effect, and then read labels, pixels or scroll bars back.
 * Zoom and scroll set early in a test carry on into its later steps.
 */
#include "tests/sceniva/plot/plot_test.h"

#include <QGesture>
#include <QScrollBar>

#include "engine/showfile/show_images.h"
#include "sceniva/plot/scene/ruler.h"

namespace Plot
{

TEST(PlotRuler, TakesStepsThatLeaveRoomForLabels)
{
    const struct {
        bool imperial;
        qreal scale, major;
        int parts;
    } cases[] = {{false, 40, 1, 2},        {false, 60, 1, 4},      {false, 25, 10, 4},
                 {true, 1200, 0.3048, 12}, {true, 100, 0.3048, 3}, {true, 20, 9.144, 6}};
    // At scale 25 a step of 1 would span 25, less than the 30 passed in, so 10 is expected. At 100
    // a foot of 0.3048 spans 30.48 and just stays.
    for (const auto &[imperial, scale, major, parts] : cases) {
        EXPECT_DOUBLE_EQ(frameSteps(imperial, scale, 30).major, major) << scale;
        EXPECT_EQ(frameSteps(imperial, scale, 30).parts, parts) << scale;
    }
    EXPECT_EQ(gridSteps(false, 12).major, 10);
    EXPECT_EQ(gridSteps(true, 0.7).parts, 12); // inches
    // Halves round away from zero here: -2.5 reads -3, where rounding to even would give -2.
    EXPECT_EQ(Scene::rulerLabel(false, -2.5f), "-3m");
    EXPECT_EQ(Scene::rulerLabel(true, 0.9144f), "3ft");
    // Major steps of 1 in two parts put a tick every 0.5, so -1.2 to 0.1 holds -1, -0.5 and 0,
    // with the middle one minor.
    const std::vector<RulerTick> ticks = ticksBetween(-1.2, 0.1, {1, 2});
    ASSERT_EQ(ticks.size(), 3u);
    EXPECT_TRUE(ticks[0].major && !ticks[1].major && ticks[2].major);
}

TEST_F(PlotTest, TheFrameReadsTheStagesOwnCoordinatesFromEverySide)
{
    const StageItem &thing = add(ITEM_FORM, ITEM_CODE_CUBE, {-4, 2, 7}, {1, 0.1f, 1});
    const struct {
        Elevation elevation;
        bool landscape;
        float rotation;
        const char *across, *down;
    } cases[] = {{ELEVATION_PLAN, false, 0, "-4m", "7m"},   {ELEVATION_PLAN, true, 0, "7m", "-4m"},
                 {ELEVATION_PLAN, false, 180, "-4m", "7m"}, {ELEVATION_FRONT, false, 0, "-4m", "2m"},
                 {ELEVATION_FRONT, true, 0, "2m", "-4m"},   {ELEVATION_SIDE, false, 0, "7m", "2m"},
                 {ELEVATION_SIDE, true, 0, "2m", "7m"},     {ELEVATION_SIDE, false, 90, "2m", "7m"}};
    // The item has a different number on each axis, so a label shows which axis was read.
    // Landscape swaps across and down, a rotation of 90 does too, while 180 turns the item's place
    // without changing its labels.
    for (const auto &[elevation, landscape, rotation, across, down] : cases) {
        scene.setLandscape(landscape);
        scene.setElevation(elevation);
        scene.setPlotRotation(rotation);
        tick(REFRESH_ITEMS);
        const QPointF place = symbol(thing).pos();
        EXPECT_EQ(scene.frameLabel(Qt::Horizontal, place.x()), across) << elevation << landscape << rotation;
        EXPECT_EQ(scene.frameLabel(Qt::Vertical, place.y()), down) << elevation << landscape << rotation;
    }
}

TEST_F(PlotTest, LaysTheImageAndTheGridUnderStraightViewsOnly)
{
    const QTemporaryDir folder;
    QImage picture(200, 100, QImage::Format_RGB32);
    picture.fill(Qt::yellow);
    ASSERT_TRUE(picture.save(folder.filePath("venue.png")));
    ShowImage &image = *show_image_get(show_images(), 0, 3);
    show_image_set_path(image, folder.filePath("venue.png"));
    show_image_set_place(image, -4.5f, 6.5f); // 2 by 1 metres
    scene.setReferenceImageID(0, 3);
    const auto colourAt = [this](qreal x, qreal y) {
        fixScale();
        return view.viewport()->grab().toImage().pixelColor(view.mapFromScene(x, y));
    };
    const QColor black(Qt::black), yellow(Qt::yellow), gridLine(50, 30, 50);
    // The image is centred on its place, so it spans -5.5 to -3.5 across and 6 to 7 down: -5.4
    // lies inside, -5.6 just outside.
    EXPECT_EQ(colourAt(-5.4, 6.9), yellow);
    EXPECT_EQ(colourAt(-5.6, 6.9), black);
    EXPECT_EQ(colourAt(7, 2.5), black);
    scene.setOptions(ShowDimensionsGrid);
    EXPECT_EQ(colourAt(7, 2.5), gridLine);
    scene.setPlotRotation(90); // the image turns with the stage
    // A turn of 90 takes (x, y) to (y, -x), so the point (-5.4, 6.9) from above is now at (6.9,
    // 5.4).
    EXPECT_EQ(colourAt(6.9, 5.4), yellow);

    scene.setElevation(ELEVATION_FRONT);
    EXPECT_EQ(colourAt(7, -2.5), gridLine);
    EXPECT_EQ(colourAt(7, 2.5), black); // under the floor
    scene.setPlotAzimuth(30);
    EXPECT_EQ(colourAt(7.5, -2), black);
}

TEST_F(PlotTest, ScrollsAtTheEdgeAndFollowsTwoFingers)
{
    view.setSceneRect({});
    view.readBaseScaleFactor();
    view.setScaleFactor(4);
    QApplication::processEvents();
    const QScrollBar &bar = *view.horizontalScrollBar();
    const int start = bar.value();
    mouse.press(view.mapToScene(400, 400));
    mouse.moveBy({-395, 0});
    while (bar.value() == start)
        QApplication::processEvents(QEventLoop::WaitForMoreEvents);
    const int scrolled = bar.value();
    EXPECT_LE(scrolled, start - 5);

    QPanGesture pan;
    pan.setOffset({-30, 0});
    QGestureEvent panning({&pan});
    QApplication::sendEvent(view.viewport(), &panning);
    EXPECT_EQ(bar.value(), scrolled + 30);
    EXPECT_FALSE(scene.isRubberBanding());
    QPinchGesture pinch;
    pinch.setScaleFactor(0.25);
    QGestureEvent pinching({&pinch});
    QApplication::sendEvent(view.viewport(), &pinching);
    // The plain product of 4 and 0.25 would be 1; this single pinch event is expected to take off
    // just a quarter.
    EXPECT_FLOAT_EQ(view.scaleFactor(), 3);
}

TEST_F(PlotTest, KeepsZoomAndScrollOverARebuild)
{
    view.setSceneRect({});
    view.readBaseScaleFactor();
    const auto visible = [this] { return view.mapToScene(view.viewport()->rect()).boundingRect(); };
    EXPECT_TRUE(visible().contains(scene.sceneRect()));
    view.setScaleFactor(0.1f);
    EXPECT_EQ(view.scaleFactor(), 0.2f);
    view.setScaleFactor(1.5f);
    view.bumpScaleFactor(true);
    EXPECT_EQ(view.scaleFactor(), 2);

    sel_add_head_number(101);
    vis_poll_rooms();
    view.fitToSelected();
    QApplication::processEvents();
    // Moves the view off the exact fit, so that a rebuild which merely fitted the selection again
    // would be noticed.
    view.horizontalScrollBar()->triggerAction(QScrollBar::SliderSingleStepSub);
    const QRectF zoomed = visible();
    EXPECT_TRUE(zoomed.contains(placeOf(101)) && !zoomed.contains(placeOf(102)));
    engine_refresh_flags |= REFRESH_ITEMS;
    vis_poll_rooms();
    EXPECT_THAT(visible(), Covers(zoomed));
    engine_refresh_flags |= REFRESH_SHOW;
    // Unlike the refresh of the items, that of the show sets the zoom back to 1.
    vis_poll_rooms();
    EXPECT_EQ(view.scaleFactor(), 1);
}

} // namespace Plot
