// What one frame of a view is drawn with. The view fills it, the prepare worker adds the camera's matrices
// and copies it into a room renderer, which reads its copy.
#pragma once

#include "sceniva/render/focus_lines.h"
#include "sceniva/scene/engine/view_options.h"

#include <QMatrix4x4>
#include <QMetaType>
#include <QSize>
#include <QVector3D>
#include <cstdint>

class QRecursiveMutex;

namespace Vis
{

constexpr float DEFAULT_ZOOM = 7.8823524f;  // degrees
constexpr float ROOM_WALL_THICKNESS = 0.1f; // of the floor too

struct CameraParams {
    QVector3D position; // added to the world: the negated place of the eye, from half the room's height
    float pitch = 0;    // degrees round x
    float yaw = 0;      // round y
    float roll = 0;     // round z
    float zoom = DEFAULT_ZOOM; // the field of view from top to bottom, degrees
    uint32_t projection = PROJECTION_FREE;
    bool objectCamera = false; // its angles are those of an object in the room: turned the other way round

    bool operator==(const CameraParams &) const = default;
};

struct RenderData {
    int32_t generation = 0;           // counts every change
    QRecursiveMutex *mutex = nullptr; // guards the record where two threads share it
    float beamBrightness = 0.5f;
    float roomSizeLength = 0;
    float roomBrightness = 1;
    QVector3D roomSize; // width, height, depth
    RenderOptions renderOptions;
    FocusLine focusLine;
    CalibrationRectangle calibrationRectangle;
    float devicePixelRatio = 1;
    QSize logicalSize{1, 1};
    QSize viewSize{1, 1}; // in device pixels

    QMatrix4x4 projectionMatrix;
    QMatrix4x4 beamProjectionMatrix; // with near and far planes that cut no beam
    QMatrix4x4 viewMatrix;
    QMatrix4x4 viewRotMatrix; // its rotation alone
    QMatrix4x4 vpMatrix;
    QMatrix4x4 beamVpMatrix;
    bool cameraChanged = true; // in a renderer's copy: vpMatrix isn't that of the frame before
    bool orthographic = false;

    CameraParams camera;
    QVector3D cameraPosition;
    QVector3D nearPlanePoint;
    bool wireframeAlt = false; // draw lines instead of light
    bool recompute = true;     // the matrices don't follow the camera yet
    uint32_t boundsSerial = 0; // of the scene's bounds that they were made for
};

} // namespace Vis

Q_DECLARE_METATYPE(Vis::CameraParams)
Q_DECLARE_METATYPE(Vis::RenderData *)
