// The plot of a large rig: half moving heads, half bars of ten cells. With 2,000 fixtures a repaint, a click
// and a step of a drag may each take 40 ms, and twice the rig may cost 2.3 times as much to rebuild.

#include <benchmark/benchmark.h>

#include "bench/sceniva/rig.h"
#include "engine/patch/patching.h"
#include "engine/personality/library/library.h"
#include "engine/show/heads/heads.h"
#include "engine/show/items/items.h"
#include "engine/showfile/show_file.h"
#include "sceniva/plot/scene/scene.h"
#include "sceniva/plot/symbols/plot_object_symbol.h"
#include "sceniva/plot/view.h"
#include "sceniva/scene/engine/dmx_inputs.h"
#include "sceniva/scene/room/room.h"
#include "tests/support/sceniva/plot_mouse.h"

namespace
{

bool patch_bars(int count, int first_number)
{
    constexpr int first_channel = 100 * 512 + 1, channels_each = 64;
    Personality *type = pers_load_file("show/heads/Generic_Pixel Batten_10 cells 42ch.hed");
    for (int bar = 0; bar < count; ++bar)
        if (!type || !patch_place_head(first_channel + bar * channels_each, type, first_number + bar))
            return false;
    rebuildDmxMap();
    return true;
}

struct LargePlot {
    LargePlot(benchmark::State &state, int fixtures)
    {
        if (!patch_heads(fixtures / 2) || !patch_bars(fixtures / 2, fixtures / 2 + 1))
            state.SkipWithError("no fixtures: run it in the project's folder");
        constexpr uint32_t in_row = 50;
        for (StageItem *item = stage_items; item; item = item->next) {
            item->x = 1.2f * float(item->id % in_row);
            item->z = 0.8f * float(item->id / in_row);
        }
        vis_set_dmx_buffer(dmx.data());
        scene.setTheme(Plot::THEME_SCREEN);
        scene.setTransformText(false);
        scene.setFrameWidth(10);
        scene.setSelectMode(Plot::SELECT_HEADS, false);
        view.resize(1600, 900);
        view.show();
        engine_refresh_flags |= REFRESH_ITEMS;
        vis_poll_rooms();
        QApplication::processEvents();
        state.counters["cells"] =
            double(std::ranges::count(scene.items(), Plot::TYPE_ELEMENT_SYMBOL, &QGraphicsItem::type));
    }

    QPointF placeOf(uint32_t head) const
    {
        return scene.symbolOf(item_find_for_head_number(head)->id)->pos();
    }

    // The scene collects its changes in one pass of the event loop, and the view paints in the next.
    static void showChanges()
    {
        QApplication::processEvents();
        QApplication::processEvents();
    }

    std::vector<uint8_t> dmx = std::vector<uint8_t>(size_t(channel_count));
    Plot::Scene scene{vis_room(0)};
    Plot::View view{&scene};
    PlotMouse mouse{view};
};

// By the zoom.
void repaint_plot(benchmark::State &state)
{
    start_engine();
    LargePlot plot(state, 2000);
    plot.view.setScaleFactor(float(state.range(0)));
    QApplication::processEvents();
    for (auto _ : state)
        plot.view.viewport()->repaint();
}
BENCHMARK(repaint_plot)->Arg(1)->Arg(2)->Arg(4)->Unit(benchmark::kMillisecond);

// With the repaint that shows the selection.
void click_in_plot(benchmark::State &state)
{
    start_engine();
    LargePlot plot(state, 2000);
    for (auto _ : state) {
        plot.mouse.click(plot.placeOf(1500));
        plot.scene.room()->syncConsoleSelection();
        plot.showChanges();
    }
}
BENCHMARK(click_in_plot)->Unit(benchmark::kMillisecond);

// By the number of dragged fixtures, with the repaint.
void drag_in_plot(benchmark::State &state)
{
    start_engine();
    LargePlot plot(state, 2000);
    plot.scene.setSelectMode(Plot::SELECT_ITEMS, false);
    for (uint32_t head = 1; head <= state.range(0); ++head)
        plot.scene.selectItem(item_find_for_head_number(head)->id);
    plot.mouse.press(plot.placeOf(1));
    int step = 0;
    for (auto _ : state) {
        plot.mouse.moveBy({++step % 20 < 10 ? 1 : -1, 0});
        plot.showChanges();
    }
}
BENCHMARK(drag_in_plot)->Arg(1)->Arg(2000)->Unit(benchmark::kMillisecond);

void rebuild_plot(benchmark::State &state)
{
    start_engine();
    LargePlot plot(state, int(state.range(0)));
    plot.view.hide();
    for (auto _ : state)
        plot.scene.roomHasBeenCreated();
}
BENCHMARK(rebuild_plot)->Arg(1000)->Arg(2000)->Unit(benchmark::kMillisecond);

} // namespace
