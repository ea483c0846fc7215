// Starting with a library of 5,000 fixtures. Reading the index from its cache may take at most a tenth of the
// time that building it takes.
#include <QDir>
#include <QTemporaryDir>
#include <benchmark/benchmark.h>
#include <chrono>

#include "engine/foundation/records/record_file.h"
#include "engine/personality/edit/edit.h"
#include "engine/personality/index/index.h"
#include "engine/personality/library/library.h"
#include "engine/show/heads/heads.h"
#include "engine/show/settings/data_dir.h"

namespace
{

constexpr int fixtures = 5000;
constexpr int modes = 5;

// A moving spot: 24 channels, and gobo, colour and shutter ranges.
Personality *make_spot()
{
    Personality *spot = alloc_person(0);
    pers_set_channel_count(spot, 24);
    for (int i = 0; i < spot->channel_count; ++i) {
        PersonChannel &channel = spot->channels[i];
        channel.attribute = uint32_t(i);
        snprintf(channel.name, sizeof channel.name, "Channel %d", i + 1);
        for (int r = 0; i % 4 == 2 && r < 16; ++r) {
            pers_insert_range(spot, spot->range_count);
            PersonRange &range = spot->ranges[spot->range_count - 1];
            range.channel = uint16_t(i);
            range.low = uint8_t(r * 16);
            range.high = uint8_t(r * 16 + 15);
            snprintf(range.name, sizeof range.name, "Range %d", r + 1);
        }
    }
    pers_index_ranges(spot);
    pers_refresh_derived(spot);
    return spot;
}

// As pers_write_file, but without waiting for the disk.
void write_file(const QString &path, const Personality *spot)
{
    FILE *file = fopen(path.toUtf8(), "wb");
    rf_scrambled_out = true;
    rf_restart_key_out();
    rf_printf(file, "V,%04x,\"Ardova 1\";\n", rf_format_version);
    pers_write(file, spot);
    rf_scrambled_out = false;
    fclose(file);
}

class Library
{
public:
    Library()
    {
        // The engine remembers its data directory below the user's home.
        qputenv("HOME", folder.path().toUtf8());
        qputenv("XDG_DATA_HOME", folder.filePath("home").toUtf8());
        QDir().mkpath(folder.filePath("data/show/heads"));
        datadir_use(folder.filePath("data"));

        Personality *spot = make_spot();
        for (int i = 0; i < fixtures; ++i) {
            const int model = i / modes;
            snprintf(spot->manufacturer, sizeof spot->manufacturer, "%c Lighting %d", 'A' + model % 26,
                     model % 60);
            snprintf(spot->short_name, sizeof spot->short_name, "Spot %d", model);
            snprintf(spot->mode, sizeof spot->mode, "Mode %d", i % modes);
            write_file(folder.filePath("data/show/heads/") + pers_hed_file_name(spot), spot);
        }
        free_person(spot);
    }

private:
    QTemporaryDir folder;
};

double build_seconds;

// Runs a start as often as the benchmark asks and returns what one takes.
double time_start(benchmark::State &state, int force)
{
    static const Library library;
    const auto start = std::chrono::steady_clock::now();
    for (auto _ : state)
        headidx_generate(force);
    if (headidx_count() != fixtures)
        state.SkipWithError("The index is not whole");
    const std::chrono::duration<double> passed = std::chrono::steady_clock::now() - start;
    return passed.count() / double(state.iterations());
}

void build(benchmark::State &state)
{
    build_seconds = time_start(state, 1);
}
BENCHMARK(build)->Name("head index, 5000 fixtures, built")->Unit(benchmark::kMillisecond);

void cache(benchmark::State &state)
{
    const double seconds = time_start(state, 0);
    if (build_seconds > 0)
        state.counters["of a build"] = seconds / build_seconds;
}
BENCHMARK(cache)->Name("head index, 5000 fixtures, from its cache")->Unit(benchmark::kMillisecond);

} // namespace
