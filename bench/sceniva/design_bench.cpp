// A position typed for many items: from the Enter key, through the console's answers, until the plot and the
// sidebar show them. Twice the rig and twice the selection may cost 2.3 times as much.

#include <benchmark/benchmark.h>

#include "bench/sceniva/rig.h"
#include "engine/comms/comms.h"
#include "engine/foundation/records/record_file.h"
#include "engine/show/edits/sync.h"
#include "engine/show/items/items.h"
#include "engine/showfile/records/item_record.h"
#include "tests/support/link_peer.h"
#include "tests/support/sceniva/design_pane.h"

namespace
{

// The records with which a console answers when the items go to this height.
std::vector<uint8_t> answers_for_height(const SelectedItems &ids, float height)
{
    std::vector<uint8_t> bytes;
    for (const uint32_t id : ids) {
        StageItem moved = *item_find(id);
        moved.y = height;
        char record[1000];
        rf_open_memory_write(record, sizeof record);
        show_write_item(nullptr, &moved);
        CommsDraft draft = sync_data_message(id, 2, {record, rf_memory_length()});
        rf_open_memory_write(nullptr, 0);
        const CommsMessage message = draft.message();
        bytes.insert(bytes.end(), message.bytes, message.bytes + message.length);
    }
    return bytes;
}

// By the number of items, of which every fifth is selected.
void move_selected_items(benchmark::State &state)
{
    start_engine();
    if (!patch_heads(int(state.range(0))))
        return state.SkipWithError("no fixtures: run it in the project's folder");
    DesignPane design;
    LinkPeer console(0, "10.77.0.2");
    show_data_sync_ip = console.ip;
    comms_state_flags = COMMS_STATE_SYNCED;
    SelectedItems ids;
    for (const StageItem *item = stage_items; item; item = item->next)
        if (item->id % 5 == 0)
            ids.push_back(item->id);
    design.choose(ids);

    const std::vector<uint8_t> answers[] = {answers_for_height(ids, 20), answers_for_height(ids, 21)};
    size_t round = 0;
    for (auto _ : state) {
        const size_t which = round++ % 2;
        design.enter("positionY", which ? "21\n" : "20\n");
        state.counters["moves"] = double(console.take().size());
        console.offer(answers[which]);
        while (item_find(ids.back())->y != float(20 + which)) {
            kes_comms_rx();
            console.offer({});
        }
        design.tick();
    }
}
BENCHMARK(move_selected_items)->Arg(2500)->Arg(5000)->Unit(benchmark::kMillisecond);

} // namespace
