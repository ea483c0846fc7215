// The whole paperwork of a large rig, 50 heads a truss. Twice the rig may cost 2.3 times as much.

#include <benchmark/benchmark.h>

#include <QTemporaryDir>

#include "bench/sceniva/rig.h"
#include "engine/show/items/catalogue.h"
#include "engine/show/items/placement.h"
#include "engine/showfile/show_file.h"
#include "sceniva/plot/report/report_document.h"
#include "sceniva/scene/room/room.h"

// Expects heads with the numbers 1 to "heads". 120 of them get three trusses at z = 0, 1 and 2,
// the last with 20 heads.
static void hang_on_trusses(int heads)
{
    constexpr int on_each = 50;
    StageItem *truss = nullptr;
    for (int i = 0; i < heads; ++i) {
        // True for the very first head, so there is a truss before any head refers to one.
        if (i % on_each == 0) {
            truss = item_find(item_add_object(ITEM_TRUSS, ITEM_CODE_STRAIGHT_TRUSS, "Truss"));
            truss->length = on_each * 0.6f;
            item_set_transform(truss, 0, 6, float(i / on_each), 0, 0, 0);
        }
        StageItem *head = item_find_for_head_number(uint32_t(i + 1));
        head->parent_id = int32_t(truss->id);
        // Centred on the truss, which is 30 long: the first head is at -15, the 50th at 29.4 - 15
        // = 14.4.
        item_set_transform(head, 0.6f * float(i % on_each) - truss->length / 2, 5.5f, truss->z, 0, 0, 0);
    }
}

static void write_paperwork(benchmark::State &state)
{
    start_engine();
    if (!patch_heads(int(state.range(0))))
        return state.SkipWithError("no fixtures: run it in the project's folder");
    hang_on_trusses(int(state.range(0)));
    const std::shared_ptr<Vis::Room> room = vis_room(0);
    // The room has to take up the new items before the timing starts, or the report would miss
    // them.
    engine_refresh_flags |= REFRESH_ITEMS;
    vis_poll_rooms();
    const QTemporaryDir folder;
    // Each round writes the same file again, so the folder doesn't grow.
    for (auto _ : state)
        if (!ReportDocument("rig.shw").writePdf(folder.filePath("rig.pdf"), room, Vis::ReportOptions(0xFFFF)))
            state.SkipWithError("the PDF couldn't be written");
}
BENCHMARK(write_paperwork)->Arg(2500)->Arg(5000)->Unit(benchmark::kMillisecond);
