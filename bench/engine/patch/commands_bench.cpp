// Patch commands on large shows. Each may take at most 2.3 times as long as for half of the heads in a show
// of half the size: see the counter "times_half". Run it in the project's folder, which has the fixtures.
#include <QDir>
#include <QTemporaryDir>
#include <benchmark/benchmark.h>
#include <ctime>
#include <numeric>

#include "engine/console/commands/addressing.h"
#include "engine/console/import/patch_import.h"
#include "engine/foundation/files/replace_file.h"
#include "engine/patch/edit/batch.h"
#include "engine/patch/edit/morphing.h"
#include "engine/patch/edit/moving.h"
#include "engine/patch/edit/patch_commands.h"
#include "engine/patch/patching.h"
#include "engine/patch/special_heads.h"
#include "engine/personality/index/index.h"
#include "engine/personality/library/library.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/settings/data_dir.h"
#include "engine/show/settings/options.h"
#include "engine/showfile/show_reset.h"

namespace
{

constexpr char wash_type[] = "Generic_Moving Wash_CMY 17ch";
constexpr char led_wash_type[] = "Generic_Moving LED Wash_RGBW 14ch";
constexpr char par_type[] = "Generic_LED Par_RGB 3ch"; // each gets a virtual dimmer
constexpr int wash_channels = 17;

// Folder and engine size are compared with what is in force and not remembered in a flag, so the
// set-up is repeated if something else in the program has changed them. The static folder lasts
// until the program ends. The fixtures must be copied before the index is generated from them.
void begin_empty_show()
{
    static const QTemporaryDir folder;
    if (datadir_root() != folder.path()) {
        datadir_use(folder.path());
        datadir_copy_tree(folder.filePath("show/heads"), QDir("data/user/show/heads").absolutePath(), false,
                          false);
        headidx_generate(0);
    }
    if (!head_table || universe_count != 400) {
        engine_set_universes(400);
        prog_memory_init();
    }
    show_new(0);
    option_visualiser = VISUALISER_AUTO_INSERT;
    auto_vdim = true;
}

void write_list(int rows)
{
    QByteArray list = "Headno,DMX,Type,X,Y,Z\n";
    // The type changes every 100 rows, and all rows are 17 addresses apart, also those of the
    // 3-channel type. Row 101 has i = 100, so it gets address 1701, the LED par, X 0 and Z 1.
    for (int i = 0; i < rows; ++i)
        list += QString::asprintf("%i,%i,%s,%i,5,%i\n", i + 1, i * wash_channels + 1,
                                  i / 100 % 2 ? par_type : wash_type, i % 100, i / 100)
                    .toUtf8();
    replace_file(datadir_show_file("list.csv"), list);
}

// 1,000 cues, each with all channels of a tenth of the heads.
void make_programmed_rig(int heads)
{
    constexpr int cues = 1000, share = 10;
    patch_from_file(wash_type, heads, 1, 0, 1, 0, nullptr);
    sel_clear_all();
    // A cue takes every tenth head, not a block. With 5,000 heads it has 500 * 17 = 8,500
    // channels. In cue 3, i = 17 gives head 1 * 10 + 3 = 13, counted from 0, and so channel 13 *
    // 17 + 1 = 222. The level is i cut to a byte, so it starts again at 0 after 255. The number of
    // heads must be a multiple of ten, which holds for 5,000 and its half.
    for (int id = 1; id <= cues; ++id) {
        Scene *cue = cue_table[id] = alloc_scene(id, uint32_t(heads / share * wash_channels), 0);
        for (uint32_t i = 0; i < cue->channel_count; ++i)
            cue->channels[i] = {(i / wash_channels * share + id % share) * wash_channels + i % wash_channels +
                                    1,
                                uint8_t(i), 0, 0};
    }
}

void move_a_tenth(int heads)
{
    std::vector<uint32_t> numbers(size_t(heads / 10));
    std::iota(numbers.begin(), numbers.end(), 1);
    // patch_move_heads is given no target address, so the text has to be in the command line
    // before the call.
    cmd_set_text("200-1");
    patch_move_heads(numbers, MOVE_ASIDE);
}

void morph_a_tenth(int heads)
{
    pers_locate_hed_file(led_wash_type, chosen_personality_file, sizeof chosen_personality_file);
    chosen_personality = pers_load_file(chosen_personality_file);
    // Lives until the function returns, so that all the morphs fall into one batch.
    const PatchBatch batch;
    for (int number = 1; number <= heads / 10; ++number)
        patch_morph_heads(head_index_of(uint32_t(number)), MOVE_ASIDE);
}

// Builds a new show for each measurement, as work changes it, and times only work, in processor
// time. The iteration time is the quickest whole run so far, not the current one; the counter
// divides the two quickest runs.
void compare_with_half(benchmark::State &state, int heads, void (*prepare_show)(int), void (*work)(int))
{
    const auto seconds_for = [=](int count) {
        begin_empty_show();
        prepare_show(count);
        const std::clock_t start = std::clock();
        work(count);
        return double(std::clock() - start) / CLOCKS_PER_SEC;
    };
    double half = 1e9, whole = 1e9; // the quickest runs: other programs disturb the others
    for (auto _ : state) {
        half = std::min(half, seconds_for(heads / 2));
        whole = std::min(whole, seconds_for(heads));
        state.SetIterationTime(whole);
    }
    // The last show is still patched here. No heads in it means that the fixture files were not
    // found, and the times would be of empty work.
    if (!head_start_count)
        state.SkipWithError("No fixtures in data/user");
    state.counters["heads"] = head_start_count;
    state.counters["times_half"] = whole / half;
    begin_empty_show();
}

void add_comparison(const char *name, int heads, void (*prepare_show)(int), void (*work)(int))
{
    benchmark::RegisterBenchmark(name, compare_with_half, heads, prepare_show, work)
        ->UseManualTime()
        ->Iterations(3)
        ->Unit(benchmark::kMillisecond);
}

// Registers before main() starts. The lambdas capture nothing, so they convert to the function
// pointers that compare_with_half takes.
const bool comparisons_added = [] {
    add_comparison("patch, import 10,000 rows", 10'000, write_list,
                   [](int) { patch_import(datadir_show_file("list.csv").toUtf8(), 0, 0); });
    add_comparison(
        "patch, 10,000 heads by keypad", 10'000, [](int) {},
        [](int heads) { patch_by_name(par_type, heads, 1, 1, 1); });
    add_comparison("patch, move 500 of 5,000 heads under 1,000 cues", 5'000, make_programmed_rig,
                   move_a_tenth);
    add_comparison("patch, morph 500 of 5,000 heads under 1,000 cues", 5'000, make_programmed_rig,
                   morph_a_tenth);
    return true;
}();

} // namespace
