/*
 * Converts between the position and angles stored in an item, floats in degrees, and the
 * double-precision rotations and frames used for calculation. rotation_of_angles and
 * angles_of_rotation are inverses and depend on the same order of turns, so one cannot change
 * without the other. item_frame_of and item_store_frame make the round trip for a whole item. The
 * last two functions derive a direction on a curved item and the point an item is measured from.
 */
#include "engine/show/items/frames.h"

#include "engine/show/items/catalogue.h"

#include <cmath>

using Eigen::AngleAxisd;
using Eigen::Vector3d;

Rotation rotation_about_x(double degrees)
{
    return AngleAxisd(degrees * degrees_to_radians, Vector3d::UnitX()).toRotationMatrix();
}

Rotation rotation_about_y(double degrees)
{
    return AngleAxisd(degrees * degrees_to_radians, Vector3d::UnitY()).toRotationMatrix();
}

Rotation rotation_about_z(double degrees)
{
    return AngleAxisd(degrees * degrees_to_radians, Vector3d::UnitZ()).toRotationMatrix();
}

// Applied to a vector, the roll comes first, then the pitch, then the yaw.
Rotation rotation_of_angles(double pitch, double yaw, double roll)
{
    return rotation_about_y(yaw) * rotation_about_x(pitch) * rotation_about_z(roll);
}

Vector3d angles_of_rotation(const Rotation &r)
{
    // Straight up or down, yaw and roll turn about the same axis: all of it counts as yaw. The limit stands
    // well above what single precision leaves of such a matrix.
    constexpr double straight = 2e-5;
    // The third column is (sin yaw cos pitch, -sin pitch, cos yaw cos pitch). The root is never
    // negative, so the pitch comes out between -90 and 90: a pitch of 120 returns as 60, with yaw
    // and roll turned by 180.
    const double level = std::hypot(r(0, 2), r(2, 2)); // cosine of the pitch
    double pitch, yaw, roll;
    if (level < straight) {
        const bool up = r(1, 2) < 0;
        pitch = up ? 90 : -90;
        // At a pitch of 90 only the difference of yaw and roll is left in the matrix: yaw 30 with
        // roll 10 comes back as yaw 20 and roll 0. At -90 the sine has the opposite sign.
        yaw = std::atan2(up ? r(0, 1) : -r(0, 1), r(0, 0)) * radians_to_degrees;
        roll = 0;
    } else {
        pitch = std::atan2(-r(1, 2), level) * radians_to_degrees;
        yaw = std::atan2(r(0, 2), r(2, 2)) * radians_to_degrees;
        roll = std::atan2(r(1, 0), r(1, 1)) * radians_to_degrees;
    }
    return {pitch, yaw, roll};
}

Rotation item_rotation_of(const StageItem *item)
{
    return rotation_of_angles(item->pitch, item->yaw, item->roll);
}

Vector3d item_position_of(const StageItem *item)
{
    return {item->x, item->y, item->z};
}

Frame item_frame_of(const StageItem *item)
{
    Frame frame = Frame::Identity();
    frame.linear() = item_rotation_of(item);
    frame.translation() = item_position_of(item);
    return frame;
}

void item_store_position(StageItem *item, const Vector3d &position)
{
    item->x = float(position.x());
    item->y = float(position.y());
    item->z = float(position.z());
}

void item_store_angles(StageItem *item, const Vector3d &angles)
{
    item->pitch = float(angles.x());
    item->yaw = float(angles.y());
    item->roll = float(angles.z());
}

// The angles may differ from those the frame was made of, though they describe the same rotation.
void item_store_frame(StageItem *item, const Frame &frame)
{
    item_store_position(item, frame.translation());
    item_store_angles(item, angles_of_rotation(frame.linear()));
}

// Gives the axes at a position on the arc around the curved item's own position: x along the arc,
// y the item's up axis, z away from the arc's axis.
Rotation arc_rotation(const StageItem *curved, const Vector3d &position)
{
    const Rotation own = item_rotation_of(curved);
    const Vector3d up = own.col(1);
    // The cross product drops any height along `up`; its length is the distance from the arc's
    // axis.
    const Vector3d tangent = up.cross(position - item_position_of(curved));
    if (tangent.norm() < 1e-9)
        return own; // a position on the arc's axis has no direction away from it
    Rotation arc;
    arc.col(0) = tangent.normalized();
    arc.col(1) = up;
    arc.col(2) = arc.col(0).cross(up).normalized();
    return arc;
}

// An old truss or a pipe is measured from half its length along x and half its height down, turned
// by the given rotation. Unturned, a pipe of length 5 and height 0.05 shifts by 2.5 and -0.025.
// Other items use their position as it is.
Vector3d item_reference_point(const StageItem *item, const Rotation &rotation)
{
    Vector3d point = item_position_of(item);
    if (item->kind == ITEM_OBJECT && (item->code == ITEM_CODE_OLD_TRUSS || item->code == ITEM_CODE_PIPE))
        point += rotation * Vector3d(item->length / 2.0, -item->height / 2.0, 0);
    return point;
}
