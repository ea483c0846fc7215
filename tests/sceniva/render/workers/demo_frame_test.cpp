/*
 * Runs the engine on a copy of the demo data, puts the levels of one cue into the DMX input and
 * draws the room off screen: without beams, with shadows, and as orthographic wires. The pictures
 * are compared by their total light alone. Engine, cue table and input buffer are global, so the
 * order counts: data directory, engine, room, levels, models, frames, and shutdown at the very
 * end.
 */
#include <gtest/gtest.h>

#include "engine/show/settings/universes.h"
#include "engine/show/settings/data_dir.h"
#include "sceniva/scene/engine/lifecycle.h"
#include "tests/support/sceniva/loaded_models.h"
#include "tests/support/sceniva/offscreen_view.h"
#include "tests/support/data_directory.h"
#include "tests/support/log_capture.h"
#include "tests/support/cue_levels.h"
#include "tests/support/source_tree.h"

#include <QCoreApplication>
#include <QDir>

using namespace Vis;

namespace
{

// Offsets are in bytes and counts in indices: an offset of 24 with 6 indices ends at 24 / 4 + 6 =
// 12, which may equal the size but not pass it. The store must hold indices, as std::ranges::max
// has no answer for an empty range.
void expectMeshesInsideTheStore(const RoomRenderer &renderer)
{
    const MeshStore &store = renderer.meshStore;
    EXPECT_LT(std::ranges::max(store.indices), store.vertices.size());
    for (uint32_t i = 0; i < renderer.objectBlocks->count(); i++) {
        const auto &block = renderer.objectBlocks->block<ObjectBlock>(i);
        for (const BlockRange &range : {block.triangles, block.edges, block.lensTriangles})
            EXPECT_LE(range.offset / sizeof(uint32_t) + range.count, store.indices.size()) << i;
    }
}

int64_t lightIn(const QImage &picture)
{
    int64_t sum = 0;
    for (int y = 0; y < picture.height(); y++) {
        for (int x = 0; x < picture.width(); x++)
            sum += qGray(picture.pixel(x, y));
    }
    return sum;
}

} // namespace

TEST(DemoFrame, IsLitAndDrawnWithoutAComplaint)
{
    DataDirectory directory;
    datadir_copy_tree(directory.path(), source_path("data/user"), false, false);
    QDir(directory.path()).mkpath("user/firmware");
    QDir::setCurrent(directory.path());
    ASSERT_EQ(vis_start_engine(), 1);
    {
        // The inner block lets go of the room and the view before vis_shutdown.
        const auto room = vis_room(0);
        vis_poll_rooms();
        ASSERT_TRUE(find_cue("Crossing"));
        std::ranges::copy(levels_of(*cue_table[find_cue("Crossing")]), dmx_input_buffer);
        vis_poll_rooms(); // heads of a new room are there at once
        waitForModels(*room);

        LogCapture log;
        OffscreenView view(room, {160, 90});
        view.data.renderOptions = HideAllBeams | HideProjIfNoBeam;
        const int64_t unlit = lightIn(view.draw());
        view.data.renderOptions = FixturesCastShadows;
        // At least a quarter more light is asked for: 1000 without beams needs more than 1250
        // here.
        EXPECT_GT(lightIn(view.draw()), unlit * 5 / 4);
        view.data.orthographic = view.data.wireframeAlt = true;
        EXPECT_GT(lightIn(view.draw()), 0);

        expectMeshesInsideTheStore(view.renderer);
        EXPECT_EQ(view.messages.join('\n'), "");
        // Lines that begin with "Using " are let through; any other line fails the test.
        EXPECT_EQ(log.lines().filter(QRegExp("^(?!Using )")).join('\n'), "");
    }
    vis_shutdown();
}
