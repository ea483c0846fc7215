/*
 * Checks where stage items end up when they are moved, turned, hung on trusses, laid out in rows
 * or grids, and whether a point lies in a zone. An item keeps its place and its angles in the
 * room, also when parent_id ties it to another; item_position_in_parent() and
 * item_angles_in_parent() work out the numbers relative to that parent. Different angles can name
 * the same turn, so turns are mostly compared by what they do to the axes. Random placements use a
 * generator with a fixed seed, which lets a failure noted by its number be found again.
 */
#include "tests/engine/show/items/stage.h"

#include "engine/foundation/vocabulary/fixture.h"
#include "engine/show/items/placement.h"
#include "engine/show/palettes/grids.h"

#include <cmath>
#include <gmock/gmock.h>
#include <random>

constexpr float close_enough = 0.001f; // metres; degrees are measured where they move something a metre away

// Compares the distance between the points, so the errors of all three numbers count together. A
// place with NaN in it fails as well, because NaN is not less than anything.
static void expect_near(const QVector3D &a, const QVector3D &b, const std::string &note = "")
{
    EXPECT_LT((a - b).length(), close_enough) << note << ": " << a.x() << ", " << a.y() << ", " << a.z()
                                              << " is not " << b.x() << ", " << b.y() << ", " << b.z();
}

static QVector3D position(const StageItem *item)
{
    return {item->x, item->y, item->z};
}

static QMatrix4x4 rotation(const StageItem *item)
{
    return item_rotation({item->pitch, item->yaw, item->roll});
}

// Whatever angles name it, the item is turned like this.
static void expect_turned(const StageItem *item, const QMatrix4x4 &expected, const std::string &note = "")
{
    for (const QVector3D &axis : {QVector3D(1, 0, 0), QVector3D(0, 1, 0), QVector3D(0, 0, 1)})
        expect_near(rotation(item) * axis, expected * axis, note);
}

class Placement : public Stage
{
protected:
    StageItem *truss(float length = 12, uint32_t code = ITEM_CODE_STRAIGHT_TRUSS)
    {
        StageItem *item = object(ITEM_TRUSS, code);
        // Puts it at the origin without a turn, so the expected places below can be read as
        // offsets from the truss. Half of its width and height, 0.25, returns in many of them.
        item_set_transform(item, 0, 0, 0, 0, 0, 0);
        item->length = length;
        item->width = 0.5f;
        item->height = 0.5f;
        return item;
    }

    StageItem *head(Personality *type)
    {
        // The first head is at channel 1 and has number 1, the next 2, and so on. Tests rely on
        // this when they look into `table` or patch further channels by hand.
        const uint32_t index = ++heads;
        patch(index, index, type);
        return item_find(item_add_for_head(index));
    }

    // Angles that often stand straight up or down, where yaw and roll are one.
    void place_anywhere(StageItem *item)
    {
        std::uniform_real_distribution<float> metres(-10, 10), degrees(-180, 180);
        std::uniform_int_distribution<int> quarters(-2, 2);
        // Drawn once for all three angles, so about half of the items have only multiples of 90
        // from -180 to 180.
        const bool straight = random() % 2;
        auto angle = [&] { return straight ? 90.0f * float(quarters(random)) : degrees(random); };
        item_set_transform(item, metres(random), metres(random), metres(random), angle(), angle(), angle());
    }

    std::mt19937 random{20};
    uint32_t heads = 0;
};

TEST_F(Placement, AnglesAreReduced)
{
    StageItem *item = truss();
    // Angles are brought to -180 or more and below 180: 270 becomes -90, -190 becomes 170, and 540
    // becomes -180, not 180.
    item_set_transform(item, 1, 2, 3, 270, -190, 540);
    EXPECT_EQ(item->pitch, -90);
    EXPECT_EQ(item->yaw, 170);
    EXPECT_EQ(item->roll, -180);
}

TEST_F(Placement, AnglesComeBackFromEveryRotation)
{
    StageItem *item = truss();
    for (int i = 0; i < 2000; ++i) {
        place_anywhere(item);
        const QMatrix4x4 before = rotation(item);
        // The angles may differ from those that were set, as pitch is kept within 90 either way.
        // Only the matrices made from both have to agree.
        const ItemAngles angles = item_angles_of(before);
        EXPECT_LE(std::fabs(angles.x()), 90);
        for (int axis = 0; axis < 3; ++axis)
            expect_near(item_rotation(angles).column(axis).toVector3D(), before.column(axis).toVector3D());
    }
}

TEST_F(Placement, WhatHangsOnATrussTurnsAndMovesWithIt)
{
    StageItem *main = truss();
    StageItem *second = truss();
    StageItem *lamp = head(&spot);
    second->parent_id = int32_t(main->id);
    lamp->parent_id = int32_t(second->id);
    // These are places in the room, not offsets from the parent: the lamp is 3 from the main truss
    // and 2 from the second.
    item_set_transform(second, 1, 0, 0, 0, 0, 0);
    item_set_transform(lamp, 3, 0, 0, 0, 0, 0);

    // A yaw of 90 takes +x to -z, so 1 becomes -1 and 3 becomes -3 on the z axis. The lamp follows
    // although it hangs on the main truss only through the second.
    item_rotate_group(main, 1, 0, 90, 0);
    EXPECT_NEAR(main->yaw, 90, close_enough);
    expect_near(position(second), {0, 0, -1});
    expect_near(position(lamp), {0, 0, -3});
    item_move_group(main, 1, 0, 5, 0);
    expect_near(position(lamp), {0, 5, -3});
    // With 0 in place of 1 the numbers are the new place, not a distance. The main truss is
    // already at y 5, so nothing moves.
    item_move_group(main, 0, 0, 5, 0);
    expect_near(position(lamp), {0, 5, -3});
}

// Into the parent's frame and back by moves and turns in it, many times over.
TEST_F(Placement, FramesLeadThereAndBackWithoutDrift)
{
    for (uint32_t code : {ITEM_CODE_STRAIGHT_TRUSS, ITEM_CODE_CURVED_TRUSS}) {
        StageItem *parent = truss(8, code);
        StageItem *item = head(&spot);
        item->parent_id = int32_t(parent->id);
        for (int i = 0; i < 200; ++i) {
            place_anywhere(parent);
            place_anywhere(item);
            const std::string note = "placement " + std::to_string(i);
            const QVector3D place = position(item);
            const QMatrix4x4 turn = rotation(item);
            const QVector3D in_parent = item_position_in_parent(item);

            // Twenty rounds of three frames with nine calls each make 540 steps that cancel out.
            // An error too small to see in one step would add up here.
            for (int round = 0; round < 20; ++round) {
                for (int frame : {ITEM_FRAME_WORLD, ITEM_FRAME_ITEM, ITEM_FRAME_PARENT}) {
                    // The three moves sum to zero on every axis: 10 - 10, 0.5 - 0.5 and 0.25 -
                    // 0.25.
                    item_move_in_frame(item, frame, 1, 10, 0.5f, 0.25f);
                    item_move_in_frame(item, frame, 1, 0, -0.5f, -0.25f);
                    item_move_in_frame(item, frame, 1, -10, 0, 0);
                    for (int axis = 0; axis < 3; ++axis) {
                        // One axis at a time, since turns about several axes depend on their order
                        // and wouldn't be undone by the same angles negated.
                        const float angle[3] = {axis == 0 ? 25.0f : 0, axis == 1 ? 25.0f : 0,
                                                axis == 2 ? 25.0f : 0};
                        item_rotate_in_frame(item, frame, 1, 0, angle[0], angle[1], angle[2]);
                        item_rotate_in_frame(item, frame, 1, 0, -angle[0], -angle[1], -angle[2]);
                    }
                }
            }
            expect_near(position(item), place, note);
            expect_turned(item, turn, note);

            // From anywhere else the same numbers in the parent's frame lead to the same place.
            item_move_group(item, 0, 0.5f, 0.25f, -0.5f);
            // A difference, not the place itself: where the item was in the parent's frame less
            // where it is now.
            const QVector3D back = in_parent - item_position_in_parent(item);
            item_move_in_frame(item, ITEM_FRAME_PARENT, 0, back.x(), back.y(), back.z());
            expect_near(position(item), place, note);
        }
    }
}

TEST_F(Placement, PlacesInAParentThatIsMissingAreNoNumbers)
{
    // Hangs on nothing, so it has no parent's frame. Callers have to ask isnan(), because NaN is
    // not even equal to itself. A move in that frame is refused with 0.
    StageItem *item = truss();
    EXPECT_TRUE(std::isnan(item_position_in_parent(item).x()));
    EXPECT_TRUE(std::isnan(item_angles_in_parent(item).x()));
    EXPECT_EQ(item_move_in_frame(item, ITEM_FRAME_PARENT, 0, 1, 1, 1), 0);
    EXPECT_EQ(item_rotate_in_frame(item, 4, 0, 0, 1, 1, 1), 0);
}

TEST_F(Placement, LimitsAndUprightTurns)
{
    StageItem *item = truss();
    item_set_transform(item, 0, 0, 0, 80, 0, 0);
    // 80 + 30 would pass the vertical, so the pitch stops at 90.
    item_rotate_in_frame(item, ITEM_FRAME_ORIGINAL, 0, 1, 30, 0, 0);
    EXPECT_NEAR(item->pitch, 90, close_enough);

    item_set_transform(item, 0, 0, 0, 0, 30, 20);
    // Column 2 is the item's own z axis as it stands in the room. An upright turn about it comes
    // to nothing, so the roll stays 20. The turn about the room's y axis adds 40 to the yaw of 30
    // and sets the roll to 0.
    item_rotate_about_axis(item->id, rotation(item).column(2).toVector3D(), 0, 1, 40);
    EXPECT_NEAR(item->roll, 20, close_enough);
    item_rotate_about_axis(item->id, {0, 1, 0}, 0, 1, 40);
    EXPECT_NEAR(item->yaw, 70, close_enough);
    EXPECT_NEAR(item->roll, 0, close_enough);
}

// ---- Hanging ----

TEST_F(Placement, HeadsShareAStraightTruss)
{
    StageItem *bar = truss();
    bar->y = 6;
    StageItem *lamp = head(&spot);
    // Four slots share 12 m, 3 m each, and a head hangs in the middle of its slot: -6 + 1.5 =
    // -4.5, then 3 m further each time.
    const float along[] = {-4.5f, -1.5f, 1.5f, 4.5f};
    for (int slot = 0; slot < 4; ++slot) {
        EXPECT_EQ(item_hang_on(lamp, bar->id, slot, 4, 1), 1);
        expect_near(position(lamp), {along[slot], 6, -0.25f});
    }

    // This mount puts the lamp on the upper edge of the side, half a metre above the place of the
    // mount before, and pitches it by -90. The hang type is kept in the record of the head's
    // channel, here 1.
    item_hang_on(lamp, bar->id, 0, 4, 0x104);
    expect_near(position(lamp), {-4.5f, 6.5f, 0.25f});
    expect_turned(lamp, item_rotation({-90, 0, 0}));
    EXPECT_EQ(table[1].layout_long, 0x104u);
    item_hang_on(lamp, bar->id, 0, 4, 5);
    expect_near(position(lamp), {-4.5f, 6.5f, 0.5f}); // a boom reaches beyond the truss

    // A head without pan hangs lower, in the direction that its mount calls down.
    StageItem *fixed = head(&dimmer);
    // The drop is 0.3 m both times. With mount 0 it goes down in y, 6 - 0.3 = 5.7; with 0x104 it
    // goes along z, from the 0.25 of the lamp above to 0.55.
    item_hang_on(fixed, bar->id, 3, 4, 0);
    expect_near(position(fixed), {4.5f, 5.7f, 0});
    item_hang_on(fixed, bar->id, 3, 4, 0x104);
    expect_near(position(fixed), {4.5f, 6.5f, 0.55f});

    // Refused: an item on itself, a truss divided into no slots, and a parent that doesn't exist.
    EXPECT_EQ(item_hang_on(bar, bar->id, 0, 1, 0), 0);
    EXPECT_EQ(item_hang_on(lamp, bar->id, 0, 0, 0), 0);
    EXPECT_EQ(item_hang_on(lamp, 99, 0, 1, 0), 0);
}

TEST_F(Placement, TwelveHeadsStayOnACircularTrussThatTurns)
{
    StageItem *circle = truss(6, ITEM_CODE_CURVED_TRUSS);
    std::vector<StageItem *> lamps;
    for (int slot = 0; slot < 12; ++slot) {
        lamps.push_back(head(&spot));
        item_hang_on(lamps.back(), circle->id, slot, 12, 0);
    }
    // On a curved truss the first number is an angle round the circle in degrees. Twelve slots
    // take 30 each and a head hangs in the middle of one, so the first is at 180 - 15 = 165 and
    // the last at -165.
    EXPECT_NEAR(item_position_in_parent(lamps[0]).x(), 165, close_enough);
    EXPECT_NEAR(item_position_in_parent(lamps[11]).x(), -165, close_enough);

    // Turns and moves only the truss; the lamps must be carried along each time without sliding
    // off.
    for (int i = 0; i < 50; ++i) {
        std::uniform_real_distribution<float> degrees(-90, 90);
        item_rotate_group(circle, 1, degrees(random), degrees(random), degrees(random));
        item_move_group(circle, 1, degrees(random) / 50, 0.5f, 0);
    }
    for (int slot = 0; slot < 12; ++slot) {
        const QVector3D place = item_position_in_parent(lamps[size_t(slot)]);
        // The tolerance is in degrees here: 0.05 at a radius of 2.75 m is about 2.4 mm. That
        // radius is half the length less half the width, 3 - 0.25.
        EXPECT_NEAR(place.x(), 165 - 30 * slot, 0.05) << slot;
        EXPECT_NEAR(place.y(), 0, close_enough);
        EXPECT_NEAR(place.z(), 2.75f, close_enough);
        // All look the same way from the centre.
        const ItemAngles angles = item_angles_in_parent(lamps[size_t(slot)]);
        expect_near(item_rotation(angles) * QVector3D(0, 0, 1),
                    item_rotation(item_angles_in_parent(lamps[0])) * QVector3D(0, 0, 1), "lamp");
    }
}

// Another hang type turns a head where it hangs, on every kind of truss and however that is turned.
TEST_F(Placement, ANewHangTypeKeepsThePlaceAlongTheTruss)
{
    for (uint32_t code : {ITEM_CODE_STRAIGHT_TRUSS, ITEM_CODE_CURVED_TRUSS}) {
        for (float arc : {0.0f, 90.0f, 270.0f}) {
            for (float yaw : {0.0f, 30.0f, 180.0f}) {
                const std::string note =
                    std::to_string(code) + " " + std::to_string(arc) + " " + std::to_string(yaw);
                StageItem *bar = truss(8, code);
                item_set_transform(bar, 1, 5, 2, 0, yaw, 0);
                bar->param_1 = arc;
                StageItem *lamp = head(&spot);
                item_hang_on(lamp, bar->id, 2, 12, 0);
                // Metres along a straight truss, degrees round a curved one. Either way it has to
                // survive what follows.
                const float along = item_position_in_parent(lamp).x();

                // This hang type moves the lamp to 0.5 in the parent's y. item_transform_chain()
                // then brings it back to 0, and neither may shift it along the truss.
                EXPECT_EQ(head_set_hang_type(lamp->head_index, 0x203), 1);
                EXPECT_NEAR(item_position_in_parent(lamp).x(), along, close_enough) << note;
                EXPECT_NEAR(item_position_in_parent(lamp).y(), 0.5f, close_enough) << note;
                EXPECT_EQ(item_transform_chain(lamp, 0, nullptr), 1);
                EXPECT_NEAR(item_position_in_parent(lamp).x(), along, close_enough) << note;
                EXPECT_NEAR(item_position_in_parent(lamp).y(), 0, close_enough) << note;
            }
        }
    }
}

// ---- Layouts and zones ----

TEST_F(Placement, HeadsStandInRows)
{
    // Heads 1, 4, 7 and 10 are dimmers, the other eight are spots.
    for (int i = 0; i < 12; ++i)
        head(i % 3 ? &spot : &dimmer);
    EXPECT_EQ(items_arrange_heads(1), 1);
    // Ten to a row by number: head 10 ends the first row at -4.5 + 9 = 4.5, and head 11 begins the
    // next, a metre further back.
    expect_near(position(item_find_for_head(10)), {4.5f, 5, 0});
    expect_near(position(item_find_for_head(11)), {-4.5f, 5, -1});
    // Head 12 is the last of the spots, so it stands at -4.5 + 7 = 2.5. Head 1, a dimmer, begins
    // the second row although the first isn't full.
    items_arrange_heads(2); // eight spots, then the dimmers on a row of their own
    expect_near(position(item_find_for_head(12)), {2.5f, 5, 0});
    expect_near(position(item_find_for_head(1)), {-4.5f, 5, -1});
}

// Cells find their head by its number or by a channel; what holds no head places nothing.
TEST_F(Placement, AGridLaysItsHeadsOutOnAWall)
{
    head(&spot);
    // Channels 7 and 8 are one head with number 70. A cell that leads to channel 8 has to come out
    // at 7, where the head starts.
    patch(7, 70, &spot);
    patch(8, 70, &spot).head_offset = 1;
    table[8].head_start = 7;
    GridCell cells[4] = {};
    cells[0].value = 1;
    cells[0].flags = CELL_USED;
    cells[1].value = 99; // renumbered since
    cells[1].green = 8;
    cells[1].flags = CELL_USED;
    // Holds the number of a patched head, but CELL_GROUP marks it as a group, so it adds no item.
    cells[2].value = 1;
    cells[2].flags = CELL_USED | CELL_GROUP;
    cells[3].value = 98;
    cells[3].red = 500; // nothing is patched there
    cells[3].flags = CELL_USED;
    Grid grid = {};
    grid.width = 2;
    grid.height = 2;
    grid.cells = cells;
    grid_table[5] = &grid;

    EXPECT_EQ(items_arrange_grid(5, 1, 4, 0), 1);
    ASSERT_EQ(order(), "1 2");
    expect_near(position(item_find(1)), {-4, 20, -9});
    // Not reduced to -90, as item_set_transform() would do.
    EXPECT_EQ(item_find(1)->pitch, 270);
    EXPECT_EQ(item_find(2)->head_index, 7u);
    expect_near(position(item_find(2)), {0, 20, -9});
    // Slot 6 holds no grid and -1 is no slot; both return 0.
    EXPECT_EQ(items_arrange_grid(6, 1, 0, 0), 0);
    EXPECT_EQ(items_arrange_grid(-1, 1, 0, 0), 0);
}

TEST_F(Placement, AStringOfLampsHangsFromItsUpperEnd)
{
    Personality string = type(5, "Acme", "String");
    string.body.shape = SHAPE_STRING;
    // The length is read from the name of the mode: 2 m, so the middle of the string is 1 m below
    // its upper end.
    snprintf(string.mode, sizeof string.mode, "2m");
    StageItem *bar = truss();
    StageItem *lamps = head(&string);
    item_hang_on(lamps, bar->id, 0, 1, 0x104);
    // The mount puts the upper end at 0.5, as for a lamp, and 0.5 - 1 = -0.5.
    expect_near(position(lamps), {0, -0.5f, 0.25f}); // 1 m below the top of the truss
    expect_turned(lamps, item_rotation({-90, 0, 0}));
}

TEST_F(Placement, ZonesFadeAtTheirEdge)
{
    struct Case {
        int category;
        uint32_t code;
        QVector3D point;
        int level;
    };
    // Points are offsets from the zone's centre. A tracker zone fades over the last param_1 metres
    // before its edge: the sphere has radius 1, so at 0.75 the level is 0.25 / 0.5 * 255 = 127.
    // The cylinder's point lies 1.06 from its axis and is outside.
    const Case cases[] = {
        {ITEM_TRACKER_ZONE, ITEM_CODE_ZONE_SPHERE, {0, 0, 0}, 255},
        {ITEM_TRACKER_ZONE, ITEM_CODE_ZONE_SPHERE, {0, 0.75f, 0}, 127},
        {ITEM_TRACKER_ZONE, ITEM_CODE_ZONE_SPHERE, {1.1f, 0, 0}, 0},
        {ITEM_TRACKER_ZONE, ITEM_CODE_ZONE_CYLINDER, {0, 1.75f, 0}, 127}, // 4 m high
        {ITEM_TRACKER_ZONE, ITEM_CODE_ZONE_CYLINDER, {0.75f, 0, 0.75f}, 0},
        {ITEM_TRACKER_ZONE, ITEM_CODE_ZONE_CUBE, {0, 0, 2.75f}, 127}, // 6 m long
        {ITEM_TRACKER_ZONE, ITEM_CODE_ZONE_CUBE, {2.75f, 0, 0}, 0},
        {ITEM_FORM, ITEM_CODE_CUBE, {0, 99, 0}, 255},
        {ITEM_FORM, ITEM_CODE_CUBE, {0.5f, 0, 0}, 127},
        {ITEM_FORM, ITEM_CODE_CUBE, {0, 0, 3}, 0},
        {ITEM_FORM, ITEM_CODE_CYLINDER, {0, 0, 0.5f}, 127},
        {ITEM_FORM, ITEM_CODE_SPHERE, {0, 0, 0}, 0},
        {ITEM_FURNITURE, ITEM_CODE_CUBE, {0, 0, 0}, 0},
    };
    for (const Case &c : cases) {
        StageItem *zone = object(c.category);
        item_set_transform(zone, 3, 1, 2, 0, 0, 0);
        // Set after the object is made, because a new form would turn it into a cube.
        zone->code = c.code;
        zone->width = 2;
        // Width runs along x, height along y and length along z, so the half sizes are 1, 2 and 3.
        zone->height = 4;
        zone->length = 6;
        zone->param_1 = 0.5f;
        EXPECT_EQ(item_zone_level(zone->id, 3 + c.point.x(), 1 + c.point.y(), 2 + c.point.z()), c.level)
            << c.category << " " << std::hex << c.code << " " << c.point.x() << " " << c.point.y() << " "
            << c.point.z();
    }
}
