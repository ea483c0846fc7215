#pragma once
// Rotations and frames of stage items, in double precision: items are moved again and again, and what single
// precision loses each time would add up. placement.h tells how the angles combine.

#include "engine/show/items/items.h"

#include <Eigen/Geometry>
#include <QMatrix4x4>
#include <QVector3D>

using Rotation = Eigen::Matrix3d;
using Frame = Eigen::Isometry3d;

constexpr double degrees_to_radians = 0.017453292519943295;
constexpr double radians_to_degrees = 57.295779513082323;

Rotation rotation_about_x(double degrees);
Rotation rotation_about_y(double degrees);
Rotation rotation_about_z(double degrees);

Rotation rotation_of_angles(double pitch, double yaw, double roll);
Eigen::Vector3d angles_of_rotation(const Rotation &rotation); // pitch, yaw, roll

Rotation item_rotation_of(const StageItem *item);
Eigen::Vector3d item_position_of(const StageItem *item);
Frame item_frame_of(const StageItem *item);

// Stores a place without telling anybody.
void item_store_position(StageItem *item, const Eigen::Vector3d &position);
void item_store_angles(StageItem *item, const Eigen::Vector3d &angles);
void item_store_frame(StageItem *item, const Frame &frame);

// The frame of a place on a curved object: its tangent, the object's up axis and the way out from the centre.
Rotation arc_rotation(const StageItem *curved, const Eigen::Vector3d &position);

// The point that places along an object are measured from. The oldest trusses and the pipes have their origin
// at one end.
Eigen::Vector3d item_reference_point(const StageItem *item, const Rotation &rotation);

inline Eigen::Vector3d to_eigen(const QVector3D &v)
{
    return {v.x(), v.y(), v.z()};
}

inline QVector3D to_qt(const Eigen::Vector3d &v)
{
    return {float(v.x()), float(v.y()), float(v.z())};
}
