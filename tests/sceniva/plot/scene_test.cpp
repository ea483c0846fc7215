/*
 * Checks the drawn plot against the show: the tests add or change stage items, pass the matching
 * refresh to tick(), and compare the scene's symbols with places and sizes worked out by hand. In
 * plan the scene's x and y are the item's x and z; from the front they are x and minus the height,
 * from the side z and minus the height. Scenes made for print share the room with the fixture's
 * own scene. Labels, filters and single outlines are checked too, as are numbers that no sensible
 * show would hold.
 */
#include "tests/sceniva/plot/plot_test.h"

#include <QtMath>

#include "engine/show/palettes/groups.h"
#include "engine/showfile/show_reset.h"
#include "sceniva/plot/helpers/calibration_rectangle.h"
#include "sceniva/plot/helpers/tracker_zone.h"
#include "sceniva/plot/symbols/outline_parts.h"
#include "sceniva/scene/fixture/fixture_render_object.h"

namespace Plot
{

TEST_F(PlotTest, ShowsEachItemWhereItIsFromEachSide)
{
    StageItem &drape = add(ITEM_DRAPE, 0, {1, 0, -4}, {6, 5, 0.2f});
    StageItem &box = add(ITEM_FORM, ITEM_CODE_CUBE, {2, 1, 3}, {2, 1, 4});
    box.yaw = 90;
    StageItem &arc = add(ITEM_TRUSS, ITEM_CODE_CURVED_TRUSS, {0, 5, 1}, {0.4f, 0.3f, 8});
    arc.param_1 = 180;
    arc.yaw = 90; // its top now points to -x
    StageItem &pipe = add(ITEM_PIPE, ITEM_CODE_PIPE, {1, 4, 2}, {0, 0, 3});
    add(ITEM_CAMERA, 0, {0, 2, 30}, {});
    tick(REFRESH_ITEMS);
    EXPECT_TRUE(scene.sceneRect().contains(0, 30)); // before the camera's model is there
    // Rectangles are x, y, width and height. The box is turned by 90 degrees, so 2 by 4 becomes 4
    // by 2 about 2, 3. The half circle has its centre at 0, 1 and a radius of 4, so in plan it
    // spans -4 to 0 and -3 to 5. The pipe is not centred but starts at its x, and gets a thickness
    // of 0.05 in place of the 0 given. The drape's folds reach 0.04 beyond its depth, in plan
    // alone.
    const struct {
        const StageItem &item;
        QRectF plan, front, side;
    } cases[] = {
        {truss, {-6, -0.15, 12, 0.3}, {-6, -6.3, 12, 0.3}, {-0.15, -6.3, 0.3, 0.3}},
        {box, {0, 2, 4, 2}, {0, -2, 4, 1}, {2, -2, 2, 1}},
        {drape, {-2, -4.14, 6, 0.28}, {-2, -5, 6, 5}, {-4.1, -5, 0.2, 5}},
        {arc, {-4, -3, 4, 8}, {-4, -5.3, 4, 0.3}, {-3, -5.3, 8, 0.3}},
        {pipe, {1, 1.975, 3, 0.05}, {1, -4, 3, 0.05}, {1.975, -4, 0.05, 0.05}},
    };
    for (const Elevation side : {ELEVATION_PLAN, ELEVATION_FRONT, ELEVATION_SIDE}) {
        scene.setElevation(side);
        for (const auto &[item, plan, front, beside] : cases)
            EXPECT_THAT(symbol(item).sceneBoundingRect(), Covers(side == ELEVATION_PLAN    ? plan
                                                                 : side == ELEVATION_FRONT ? front
                                                                                           : beside))
                << "item " << item.id << " from " << int(side);
    }
}

TEST_F(PlotTest, HasRoomForModelsThatComeLateAndKeepsItWhileTheyComeAgain)
{
    const StageItem &camera = add(ITEM_CAMERA, 0, {0, 2, 30}, {});
    tick(REFRESH_ITEMS);
    const auto isFitted = [&] {
        // With a margin on each side the whole is 1.1 times the height of its contents, so one
        // margin is 0.05 / 1.1 = 1/22 of it. Until the model has come, the camera's own rectangle
        // is empty and counts as not fitted.
        const QRectF all = scene.sceneRect(), own = symbol(camera).sceneBoundingRect();
        return !own.isEmpty() &&
               all.bottom() - own.bottom() > all.height() / 22 - 0.001; // 5 % of what it holds
    };
    while (!isFitted())
        QApplication::processEvents(QEventLoop::WaitForMoreEvents);
    const QRectF before = scene.sceneRect();
    tick(REFRESH_ITEMS); // somebody patches a lamp
    EXPECT_EQ(scene.sceneRect(), before);
}

TEST_F(PlotTest, AClickTakesWhatLiesOnSomethingLarger)
{
    // The riser is added before the deck and the step after it. Both have to win over the deck, so
    // the order of adding must not decide.
    const StageItem &riser = add(ITEM_FORM, ITEM_CODE_CUBE, {3, 1, -3}, {2, 0.4f, 2}),
                    &deck = add(ITEM_FORM, ITEM_CODE_CUBE, {0, 0, 0}, {14, 1, 10}),
                    &step = add(ITEM_FORM, ITEM_CODE_CUBE, {-3, 1, -3}, {2, 0.4f, 2});
    item_set_transform(&truss, 0, 6, 2, 0, 0, 0);
    scene.setSelectMode(SELECT_ITEMS, false);
    tick(REFRESH_ITEMS);
    const std::pair<QPointF, const StageItem *> cases[] = {
        {{0, 2}, &truss}, {{3, -3}, &riser}, {{-3, -3}, &step}, {{0, -3}, &deck}};
    for (const auto &[place, item] : cases) {
        mouse.click(place);
        EXPECT_THAT(scene.selectedSymbols(), ElementsAre(&symbol(*item))) << place.x();
    }
}

TEST_F(PlotTest, PutsCellsWhereTheirLightComesFrom)
{
    auto &panel = static_cast<FixtureRenderObject &>(*scene.findItem(head(301).id));
    // Depths of 0, 0.02, 0.04 and so on make each cell shift by its own amount when the panel
    // turns; with all of them in one plane a wrong rotation could pass.
    for (size_t i = 0; i < panel.lenses.size(); ++i)
        panel.lenses[i].cellPositions[0].setZ(0.02f * float(i));
    scene.recreateObject(panel.id);
    for (const QVector3D &angles : {QVector3D(0, 0, 0), {0, 30, 0}, {180, 0, 0}, {0, 70, 180}}) {
        item_set_transform(&head(301), 0, 0, 4, angles.x(), angles.y(), angles.z());
        tick(REFRESH_MOVED);
        ASSERT_EQ(symbol(head(301)).cells.size(), 8u);
        for (const PlotElementSymbol *cell : symbol(head(301)).cells) {
            const FixtureElement &lens = panel.lenses[cell->elementId - 1];
            const QVector3D own = panel.firstElementOffset + lens.cellPositions[0];
            const QVector3D place = panel.origin + panel.rotation.map(own);
            EXPECT_THAT(cell->scenePos(), IsAt(place.x(), place.z())) << angles.y();
        }
    }
}

TEST_F(PlotTest, LooksSquareAtATiltedTruss)
{
    item_rotate_group(&truss, true, 25, 40, -15);
    item_move_group(&truss, true, 3, 0, 1);
    tick(REFRESH_MOVED);
    // Chosen first so that the return from the attach filter can be told from a mere fall back to
    // the plan.
    scene.setElevation(ELEVATION_FRONT);
    scene.setFilter(FILTER_ATTACH_OBJECT);
    EXPECT_EQ(scene.elevation(), ELEVATION_CUSTOM);
    EXPECT_EQ(scene.title(), "Attach Object: " + QString(truss.name));
    EXPECT_TRUE(scene.attachObjectHasItems);
    EXPECT_FALSE(scene.symbolOf(head(301).id));
    EXPECT_THAT(symbol(truss).sceneBoundingRect().translated(-symbol(truss).pos()),
                Covers(QRectF(-6, -0.15, 12, 0.3)));
    EXPECT_THAT(placeOf(101) - symbol(truss).pos(), IsAt(5, 0));

    scene.setAttachObject(head(301).id);
    EXPECT_FALSE(scene.attachObjectHasItems);
    scene.setFilter(FILTER_ALL);
    EXPECT_EQ(scene.elevation(), ELEVATION_FRONT);
    // This elevation belongs to the attach filter; asked for without it, the scene takes the plan.
    scene.setElevation(ELEVATION_CUSTOM);
    EXPECT_EQ(scene.elevation(), ELEVATION_PLAN);
}

TEST_F(PlotTest, FiltersByHeightGroupAndSelection)
{
    const auto shown = [this] {
        std::vector<uint32_t> numbers;
        for (const uint32_t number : {101, 104, 301})
            if (const auto *one = scene.symbolOf(head(number).id); one && one->isVisible())
                numbers.push_back(number);
        return numbers;
    };
    scene.setFilter(FILTER_FLOWN);
    EXPECT_THAT(shown(), ElementsAre(101, 104));
    EXPECT_EQ(scene.symbolPositions().size(), 6u); // each once, though its truss lists it too
    scene.setFilter(FILTER_FLOOR);
    EXPECT_THAT(shown(), ElementsAre(301));
    strcpy(group_table[1]->name, "B\xfchne"); // Latin-1, of an older show
    tick(REFRESH_ITEMS);
    scene.setFilter(FILTER_GROUP);
    EXPECT_THAT(shown(), ElementsAre(101));
    EXPECT_EQ(scene.title(), "Group: 1-Bühne Plan");
    scene.setFilter(FILTER_SELECTED);
    EXPECT_THAT(shown(), ElementsAre());
    sel_add_head_number(104);
    tick();
    EXPECT_THAT(shown(), ElementsAre(104));
    EXPECT_TRUE(scene.sceneRectSelected().contains(placeOf(104)));
    EXPECT_LT(scene.sceneRectSelected().width(), 1);
}

TEST_F(PlotTest, LabelsFollowTheModeTheSelectionAndTheLevels)
{
    // 103 goes first, so 102 is the second of the selection and shows a 2 in the modes that give
    // the order.
    sel_add_head_number(103);
    sel_add_head_number(102);
    tick();
    for (const auto &[mode, selected, other] : {std::tuple{DISPLAY_ADDRESSES, "1-132", "1-101"},
                                                {DISPLAY_NUMBERS_AND_ORDER, "2", "101"},
                                                {DISPLAY_ORDER, "2", ""},
                                                {DISPLAY_HEAD_NUMBERS, "102", "101"},
                                                {DISPLAY_INTENSITY, "0", "0"}}) {
        scene.setDisplayMode(mode);
        EXPECT_EQ(labelOf(102).toStdString(), selected);
        EXPECT_EQ(labelOf(101).toStdString(), other);
    }
    EXPECT_EQ(symbol(head(102)).body->pen().color(), QColor(Qt::red));
    std::fill(dmx.begin(), dmx.end(), 255);
    sel_clear_all();
    tick();
    EXPECT_EQ(labelOf(101), "FL");
    EXPECT_EQ(symbol(head(301)).cells[3]->label->text(), "FL");
    EXPECT_EQ(symbol(head(102)).body->pen().color(), QColor(170, 170, 170));
}

TEST_F(PlotTest, ShowsOneLabelOfHeadsBehindOneAnother)
{
    scene.setElevation(ELEVATION_SIDE);
    const auto readable = [this] {
        tick();
        QStringList texts;
        for (uint32_t number = 101; number <= 106; ++number)
            texts += labelOf(number);
        return texts.join("").toStdString();
    };
    // From the side the six spots fall on one place and share one readable label: that of the
    // lowest number, or that of a selected head. Clicks follow the same rule, so once 105 has been
    // taken out the next click there takes 101.
    EXPECT_EQ(readable(), "101");
    sel_add_head_number(105);
    EXPECT_EQ(readable(), "105");
    mouse.click(placeOf(105)); // which takes it out again
    EXPECT_THAT(selectedHeads(), ElementsAre());
    mouse.click(placeOf(105));
    EXPECT_THAT(selectedHeads(), ElementsAre(101));
    sel_clear_all();
    sel_add_head_number(103);
    engine_refresh_flags = 0;
    vis_poll_rooms(); // without the new layout of all labels that tick() brings
    QCoreApplication::processEvents();
    EXPECT_EQ(labelOf(103), "103");
    sel_clear_all();
    sel_add_head_number(105);
    tick();
    view.setTransform(QTransform::fromScale(3, 3)); // the symbols are too small for any
    scene.centreTextLabels();
    EXPECT_EQ(labelOf(105), "");
}

TEST_F(PlotTest, PreparesThePagesOfThePaperwork)
{
    StageItem &arc = add(ITEM_TRUSS, ITEM_CODE_CURVED_TRUSS, {0, 5, 1}, {0.4f, 0.3f, 8});
    arc.param_1 = 90;
    tick(REFRESH_ITEMS);
    Scene page(vis_room(0));
    page.printMode = true;
    page.setView(VIEW_FLOWN_RIGGING_PLAN);
    EXPECT_EQ(page.title(), "Flown Rigging Plan Elevation");
    EXPECT_TRUE(page.symbolOf(truss.id)->label->text().endsWith(" Trim : 6m"));
    EXPECT_GT(page.symbolOf(truss.id)->body->pen().widthF(), 0);
    // The ring has an outer radius of 4 and is 0.4 wide, so its middle line runs at 3.8. From the
    // centre at z = 1 that gives 1 - 3.8 = -2.8.
    EXPECT_THAT(page.symbolOf(arc.id)->label->scenePos(), IsAt(0, -2.8)); // not in the middle of its circle

    // The plot is turned to use the long side of 297. What was x then runs up the page, so 101 at
    // x = 5 stands at 0, -5.
    const QRectF fitted = page.pageRectFor({10, 10, 210, 297}); // the truss runs down an upright page
    EXPECT_TRUE(page.projection().landscape());
    EXPECT_NEAR(fitted.height(), 297, 1e-6);
    EXPECT_NEAR(fitted.height(), page.heightForWidth(fitted.width()), 1e-6);
    EXPECT_THAT(page.symbolOf(head(101).id)->pos(), IsAt(0, -5));
    page.setAttachObjectToFirst();
    page.setView(VIEW_POSITION);
    EXPECT_FALSE(page.projection().landscape());
    EXPECT_FALSE(page.symbolOf(truss.id)->label);
    page.setAttachObject(arc.id);
    // A quarter of the ring is shallow: from the outer radius of 4 down to the inner ends at 3.6
    // times cos 45° = 2.55, about 1.45 in all. The bounds of the whole circle would be 8 high.
    EXPECT_LT(page.sceneRect().height(), 2.5);
}

TEST_F(PlotTest, NoPrintedNumberStandsOnItsHead)
{
    Scene page(vis_room(0));
    page.printMode = true;
    page.setView(VIEW_FLOWN_PLAN);
    for (const bool turned : {false, true}) { // whose page is turned to the left for reading
        page.setLandscape(turned);
        for (const float yaw : {-170, -130, -90, -45, 0, 30, 90, 100, 135, 180}) {
            item_set_transform(&head(101), 5, 6, 0, 0, yaw, 0);
            tick(REFRESH_MOVED);
            const PlotObjectSymbol &symbol = *page.symbolOf(head(101).id);
            const qreal angle = qDegreesToRadians(symbol.rotation() + symbol.label->rotation());
            // A cosine of -0.03 is about 92 degrees, so text may run straight up or down but
            // hardly further. On the turned page the sine narrows this to about -92 to 2 degrees,
            // which reads rightly from the turned side.
            EXPECT_GT(std::cos(angle), -0.03) << yaw;
            if (turned) {
                EXPECT_LT(std::sin(angle), 0.03) << yaw;
            }
        }
    }
}

TEST_F(PlotTest, DrawsZonesAndTheCalibrationRectangle)
{
    StageItem &zone = add(ITEM_TRACKER_ZONE, ITEM_CODE_ZONE_CYLINDER, {1, 2, 3}, {2, 3, 2});
    add(ITEM_CAL_MARKERS, 0, {0, 0, 1}, {4, 0, 2});
    tick(REFRESH_ITEMS);
    const auto find = [this](int type) {
        const QList<QGraphicsItem *> all = scene.items();
        return *std::ranges::find(all, type, &QGraphicsItem::type);
    };
    const auto zoneRect = [&] { return static_cast<TrackerZone *>(find(TYPE_TRACKER_ZONE))->extent(); };
    EXPECT_THAT(zoneRect(), Covers(QRectF(0, 2, 2, 2)));
    EXPECT_THAT(find(TYPE_CALIBRATION_RECTANGLE)->sceneBoundingRect(), Covers(QRectF(-2, 0, 4, 2)));
    scene.setElevation(ELEVATION_FRONT);
    zone.x = 4;
    tick(REFRESH_MOVED);
    // A zone's y is its middle and not its foot as with a box: 3 high about 2 reaches from 0.5 to
    // 3.5.
    EXPECT_THAT(zoneRect(), Covers(QRectF(3, -3.5, 2, 3)));
}

TEST_F(PlotTest, OutlastsWildNumbersAndAnEmptyRoom)
{
    scene.setOptions(ShowDimensionsGrid);
    StageItem &endless = add(ITEM_TRUSS, ITEM_CODE_STRAIGHT_TRUSS, {}, {1e-9f, 1e-9f, 9e5f});
    add(ITEM_DRAPE, 0, {}, {9e5f, 1, 1});
    add(ITEM_TRUSS, ITEM_CODE_CURVED_TRUSS, {}, {1e-9f, 1, 9e5f});
    add(ITEM_FORM, ITEM_CODE_CUBE, {}, {3e38f, NAN, INFINITY});
    add(ITEM_TRACKER_ZONE, ITEM_CODE_ZONE_CUBE, {}, {1, 1, 1}).y = NAN;
    add(ITEM_CAL_MARKERS, 0, {}, {NAN, 1, 1});
    add(ITEM_FORM, ITEM_CODE_CUBE, {}, {1, 1, 1}).id = 0xFFFFFFF0;
    head(102).x = NAN;
    tick(REFRESH_ITEMS);
    // Braces spaced by the tiny section would number about 9e5 / 1e-9 = 9e14, so the outline has
    // to limit how many it draws.
    EXPECT_LT(symbol(endless).body->path().elementCount(), 2000);
    EXPECT_FALSE(scene.symbolOf(head(102).id));

    scene.setSelectMode(SELECT_ITEMS, false);
    scene.selectItem(truss.id);
    truss.yaw = NAN; // while it is selected and carries others
    // With a finite x the symbol that was left out has to come back on a mere move, without a
    // refresh of the items.
    head(102).x = 3;
    tick(REFRESH_MOVED);
    EXPECT_THAT(placeOf(102), IsAt(3, 0));
    mouse.drag(placeOf(102), {0, 3});
    for (const bool empty : {false, true}) {
        if (empty) {
            show_new(0);
            tick(REFRESH_SHOW);
        }
        view.setSceneRect({});
        for (const uint16_t both : {0x100, 0x304, 0x205, 0x000}) {
            scene.setFilterAndElevation(both);
            // Grabbing the view paints it at once, so the drawing code meets these numbers as
            // well.
            view.grab();
            mouse.drag({-1, -1}, {1, 1});
            view.fitToSelected();
        }
        EXPECT_EQ(scene.noSymbols, empty);
    }
    Scene withoutRoom(nullptr);
    withoutRoom.setView(VIEW_POSITION);
    withoutRoom.roomHasBeenCreated();
}

TEST(PlotOutline, MarksTheEdgeThatThePersonalityNames)
{
    // The frame reaches from -4 to 4 and from -2 to 2. A bar lies astride its edge, a quarter of
    // it long: 8 / 4 = 2 on the lower edge, 4 / 4 = 1 on the left. Its thickness is a twentieth of
    // the frame's other side, so 4 / 20 = 0.2 below, from 1.9 to 2.1, and 8 / 20 = 0.4 at the
    // left. The last code draws nothing.
    const std::pair<uint32_t, QRectF> cases[] = {
        {0x000, {-1, 1.9, 2, 0.2}},
        {0x203, {0, -2.1, 2, 0.2}},
        {0x102, {-4.2, -1, 0.4, 1}},
        {0x004, {3.8, -0.5, 0.4, 1}},
        {0x013, {}},
    };
    for (const auto &[code, expected] : cases) {
        QPainterPath path;
        addEdgeBar(path, {-4, -2, 8, 4}, code);
        EXPECT_THAT(path.boundingRect(), Covers(expected)) << code;
    }
    QPainterPath arch;
    addArch(arch, {-1, -1, 2, 3});
    EXPECT_THAT(arch.boundingRect(), Covers(QRectF(-1, -1, 2, 3)));
}

} // namespace Plot
