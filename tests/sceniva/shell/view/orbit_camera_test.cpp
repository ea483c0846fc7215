/*
 * Checks the arithmetic of the orbit camera: its limits, the view matrix that the renderer derives
 * from it, and how it takes over a camera that is farther away than the limit. Distances are
 * negative, so coming closer raises them towards zero.
 */
#include <gtest/gtest.h>

#include "sceniva/render/prepare/camera.h"
#include "sceniva/shell/view/orbit_camera.h"

using namespace Vis;

static const QVector3D ROOM(15, 6, 12);

TEST(OrbitCamera, KeepsItsLimits)
{
    const auto after = [](auto step) {
        OrbitCamera camera;
        step(camera);
        return camera;
    };
    // Azimuth wraps and elevation stops: 190 - 360 = -170, while 120 becomes 90.
    EXPECT_FLOAT_EQ(after([](auto &c) { c.turn(190); }).azimuth, -170);
    EXPECT_FLOAT_EQ(after([](auto &c) { c.turn(-400); }).azimuth, -40);
    EXPECT_FLOAT_EQ(after([](auto &c) { c.raise(120); }).elevation, 90);
    EXPECT_FLOAT_EQ(after([](auto &c) { c.raise(-95); }).elevation, -90);
    EXPECT_FLOAT_EQ(after([](auto &c) { c.approach(5); }).distance, -0.001f);
    EXPECT_FLOAT_EQ(after([](auto &c) { c.approach(-1000); }).distance, -500);
    EXPECT_FLOAT_EQ(after([](auto &c) { c.widen(-50); }).zoom, 1);
    EXPECT_FLOAT_EQ(after([](auto &c) { c.widen(100); }).zoom, 40);
    EXPECT_EQ(after([](auto &c) { c.shift(0, 20, ROOM); }).target, QVector3D(10, 0, 0));
    EXPECT_EQ(after([](auto &c) { c.pan(-3, 2, ROOM); }).target, QVector3D(3, 2, 0));
}

TEST(OrbitCamera, LooksAtItsTargetFromEverySide)
{
    OrbitCamera camera;
    camera.target = {1, 2, 3};
    camera.azimuth = 35;
    camera.elevation = -20;
    camera.distance = -10;
    RenderData data;
    data.roomSize = ROOM;
    data.camera = camera.toCameraParams(PROJECTION_PERSPECTIVE);
    updateCamera(data, SceneBounds::ofRoom(ROOM, {}));
    // The target counts from half the room's height, so this maps (0, 3, 0) - (1, 2, 3) = (-1, 1,
    // -3), which must lie straight ahead at the camera's distance.
    const QVector3D seen = data.viewMatrix.map(QVector3D(0, ROOM.y() / 2, 0) - camera.target);
    EXPECT_NEAR(seen.x(), 0, 1e-4);
    EXPECT_NEAR(seen.y(), 0, 1e-4);
    EXPECT_NEAR(seen.z(), -10, 1e-4);
}

TEST(OrbitCamera, StaysFarEnoughFromAHugeRoom)
{
    OrbitCamera camera;
    CameraParams far;
    far.position = {0, 0, -800};
    camera.follow(far);
    camera.approach(1);
    // A followed camera may be beyond -500, and the next step must go on from there instead of
    // jumping to the limit.
    EXPECT_FLOAT_EQ(camera.distance, -799);
}
