/*
 * Keeps the rectangle's state and tells listeners of changes. Both setters compare first and emit
 * only when something differs, so a listener that sets the same values again causes no further
 * signal. setAll reports all its values together.
 */
#include "sceniva/scene/calibration_rectangle_data.h"

#include <tuple>

namespace Vis
{

void CalibrationRectangleData::setAll(QVector3D newPos, float newXRot, float newYRot, float newZRot,
                                      float newLength, float newWidth)
{
    const auto now = std::tie(pos, xRot, yRot, zRot, lengthZ, widthX);
    const auto wanted = std::tie(newPos, newXRot, newYRot, newZRot, newLength, newWidth);
    if (now == wanted)
        return;
    std::tie(pos, xRot, yRot, zRot, lengthZ, widthX) = wanted;
    emit allChanged(pos, xRot, yRot, zRot, lengthZ, widthX);
}

void CalibrationRectangleData::setActive(bool wanted)
{
    if (wanted == active)
        return;
    active = wanted;
    emit activeChanged(active);
}

} // namespace Vis
