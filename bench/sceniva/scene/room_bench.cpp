// What one engine tick spends on a room that holds a whole rig, with every channel of it changing. It may
// cost a tenth of the tick's 40 ms with 1,000 heads.

#include <QCoreApplication>
#include <QDir>
#include <benchmark/benchmark.h>

#include "engine/foundation/tables/engine_size.h"
#include "engine/patch/heads.h"
#include "engine/patch/patching.h"
#include "engine/personality/library/library.h"
#include "engine/showfile/options.h"
#include "engine/showfile/setup.h"
#include "engine/showfile/show_file.h"
#include "sceniva/scene/engine/dmx_inputs.h"
#include "sceniva/scene/room/room.h"

static void start_engine()
{
    static int argc = 0;
    static const QCoreApplication application(argc, nullptr);
    if (head_table)
        return;
    QDir::setCurrent("data/user"); // bench runs in the project's folder
    engine_set_universes(400);
    prog_memory_init();
    show_set_defaults();
    option_visualiser = VISUALISER_AUTO_INSERT;
}

// Heads that are there already stay.
static bool patch_heads(int count)
{
    static int patched = 0, next = 1;
    static Personality *type = pers_load_file("show/heads/Generic_Moving Spot_31ch.hed");
    if (!type)
        return false;
    for (; patched < count; ++patched, next += type->channel_count)
        if (!patch_place_head(next, type, patched + 1))
            return false;
    rebuildDmxMap();
    return true;
}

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
