// What has to be worked out again when the show's records have changed.

#include <iterator>

#include "engine/foundation/host/host.h"
#include "engine/patch/links.h"
#include "engine/patch/patching.h"
#include "engine/personality/index/index.h"
#include "engine/personality/library/library.h"
#include "engine/show/cues/cues.h"
#include "engine/show/cues/fx.h"
#include "engine/show/edits/sync.h"
#include "engine/show/palettes/grids.h"
#include "engine/show/palettes/groups.h"
#include "engine/show/palettes/palettes.h"
#include "engine/show/programmer/programmer.h"
#include "engine/show/programmer/users.h"
#include "engine/showfile/show_file.h"

// For loaded shows only: undo and other consoles bring the exact contents of groups.
static void drop_virtual_dimmers_from_groups()
{
    // While sync_applying is set this step leaves the groups alone, and the steps after it still
    // run.
    if (!sync_applying)
        group_drop_removed_heads_all();
}

// The steps run in the order of the table, so a new one belongs behind those whose results it
// reads. A function that takes an argument or gives a result, or a pair of calls, is wrapped in a
// lambda; it must capture nothing, or it wouldn't convert to this plain function pointer.
struct ConfigureStep {
    const char *label; // for the log; null for short steps
    void (*run)();
};

// Each step needs the results of those before it.
// clang-format off
static const ConfigureStep steps[] = {
    {"Set chan order",         rebuildDmxMap},
    {"Remove VDIMs",           drop_virtual_dimmers_from_groups},
    {"Check all grids",        grid_notify_all},
    {"Update all grids",       grid_update_all},
    {"Create all group grids", [] { group_grids_build_all(0); }},
    {"Check soft palettes",    [] { pal_mark_exec_grid_use(); pal_cue_refs_rebuild(); }},
    {"Patch pan tilt",         [] { patch_link_all(); }},
    {"Check multi heads",      [] { patch_flag_multi_heads(); }},
    {"Recalc locate",          [] { head_update_megapixel(0); }},
    {"Update user blocks",     user_mark_allowed_channels},
    {"Config engine",          head_notify_changes},
    {"Patch extra channels",   [] { patch_refresh_links(); }},
    {nullptr,                  cue_mark_used},
    {nullptr,                  prog_store_scan},
    {nullptr,                  [] { pers_recount_use(); }},
    {nullptr,                  [] { host_show_written(); }},
    {nullptr,                  wave_pack_palette_refs_all},
    {nullptr,                  headidx_mark_loaded},
    {nullptr,                  [] { park_update_playback(); park_update_playback2(); }},
    {nullptr,                  speed_master_names},
    {nullptr,                  [] { host_show_configured(); }},
};
// clang-format on

void show_configure_after_load()
{
    constexpr int timeout = 300; // seconds
    // One timeout covers all the steps together. It is still set on return; show_load_named puts
    // it back to 0 when its load is over.
    host_set_busy_timeout(timeout);
    for (const ConfigureStep &step : steps) {
        // The label is reported before the step runs. Should a step hang, the last label in the
        // log names it, or the labelled step before it when it has none of its own.
        if (step.label) {
            host_trace(step.label);
            host_log_debug("%s", step.label);
        }
        step.run();
    }
    host_log_debug("Configured show");
    // Empties the progress text, so that the last text of this load isn't left standing.
    load_progress_text[0] = 0;
}
