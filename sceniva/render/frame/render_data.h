// What one frame of a view is drawn with. The view fills it, the prepare worker adds the camera's matrices
// and copies it into a room renderer, which reads its copy.
#pragma once

#include "sceniva/render/focus_lines.h"

#include <QMatrix4x4>
#include <QMetaType>
#include <QSize>
#include <QVector3D>
#include <cstdint>

class QMutex;

namespace Vis
{

enum RenderOption : uint32_t {
    HideAllBeams = 0x1,
    HideMultiElementBeams = 0x4,
    HideStaticColourMixBeams = 0x8,
    HideStaticBeams = 0x10,
    HideProjIfNoBeam = 0x100, // a beam that is hidden in the haze lights no surface either
    NoBlurEdges = 0x800,
    NoShadows = 0x1000,
    FixturesCastShadows = 0x2000,
    HighQualityBeams = 0x4000,
    NoSelectionHighlight = 0x8000,
    NoUserModels = 0x20000,
    NoSmoothShadows = 0x40000,
};
using RenderOptions = uint32_t; // of RenderOption

constexpr float DEFAULT_ZOOM = 7.8823524f; // degrees

// Values of CameraParams::projection that the renderer and the room share with the views.
enum CameraProjection : int32_t { DMX_CAMERA_PERSPECTIVE = 17, DMX_CAMERA_ORTHOGRAPHIC = 18 };

struct CameraParams {
    QVector3D position; // added to the world: the negated place of the eye, from half the room's height
    float pitch = 0;    // degrees round x
    float yaw = 0;      // round y
    float roll = 0;     // round z
    float zoom = DEFAULT_ZOOM; // the field of view from top to bottom, degrees
    int32_t projection = 4;    // ProjectionType
    bool objectCamera = false; // its angles are those of an object in the room: turned the other way round

    bool operator==(const CameraParams &) const = default;
};

struct RenderData {
    int32_t generation = 0;  // counts every change
    QMutex *mutex = nullptr; // guards the record where two threads share it
    float beamBrightness = 0.5f;
    float roomSizeLength = 0;
    float roomBrightness = 1;
    QVector3D roomSize; // width, height, depth
    RenderOptions renderOptions = 0;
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
};

} // namespace Vis

Q_DECLARE_METATYPE(Vis::CameraParams)
Q_DECLARE_METATYPE(Vis::RenderData *)
