/*
 * Turns a camera's position, angles and zoom into the view and projection matrices of a frame, and
 * makes such cameras from a room, two points or an object. A camera's position says how far the
 * room is moved, counted from half its height, so the eye stands on the opposite side.
 * updateCamera undoes that offset and cameraRotation fixes the order of the angles; the functions
 * that make cameras have to match both. The projection is made twice, the second time with a
 * longer depth for beams.
 */
#include "sceniva/render/prepare/camera.h"

#include "sceniva/scene/room/room.h"

#include <QSizeF>
#include <QtMath>
#include <algorithm>
#include <cmath>

namespace Vis
{

namespace
{

constexpr float NEAREST = 0.1f;
constexpr float BEYOND = 120;              // how much farther beams may reach than everything else
constexpr float MARGIN = 0.5f;             // round a room that fills the view
constexpr float DEFAULT_SPAN = 0.1377904f; // what the default zoom shows of a distance of 1

// rotate() multiplies from the right, so the turn written last acts on a point first: yaw, pitch,
// roll for an object's camera, but roll, yaw, pitch otherwise. The angles of one order give a
// different view in the other.
QMatrix4x4 cameraRotation(const CameraParams &camera)
{
    QMatrix4x4 turn;
    if (camera.objectCamera) {
        turn.rotate(camera.roll, 0, 0, 1);
        turn.rotate(camera.pitch, -1, 0, 0);
        turn.rotate(camera.yaw, 0, -1, 0);
    } else {
        turn.rotate(camera.pitch, 1, 0, 0);
        turn.rotate(camera.yaw, 0, 1, 0);
        turn.rotate(camera.roll, 0, 0, 1);
    }
    return turn;
}

void setPerspective(RenderData &data, float aspect, const DepthRange &depth, const QMatrix4x4 &fromView)
{
    // A perspective needs planes in front of the eye. Depths of 20 to 50 give beams 0.1 to 170; a
    // scene wholly behind the eye still gets 0.1 to 0.11, never an empty or reversed range.
    const float near = std::max(depth.near, NEAREST), nearBeams = std::max(depth.near - BEYOND, NEAREST);
    data.projectionMatrix.perspective(data.camera.zoom, aspect, near, std::max(depth.far, near + 0.01f));
    data.beamProjectionMatrix.perspective(data.camera.zoom, aspect, nearBeams,
                                          std::max(depth.far + BEYOND, nearBeams + 0.01f));
    data.nearPlanePoint = data.cameraPosition + fromView.mapVector({0, 0, -near});
}

// How wide and how high a box of the room's size looks from here. From above, its depth is its height.
QSizeF roomAsSeen(const RenderData &data)
{
    // Adds up what each side of the box contributes to one axis of the view. A room 10 wide and 6
    // deep looks 10 wide from the front, 6 from the side and about 11.3 at 45 degrees. The lower
    // limit keeps the divisions by this size valid.
    const auto along = [&data](int viewAxis) {
        float extent = 0;
        for (int axis = 0; axis < 3; axis++) {
            extent += std::fabs(data.viewRotMatrix(viewAxis, axis)) * data.roomSize[axis];
        }
        return std::max(extent, 0.01f);
    };
    return {qreal(along(0)), qreal(along(1))};
}

void setOrthographic(RenderData &data, float aspect, const DepthRange &depth)
{
    // Squared, so twice the default zoom shows four times the width and height.
    const float zoom = std::pow(data.camera.zoom / DEFAULT_ZOOM, 2.0f);
    const QSizeF room = roomAsSeen(data);
    const float width = float(room.width()), height = float(room.height());
    // The side that is tighter decides. With an aspect of 2, a room of 10 by 4 (ratio 2.5) goes by
    // its width: half sizes 5 and 2.5.
    const bool byHeight = aspect > width / height;
    const float halfWidth = byHeight ? aspect * height / 2 : width / 2;
    const float halfHeight = byHeight ? height / 2 : halfWidth / aspect;
    const float x = (halfWidth + MARGIN) * zoom, y = (halfHeight + MARGIN) * zoom;
    data.projectionMatrix.ortho(-x, x, -y, y, depth.near, depth.far);
    // Planes behind the eye are valid here, so negative depths need no limit as they do in
    // perspective.
    data.beamProjectionMatrix.ortho(-x, x, -y, y, depth.near - BEYOND, depth.far + BEYOND);
    data.nearPlanePoint = data.viewRotMatrix.mapVector({0, 0, -depth.near});
}

} // namespace

// The room's origin is the middle of its floor, so x and z reach to both sides while y starts at
// 0. A room of 10, 4, 6 with a zero datum spans -5, 0, -3 to 5, 4, 3.
SceneBounds SceneBounds::ofRoom(const QVector3D &roomSize, const QVector3D &datum)
{
    const QVector3D corner(-roomSize.x() / 2, 0, -roomSize.z() / 2);
    return {corner - datum, corner + roomSize - datum};
}

void SceneBounds::include(const QVector3D &point)
{
    for (int axis = 0; axis < 3; axis++) {
        min[axis] = std::min(min[axis], point[axis]);
        max[axis] = std::max(max[axis], point[axis]);
    }
}

// Distances are negative behind the eye, and true lengths only if `direction` has length 1. Each
// bit of `corner` picks the low or high end of an axis: 5 is high x, low y, high z. Corner 0 sets
// both limits, as the starting zeros would otherwise pull the range to the eye.
DepthRange depthRangeAlong(const SceneBounds &bounds, const QVector3D &eye, const QVector3D &direction)
{
    constexpr float SPARE = 0.01f;
    float near = 0, far = 0;
    for (int corner = 0; corner < 8; corner++) {
        const QVector3D point(corner & 1 ? bounds.max.x() : bounds.min.x(),
                              corner & 2 ? bounds.max.y() : bounds.min.y(),
                              corner & 4 ? bounds.max.z() : bounds.min.z());
        const float distance = QVector3D::dotProduct(direction, point - eye);
        near = corner ? std::min(near, distance) : distance;
        far = corner ? std::max(far, distance) : distance;
    }
    return {near - SPARE, far + SPARE};
}

void updateCamera(RenderData &data, const SceneBounds &bounds)
{
    // In a room 4 high, a position of 0, 0, -20 puts the eye at 0, 2, 20, looking along -z.
    const QVector3D shift = data.camera.position - QVector3D(0, data.roomSize.y() / 2, 0);
    data.viewRotMatrix = cameraRotation(data.camera);
    data.viewMatrix = data.viewRotMatrix;
    data.viewMatrix.translate(shift);
    data.cameraPosition = -shift;

    const QMatrix4x4 fromView = data.viewRotMatrix.transposed();
    const DepthRange depth = depthRangeAlong(bounds, data.cameraPosition, fromView.mapVector({0, 0, -1}));
    // A view without a size yet would otherwise divide by zero.
    const QSize size = data.logicalSize.expandedTo({1, 1});
    const float aspect = float(size.width()) / float(size.height());
    // perspective() and ortho() multiply into the matrix they are called on, so last frame's
    // values have to go first.
    data.projectionMatrix = {};
    data.beamProjectionMatrix = {};
    if (data.orthographic) {
        setOrthographic(data, aspect, depth);
    } else {
        setPerspective(data, aspect, depth, fromView);
    }
    data.vpMatrix = data.projectionMatrix * data.viewMatrix;
    data.beamVpMatrix = data.beamProjectionMatrix * data.viewMatrix;
}

// Finds the height that must be visible and the distance at which the default zoom shows it,
// measured from the room's front face. A room of 10, 4, 6 at an aspect of 2 needs 10.5 / 2 = 5.25,
// so the eye stands about 38.1 + 3 from the middle.
CameraParams fitCameraToRoom(const RenderData &data)
{
    const QSize size = data.logicalSize.expandedTo({1, 1});
    const float aspect = float(size.width()) / float(size.height());
    const float width = data.roomSize.x(), height = data.roomSize.y();
    const float shown = width > aspect * height ? (width + MARGIN) / aspect : height + MARGIN;
    CameraParams camera;
    camera.position = {0, 0, -(shown / DEFAULT_SPAN + data.roomSize.z() / 2)};
    camera.projection = PROJECTION_PERSPECTIVE;
    return camera;
}

// Yaw is 0 along -z and grows towards +x; pitch is positive downwards. From 0, 5, 5 to the origin
// gives yaw 0 and pitch 45.
CameraParams cameraLookingAt(const QVector3D &eye, const QVector3D &target, float roomHeight, float zoom)
{
    const QVector3D way = target - eye;
    CameraParams camera;
    camera.position = QVector3D(0, roomHeight / 2, 0) - eye;
    camera.yaw = qRadiansToDegrees(std::atan2(way.x(), -way.z()));
    camera.pitch = qRadiansToDegrees(std::atan2(-way.y(), std::hypot(way.x(), way.z())));
    camera.zoom = zoom;
    return camera;
}

// Takes the angles out of the object's rotation so that cameraRotation, in its object order,
// yields the inverse of it. The matrix must be a pure rotation in its upper 3 by 3 part, since
// asin reads an element of it directly.
CameraParams cameraOfObject(const QMatrix4x4 &objectToRoom, const QVector3D &position, float roomHeight,
                            float angle)
{
    const auto &turn = objectToRoom;
    CameraParams camera;
    camera.position = -(position - QVector3D(0, roomHeight / 2, 0));
    const float sine = turn(1, 2);
    float pitch, yaw, roll = 0;
    // The float next below 1 is about 0.99999994, so this takes just 1 and beyond, which also
    // keeps asin within its range. Roll stays 0 and yaw carries the whole turn.
    if (std::fabs(double(sine)) > 0.9999999998) { // straight up or down yaw and roll are the same
        pitch = sine > 0 ? -float(M_PI_2) : float(M_PI_2);
        yaw = std::atan2(-turn(0, 1) * (sine > 0 ? 1.0f : -1.0f), turn(0, 0));
    } else {
        pitch = -std::asin(sine);
        roll = -std::atan2(turn(1, 0), turn(1, 1)); // the view turns it round z as it is
        yaw = std::atan2(turn(0, 2), turn(2, 2));
    }
    camera.pitch = qRadiansToDegrees(pitch);
    camera.yaw = qRadiansToDegrees(yaw);
    camera.roll = qRadiansToDegrees(roll);
    camera.zoom = angle;
    camera.projection = PROJECTION_DMX_PERSPECTIVE;
    camera.objectCamera = true;
    return camera;
}

// The index counts from 1; 0, a number past the list or an id that finds no item gives the camera
// with zoom -1.
CameraParams dmxCameraView(const Room &room)
{
    const int index = room.dmxCameraIndex;
    const RenderObject *camera = index >= 1 && size_t(index) <= room.cameraIds.size()
                                     ? room.findItem(room.cameraIds[index - 1])
                                     : nullptr;
    if (!camera) {
        CameraParams none;
        none.zoom = -1;
        none.projection = 0;
        return none;
    }
    return cameraOfObject(camera->worldMatrix, camera->position, room.dimensions.y(), room.dmxCameraAngle);
}

} // namespace Vis
