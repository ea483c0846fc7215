// A camera that circles round a point of the room, as the user steers it. Each way to steer keeps its limits.
#pragma once

#include "sceniva/render/frame/render_data.h"

#include <QVector3D>

namespace Vis
{

struct OrbitCamera {
    float azimuth = 0;   // round the vertical axis, -180 to 180 degrees
    float elevation = 0; // -90 to 90 degrees
    float distance = 0;  // of the target, negative
    QVector3D target;    // negated, from the middle of the room
    float zoom = DEFAULT_ZOOM;
    float maximumDistance = 500;

    static OrbitCamera ofPreset(ProjectionType projection); // top, front or side

    void turn(float degrees);
    void raise(float degrees);
    void approach(float by);
    void widen(float degrees);
    void shift(int axis, float by, const QVector3D &roomSize);
    void pan(float right, float up, const QVector3D &roomSize); // across the picture

    void follow(const CameraParams &camera); // takes the place of `camera` and looks straight ahead
    CameraParams toCameraParams(ProjectionType projection) const;
};

} // namespace Vis
