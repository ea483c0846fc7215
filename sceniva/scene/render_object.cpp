/*
 * Places an object in the room and works out how its symbol lies on the plot. The show's placement
 * gives `origin` and `rotation`; a parent's move is applied to these and lands in `position` and
 * `orientation`, from which the world matrix and corners are built. Changes only raise `version`,
 * and recomputeIfDirty rebuilds when it differs from cornersVersion, so it must run before world
 * data is read. The plot functions turn the object's axes into the view and read angles from x and
 * y and facing from the depth.
 */
#include "sceniva/scene/render_object.h"

#include <QtMath>

#include <algorithm>
#include <cmath>

#include "engine/show/items/placement.h"

// ---- Placement -------------------------------------------------------------------------------------------

RenderObject::RenderObject(uint32_t id, const RoomObjectSpec &spec, bool centred)
    : id(id), name(spec.name), size(spec.size), centred(centred)
{
    setRotation(spec.rotation);
    setPosition(spec.position);
    // setPosition returns early when the position equals the one already held, and would then
    // leave out the shift of a centred item.
    placeOrigin();
}

void RenderObject::placeOrigin()
{
    // A centred item is given by one end at half height, but its box is built around the middle of
    // its underside. A truss of 6 m by 0.3 m at (0, 5, 0), not rotated, gets its origin at (3,
    // 4.85, 0).
    origin = placementPosition;
    if (centred)
        origin += rotation.mapVector({size.x() / 2, -size.y() / 2, 0});
    // This drops any move by a parent, which has to be applied again afterwards.
    position = origin;
}

void RenderObject::update(const HeadItemSpec &spec)
{
    id = spec.id;
    name = spec.name;
    parentId = spec.parentId;
    setPosition(spec.position);
    setRotation(spec.rotation);
    ++version;
}

bool RenderObject::setRotation(const QVector3D &degrees)
{
    if (degrees == rotationAngles)
        return false;
    rotationAngles = degrees;
    rotation = item_rotation(degrees);
    orientation = rotation;
    // The shift to the middle turns with the item, so the origin depends on the new rotation.
    if (centred)
        placeOrigin();
    ++version;
    return true;
}

bool RenderObject::setPosition(const QVector3D &wanted)
{
    if (wanted == placementPosition)
        return false;
    placementPosition = wanted;
    placeOrigin();
    ++version;
    return true;
}

void RenderObject::recomputeTransforms()
{
    recomputeIfDirty();
}

bool RenderObject::recomputeIfDirty()
{
    if (version == cornersVersion)
        return false;
    rebuildWorld();
    return true;
}

void RenderObject::rebuildWorld()
{
    // The corners are turned about the object's own origin first and moved second; the other order
    // would swing them around the room's origin.
    worldMatrix = {};
    worldMatrix.translate(position);
    worldMatrix *= orientation;
    std::transform(localCorners.begin(), localCorners.end(), worldCorners.begin(),
                   [this](const QVector3D &corner) { return worldMatrix.map(corner); });
    cornersVersion = version;
}

void RenderObject::updateBoundsFromSize()
{
    // Unlike the boxes of centred items, this one starts at the origin and extends along the three
    // axes.
    const float x = size.x(), y = size.y(), z = size.z();
    localCorners = {{{0, 0, 0}, {0, y, 0}, {x, y, 0}, {x, 0, 0}, {0, 0, z}, {0, y, z}, {x, y, z}, {x, 0, z}}};
    worldCorners = {};
}

// parentMove and followParent start from the object's place in the show, not from its last one, so that
// repeating them changes nothing.

QMatrix4x4 RenderObject::parentMove(const PlacementOffset &offset)
{
    const QMatrix4x4 turn = item_rotation(offset.rotation);
    position = origin + offset.position;
    orientation = turn * rotation;
    ++version;

    // Read from right to left: bring the parent's origin to zero, turn, then move to the new
    // place. Children thus swing around the parent. With an offset of (0, -1, 0) and no turn, a
    // child at (2, 5, 0) goes to (2, 4, 0).
    QMatrix4x4 move;
    move.translate(offset.position + origin);
    move *= turn;
    move.translate(-origin);
    return move;
}

bool RenderObject::followParent(const QMatrix4x4 &move)
{
    const QVector3D positionBefore = position;
    const QMatrix4x4 orientationBefore = orientation;
    QMatrix4x4 turn = move;
    // Clearing the translation leaves the turn alone, which is what an orientation needs.
    turn.setColumn(3, {0, 0, 0, 1});
    position = move.map(origin);
    orientation = turn * rotation;
    ++version;
    return position != positionBefore || orientation != orientationBefore;
}

bool RenderObject::isNearFloor() const
{
    // One corner at 1 m or lower is enough. The corners must have been rebuilt, since cleared ones
    // lie at height 0 and would count.
    return std::any_of(worldCorners.begin(), worldCorners.end(),
                       [](const QVector3D &corner) { return corner.y() <= 1; });
}

// ---- The plot --------------------------------------------------------------------------------------------

namespace
{

constexpr float SIN_10 = 0.17364818f, COS_10 = 0.9848077f, COS_2 = 0.99939084f;

// The direction of an arrow on the paper, clockwise from up.
float bearing(float x, float y)
{
    // x comes first in atan2, so up is 0, right is 90 and left is -90.
    return float(qRadiansToDegrees(std::atan2(double(x), double(y))));
}

float bearing(const QVector4D &arrow)
{
    return bearing(arrow.x(), arrow.y());
}

float length_on_paper(const QVector4D &arrow)
{
    return std::hypot(arrow.x(), arrow.y());
}

struct ReferenceAxes {
    QVector3D along, up;
};

const ReferenceAxes &reference_axes(int projection)
{
    static const ReferenceAxes axes[] = {
        {{1, 0, 0}, {0, 0, -1}}, // plan
        {{0, 0, 1}, {0, 1, 0}},  // side
        {{1, 0, 0}, {0, 1, 0}},  // front
    };
    // The table's order must agree with the projection values used as index; there is no range
    // check.
    return axes[projection];
}

// The view's depth is the third row: how far the object's axes point at the viewer.
PlotFace projection_of_single_fixture(const QMatrix4x4 &inView)
{
    // Plan is chosen only with the y axis within 2 degrees of the line of sight. At 3 degrees off,
    // the larger depth of x or z decides between side and front.
    if (std::fabs(inView(2, 1)) > COS_2)
        return PLOT_PLAN;
    return std::fabs(inView(2, 0)) > std::fabs(inView(2, 2)) ? PLOT_SIDE : PLOT_FRONT;
}

} // namespace

QPointF RenderObject::plotPosition(const QMatrix4x4 &toPlot) const
{
    return toPlot.map(origin).toPointF();
}

QVector3D RenderObject::positionInView(const QMatrix4x4 &view) const
{
    // Needs an up-to-date world matrix, whereas viewAxisDepths reads the orientation directly.
    return (view.inverted() * worldMatrix).column(3).toVector3D();
}

QVector3D RenderObject::viewAxisDepths(const QMatrix4x4 &view) const
{
    return (view.inverted() * orientation).row(2).toVector3D();
}

PlotFace RenderObject::plotProjectionFor(const QMatrix4x4 &view) const
{
    // Uses the rotation from the show, so a parent's turn doesn't switch the symbol to another
    // face.
    const QVector4D depths = (view.inverted() * rotation).row(2);
    const float x = std::fabs(depths.x()), y = std::fabs(depths.y()), z = std::fabs(depths.z());
    if ((typeCode() & OBJECT_FAMILY_MASK) == OBJECT_RIGGING) {
        // Rigging shows its plan symbol as soon as it is tipped 10 degrees out of a level side or
        // front view, and its side only when its length points within 10 degrees of the viewer.
        if (y >= SIN_10)
            return PLOT_PLAN;
        if (x >= COS_10)
            return PLOT_SIDE;
        return y >= z ? PLOT_PLAN : PLOT_FRONT;
    }
    if (y >= x && y >= z)
        return PLOT_PLAN;
    return z >= x && z >= y ? PLOT_FRONT : PLOT_SIDE;
}

QSizeF RenderObject::plotSize(int projection) const
{
    switch (projection) {
    case PLOT_PLAN:
        return {size.x(), size.z()};
    case PLOT_SIDE:
        return {size.z(), size.y()};
    case PLOT_FRONT:
        return {size.x(), size.y()};
    default:
        return {-1, -1};
    }
}

PlotPlacement RenderObject::plotOrientation(const QMatrix4x4 &view) const
{
    const int32_t type = typeCode();
    const bool fixture = type & OBJECT_FIXTURE && type & OBJECT_STATIC_FIXTURE;
    const bool bar = fixture && type & OBJECT_MULTI_ELEMENT;
    const bool liesAlong = bar || (type >= 0x10400 && type <= 0x10403);

    const QMatrix4x4 inView = view.inverted() * orientation;
    const ReferenceAxes &axes =
        reference_axes(fixture && !bar ? projection_of_single_fixture(inView) : plotProjectionFor(view));
    const QVector3D along = inView.map(axes.along), up = inView.map(axes.up);
    // Negative when the two axes appear in mirrored order, as from behind. Then `along` points
    // left with a bearing of -90, and -90 + 90 gives 0: a mirrored symbol that isn't turned.
    const float cross = along.x() * up.y() - along.y() * up.x();
    if (liesAlong)
        return {cross < 0, (cross > 0 ? 90 : -90) - bearing(along.x(), along.y())};
    return {cross < 0, -bearing(up.x(), up.y())};
}

PlotPlacement RenderObject::symbolAngleByUpAxis(const QMatrix4x4 &view) const
{
    constexpr float shortest = 0.05f;
    const QMatrix4x4 inView = view.inverted() * orientation;
    const QVector4D up = inView.column(1), front = inView.column(2);
    // The height counts as well: an item no taller than 0.05 m never passes this test and is
    // always turned by its front.
    if (length_on_paper(up * size.y()) > shortest)
        return {false, -bearing(up)};
    return {false, -bearing(up.z() > 0 ? front : -front)}; // it looks at the viewer, or away
}

// The axis that points at the viewer the most doesn't show; one of the others gives the angle.
PlotPlacement RenderObject::symbolAngleByLongAxis(const QMatrix4x4 &view) const
{
    const QMatrix4x4 inView = view.inverted() * orientation;
    const QVector4D x = inView.column(0) * size.x(), y = inView.column(1) * size.y(),
                    z = inView.column(2) * size.z();
    const float lengthX = length_on_paper(x), lengthY = length_on_paper(y), lengthZ = length_on_paper(z);
    float angle;
    bool flipped;
    // The lengths include the size, so a thin axis may be passed over even when it lies flat on
    // the paper. Ties end in the last branch.
    if (lengthY > lengthX && lengthZ > lengthX) {
        angle = 90 - bearing(z);
        flipped = x.z() >= 0;
    } else if (lengthX > lengthY && lengthZ > lengthY) {
        angle = -bearing(z);
        flipped = y.z() >= 0;
    } else {
        angle = 90 - bearing(lengthX > lengthY ? x : y);
        flipped = z.z() >= 0;
    }
    // A flipped symbol gets half a turn on top, and the sum isn't brought back into one circle: it
    // can reach 450.
    return {flipped, flipped ? angle + 180 : angle};
}
