#pragma once
// A zone in which a tracking system looks for performers.

#include "sceniva/scene/object_specs.h"

struct TrackerZoneShape {
    QVector3D position;
    QVector3D rotation; // degrees
    QVector3D size;     // spheres and cylinders are round
    QVector3D innerScale;
    float wallThickness = 0;
    int32_t typeCode = 0; // FORM_BOX, FORM_CYLINDER or FORM_SPHERE

    TrackerZoneShape() = default;
    explicit TrackerZoneShape(const RoomObjectSpec &spec); // the wall's thickness is param1
    void update(const QVector3D &position, const QVector3D &rotation, const QVector3D &size, float thickness);
    bool operator==(const TrackerZoneShape &other) const = default;
};
