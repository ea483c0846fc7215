// What a frame costs before the GPU gets it, with a rig of lit heads: 4 ms at most for 1,000 of them. A frame
// in which nothing changed allocates nothing.

#include <QRecursiveMutex>
#include <benchmark/benchmark.h>

#include "bench/sceniva/allocations.h"
#include "bench/sceniva/rig.h"
#include "engine/foundation/tables/engine_size.h"
#include "engine/showfile/show_file.h"
#include "sceniva/render/batch/media_server_previews.h"
#include "sceniva/render/frame/room_renderer.h"
#include "sceniva/render/prepare/prepare_worker.h"
#include "sceniva/render/textures/texture_store.h"
#include "sceniva/scene/engine/dmx_inputs.h"
#include "sceniva/scene/room/room.h"

namespace
{

// The worker keeps company with the previews and textures whose addresses it gets, so these are
// declared before it and destroyed after it.
struct PreparedRoom {
    // The engine gets the bare address of these bytes, so the vector must not be resized
    // afterwards.
    std::vector<uint8_t> dmx = std::vector<uint8_t>(size_t(channel_count));
    std::shared_ptr<Vis::Room> room;
    MediaServerPreviews previews;
    TextureStore textures;
    Vis::PrepareWorker worker{&previews, &textures};
    Vis::RoomRenderer renderer;
    Vis::RenderData data;
    QRecursiveMutex mutex;

    PreparedRoom()
    {
        vis_set_dmx_buffer(dmx.data());
        room = vis_room(0);
        engine_refresh_flags |= REFRESH_ITEMS;
        vis_poll_rooms();
        worker.room = room;
        // No OpenGL context exists here. The block buffers are therefore made by hand with a fixed
        // alignment, and the renderer is marked as initialised.
        constexpr size_t alignment = 256;
        renderer.objectBlocks.emplace(sizeof(ObjectBlock), alignment);
        renderer.beamBlocks.emplace(sizeof(BeamBlock), alignment);
        renderer.crossSections.emplace(sizeof(CrossSectionBlock), alignment);
        renderer.initialised = true;
        data.mutex = &mutex;
        data.viewSize = data.logicalSize = {1280, 720};
        data.roomSize = room->dimensions;
        // Reads the sizes from data, so it has to follow them.
        data.camera = Vis::fitCameraToRoom(data);
        // Step 0 lights the heads without moving the other channels. The prepare after it keeps
        // the cost of the very first frame out of the measured loop.
        changeHeads(0);
        prepare();
    }

    void prepare() { worker.prepareForRenderGL3(&renderer, &data, false); }
    void changeHeads(uint8_t step)
    {
        light_heads(dmx, step);
        vis_poll_rooms();
    }
};

} // namespace

static void prepare_frame(benchmark::State &state)
{
    start_engine();
    if (!patch_heads(int(state.range(0)))) {
        state.SkipWithError("no fixtures: run it in the project's folder");
        return;
    }
    const bool changing = state.range(1);
    PreparedRoom prepared;
    size_t allocated = 0;
    for (auto _ : state) {
        state.PauseTiming();
        // 7 is odd, so a level runs through all 256 values before it repeats: 250 is followed by
        // 1.
        if (changing)
            prepared.changeHeads(7);
        // Read after the heads have changed, so that only what prepare allocates is counted.
        const size_t before = allocations;
        state.ResumeTiming();
        prepared.prepare();
        // Overwritten in each pass: the counter shows the last frame, when buffers have had time
        // to reach their size.
        allocated = allocations - before;
    }
    state.counters["lit"] = lit_beams(prepared.renderer);
    state.counters["allocations"] = double(allocated);
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(prepare_frame)
    ->ArgNames({"heads", "changing"})
    ->ArgsProduct({{1000, 2000}, {0, 1}})
    ->Unit(benchmark::kMillisecond);
