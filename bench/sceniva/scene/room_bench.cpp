// What one engine tick spends on a room that holds a whole rig, with every channel of it changing. It may
// cost a tenth of the tick's 40 ms with 1,000 heads.

#include <benchmark/benchmark.h>

#include "bench/sceniva/rig.h"
#include "engine/foundation/tables/engine_size.h"
#include "engine/showfile/show_file.h"
#include "sceniva/scene/engine/dmx_inputs.h"
#include "sceniva/scene/room/room.h"

static void tick_room(benchmark::State &state)
{
    start_engine();
    if (!patch_heads(int(state.range(0)))) {
        state.SkipWithError("no fixtures: run it in the project's folder");
        return;
    }
    std::vector<uint8_t> dmx(static_cast<size_t>(channel_count));
    vis_set_dmx_buffer(dmx.data());
    const auto room = vis_room(0);
    engine_refresh_flags |= REFRESH_ITEMS;
    vis_poll_rooms();
    room->updateItems();
    for (auto _ : state) {
        state.PauseTiming();
        for (uint8_t &level : dmx)
            level = uint8_t(level + 7);
        state.ResumeTiming();
        vis_poll_rooms();
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(tick_room)->Arg(1000)->Arg(2000)->Unit(benchmark::kMillisecond);
