/*
 * Loads the built-in models from the Qt resources with loadModel and measures their geometry. One
 * test compares the vertices with the stated extents, the catalogue's default height and the flat
 * outlines. The other looks out from the origin through the camera model's triangles and wants
 * none that faces it in the picture.
 */
#include "engine/show/items/catalogue.h"
#include "sceniva/scene/models/model_file.h"

#include <gtest/gtest.h>

TEST(BuiltInModels, StandOnTheFloorInTheirSize)
{
    struct Case {
        const char *file;
        uint32_t code; // of the item catalogue; 0: none
    };
    const Case cases[] = {
        {"Camera", 0},
        {"FurnitureDrumkit", 0x50001},
        {"FurnitureLecturn", 0x50002},
        {"FurnitureAmp", 0x50003},
        {"FurnitureBass", 0x50004},
        {"FurnitureGuitar", 0x50005},
        {"FurnitureBoomMicStand", 0x50006},
        {"FurnitureStraightMicStand", 0x50007},
        {"FurnitureGrandPiano", 0x50008},
        {"FurnitureKeyboard", 0x50009},
        {"FurnitureRK620", 0x5000a},
        {"FurnitureTurntable", 0x5000b},
        {"PeopleManStanding", 0x60001},
        {"PeopleWomanStanding", 0x60002},
        {"PeopleManSitting", 0x60003},
        {"PeopleWomanSitting", 0x60004},
    };
    for (const Case &test : cases) {
        SCOPED_TRACE(test.file);
        const ModelDataPtr model = loadModel(QString(":/models/%1.vmo").arg(test.file));
        ASSERT_TRUE(model);
        // The limits start inside out, so that the first vertex replaces both. Without vertices
        // they would stay so and fail the comparisons below.
        QVector3D low(9, 9, 9), high(-9, -9, -9);
        for (const ModelVertex &vertex : model->vertices)
            for (int axis = 0; axis < 3; ++axis) {
                low[axis] = std::min(low[axis], vertex.position[axis]);
                high[axis] = std::max(high[axis], vertex.position[axis]);
            }
        // Centred in x and z, but standing on y = 0: extents of (2, 3, 1) demand corners at (-1,
        // 0, -0.5) and (1, 3, 0.5).
        const QVector3D half = model->extents / 2;
        EXPECT_LT((low - QVector3D(-half.x(), 0, -half.z())).length(), 1e-4f);
        EXPECT_LT((high - QVector3D(half.x(), 2 * half.y(), half.z())).length(), 1e-4f);
        if (test.code) {
            EXPECT_NEAR(model->extents.y(), item_type_default_dims(test.code), 1e-4);
        }
        // Outlines are scaled to a unit square. Each must stay inside it and also nearly fill it,
        // from 0.01 to 0.99 across and 0.03 to 0.97 down.
        for (int projection = 0; projection < 3; ++projection) {
            const QRectF outline = outlinePath(*model, projection).boundingRect();
            EXPECT_TRUE(QRectF(-0.001, -0.001, 1.002, 1.002).contains(outline));
            EXPECT_TRUE(outline.contains(QRectF(0.01, 0.03, 0.98, 0.94)));
        }
    }
}

// The renderer draws faces that turn to the eye, and a camera films from its origin to -z.
TEST(BuiltInModels, ACameraDoesNotFilmItself)
{
    const ModelDataPtr model = loadModel(":/models/Camera.vmo");
    ASSERT_TRUE(model);
    for (size_t i = 0; i < model->triangleIndices.size(); i += 3) {
        QVector3D corners[3];
        for (int k = 0; k < 3; ++k)
            corners[k] = model->vertices[model->triangleIndices[i + k]].position;
        const QVector3D normal = QVector3D::normal(corners[0], corners[1], corners[2]);
        // The eye is the origin, so -corners[0] points from the face to it. A triangle without
        // area has a null normal and is skipped here too.
        if (QVector3D::dotProduct(normal, -corners[0]) < 0.001f)
            continue;                           // seen from behind, or edge-on
        // The value is the cosine of the angle between the corner and -z. Half of 100 degrees has
        // a cosine of about 0.643, so a corner at (1, 0, -1) with 0.707 would be in the picture.
        for (const QVector3D &corner : corners) // out of a picture 100 degrees wide
            EXPECT_LT(-corner.normalized().z(), 0.64f)
                << corner.x() << " " << corner.y() << " " << corner.z();
    }
}
