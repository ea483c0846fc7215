// Matching 100 outside names. In an index of 5,000 it may cost at most 2.3 times as much as in one of 2,500.
#include <QTemporaryDir>
#include <benchmark/benchmark.h>
#include <chrono>

#include "engine/personality/index/index.h"
#include "engine/personality/match/fixture_match.h"
#include "engine/show/settings/data_dir.h"

namespace
{

constexpr int makers = 50;

// Five entries in a row are the modes of one fixture. Entry 12 becomes "Maker 02", "Spot 2", "Mode
// 2" with 12 channels. Both sizes of index hold Spot 0 to Spot 99, which are the numbers that
// time_matching() asks for.
void fill_index(int count)
{
    headidx_alloc(count);
    for (int i = 0; i < count; ++i) {
        HeadIndexEntry &entry = head_index[i];
        snprintf(entry.manufacturer, sizeof entry.manufacturer, "Maker %02d", i / 5 % makers);
        snprintf(entry.name, sizeof entry.name, "Spot %d", i / 5);
        snprintf(entry.mode, sizeof entry.mode, "Mode %d", i % 5);
        snprintf(entry.file_stem, sizeof entry.file_stem, "Fixture %d", i);
        entry.channel_count = uint16_t(10 + i % 5);
    }
    headidx_sort();
}

// Exact manufacturers, similar ones, similar ones without such a fixture, and unknown ones.
double time_matching()
{
    const auto start = std::chrono::steady_clock::now();
    // Otherwise a later pass could be answered from what an earlier one left in the cache.
    headmap_cache_clear();
    for (int i = 0; i < 100; ++i) {
        const QString maker = QString::asprintf("MAKER-%02d", i % makers),
                      name = QString("Spot %1 Mk2").arg(i);
        // Each pass uses one of the four, so i = 5 asks for "MAKER-05 Ltd", "Spot 5 Mk2" with 12
        // as its last field. Building all four names is part of the time.
        const ExternalFixture kinds[] = {{maker, name, "mode 3", 0},
                                         {maker + " Ltd", name, "", 12},
                                         {maker + " Ltd", QString("Qwfp%1x").arg(i % 10), "", 0},
                                         {"Nobody", name, "", 0}};
        benchmark::DoNotOptimize(headmap_match_qt(kinds[i % 4]));
    }
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

void match_names(benchmark::State &state)
{
    const QTemporaryDir folder;
    qputenv("HOME", folder.path().toUtf8());
    qputenv("XDG_DATA_HOME", folder.filePath("home").toUtf8());
    datadir_use(folder.path());

    // Keeps the result of the run with 2500 for the run with 5000, so the smaller one has to be
    // registered first.
    static double smaller_index;
    fill_index(int(state.range(0)));
    // The fastest pass counts, as a mean would carry the disturbances of other programs into the
    // ratio.
    double fastest = 1e9;
    for (auto _ : state)
        fastest = std::min(fastest, time_matching());
    if (state.range(0) == 2500)
        smaller_index = fastest;
    else if (smaller_index > 0)
        state.counters["of 2500"] = fastest / smaller_index;
}
BENCHMARK(match_names)
    ->Name("100 names matched, index of")
    ->Arg(2500)
    ->Arg(5000)
    ->Unit(benchmark::kMillisecond);

} // namespace
