/*
 * Places the beams of a hand-made fixture head and reads the results from three places: the beam
 * records, the uniform blocks and the lens entries. An element's state first goes into the head's
 * lens, then placeFixtureBeams turns lens, room and options into matrices, colours and flags.
 * Tests that change the head's position must update it and recompute its transforms before
 * placing. The geometry is checked by mapping points through the stored matrices.
 */
#include <gtest/gtest.h>

#include "sceniva/render/frame/render_data.h"
#include "sceniva/render/prepare/beam_placement.h"
#include "sceniva/scene/decode/decoder_set.h"
#include "sceniva/scene/fixture/multi_tilt_render_object.h"
#include "sceniva/scene/fixture/static_fixture_render_object.h"

#include <QtMath>

namespace
{

constexpr float LENS_RADIUS = 0.08f;

// A head that hangs 5 m above the floor.
struct Rig {
    // Declared before beams, so that the blocks are destroyed after the records made from them.
    ObjectUniformBlock blocks{sizeof(BeamBlock), 256}, crossSections{sizeof(CrossSectionBlock), 256};
    std::vector<BeamRecord> beams;
    std::vector<LensEntry> lenses{LensEntry()};
    Vis::RenderData frame;
    FixtureTemplateSpec spec;
    ElementState state;
    std::unique_ptr<StaticFixtureRenderObject> head;
    HeadItemSpec item;
    QVector3D datum;

    explicit Rig(int beamCount = 1)
    {
        spec.lensKind = LENS_SPOT;
        spec.templateType = TEMPLATE_SPOT;
        spec.headSize = {0.3f, 0.5f, 0.3f};
        spec.columns = spec.rows = 1;
        head = std::make_unique<StaticFixtureRenderObject>(spec);
        head->addLens(0, {LENS_SPOT, 2 * LENS_RADIUS}, state);
        // 5.25 - 0.5 / 2 puts the lens at a height of 5.
        item.position = {1, 5.25f, 2}; // the lens is half a head lower
        head->update(item);
        head->recomputeTransforms();
        frame.roomSize = {10, 6, 8};
        frame.cameraPosition = {0, 2, 20};
        crossSections.append();
        for (int i = 0; i < beamCount; i++)
            beams.emplace_back(blocks);
    }
    // Brings the state into the lens. Without it, a change of state would not reach the next
    // placing.
    void show()
    {
        FixtureLevelState level;
        head->lenses[0].updateFromState(state, level, true);
    }
    // Can be called again after any change. The result refers to the first record's block, which
    // the next call writes over.
    const BeamBlock &place()
    {
        show();
        placeFixtureBeams(*head, lenses, {blocks, crossSections, beams, frame, datum});
        return blocks.block<BeamBlock>(beams[0].beamBlock);
    }
    // In the cross-section, 0 to 1.
    QVector3D imageOf(const QVector3D &point)
    {
        const BeamBlock &block = place();
        // The block holds the matrix by columns, as shaders read it, but QMatrix4x4 takes an array
        // by rows, so it must be transposed. The mapping also divides by w, which makes the cone a
        // cylinder.
        return QMatrix4x4(block.textureProjMatrix.columns).transposed().map(point);
    }
};

} // namespace

TEST(BeamPlacement, ADownlightMakesADiscOfItsAngleRightBelowIt)
{
    Rig rig;
    // Half the beam angle on either side, and the lens's own radius on top: 0.08 + 5 * 0.176 =
    // 0.96.
    const float radius = LENS_RADIUS + 5 * std::tan(qDegreesToRadians(10.0f));
    const QVector3D middle = rig.imageOf({1, 0, 2}), edge = rig.imageOf({1 + radius, 0, 2});
    EXPECT_NEAR(middle.x(), 0.5, 0.001);
    EXPECT_NEAR(middle.y(), 0.5, 0.001);
    EXPECT_NEAR(std::hypot(edge.x() - 0.5, edge.y() - 0.5), 0.5, 0.002);
    EXPECT_GT(middle.z(), 0);
    EXPECT_LT(middle.z(), 1);

    // The mesh that is drawn for it holds just that light.
    const QMatrix4x4 mesh = QMatrix4x4(rig.place().invBeamMat.columns).transposed();
    // z = -1 is the end at the lens, where the mesh is just as wide as the lens and 5 above the
    // floor.
    const QVector3D corner = mesh.map(QVector3D(1, 0, -1));
    EXPECT_NEAR(std::hypot(corner.x() - 1, corner.z() - 2), LENS_RADIUS, 0.002);
    EXPECT_NEAR(corner.y(), 5, 0.002);
}

TEST(BeamPlacement, LightFollowsTheElement)
{
    Rig rig;
    rig.state.red = 0.5f;
    // 0.5 * 0.5 / 0.9 = 0.278. The lens entry below keeps the plain 0.5, without that factor.
    EXPECT_NEAR(rig.place().colour.x(), 0.5 * 0.5 / 0.9, 0.0001); // by the view's brightness, for one beam
    EXPECT_TRUE(rig.beams[0].visible);
    EXPECT_EQ(rig.lenses[0].colour, QVector3D(0.5f, 1, 1));

    // Any one of these is enough to switch the beam off. Each gets a new rig, so that no change
    // helps another.
    void (*const darken[])(Rig &) = {
        [](Rig &r) { r.state.intensity = 0; },
        [](Rig &r) { r.state.shutterOpen = false; },
        [](Rig &r) { r.state.red = r.state.green = r.state.blue = 0; },
        [](Rig &r) { r.head->lensFactor = 0; },
        [](Rig &r) { r.head->setLensEnabled(false); },
    };
    for (const auto &change : darken) {
        Rig dark;
        change(dark);
        EXPECT_EQ(dark.place().colour, QVector4D());
        EXPECT_FALSE(dark.beams[0].visible);
    }
}

// A blinder: its gel is in front of each lamp, and each lamp has its own shutter.
TEST(BeamPlacement, LampsBehindOneLensMixTheirLight)
{
    Rig rig;
    // These four lamps share lens 0, and so one beam record.
    for (uint32_t i = 0; i < 4; i++)
        rig.head->addBeam(i, {LENS_WASH, 2 * LENS_RADIUS}, {});
    HeadItemSpec item;
    item.colour = {1, 0.5f, 0};
    rig.head->update(item);
    for (const int open : {4, 1, 0}) {
        showFixtureDmx(*rig.head, std::vector<DecoderSet>(5), {}, true);
        // Closes 4 - open lamps, after showFixtureDmx has set up the elements and before the beams
        // are placed.
        for (int i = 0; i < 4 - open; i++)
            rig.head->beams[size_t(i)].shutterPhase = false;
        placeFixtureBeams(*rig.head, rig.lenses, {rig.blocks, rig.crossSections, rig.beams, rig.frame, {}});
        // With one of four open the lens shows a quarter of the gel, (0.25, 0.125, 0). The gel's
        // ratio of green to red, one half, must hold for the beam too; with none open both are 0.
        EXPECT_EQ(rig.lenses[0].colour, item.colour * float(open) / 4) << open;
        EXPECT_EQ(rig.beams[0].visible, open > 0);
        const QVector4D colour = rig.blocks.block<BeamBlock>(rig.beams[0].beamBlock).colour;
        EXPECT_FLOAT_EQ(colour.y(), colour.x() / 2) << open;
    }
}

TEST(BeamPlacement, OptionsHideBeamsOfTheirKind)
{
    Rig rig;
    rig.place();
    EXPECT_TRUE(rig.beams[0].drawBeam);
    rig.frame.renderOptions = Vis::HideStaticBeams;
    rig.place();
    // Only the light in the air goes; the projection on surfaces stays.
    EXPECT_FALSE(rig.beams[0].drawBeam);
    EXPECT_TRUE(rig.beams[0].drawProjection);
}

TEST(BeamPlacement, GobosAndPrismsReachTheRecord)
{
    Rig rig;
    rig.place();
    ASSERT_EQ(rig.beams[0].gobos.size(), 1u);
    EXPECT_EQ(rig.beams[0].gobos[0].texture, 1u); // the open spot
    rig.state.goboSlot1 = 0x0D000002;
    rig.state.goboSlot2 = 0x0E000001;
    rig.state.goboAngle2 = 30;
    rig.state.prismSlot = 0x32000003;
    rig.state.prismAngle = 45;
    rig.place();
    const BeamRecord &beam = rig.beams[0];
    // Two slots in use give two gobos, which replace the open spot. Each has its own
    // cross-section, as they turn independently.
    ASSERT_EQ(beam.gobos.size(), 2u);
    EXPECT_EQ(beam.gobos[0].crossSection, 0u);
    EXPECT_EQ(beam.gobos[1].crossSection, 1u);
    EXPECT_EQ(beam.prismCount, 1);
    EXPECT_EQ(beam.prisms[0].facets.size(), 3u);
    EXPECT_EQ(beam.prismAngles[0], 45);
    // The lens shows the first gobo: its slot id takes the place of the lens kind.
    EXPECT_EQ(rig.lenses[0].lensKind, 0x0D000002u);
}

TEST(BeamPlacement, TheMeshEndsBelowTheFloorWhenAllLightMeetsIt)
{
    // Stands for a mesh that isn't cut. It is also the start value of the search for the highest
    // corner, so it must lie below any real end.
    constexpr float WHOLE = -100;
    const struct {
        const char *name;
        QVector3D head;
        float slant, datum;
        Vis::RenderOptions options;
        float end; // of its highest corner
    } cases[] = {
        {"over the floor", {1, 5.25f, 2}, 0, 0, {}, -0.1f},
        {"at a slant", {1, 5.25f, 2}, 20, 0, {}, -0.1f},
        {"the floor is lower", {1, 5.25f, 2}, 0, 1, {}, -1.1f},
        {"past its edge", {4.9f, 5.25f, 2}, 0, 0, {}, WHOLE},
        {"the lens is below it", {1, 0.1f, 2}, 0, 0, {}, WHOLE},
        {"light goes through", {1, 5.25f, 2}, 0, 0, Vis::NoShadows, WHOLE},
    };
    for (const auto &c : cases) {
        Rig rig;
        rig.item.position = c.head;
        rig.item.rotation = {c.slant, 0, 0};
        rig.head->update(rig.item);
        rig.head->recomputeTransforms();
        rig.datum.setY(c.datum);
        rig.frame.renderOptions = c.options;
        const BeamBlock &block = rig.place();
        const QMatrix4x4 toWorld = QMatrix4x4(block.invBeamMat.columns).transposed();
        float highest = WHOLE;
        for (const float x : {-1.0f, 1.0f})
            for (const float y : {-1.0f, 1.0f})
                highest = std::max(highest, toWorld.map(QVector3D(x, y, 1 - block.meshCut)).y());
        if (c.end == WHOLE)
            EXPECT_EQ(block.meshCut, 0) << c.name;
        else
            EXPECT_NEAR(highest, c.end, 0.001) << c.name;
    }
}

TEST(BeamPlacement, ExtremeAnglesGiveNumbers)
{
    // At 0 the cone has no width to divide by, and half of 200 degrees is past 90, where the
    // tangent turns negative. A single infinite or undefined number would spoil the whole matrix.
    for (const float angle : {0.0f, 0.1f, 170.0f, 200.0f}) {
        Rig rig;
        rig.state.beamAngle = angle;
        const BeamBlock &block = rig.place();
        for (const float number : block.textureProjMatrix.columns)
            EXPECT_TRUE(std::isfinite(number)) << angle;
        for (const float number : block.invBeamMat.columns)
            EXPECT_TRUE(std::isfinite(number)) << angle;
    }
}

TEST(BeamPlacement, MoreOriginsThanRecordsAreLeftOut)
{
    Rig rig(1);
    // Four origins but one record: placing has to stop at the end of the records and still serve
    // the first.
    rig.head->lenses[0].cellPositions.resize(4);
    rig.place();
    EXPECT_TRUE(rig.beams[0].visible);
}
