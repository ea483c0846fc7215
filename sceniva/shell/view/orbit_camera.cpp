/*
 * Keeps a camera as two angles, a distance, a target and a zoom, and turns these into the position
 * and angles a frame is drawn with. The steering methods add a step to one part and bring it back
 * within its limits; pan() goes through shift() for that. Nothing here locks or asks for a frame,
 * so the caller has to.
 */
#include "sceniva/shell/view/orbit_camera.h"

#include <QtMath>
#include <algorithm>
#include <cmath>

namespace Vis
{

namespace
{

constexpr float NEAREST = 0.001f;
constexpr float SMALLEST_ZOOM = 1, LARGEST_ZOOM = 40; // degrees

} // namespace

OrbitCamera OrbitCamera::ofPreset(ProjectionType projection)
{
    OrbitCamera camera;
    if (projection == PROJECTION_TOP) {
        camera.elevation = -90;
    } else if (projection == PROJECTION_SIDE) {
        camera.azimuth = -90;
    }
    return camera;
}

void OrbitCamera::turn(float degrees)
{
    // One correction by 360 is enough for steps of up to a full turn: 170 + 20 = 190 becomes -170.
    azimuth += degrees;
    if (azimuth > 180) {
        azimuth -= 360;
    }
    if (azimuth < -180) {
        azimuth += 360;
    }
}

void OrbitCamera::raise(float degrees)
{
    elevation = std::clamp(elevation + degrees, -90.0f, 90.0f);
}

void OrbitCamera::approach(float by)
{
    // Distances are negative, so the nearest one is the upper limit: from -2 a step of 5 gives 3,
    // which is held at -0.001. The camera can't pass through its target.
    distance = std::max(std::min(distance + by, -NEAREST), -maximumDistance);
}

void OrbitCamera::widen(float degrees)
{
    zoom = std::clamp(zoom + degrees, SMALLEST_ZOOM, LARGEST_ZOOM);
}

void OrbitCamera::shift(int axis, float by, const QVector3D &roomSize)
{
    const float limit = roomSize[axis] / 1.5f;
    target[axis] = std::min(std::max(target[axis] + by, -limit), limit);
}

void OrbitCamera::pan(float right, float up, const QVector3D &roomSize)
{
    // The picture's two axes are expressed in room directions. With both angles 0, pan(1, 2) moves
    // the target by (-1, 2, 0).
    const float az = qDegreesToRadians(azimuth), el = qDegreesToRadians(elevation);
    const QVector3D rightwards(std::cos(az), 0, -std::sin(az));
    const QVector3D upwards(std::sin(el) * std::sin(az), std::cos(el), std::sin(el) * std::cos(az));
    const QVector3D way = -right * rightwards + up * upwards;
    for (int axis = 0; axis < 3; axis++) {
        shift(axis, way[axis], roomSize);
    }
}

void OrbitCamera::follow(const CameraParams &camera)
{
    azimuth = elevation = 0;
    distance = -camera.position.length();
    maximumDistance = std::max(maximumDistance, -distance); // else the first step would jump to the limit
    target = {camera.position.x(), camera.position.y(), 0};
    zoom = camera.zoom;
}

CameraParams OrbitCamera::toCameraParams(ProjectionType projection) const
{
    const float az = qDegreesToRadians(azimuth), el = qDegreesToRadians(elevation);
    CameraParams camera;
    camera.position = target + distance * QVector3D(std::cos(el) * std::sin(az), -std::sin(el),
                                                    std::cos(el) * std::cos(az));
    camera.pitch = -elevation;
    camera.yaw = -azimuth;
    camera.zoom = zoom;
    camera.projection = projection;
    return camera;
}

} // namespace Vis
