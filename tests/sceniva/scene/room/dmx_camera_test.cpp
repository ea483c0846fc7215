/*
 * Feeds blocks of 20 DMX channels to the camera decoder and checks the mode, place and angles that
 * come out. Each case starts from a neutral block and changes the few bytes it is about, with the
 * room's size passed alongside.
 */
#include "sceniva/scene/room/dmx_camera.h"

#include <gtest/gtest.h>

#include <array>

// All channels in the middle: no move and no turn.
static std::array<uint8_t, 20> middle()
{
    std::array<uint8_t, 20> dmx{};
    // Channels count from 1 and the array from 0. The fine byte after each coarse one stays 0.
    for (int coarse : {1, 3, 5, 7, 9, 11})
        dmx[size_t(coarse) - 1] = 128;
    return dmx;
}

TEST(DmxCamera, ModesByKind)
{
    const struct {
        DmxCameraKind kind;
        uint8_t control;
        bool active;
        DmxCameraMode mode;
    } cases[] = {
        {CAMERA_VISUALISER, 0, true, CAMERA_OFF},       {CAMERA_VISUALISER, 2, true, CAMERA_LOOK_AT},
        {CAMERA_VISUALISER, 3, true, CAMERA_ORBIT},     {CAMERA_VISUALISER, 200, true, CAMERA_FREE},
        {CAMERA_GENERIC, 0, false, CAMERA_FREE},        {CAMERA_GENERIC, 1, true, CAMERA_OFF},
        {CAMERA_GENERIC_TARGET, 2, true, CAMERA_ORBIT},
    };
    for (const auto &c : cases) {
        DmxCameraState camera;
        camera.kind = c.kind;
        std::array<uint8_t, 20> dmx = middle();
        // The meaning of this channel depends on the kind: 2 is CAMERA_LOOK_AT for the visualiser
        // kind but CAMERA_ORBIT for the generic target kind.
        dmx[14] = c.control;
        dmx[19] = 1;
        camera.decode(dmx.data(), {20, 10, 20});
        EXPECT_EQ(camera.active, c.active) << c.kind << ' ' << int(c.control);
        EXPECT_EQ(camera.mode, uint32_t(c.mode)) << c.kind << ' ' << int(c.control);
        EXPECT_EQ(camera.fieldOfView, 40);
    }
}

TEST(DmxCamera, CirclesAndLooksAtItsTarget)
{
    DmxCameraState camera;
    camera.kind = CAMERA_GENERIC_TARGET;
    std::array<uint8_t, 20> dmx = middle();
    dmx[14] = 255;
    // 192 - 128 = 64, a quarter of the 256 steps.
    dmx[6] = 192;  // a quarter turn
    dmx[10] = 128; // 100 metres
    camera.decode(dmx.data(), {20, 10, 20});
    EXPECT_NEAR(camera.position.x(), -100, 1e-3f);
    EXPECT_NEAR(camera.position.z(), 0, 1e-3f);
    EXPECT_EQ(camera.angles, QVector3D(0, -90, 0));

    // Starts from defaults again, so that nothing of the circling camera remains.
    camera = {};
    camera.kind = CAMERA_VISUALISER;
    dmx = middle();
    dmx[14] = 2;
    dmx[19] = 1;
    dmx[4] = 32;                             // z = 0 before the room's own distance
    camera.decode(dmx.data(), {0.1f, 0, 0}); // a room so small that there is none
    // Camera and target coincide, so there is no direction to derive angles from.
    EXPECT_EQ(camera.angles, QVector3D(0, 0, 0)) << "on its target it keeps still";
}
