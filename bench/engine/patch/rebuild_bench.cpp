// rebuildDmxMap on a full patch: 400 universes, 20,000 heads. It may take at most 10 times as long as a pass
// that reads every head record, and at most 2.3 times as long as for half of the heads.
#include <QTemporaryDir>
#include <benchmark/benchmark.h>
#include <chrono>
#include <map>

#include "engine/foundation/vocabulary/fixture.h"
#include "engine/patch/patching.h"
#include "engine/personality/library/library.h"
#include "engine/show/settings/data_dir.h"

namespace
{

constexpr int all_heads = 20'000;

Personality *make_type(const char *stem, int id, int channels, uint32_t first_attribute)
{
    Personality *type = alloc_person(uint32_t(channels));
    type->id = uint16_t(id);
    type->options = HEAD_OPTIONS_RGB;
    type->channels = alloc_person_channels(uint32_t(channels));
    // The first channel gets the given attribute, the others cycle through three that start at
    // ATTRIB_CYAN: channel 1 gets the second, channel 2 the third and channel 3 the first.
    for (int i = 0; i < channels; ++i)
        type->channels[i].attribute = i ? ATTRIB_CYAN + uint32_t(i) % 3 : first_attribute;
    pers_split_file_name(type, stem);
    pers_refresh_derived(type);
    return type;
}

// Fills the first slots so that a tenth of the heads are fixtures with a virtual dimmer or the dimmers.
void patch_heads(int count)
{
    static Personality *const dimmer = make_type("Generic_Dimmer", 1, 1, ATTRIB_INTENSITY);
    static Personality *const led = make_type("Acme_Led", 2, 9, ATTRIB_YELLOW);
    static Personality *const wash = make_type("Acme_Wash", 3, 10, ATTRIB_INTENSITY);
    static Personality *const spot = make_type("Acme_Spot", 4, 20, ATTRIB_INTENSITY);

    // Takes the first head off until the list is empty, so each call must shorten the list or the
    // loop would not end.
    while (patched_channels)
        patch_unpatch_head(int(patched_channels->index), 0);
    int start = 1, number = 1;
    const auto place = [&](Personality *type) {
        patch_place_records(start, number, type, type->short_name);
        start += type->channel_count;
    };
    // number counts fixtures, head counts heads. Of 500 fixtures, 26 are an LED head and a dimmer
    // under one number, 39 are spots and 435 are washes. That makes 526 heads, 52 of them in
    // pairs, which is the tenth.
    for (int head = 0; head < count; ++number) {
        const int turn = number % 500;
        if (turn < 26) {
            place(led);
            place(dimmer);
            head += 2;
        } else {
            place(turn < 65 ? spot : wash);
            ++head;
        }
    }
}

void prepare(int heads)
{
    // The benchmark library may call a function several times to settle the number of iterations.
    // Remembering the last count saves patching anew on each call; it relies on the patch not
    // being changed in between.
    static bool ready = false;
    static int patched = 0;
    if (!ready) {
        static QTemporaryDir folder;
        datadir_use(folder.path());
        engine_set_universes(400);
        prog_memory_init();
        ready = true;
    }
    if (patched != heads)
        patch_heads(heads);
    patched = heads;
}

// The quickest run of each benchmark in seconds, to compare with. Other programs disturb the others.
std::map<std::string, double> seconds;

// A name seen for the first time gets 0 from the map, which here means no run yet. The reference
// leads into the map, so the quickest time carries over from call to call and other benchmarks can
// read it.
template <typename Work> void measure(benchmark::State &state, const char *name, Work work)
{
    double &quickest = seconds[name];
    for (auto _ : state) {
        const auto start = std::chrono::steady_clock::now();
        work();
        const std::chrono::duration<double> passed = std::chrono::steady_clock::now() - start;
        if (!quickest || passed.count() < quickest)
            quickest = passed.count();
    }
}

void read_records(benchmark::State &state)
{
    prepare(all_heads);
    // Adding up four fields makes the pass load each record, and handing the sum to DoNotOptimize
    // keeps the compiler from dropping the loop.
    measure(state, "pass", [] {
        uint64_t sum = 0;
        for (int i = 1; i < channel_count; ++i) {
            const HeadRecord &record = head_table[i];
            sum += record.head_number + record.chan_type + record.state + record.colour;
        }
        benchmark::DoNotOptimize(sum);
    });
}
BENCHMARK(read_records)->Name("patch, read every head record")->Unit(benchmark::kMillisecond);

void rebuild_half(benchmark::State &state)
{
    prepare(all_heads / 2);
    // Rebuilding leaves the heads as they are, so it can be repeated without patching again.
    measure(state, "half", rebuildDmxMap);
}
BENCHMARK(rebuild_half)->Name("patch, rebuild 10,000 heads")->Unit(benchmark::kMillisecond);

void rebuild(benchmark::State &state)
{
    prepare(all_heads);
    measure(state, "all", rebuildDmxMap);
    state.counters["slots"] = channel_order_count;
    state.counters["heads"] = head_start_count;
    // The other two are registered first and have normally run by now. A filter may have left them
    // out, and then the ratio is omitted: a plain lookup would add an entry of 0 and divide by it.
    if (seconds.count("pass"))
        state.counters["times_pass"] = seconds["all"] / seconds["pass"];
    if (seconds.count("half"))
        state.counters["times_half"] = seconds["all"] / seconds["half"];
}
BENCHMARK(rebuild)->Name("patch, rebuild 20,000 heads")->Unit(benchmark::kMillisecond);

} // namespace
