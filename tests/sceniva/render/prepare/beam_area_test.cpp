/*
 * Checks the clipping of polygons to the cube from -1 to 1, and the estimate of how many pixels
 * the visible beams cover, which is compared with a budget. The renderer is filled by hand, with
 * records and blocks but no drawing.
 */
#include <gtest/gtest.h>

#include "sceniva/render/prepare/beam_area.h"

TEST(BeamArea, ClipsToTheCube)
{
    EXPECT_EQ(clipPolygonToUnitCube({{-0.5f, 0, 0}, {0.5f, 0, 0}, {0, 0.5f, 0}}).size(), 3u);
    EXPECT_TRUE(clipPolygonToUnitCube({{2, 0, 0}, {3, 0, 0}, {2, 1, 0}}).empty());
    for (const QVector3D &corner : clipPolygonToUnitCube({{-9, -9, 0}, {9, -9, 0}, {0, 9, 0}})) {
        EXPECT_LE(std::abs(corner.x()), 1);
        EXPECT_LE(std::abs(corner.y()), 1);
    }
}

TEST(BeamArea, ComparesWhatTheBeamsCoverWithTheBudget)
{
    // Two beams that each fill a little more than the circle in the view's square: 8000 of 10000 pixels.
    Vis::RoomRenderer renderer;
    renderer.renderData.viewSize = {100, 100};
    renderer.beamBlocks.emplace(sizeof(BeamBlock), 256);
    for (const uint32_t item : {1, 2}) {
        BeamRecord &beam = renderer.beams[item].emplace_back(*renderer.beamBlocks);
        beam.visible = true;
        // The identity makes the beam's own cube the view's cube, so its picture fills the view.
        renderer.beamBlocks->block<BeamBlock>(beam.beamBlock).invBeamMat = QMatrix4x4();
    }
    const struct {
        int32_t maxArea;
        Vis::RenderOptions options;
        bool tooMuch;
    } cases[] = {
        {15000, {}, true},
        {20000, {}, false},
        {15000, Vis::NoShadows, false},
        {20000, Vis::HighQualityBeams, true},
        {15000, Vis::HideAllBeams, false},
        {0, {}, false},
    };
    for (const auto &c : cases) {
        renderer.renderData.renderOptions = c.options;
        EXPECT_EQ(beamsCoverTooMuch(renderer, c.maxArea), c.tooMuch) << c.maxArea << ' ' << int(c.options);
    }
    renderer.beams[1][0].visible = false;
    renderer.renderData.renderOptions = {};
    // One beam is left, 8000 pixels.
    EXPECT_FALSE(beamsCoverTooMuch(renderer, 15000));
}
