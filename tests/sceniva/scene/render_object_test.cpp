/*
 * Checks the geometry and selection logic that render objects and elements inherit, using two
 * minimal subclasses. Box takes a spec and lets the tests move it, hang it on a parent or look at
 * it through a view matrix. Lens has no behaviour of its own and reads its selection from the
 * global head table. Expected places are worked out by hand, and angles are compared modulo a full
 * turn.
 */
#include "sceniva/scene/render_object.h"

#include <cmath>

#include <gtest/gtest.h>

#include "engine/show/heads/heads.h"
#include "tests/support/patch.h"

namespace
{

// The smallest object that can be made: the overrides return fixed or stored values, so what the
// tests see comes from the base class. The type code can be chosen because the plot treats a truss
// differently from a form.
class Box : public RenderObject
{
public:
    Box(const RoomObjectSpec &spec, int32_t type = OBJECT_FORM)
        : RenderObject(1, spec, spec.centred), type(type)
    {
        // The bounds follow from the size, so this has to wait until the base constructor has
        // taken the spec.
        updateBoundsFromSize();
    }
    std::unique_ptr<RenderObject> clone() const override { return std::make_unique<Box>(*this); }
    int32_t typeCode() const override { return type; }
    RenderKind renderKind() const override { return RENDER_FORM; }
    QString labelText(uint8_t, uint32_t, bool, bool) const override { return name; }
    using RenderObject::symbolAngleByUpAxis;

private:
    int32_t type;
};

RoomObjectSpec box_of(QVector3D size, QVector3D position = {}, QVector3D rotation = {})
{
    RoomObjectSpec spec;
    spec.size = size;
    spec.position = position;
    spec.rotation = rotation;
    return spec;
}

void expect_near(const QVector3D &a, const QVector3D &b)
{
    // Compares the distance between the points rather than each axis, and prints the point that
    // was found when it fails.
    EXPECT_LT((a - b).length(), 1e-5f) << a.x() << ' ' << a.y() << ' ' << a.z();
}

// What is seen from above, from the front, and from a truss' own end.
QMatrix4x4 view_turned(float degrees, const QVector3D &axis)
{
    QMatrix4x4 view;
    view.rotate(degrees, axis);
    return view;
}

} // namespace

TEST(RenderObject, CentredObjectsAreHeldByTheEndOfTheirLength)
{
    RoomObjectSpec spec = box_of({4, 0.3f, 0.3f}, {1, 5, 0}, {0, 90, 0});
    spec.centred = true;
    Box truss(spec);
    // The origin lies half the length along and half the height down from the position. The 2
    // along x points to -z after a turn of 90 degrees about y, and 5 - 0.15 gives 4.85.
    expect_near(truss.origin, {1, 4.85f, -2});

    truss.setRotation({0, 0, 0}); // about that end, which stays where it is
    expect_near(truss.origin, {3, 4.85f, 0});
    EXPECT_TRUE(truss.setPosition({1, 6, 0}));
    expect_near(truss.origin, {3, 5.85f, 0});
}

TEST(RenderObject, OnlyChangesCount)
{
    Box box(box_of({1, 1, 1}, {1, 2, 3}, {10, 20, 30}));
    // A new object is dirty. This first recompute has to be done before the version is noted, or
    // the check for a clean box below would fail.
    EXPECT_TRUE(box.recomputeIfDirty());
    const int version = box.version;
    // Setting the value it already has must neither raise the version nor ask for a recompute.
    EXPECT_FALSE(box.setPosition({1, 2, 3}));
    EXPECT_FALSE(box.setRotation({10, 20, 30}));
    EXPECT_EQ(box.version, version);
    EXPECT_FALSE(box.recomputeIfDirty());
    EXPECT_FALSE(box.isNearFloor());
    EXPECT_TRUE(box.setPosition({1, 0.5f, 3}));
    EXPECT_TRUE(box.recomputeIfDirty());
    EXPECT_TRUE(box.isNearFloor());
}

// The parent turns a quarter about its own origin and rises by a metre.
TEST(RenderObject, WhatHangsOnAMovingParentGoesAlong)
{
    // The lamp starts at (2, -0.5, 0) from the parent's origin.
    Box parent(box_of({4, 0.3f, 0.3f}, {10, 5, 0})), lamp(box_of({1, 1, 1}, {12, 4.5f, 0}));
    const PlacementOffset offset = {{0, 1, 0}, {0, 90, 0}};
    for (int i = 0; i < 2; ++i) { // the same offset again displaces nothing
        // This moves the parent itself and also returns the matrix for what hangs on it. The
        // offset counts from the resting place, so a second round gives the same matrix instead of
        // adding up.
        const QMatrix4x4 move = parent.parentMove(offset);
        EXPECT_EQ(lamp.followParent(move), i == 0);
        expect_near(parent.position, {10, 6, 0});
        // The quarter turn takes (2, -0.5, 0) to (0, -0.5, -2), and the parent now stands at (10,
        // 6, 0).
        expect_near(lamp.position, {10, 5.5f, -2});
        expect_near(lamp.orientation.mapVector({1, 0, 0}), {0, 0, -1});
    }
    // An identity matrix brings the lamp back to its own place, so that place must survive the
    // moves.
    EXPECT_TRUE(lamp.followParent({}));
    expect_near(lamp.position, {12, 4.5f, 0});
}

TEST(RenderObject, ThePlotShowsTheSideThatFacesTheViewer)
{
    // Same size, different type code: a truss switches to the plan somewhere between 9 and 11
    // degrees, as the table shows.
    const Box box(box_of({3, 2, 1})), truss(box_of({3, 2, 1}), 0x10401);
    const QVector3D x(1, 0, 0), y(0, 1, 0);
    const struct {
        const Box &object;
        QMatrix4x4 view;
        int projection;
    } cases[] = {
        {box, {}, PLOT_FRONT},
        {box, view_turned(-90, x), PLOT_PLAN},
        {box, view_turned(90, y), PLOT_SIDE},
        {truss, view_turned(-90, x), PLOT_PLAN},
        {truss, view_turned(-11, x), PLOT_PLAN}, // hardly from above is enough
        {truss, view_turned(-9, x), PLOT_FRONT},
        {truss, view_turned(90, y), PLOT_SIDE},
    };
    for (const auto &c : cases)
        EXPECT_EQ(c.object.plotProjectionFor(c.view), c.projection) << &c - cases;
    // From the side the depth of 1 becomes the width, and the height of 2 stays.
    EXPECT_EQ(box.plotSize(PLOT_SIDE), QSizeF(1, 2));
    // An unknown projection gives a size that QSizeF counts as invalid.
    EXPECT_EQ(box.plotSize(3), QSizeF(-1, -1));
}

TEST(RenderObject, ThePlotTurnsSymbolsLikeTheObjects)
{
    const QMatrix4x4 plan = view_turned(-90, {1, 0, 0});
    for (float turn : {0.0f, 30.0f, 120.0f, -75.0f}) {
        const Box box(box_of({3, 2, 1}, {}, {0, turn, 0})),
            truss(box_of({3, 2, 1}, {}, {0, turn, 0}), 0x10401);
        // The remainder brings the difference into -180 to 180, so 285 and -75 count as the same
        // angle.
        EXPECT_NEAR(std::remainder(box.plotOrientation(plan).angle - turn, 360.0f), 0, 1e-3) << turn;
        EXPECT_NEAR(std::remainder(truss.plotOrientation(plan).angle - turn, 360.0f), 0, 1e-3) << turn;
        EXPECT_FALSE(box.plotOrientation(plan).mirrored);
    }
}

TEST(RenderObject, ALampThatLooksAtTheViewerOrAwayTurnsInThePlotToo)
{
    const struct {
        QMatrix4x4 view;
        QVector3D axis;
        float tilt;
    } cases[] = {{view_turned(90, {1, 0, 0}), {0, 1, 0}, 0}, // from above, as on a page whose y points down
                 {view_turned(180, {1, 0, 0}), {0, 0, 1}, -90}, // from the house
                 {view_turned(180, {1, 0, 0}), {0, 0, 1}, 90}};
    for (const auto &[view, axis, tilt] : cases)
        for (float turn : {0.0f, 30.0f, 120.0f, -75.0f}) {
            Box lamp(box_of({0.3f, 0.5f, 0.3f}));
            // The tilt is applied first, then the turn. In each case the lamp's y axis ends up
            // along the line of sight, where it shows no direction on the page, yet the symbol
            // must still turn. The expected angle is 180 - turn, for example 150 for a turn of 30.
            lamp.orientation = view_turned(turn, axis) * view_turned(tilt, {1, 0, 0});
            EXPECT_NEAR(std::remainder(lamp.symbolAngleByUpAxis(view).angle + turn - 180, 360.0f), 0, 1e-3)
                << tilt << ' ' << turn;
        }
}

// ---- Elements --------------------------------------------------------------------------------------------

namespace
{

// The overrides do nothing, so the selection test sees just the inherited behaviour.
class Lens : public RenderElement
{
public:
    ElementKind elementKind() const override { return ELEMENT_LIGHT; }
    void updateFromState(const ElementState &, FixtureLevelState &, bool) override {}
    void advance(int) override {}
};

} // namespace

TEST(RenderElement, FollowsTheSelectionOfItsHead)
{
    EmptyPatch patch;
    Lens lens;
    EXPECT_FALSE(lens.updateSelectionState().changed); // no head
    // The element stands for two heads, but the test changes the state of the first one alone.
    lens.headNumbers = {7, 8};
    head_table[7].state |= STATE_SELECTED;
    const SelectionChange selected = lens.updateSelectionState();
    EXPECT_TRUE(selected.changed && selected.selected && lens.isSelected());
    EXPECT_TRUE(lens.setGroupOrder(3));

    head_table[7].state |= STATE_SUBSELECT_OUT; // still selected, but left out for now
    EXPECT_TRUE(lens.updateSelectionState().changed);
    // An exact comparison: being left out must clear any other flag while ELEMENT_SELECTED stays.
    // The group order also stays, and it falls back to 0 once the head is deselected.
    EXPECT_EQ(lens.selectionFlags, ELEMENT_SELECTED);
    EXPECT_EQ(lens.groupOrder, 3);

    head_table[7].state = 0;
    EXPECT_FALSE(lens.updateSelectionState().selected);
    EXPECT_EQ(lens.groupOrder, 0);
}
