/*
 * Moves and turns stage items, either along the stage's own axes or in the frame of the item or
 * its parent. item_delta_of_move and item_delta_of_turn only work out what a change comes to on
 * the stage; item_move_in_frame and item_rotate_in_frame pass that result to item_move_group and
 * item_rotate_group, which write it to the item and, if asked, to what hangs on it. Angles are
 * stored as pitch, yaw and roll in degrees, but turns are combined as rotation matrices and then
 * read back as angles. The functions that write to items raise REFRESH_MOVED and hand each changed
 * item to sync_item_changed.
 */
#include "engine/show/items/placement.h"

#include "engine/foundation/host/host.h"
#include "engine/foundation/host/variants.h"
#include "engine/show/edits/autosave.h"
#include "engine/show/edits/show_state.h"
#include "engine/show/edits/sync.h"
#include "engine/show/items/catalogue.h"
#include "engine/show/items/frames.h"

#include <algorithm>
#include <cmath>
#include <unordered_set>
#include <utility>
#include <vector>

using Eigen::AngleAxisd;
using Eigen::Vector3d;

constexpr int stage_window = 3;
constexpr float within_45_degrees = 0.707f; // cosine

// A NaN is unequal even to itself, so a caller has to test for this with std::isnan and not with a
// comparison.
static const QVector3D no_place(NAN, NAN, NAN);

// ---- Rotations ----

QMatrix4x4 item_rotation(const ItemAngles &angles)
{
    const Rotation r = rotation_of_angles(angles.x(), angles.y(), angles.z());
    // A new QMatrix4x4 is the identity, so filling the upper left 3x3 part leaves a transform
    // without translation.
    QMatrix4x4 matrix;
    for (int row = 0; row < 3; ++row)
        for (int column = 0; column < 3; ++column)
            matrix(row, column) = float(r(row, column));
    return matrix;
}

ItemAngles item_angles_of(const QMatrix4x4 &transform)
{
    Rotation r;
    for (int row = 0; row < 3; ++row)
        for (int column = 0; column < 3; ++column)
            r(row, column) = transform(row, column);
    return to_qt(angles_of_rotation(r));
}

ItemAngles item_rotate_angles(const QVector3D &axis, float pitch, float yaw, float roll, float angle)
{
    // A zero axis has no direction to turn about, so the angles come back unchanged.
    if (axis.isNull())
        return {pitch, yaw, roll};
    const AngleAxisd turn(angle * degrees_to_radians, to_eigen(axis).normalized());
    // The turn stands on the left, so the axis is taken in the stage's axes and not in the item's
    // own.
    return to_qt(angles_of_rotation(turn * rotation_of_angles(pitch, yaw, roll)));
}

bool item_is_curved(const StageItem *item)
{
    return item->code == ITEM_CODE_CURVED_TRUSS || item->code == ITEM_CODE_INVISIBLE_CURVED;
}

// ---- One item ----

int item_set_transform(StageItem *item, float x, float y, float z, float pitch, float yaw, float roll)
{
    if (!item)
        return 0;
    item->x = x;
    item->y = y;
    item->z = z;
    // The remainder to the nearest multiple of 360 lies between -180 and 180: 270 becomes -90 and
    // 190 becomes -170.
    item->pitch = std::remainder(pitch, 360.0f);
    item->yaw = std::remainder(yaw, 360.0f);
    item->roll = std::remainder(roll, 360.0f);
    engine_refresh_flags |= REFRESH_MOVED;
    sync_item_changed(item);
    return 1;
}

int item_set_from_matrix(StageItem *item, const QMatrix4x4 &transform)
{
    if (!item)
        return 0;
    const QVector3D position = transform.column(3).toVector3D();
    const ItemAngles angles = item_angles_of(transform);
    return item_set_transform(item, position.x(), position.y(), position.z(), angles.x(), angles.y(),
                              angles.z());
}

int item_swap_axes(StageItem *item)
{
    if (!item)
        return 0;
    std::swap(item->y, item->z);
    std::swap(item->yaw, item->roll);
    engine_refresh_flags |= REFRESH_MOVED;
    sync_item_changed(item);
    return 1;
}

// ---- In the parent's frame ----

QVector3D item_position_in_parent(const StageItem *item)
{
    const StageItem *parent = item ? item_find(item->parent_id) : nullptr;
    if (!parent)
        return no_place;
    const Vector3d local = item_frame_of(parent).inverse() * item_position_of(item);
    if (!item_is_curved(parent))
        return to_qt(local);
    // The angle counts from the parent's negative z axis. A local point (-5, 2, 0) gives 90
    // degrees, height 2 and radius 5.
    return to_qt({std::atan2(-local.x(), -local.z()) * radians_to_degrees, local.y(),
                  std::hypot(local.x(), local.z())});
}

// The axes in which a child of this parent is turned.
static Rotation parent_axes(const StageItem *parent, const StageItem *item)
{
    // On a curved parent the axes depend on where the item stands, so they change as it moves
    // round the arc.
    return item_is_curved(parent) ? arc_rotation(parent, item_position_of(item)) : item_rotation_of(parent);
}

ItemAngles item_angles_in_parent(const StageItem *item)
{
    const StageItem *parent = item ? item_find(item->parent_id) : nullptr;
    if (!parent)
        return no_place;
    // The transpose of a rotation is its inverse, so this leaves the item's turn relative to the
    // parent: yaw 50 on a parent with yaw 30 gives 20.
    return to_qt(angles_of_rotation(parent_axes(parent, item).transpose() * item_rotation_of(item)));
}

// ---- An item and what hangs on it ----

static std::vector<StageItem *> moving_set(StageItem *item, int with_children)
{
    std::vector<StageItem *> set = {item};
    if (!with_children)
        return set;
    std::unordered_set<const StageItem *> known = {item};
    // The set grows while it is searched, so children of children are found too. An index is
    // needed here because push_back may move the elements and invalidate iterators.
    for (size_t i = 0; i < set.size(); ++i) {
        if (!item_carries_children(set[i]))
            continue;
        const int32_t parent_id = int32_t(set[i]->id);
        // The insertion into known fails for an item already in the set, so a ring of parents ends
        // the search and no item is moved twice.
        for (StageItem *child = stage_items; child; child = child->next)
            if (child->parent_id == parent_id && known.insert(child).second)
                set.push_back(child);
    }
    return set;
}

int item_move_group(StageItem *item, int with_children, float dx, float dy, float dz)
{
    // A zero move returns before the show is marked as changed.
    if (!item || (dx == 0 && dy == 0 && dz == 0))
        return 0;
    for (StageItem *moved : moving_set(item, with_children)) {
        moved->x += dx;
        moved->y += dy;
        moved->z += dz;
        sync_item_changed(moved);
    }
    engine_refresh_flags |= REFRESH_MOVED;
    show_mark_changed();
    host_refresh_window(stage_window);
    return 1;
}

int item_rotate_group(StageItem *item, int with_children, float dpitch, float dyaw, float droll)
{
    if (!item || (dpitch == 0 && dyaw == 0 && droll == 0))
        return 0;
    engine_refresh_flags |= REFRESH_MOVED;

    // The set turns as one body about the item's own place.
    Frame after = item_frame_of(item);
    after.linear() = rotation_of_angles(double(item->pitch) + dpitch, double(item->yaw) + dyaw,
                                        double(item->roll) + droll);
    // This takes the item's old frame to its new one, and applied to the others it carries them
    // along. With an unturned item at the origin and a yaw of 90, a child at (1, 0, 0) goes to (0,
    // 0, -1). It has to be worked out before the loop, which changes the item itself first.
    const Frame turn = after * item_frame_of(item).inverse();
    for (StageItem *turned : moving_set(item, with_children)) {
        item_store_frame(turned, turn * item_frame_of(turned));
        sync_item_changed(turned);
    }
    show_mark_changed();
    return 1;
}

// Returns the change in angles, not the new angles, because item_rotate_group adds it to the
// stored ones. The item must not be null.
ItemAngles item_turn_about_axis(const StageItem *item, const QVector3D &axis, int upright, float angle)
{
    const QVector3D pointing = to_qt(item_rotation_of(item).col(2));
    // An upright item refuses a turn about an axis close to its own third axis, in either
    // direction, since that would mostly roll it. The zero result makes item_rotate_group do
    // nothing.
    if (angle == 0 ||
        (upright && std::fabs(QVector3D::dotProduct(axis.normalized(), pointing)) > within_45_degrees))
        return {};
    ItemAngles turned = item_rotate_angles(axis, item->pitch, item->yaw, item->roll, angle);
    if (upright)
        turned.setZ(0);
    return turned - ItemAngles(item->pitch, item->yaw, item->roll);
}

void item_rotate_about_axis(uint32_t id, const QVector3D &axis, int with_children, int upright, float angle)
{
    if (StageItem *item = item_find(id)) {
        const ItemAngles change = item_turn_about_axis(item, axis, upright, angle);
        item_rotate_group(item, with_children, change.x(), change.y(), change.z());
    }
}

// ---- Moves and turns in a frame ----

// A move round the arc of a curved parent, along its axis and away from its centre.
static void move_on_arc(const StageItem *item, const StageItem *parent, float degrees, float along,
                        float outward, ItemDelta *delta)
{
    const Frame centre = item_frame_of(parent);
    // Read from the right, this goes into the parent's frame, turns about its y axis and comes
    // back, so the item both travels round the arc and turns with it.
    const Frame moved = centre * Frame(rotation_about_y(degrees)) * centre.inverse() * item_frame_of(item);
    // The arc's axes are taken at the new place, so along and outward follow the directions that
    // hold there.
    const Rotation arc = arc_rotation(parent, moved.translation());
    delta->move =
        to_qt(moved.translation() - item_position_of(item) + arc.col(1) * along + arc.col(2) * outward);
    // Without a move round the arc the turn stays zero, as item_delta_of_move set it.
    if (degrees != 0)
        delta->turn =
            to_qt(angles_of_rotation(moved.linear()) - Vector3d(item->pitch, item->yaw, item->roll));
}

int item_delta_of_move(const StageItem *item, int frame, float d1, float d2, float d3, ItemDelta *delta)
{
    *delta = {};
    if (!item)
        return 0;
    const StageItem *parent = frame == ITEM_FRAME_PARENT ? item_find(item->parent_id) : nullptr;
    switch (frame) {
    case ITEM_FRAME_ORIGINAL:
    case ITEM_FRAME_WORLD:
        delta->move = {d1, d2, d3};
        return 1;
    case ITEM_FRAME_ITEM:
        delta->move = to_qt(item_rotation_of(item) * Vector3d(d1, d2, d3));
        return 1;
    case ITEM_FRAME_PARENT:
        if (!parent)
            return 0;
        // On a curved parent d1 is an angle in degrees, while d2 and d3 are distances along the
        // axis and outward.
        if (item_is_curved(parent))
            move_on_arc(item, parent, d1, d2, d3, delta);
        else
            delta->move = to_qt(item_rotation_of(parent) * Vector3d(d1, d2, d3));
        return 1;
    default:
        return 0;
    }
}

int item_move_in_frame(StageItem *item, int frame, int with_children, float d1, float d2, float d3)
{
    ItemDelta delta;
    if (!item_delta_of_move(item, frame, d1, d2, d3, &delta))
        return 0;
    // Both parts were worked out from the item's old state before either is applied. A part that
    // is zero is skipped by its group function, so the return values do not matter here.
    item_move_group(item, with_children, delta.move.x(), delta.move.y(), delta.move.z());
    item_rotate_group(item, with_children, delta.turn.x(), delta.turn.y(), delta.turn.z());
    return 1;
}

int item_delta_of_turn(const StageItem *item, int frame, int limit, float dpitch, float dyaw, float droll,
                       ItemDelta *delta)
{
    *delta = {};
    if (!item)
        return 0;
    Rotation axes = Rotation::Identity();
    const StageItem *parent = frame == ITEM_FRAME_PARENT ? item_find(item->parent_id) : nullptr;
    switch (frame) {
    case ITEM_FRAME_ORIGINAL:
        // With a pitch of 80 and a dpitch of 30, the sum is held at 90 and dpitch becomes 10. The
        // other frames ignore limit.
        if (limit)
            dpitch = std::clamp(item->pitch + dpitch, -90.0f, 90.0f) - item->pitch;
        delta->turn = {dpitch, dyaw, droll};
        return 1;
    case ITEM_FRAME_WORLD:
        break;
    case ITEM_FRAME_ITEM:
        axes = item_rotation_of(item);
        break;
    case ITEM_FRAME_PARENT:
        if (!parent)
            return 0;
        axes = parent_axes(parent, item);
        break;
    default:
        return 0;
    }

    const AngleAxisd about_y(dyaw * degrees_to_radians, axes.col(1));
    const AngleAxisd about_z(droll * degrees_to_radians, axes.col(2));
    const AngleAxisd about_x(dpitch * degrees_to_radians, axes.col(0));
    // The rightmost factor acts first: y, then z, then x. The three axes are those from before the
    // turn and do not follow along. For the world frame they are the stage's axes.
    const Rotation turned = (about_x * about_z * about_y).toRotationMatrix() * item_rotation_of(item);
    delta->turn = to_qt(angles_of_rotation(turned) - Vector3d(item->pitch, item->yaw, item->roll));
    return 1;
}

int item_rotate_in_frame(StageItem *item, int frame, int with_children, int limit, float dpitch, float dyaw,
                         float droll)
{
    ItemDelta delta;
    if (!item_delta_of_turn(item, frame, limit, dpitch, dyaw, droll, &delta))
        return 0;
    item_rotate_group(item, with_children, delta.turn.x(), delta.turn.y(), delta.turn.z());
    return 1;
}
