/*
 * Keeps the place and size of a zone and derives from its wall thickness the scale that shrinks
 * the outer shape to the inner one.
 */
#include "sceniva/scene/objects/tracker_zone.h"

#include <algorithm>

#include "sceniva/scene/objects/room_objects.h"

TrackerZoneShape::TrackerZoneShape(const RoomObjectSpec &spec) : typeCode(spec.typeCode)
{
    update(spec.position, spec.rotation, spec.size, spec.param1);
}

void TrackerZoneShape::update(const QVector3D &newPosition, const QVector3D &newRotation,
                              const QVector3D &newSize, float thickness)
{
    position = newPosition;
    rotation = newRotation;
    size = newSize;
    float across; // twice the greatest possible thickness of the wall
    if (typeCode == FORM_BOX) {
        across = std::min({size.x(), size.y(), size.z()});
    } else if (typeCode == FORM_CYLINDER) {
        // Depth follows width before the scale is worked out, which keeps the inner shape round
        // too.
        size.setZ(size.x());
        across = std::min(size.x(), size.y());
    } else if (typeCode == FORM_SPHERE) {
        size = {size.x(), size.x(), size.x()};
        across = size.x();
    } else {
        return;
    }
    wallThickness = std::max(0.0f, std::min(across / 2, thickness));
    // The wall takes its thickness off both sides: a 4 m sphere with a 0.5 m wall gives 1 - 1 / 4
    // = 0.75.
    const auto inner = [this](float outer) { return outer > 0 ? 1 - 2 * wallThickness / outer : 0; };
    innerScale = {inner(size.x()), inner(size.y()), inner(size.z())};
}
