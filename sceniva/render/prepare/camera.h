// Where the camera of a view stands and how far it sees.
#pragma once

#include "sceniva/render/frame/render_data.h"

namespace Vis
{

class Room;

// A box round everything that may be seen.
struct SceneBounds {
    QVector3D min, max;

    static SceneBounds ofRoom(const QVector3D &roomSize, const QVector3D &datum);
    void include(const QVector3D &point);
    bool operator==(const SceneBounds &) const = default;
};

// Makes the matrices and places of `data` follow its camera.
void updateCamera(RenderData &data, const SceneBounds &bounds);

// The distances between which the box lies in a direction, with a little to spare.
struct DepthRange {
    float near, far;
};
DepthRange depthRangeAlong(const SceneBounds &bounds, const QVector3D &eye, const QVector3D &direction);

// A camera that looks at the room from the front, so that it just fills the view.
CameraParams fitCameraToRoom(const RenderData &data);

// A camera that stands somewhere in the room and looks at a point of it.
CameraParams cameraLookingAt(const QVector3D &eye, const QVector3D &target, float roomHeight, float zoom);

// A camera that sees what an object in the room would see. `angle`: the field of view.
CameraParams cameraOfObject(const QMatrix4x4 &objectToRoom, const QVector3D &position, float roomHeight,
                            float angle);

// What the camera sees that a head's channel picked. Its zoom is -1 when there is none. Under the room's
// mutex.
CameraParams dmxCameraView(const Room &room);

} // namespace Vis
