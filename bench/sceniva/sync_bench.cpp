// What a console's changes cost the tick that takes them.

#include <benchmark/benchmark.h>
#include <chrono>

#include "bench/sceniva/rig.h"
#include "engine/comms/comms.h"
#include "engine/comms/sync/applying.h"
#include "engine/personality/library/library.h"
#include "engine/show/heads/heads.h"
#include "engine/showfile/show_file.h"
#include "engine/showfile/show_reset.h"
#include "tests/support/link_peer.h"

namespace
{

// Sceniva's engine with an empty show and one fixture type of a single channel.
void start_empty_show()
{
    start_engine();
    show_new(0);
    uint16_t id = 9;
    Personality *dimmer;
    pers_add("Bench_Dimmer", &id, 1, true, &dimmer, false);
}

// Copies the bytes while the draft that they were made from is still alive.
void append_message(std::vector<uint8_t> &bytes, CommsDraft draft)
{
    const CommsMessage message = draft.message();
    bytes.insert(bytes.end(), message.bytes, message.bytes + message.length);
}

// Gives one stream with a record for each channel from 1 to count. With bulk, a begin and an end
// message enclose them.
std::vector<uint8_t> head_messages(int count, bool bulk)
{
    std::vector<uint8_t> bytes;
    if (bulk)
        append_message(bytes, CommsDraft(COMMS_BULK).u16(10, COMMS_BULK_BEGIN));
    for (uint32_t index = 1; index <= uint32_t(count); ++index) {
        // Numbers are written in hexadecimal: record 255 begins with L,ff.
        const QString record = QString::asprintf("L,%x,\"Dim\",1,9,0,\n0,ffff,0,0,%x,0,;\n", index, index);
        append_message(bytes, sync_data_message(index, 2, record.toStdString()));
    }
    if (bulk)
        append_message(bytes, CommsDraft(COMMS_BULK).u16(10, COMMS_BULK_END));
    return bytes;
}

// Gives the longest tick in milliseconds.
double receive_all(LinkPeer &console, const std::vector<uint8_t> &bytes, int last_channel)
{
    // Each turn of the loop is one tick, and only kes_comms_rx is timed. The condition is checked
    // after the tick because in single_head_edit the head is there from the start. It asks for
    // both things: the last record may be patched while the show still has to reconfigure itself.
    // last_channel must be one that the bytes patch, or the loop doesn't end.
    double longest = 0;
    show_data_sync_ip = console.ip;
    console.offer(bytes);
    do {
        const auto start = std::chrono::steady_clock::now();
        kes_comms_rx();
        longest = std::max(
            longest,
            std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count());
        console.offer({});
    } while (!head_patched_record(last_channel) || sync_reconfigure_pending);
    return longest;
}

void head_records_arrive(benchmark::State &state)
{
    const std::vector<uint8_t> bytes = head_messages(int(state.range(0)), state.range(1));
    LinkPeer console(0, "10.77.0.2");
    // Kept across all passes, so the counter shows the worst tick of the run, while the
    // benchmark's own time is the average for a whole transfer.
    double longest = 0;
    for (auto _ : state) {
        state.PauseTiming();
        // Each pass needs an empty show. With the heads of the pass before, the last record would
        // already be there after the first tick.
        start_empty_show();
        state.ResumeTiming();
        longest = std::max(longest, receive_all(console, bytes, int(state.range(0))));
    }
    state.counters["longest_tick_ms"] = longest;
}
BENCHMARK(head_records_arrive)
    ->Name("sync, head records arrive")
    ->ArgNames({"records", "bulk"})
    ->ArgsProduct({{1000, 2000}, {0, 1}})
    ->Iterations(20)
    ->Unit(benchmark::kMillisecond);

// Each makes the whole show configure itself again.
void single_head_edit(benchmark::State &state)
{
    LinkPeer console(0, "10.77.0.2");
    start_empty_show();
    // Fills the show before the clock runs, in bulk, and drops the time that it took.
    receive_all(console, head_messages(int(state.range(0)), true), int(state.range(0)));
    // The same text as the first record of the filling, so that the number of heads stays the same
    // however often it is sent.
    const std::vector<uint8_t> edit = head_messages(1, false);
    double longest = 0;
    for (auto _ : state)
        longest = std::max(longest, receive_all(console, edit, 1));
    state.counters["longest_tick_ms"] = longest;
}
BENCHMARK(single_head_edit)
    ->Name("sync, one head edited in a show of")
    ->Arg(2000)
    ->Arg(20000)
    ->Iterations(50)
    ->Unit(benchmark::kMillisecond);

} // namespace
