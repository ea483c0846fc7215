// Finding the range of a DMX value, as displays do for every channel. It allocates nothing, which a test
// watches.
#include <benchmark/benchmark.h>

#include "engine/personality/edit/edit.h"
#include "engine/show/heads/ranges.h"

namespace
{

void find_range(benchmark::State &state)
{
    Personality *spot = alloc_person(0);
    pers_set_channel_count(spot, 1);
    for (int i = 0; i < 32; ++i) {
        pers_insert_range(spot, i);
        spot->ranges[i].low = uint8_t(i * 8);
        spot->ranges[i].high = uint8_t(i * 8 + 7);
    }
    pers_index_ranges(spot);
    int value = 0;
    for (auto _ : state)
        benchmark::DoNotOptimize(pers_range_for_value(spot, 0, value = (value + 37) & 0xFF));
    free_person(spot);
}
BENCHMARK(find_range)->Name("range of a value, of 32");

} // namespace
