// A snapshot costs by the size of the programmer, whatever the engine's. Undoing 2,000 steps of the journal
// costs at most 2.3 times as much as 1,000.
#include <benchmark/benchmark.h>

#include <QTemporaryDir>

#include "engine/patch/patching.h"
#include "engine/show/edits/undo.h"
#include "engine/show/heads/personality.h"
#include "engine/show/programmer/programmer.h"
#include "engine/show/programmer/selection.h"
#include "engine/show/settings/data_dir.h"
#include "engine/show/settings/options.h"
#include "engine/show/settings/setup.h"
#include "engine/showfile/show_reset.h"
#include "engine/undo/actions.h"
#include "engine/undo/journal.h"

namespace
{

// Dimmers, all of them in the programmer.
class UndoRig
{
public:
    // Head n sits on channel n, and all share one personality of a single channel. The map is
    // rebuilt once after the last head is patched, before the programmer gets its values.
    UndoRig(int universes, int dimmers)
    {
        datadir_use(folder.path());
        QDir().mkpath(datadir_show_folder());
        engine_set_universes(universes);
        prog_memory_init();
        show_set_defaults();
        option_backup_archive = 0;
        Personality *dimmer = alloc_person(1);
        dimmer->channels = alloc_person_channels(1);
        dimmer->id = 2;
        pers_refresh_derived(dimmer);
        personalities = dimmer;
        for (int channel = 1; channel <= dimmers; ++channel)
            patch_place_records(channel, channel, dimmer, "");
        rebuildDmxMap();
        // Stays open until the constructor returns, so all the channels are set within one edit.
        const ProgrammerEdit edit;
        for (int channel = 1; channel <= dimmers; ++channel)
            prog_set_channel(channel, 255, nullptr, 0);
    }

    // This runs before folder is destroyed, so the journal is closed while its directory still
    // exists. The show is emptied for the next rig, which uses the same global tables.
    ~UndoRig()
    {
        option_undo_mode = 0;
        undo_restart_journal(); // closes it
        show_new(0);
    }

private:
    QTemporaryDir folder;
};

void undo_push(benchmark::State &state)
{
    const UndoRig rig(int(state.range(0)), int(state.range(1)));
    for (auto _ : state)
        undo_push_programmer();
}

// Only the undoing is timed. Recording the steps happens while the timer is paused.
void undo_steps(benchmark::State &state)
{
    const UndoRig rig(400, 100);
    for (auto _ : state) {
        state.PauseTiming();
        undo_write_backups();
        for (int step = 0; step < state.range(0); ++step) {
            // The cues go round from 1 to 100, so step 100 records cue 1 again. Closing after each
            // one keeps every recording a step of its own.
            cue_record(step % 100 + 1, RECORD_NEW);
            undo_close_step();
        }
        state.ResumeTiming();
        int undone = 0;
        // Runs until nothing is left to undo. The counter shows how many steps that really were,
        // which tells whether the two sizes compare.
        while (undo_action())
            ++undone;
        state.counters["undone"] = undone;
    }
}

// Taking back a patch of so many heads that are in the programmer and in its snapshots.
void undo_patch(benchmark::State &state)
{
    const UndoRig rig(400, int(state.range(0)));
    for (auto _ : state) {
        state.PauseTiming();
        undo_write_backups();
        Personality *dimmer = personalities;
        // The new heads start at 50,001, clear of the rig's own, which end at 20,000 at most. The
        // highest, 70,000, still fits into 400 universes.
        for (int channel = 50001; channel <= 50000 + state.range(0); ++channel)
            patch_place_records(channel, channel, dimmer, "");
        rebuildDmxMap();
        undo_finish_open_step();
        {
            // Both edits end with this block, before prog_clear() runs.
            const ProgrammerEdit programmer;
            const SelectionEdit selection;
            for (int channel = 50001; channel <= 50000 + state.range(0); ++channel) {
                sel_add_head(channel);
                prog_set_channel(channel, 255, nullptr, 0);
            }
        }
        prog_clear();
        state.ResumeTiming();
        undo_action();
    }
}

} // namespace

// The first two differ only in the size of the engine, the last two only in that of the
// programmer.
BENCHMARK(undo_push)
    ->ArgNames({"universes", "channels"})
    ->Args({2, 100})
    ->Args({400, 100})
    ->Args({400, 10000})
    ->Unit(benchmark::kMicrosecond);
BENCHMARK(undo_steps)->Arg(1000)->Arg(2000)->Iterations(1)->Unit(benchmark::kMillisecond);
BENCHMARK(undo_patch)->Arg(1000)->Arg(20000)->Unit(benchmark::kMillisecond);
