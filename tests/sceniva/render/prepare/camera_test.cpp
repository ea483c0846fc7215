/*
 * Checks the matrices that updateCamera derives from the room, the view's size and the camera. The
 * room, view and camera must be set before the call, which fills in vpMatrix, viewMatrix and the
 * near plane. Known points of the room are then mapped to the view, where an edge is at 1 or -1.
 */
#include <gtest/gtest.h>

#include "sceniva/render/prepare/camera.h"

using namespace Vis;

namespace
{

RenderData dataOf(const QVector3D &room, QSize view)
{
    RenderData data;
    data.roomSize = room;
    data.logicalSize = view;
    return data;
}

} // namespace

TEST(Camera, AFittedRoomFillsTheView)
{
    const struct {
        QVector3D room;
        QSize view;
        QVector3D edge; // of the front of the room, that touches the view's edge but for the margin
    } cases[] = {{{10, 5, 4}, {100, 100}, {5.25f, 2.5f, 2}}, {{10, 5, 4}, {400, 100}, {0, 5.25f, 2}}};
    for (const auto &c : cases) {
        RenderData data = dataOf(c.room, c.view);
        data.camera = fitCameraToRoom(data);
        updateCamera(data, SceneBounds::ofRoom(c.room, {}));
        const QVector3D place = data.vpMatrix.map(c.edge);
        EXPECT_NEAR(std::max(std::abs(place.x()), std::abs(place.y())), 1, 0.001);
        EXPECT_LT(std::abs(place.z()), 1);
    }
}

TEST(Camera, OrthographicViewsShowTheRoomWithAMargin)
{
    RenderData data = dataOf({10, 5, 5}, {200, 100});
    data.orthographic = true;
    data.camera.position = {0, 0, -50};
    updateCamera(data, SceneBounds::ofRoom(data.roomSize, {}));
    // The margin is 0.5 beyond the side, 10 / 2, and beyond the top, 5.
    EXPECT_NEAR(data.vpMatrix.map(QVector3D(5.5f, 2.5f, 0)).x(), 1, 0.0001);
    EXPECT_NEAR(data.vpMatrix.map(QVector3D(0, 5.5f, 0)).y(), 1, 0.0001);
}

TEST(Camera, TheTopViewShowsADeepRoomWhole)
{
    RenderData data = dataOf({10, 4, 20}, {100, 100});
    data.orthographic = true;
    data.camera.pitch = 90;
    updateCamera(data, SceneBounds::ofRoom(data.roomSize, {}));
    // Seen from above, the depth takes the place of the height: 20 / 2 + 0.5.
    EXPECT_NEAR(std::abs(data.vpMatrix.map(QVector3D(0, 0, 10.5f)).y()), 1, 0.0001);
}

TEST(Camera, InsideTheRoomNothingIsCutOff)
{
    RenderData data = dataOf({10, 5, 5}, {100, 100});
    updateCamera(data, SceneBounds::ofRoom(data.roomSize, {}));
    EXPECT_EQ(data.cameraPosition, QVector3D(0, 2.5f, 0));
    EXPECT_EQ(data.nearPlanePoint, QVector3D(0, 2.5f, -0.1f));
    // The near plane is only 0.1 in front of the camera, and depth starts there at -1.
    EXPECT_NEAR(data.vpMatrix.map(QVector3D(0, 2.5f, -0.1f)).z(), -1, 0.001);
}

TEST(Camera, SeesWhatAnObjectSees)
{
    // At a pitch of 90 or -90, yaw and roll turn about the same axis and many pairs of angles give
    // the same view. So the matrices are compared, not the angles.
    const QVector3D turns[] = {{0, 0, 0}, {10, 40, -25}, {-60, 170, 5}, {90, 30, 0}, {-90, -45, 0}};
    for (const QVector3D &turn : turns) {
        QMatrix4x4 object;
        object.translate(1, 2, 3);
        // Each call multiplies from the right, so a point is rolled first, then pitched, then
        // yawed.
        object.rotate(turn.y(), 0, 1, 0);
        object.rotate(turn.x(), 1, 0, 0);
        object.rotate(turn.z(), 0, 0, 1);
        RenderData data = dataOf({10, 5, 5}, {100, 100});
        data.camera = cameraOfObject(object, {1, 2, 3}, 5, 40);
        updateCamera(data, SceneBounds::ofRoom(data.roomSize, {}));
        // The view undoes the object's place and turn, so the product is the identity.
        const QMatrix4x4 both = data.viewMatrix * object;
        for (int i = 0; i < 16; i++)
            EXPECT_NEAR(both.constData()[i], QMatrix4x4().constData()[i], 0.0005) << turn.x() << " " << i;
    }
}
