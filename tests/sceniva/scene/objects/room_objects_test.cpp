/*
 * Builds room objects from small specs and checks what they work out for themselves: the class
 * that fits a type code, the box round an arc, label text, pictures, model sizes and the hollow
 * inside of a zone. The specs start from spec_of, and a test then changes the fields it is about.
 * Where cases stand in a table, the loop makes a fresh object for each row, so no row depends on
 * the one before.
 */
#include "sceniva/scene/objects/room_objects.h"

#include <gtest/gtest.h>

#include "sceniva/scene/models/model_data.h"
#include "sceniva/scene/objects/tracker_zone.h"
#include "tests/support/data_directory.h"

// The three edges differ by default, so a result that took the wrong axis shows up.
static RoomObjectSpec spec_of(int32_t type, const QVector3D &size = {2, 1, 3})
{
    RoomObjectSpec spec;
    spec.typeCode = type;
    spec.name = "Thing";
    spec.size = size;
    return spec;
}

TEST(RoomObjects, EachTypeHasItsClass)
{
    const struct {
        int32_t type;
        int kind; // -1: none
    } cases[] = {{0x10401, RENDER_STRAIGHT_TRUSS},
                 {0x10402, RENDER_PIPE},
                 {0x10403, RENDER_CURVED_TRUSS},
                 {0x700, RENDER_DRAPE},
                 {0x10501, RENDER_FORM},
                 {0x5ff, RENDER_FORM},
                 {0x600, RENDER_MODEL},
                 {0x800, RENDER_MODEL},
                 {0x10000, RENDER_HIDDEN},
                 {0x10400, -1},
                 {0x900, -1}};
    for (const auto &c : cases) {
        // No object at all is a valid answer here: 0x10400 and 0x900 have no class and count as
        // -1.
        const auto object = createRoomObject(7, spec_of(c.type));
        EXPECT_EQ(object ? int(object->renderKind()) : -1, c.kind) << std::hex << c.type;
        if (object) {
            // The render kind can't stand in for this check, because 0x5ff and 0x10501 are both
            // RENDER_FORM. A clone has to keep the exact code.
            EXPECT_EQ(object->clone()->typeCode(), c.type);
        }
    }
}

TEST(RoomObjects, CurvedTrussSpansItsArc)
{
    // An angle of 0, below 0 or above 360 counts as a full circle. The width is the chord: 2 *
    // sin(45°) = 1.41421 for 90 degrees. The offset is where the box ends in z, for 90 degrees at
    // the inner edge of the arc: -(1 - 0.3) * cos(45°) = -0.49497.
    const struct {
        float angle, used, width, offset;
    } cases[] = {
        {0, 360, 2, 1}, {-10, 360, 2, 1}, {400, 360, 2, 1}, {180, 180, 2, 0}, {90, 90, 1.41421f, -0.49497f}};
    for (const auto &c : cases) {
        RoomObjectSpec spec = spec_of(RIG_CURVED_TRUSS, {2, 0.3f, 0.3f});
        spec.param1 = c.angle;
        const CurvedTrussObject truss(1, spec);
        EXPECT_EQ(truss.arcAngle, c.used);
        EXPECT_NEAR(truss.size.x(), c.width, 1e-4f);
        EXPECT_NEAR(truss.zOffset, c.offset, 1e-4f);
        EXPECT_NEAR(truss.localCorners[0].z(), -1, 1e-4f) << "the top of the arc";
        EXPECT_NEAR(truss.localCorners[4].z(), c.offset, 1e-4f);
    }
}

TEST(RoomObjects, TrussesTellTheirTrim)
{
    RoomObjectSpec spec = spec_of(RIG_STRAIGHT_TRUSS);
    spec.position = {0, 6.5f, 0};
    const auto truss = createRoomObject(1, spec);
    EXPECT_EQ(truss->labelText(0, 1, false, false), "Thing Trim : 6.5m");
    EXPECT_EQ(truss->labelText(6, 0, false, false), "Thing");
    EXPECT_EQ(truss->labelText(7, 1, false, false), "");
}

TEST(RoomObjects, FormsShowPicturesAndMediaServers)
{
    const DataDirectory data;
    data.write("show/bitmaps/logo.png", "picture");
    // This file exists, so "../secret.png" below has to fail because it lies outside the bitmaps,
    // not because nothing is there.
    data.write("show/secret.png", "not a picture of a form");
    const struct {
        const char *resource;
        uint32_t server;
        bool picture;
    } cases[] = {
        {"", 0, false},    {"mp3 ", 3, false},     {"mp99999999999", 0, false}, {"logo.png", 0, true},
        {"mpx", 0, false}, {"gone.png", 0, false}, {"../secret.png", 0, false}};
    for (const auto &c : cases) {
        RoomObjectSpec spec = spec_of(FORM_SHEET);
        spec.resourceName = c.resource;
        const FormObject form(1, spec);
        EXPECT_EQ(form.mediaOutput, c.server) << c.resource;
        EXPECT_EQ(!form.picturePath.isEmpty(), c.picture) << c.resource;
    }
}

TEST(RoomObjects, ModelsKeepTheirProportions)
{
    auto data = std::make_shared<ModelData>();
    data->extents = {10, 20, 5};
    data->defaultSize = {1, 2, 0.5f};
    // The answer for what had the same id before the room was built again can come first.
    auto earlier = std::make_shared<ModelData>();
    earlier->extents = earlier->defaultSize = {7, 1, 7};
    const struct {
        QVector3D wanted, size;
    } cases[] = {
        {{0, 0, 0}, {1, 2, 0.5f}}, {{0, 4, 0}, {2, 4, 1}}, {{3, 0, 0}, {3, 6, 1.5f}}, {{1, 1, 1}, {1, 1, 1}}};
    for (const auto &c : cases) {
        ModelObject model(1, spec_of(OBJECT_MODEL, c.wanted));
        // A computed size must not replace the wanted one. Had this first answer done so, the next
        // would start from numbers that belong to another model. A single given edge scales the
        // rest: 4 over the default 2 doubles {1, 2, 0.5} to {2, 4, 1}.
        model.setModelData(earlier);
        model.setModelData(data);
        EXPECT_TRUE(qFuzzyCompare(model.size, c.size)) << c.wanted.y();
        model.setModelData(nullptr);
        EXPECT_FALSE(model.model);
    }
}

TEST(TrackerZone, WallsFitInside)
{
    RoomObjectSpec spec = spec_of(FORM_BOX);
    spec.param1 = 0.8f;
    const TrackerZoneShape box(spec);
    // The wall asked for, 0.8, is cut to half the shortest edge, 1 / 2 = 0.5. What remains inside
    // is (edge - 2 * 0.5) / edge: 1/2, 0 and 2/3.
    EXPECT_EQ(box.wallThickness, 0.5f);
    EXPECT_TRUE(qFuzzyCompare(box.innerScale, QVector3D(0.5f, 0, 2 / 3.0f)));
    spec.typeCode = FORM_SPHERE;
    EXPECT_EQ(TrackerZoneShape(spec).size, QVector3D(2, 2, 2));
    spec.size = {};
    EXPECT_EQ(TrackerZoneShape(spec).innerScale, QVector3D()) << "no division by zero";
}
