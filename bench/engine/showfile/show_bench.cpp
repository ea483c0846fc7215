// Loading and saving a large show, against copying its lines: at most 8 and 4 times as long.
#include <benchmark/benchmark.h>

#include <QCoreApplication>
#include <QFile>
#include <QTemporaryDir>
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <random>
#include <thread>

#include "engine/show/cues/cues.h"
#include "engine/foundation/tables/engine_size.h"
#include "engine/show/palettes/palettes.h"
#include "engine/patch/patching.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/show/heads/personality.h"
#include "engine/show/settings/data_dir.h"
#include "engine/show/settings/options.h"
#include "engine/show/edits/autosave.h"
#include "engine/show/settings/setup.h"
#include "engine/showfile/show_file.h"
#include "engine/showfile/show_reset.h"

namespace
{

// 10,000 heads of 15 channels take 150,000 channels, which fit into the 400 universes of 512 set
// below. Each cue and palette holds 200 * 15 = 3000 of them.
constexpr int heads = 10'000;
constexpr int head_channels = 15;
constexpr int cues = 2'000;
constexpr int palettes = 1'000;
constexpr int heads_in_each = 200;

// Builds the show directly in the engine's global tables and saves it once, so that there is a
// file to load or copy from the start. Because the tables are global, load() replaces what the
// constructor built with what the file holds.
class LargeShow
{
public:
    LargeShow()
    {
        datadir_use(folder.path());
        QDir().mkpath(datadir_show_folder());
        engine_set_universes(400);
        prog_memory_init();
        show_set_defaults();
        // Set after show_set_defaults(), so that the defaults can't override it.
        option_backup_archive = 0;
        patch();
        for (int id = 1; id <= cues; ++id)
            add_cue(id);
        for (int i = 0; i < palettes; ++i)
            add_palette(i);
        // The cues and palettes went into their tables without a load, so the step that follows a
        // load is run by hand before the first save.
        show_configure_after_load();
        save();
    }

    int save() { return show_save_file(path, 0); }
    // Clears the show before reading the file. That is part of the time which the benchmark
    // measures.
    int load()
    {
        show_new(0);
        return show_load_file(path, 0);
    }

    const QTemporaryDir folder;
    // Has to stay below folder, as members are initialised in the order of their declaration.
    const QByteArray path = folder.filePath("large.shw").toUtf8();

private:
    // All heads share one personality and lie end to end: the first starts at channel 1, the
    // second at 16, and the last takes 149,986 to 150,000.
    static void patch()
    {
        Personality *spot = alloc_person(head_channels);
        spot->id = 2;
        snprintf(spot->manufacturer, sizeof spot->manufacturer, "Acme");
        snprintf(spot->short_name, sizeof spot->short_name, "Spot");
        snprintf(spot->file_stem, sizeof spot->file_stem, "Acme_Spot");
        spot->channels = alloc_person_channels(head_channels);
        for (int i = 0; i < head_channels; ++i)
            spot->channels[i].attribute = uint32_t(i);
        pers_refresh_derived(spot);
        personalities = spot;
        for (int head = 0; head < heads; ++head)
            patch_place_records(1 + head * head_channels, head + 1, spot, "Spot");
    }

    // Every channel of some heads, with values that differ.
    static void fill(ChannelEntry *entries, int seed)
    {
        // Picks the first head by the seed, then turns it into a channel. Seed 300 gives 11,100 %
        // 9800 = head 1300, counted from 0, and so channel 19,501. The modulus leaves room for 200
        // heads after any start.
        const int first = seed * 37 % (heads - heads_in_each) * head_channels + 1;
        // Writes 3000 entries, for which the caller must have room. The values wrap at 256: seed
        // 300 starts with 44, then 51.
        for (int i = 0; i < heads_in_each * head_channels; ++i)
            entries[i] = {uint32_t(first + i), uint8_t(seed + i * 7), 0, 0};
    }

    static void add_cue(int id)
    {
        constexpr uint32_t channels = heads_in_each * head_channels;
        // One time entry is allocated for each channel, and the loop below fills them all.
        Scene *cue = alloc_scene(id, channels, channels);
        fill(cue->channels, id);
        for (uint32_t i = 0; i < channels; ++i)
            cue->times[i] = {0, 99, 0};
        cue_table[id] = cue;
    }

    static void add_palette(int number)
    {
        constexpr uint32_t channels = heads_in_each * head_channels;
        Palette *palette = alloc_palette(channels);
        // Deals the numbers out to the types in turn. Number 0 becomes index 1 of type 0, and
        // number PALETTE_TYPES becomes index 2 of it. Indexes start at 1, and the id below must
        // encode the same type and index as the table position.
        const int type = number % PALETTE_TYPES, index = number / PALETTE_TYPES + 1;
        palette->id = uint16_t(PALETTE_REF | PALETTE_INTENSITY * (type + 1) | index);
        palette->count = channels;
        fill(palette->entries, number);
        palette_tables[type][index] = palette;
    }
};

// The application is made before the show, and its arguments are static because Qt keeps referring
// to them. All benchmarks here share the one show and its file.
LargeShow &large_show()
{
    static int count = 1;
    static char name[] = "bench";
    static char *arguments[] = {name, nullptr};
    static QCoreApplication *application =
        QCoreApplication::instance() ? QCoreApplication::instance() : new QCoreApplication(count, arguments);
    (void)application;
    static LargeShow show;
    return show;
}

void copy_lines(benchmark::State &state)
{
    const LargeShow &show = large_show();
    const QByteArray copy = show.path + ".copy";
    char *line = nullptr;
    size_t room = 0;
    for (auto _ : state) {
        FILE *from = fopen(show.path, "rb");
        FILE *to = fopen(copy, "wb");
        // Writes by the returned length rather than as a string, so a zero byte wouldn't cut a
        // line short.
        for (ssize_t length; (length = getline(&line, &room, from)) > 0;)
            fwrite(line, 1, size_t(length), to);
        fclose(from);
        fclose(to);
    }
    free(line);
    state.SetBytesProcessed(int64_t(state.iterations()) * QFile(show.path).size());
}
BENCHMARK(copy_lines)->Name("large show, copy its lines")->Unit(benchmark::kMillisecond);

void load(benchmark::State &state)
{
    LargeShow &show = large_show();
    for (auto _ : state)
        if (!show.load())
            state.SkipWithError("the show has faults");
}
BENCHMARK(load)->Name("large show, load")->Unit(benchmark::kMillisecond);

void save(benchmark::State &state)
{
    LargeShow &show = large_show();
    for (auto _ : state)
        if (!show.save())
            state.SkipWithError("the show can't be saved");
}
BENCHMARK(save)->Name("large show, save")->Unit(benchmark::kMillisecond);

// The console's user edits every second or two, and notices when a tick takes much longer than 30 ms.
void autosave(benchmark::State &state)
{
    // At 30 ms a tick, this is from 0.99 to 1.98 seconds between edits.
    constexpr int fewest_ticks = 33, most_ticks = 66;
    LargeShow &show = large_show();
    snprintf(show_file_name, sizeof show_file_name, "%s", show.path.constData());
    // Seeded by default, so each run of the program draws the same pauses.
    std::mt19937 random;
    std::uniform_int_distribution<int> pause(fewest_ticks, most_ticks);
    constexpr std::chrono::milliseconds tick(30);
    double longest = 0, ticks = 0;
    for (auto _ : state) {
        show_mark_changed(1);
        // Zero stands for not saved yet. The loop below runs until a save has set it.
        last_save_tick = 0;
        // The first edit comes 0 to 33 ticks after the change marked above, and later ones 33 to
        // 66 ticks apart.
        uint64_t next_edit = engine_tick + uint64_t(pause(random) - fewest_ticks);
        for (; !last_save_tick; ++ticks) {
            if (++engine_tick >= next_edit) {
                show_mark_changed();
                next_edit = engine_tick + uint64_t(pause(random));
            }
            // Only autosave_tick() is timed. The sleep counts from the same start, so ticks keep a
            // pace of 30 ms, and one that took longer is followed by the next at once.
            const auto start = std::chrono::steady_clock::now();
            autosave_tick();
            const std::chrono::duration<double, std::milli> taken = std::chrono::steady_clock::now() - start;
            longest = std::max(longest, taken.count());
            std::this_thread::sleep_until(start + tick);
        }
    }
    // The longest tick is that of all iterations together, while the number of ticks is a mean for
    // each save.
    state.counters["longest tick, ms"] = longest;
    state.counters["ticks"] = ticks / double(state.iterations());
}
BENCHMARK(autosave)->Name("large show, autosave while it is edited")->Unit(benchmark::kMillisecond);

} // namespace
