// What the keypad costs on a full console: 10,000 heads of 20 channels.
#include <benchmark/benchmark.h>

#include <cstdio>

#include "engine/foundation/tables/engine_size.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/foundation/vocabulary/attributes.h"
#include "engine/patch/patching.h"
#include "engine/show/cues/cues.h"
#include "engine/show/heads/personality.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/programmer/selection.h"

namespace
{

constexpr int heads = 10'000;
constexpr int channels = 20;

// The patch is made once in the process and shared by all three benchmarks, so each of them must
// end with prog_clear() to leave an empty programmer for the next.
void fill_console()
{
    static bool filled;
    if (filled)
        return;
    filled = true;
    engine_set_universes(400);
    prog_memory_init();
    Personality *spot = alloc_person(channels);
    spot->id = 2;
    spot->channels = alloc_person_channels(channels);
    for (int i = 0; i < channels; ++i) {
        spot->channels[i].attribute = uint32_t(i);
        spot->channels[i].locate_value = PERSON_VALUE_SET | 100;
    }
    pers_refresh_derived(spot);
    personalities = spot;
    // Heads lie back to back: head 1 starts at 1, head 2 at 21 and head 10,000 at 199,981, which
    // fits into 400 universes of 512 slots.
    for (int head = 0; head < heads; ++head)
        patch_place_records(1 + head * channels, head + 1, spot, "Spot");
    rebuildDmxMap();
}

void type(const char *line)
{
    // No engine loop runs here, so the tick is moved on by hand and each typed line gets its own.
    ++engine_tick;
    cmd_set_text(line);
    cmd_enter_selection();
}

void select_and_set(benchmark::State &state)
{
    fill_console();
    char line[40];
    // The argument may exceed the number of patched heads: 200,000 asks for a range of which only
    // the first 10,000 exist.
    snprintf(line, sizeof line, "1>%d@50", int(state.range(0)));
    for (auto _ : state)
        type(line);
    prog_clear();
}

void set_one_channel(benchmark::State &state)
{
    fill_console();
    char line[40];
    snprintf(line, sizeof line, "1>%d", int(state.range(0)));
    type(line);
    prog_locate();
    int level = 0;
    // The level runs through 1 to 255 and then 0, so no call repeats the level that the one before
    // it has set.
    for (auto _ : state)
        prog_set_channel(1, ++level & 0xff, nullptr, 0);
    prog_clear();
}

void record_cue(benchmark::State &state)
{
    fill_console();
    type("1>10000");
    prog_locate();
    for (auto _ : state)
        cue_record(1, 1);
    prog_clear();
}

} // namespace

BENCHMARK(select_and_set)->Arg(10)->Arg(heads)->Arg(200'000)->Unit(benchmark::kMillisecond);
BENCHMARK(set_one_channel)->Arg(10)->Arg(1000)->Arg(heads)->Unit(benchmark::kMicrosecond);
BENCHMARK(record_cue)->Unit(benchmark::kMillisecond);
