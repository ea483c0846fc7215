// What a show file holds, in its order.

#include "engine/foundation/host/host.h"
#include "engine/personality/library/library.h"
#include "engine/show/cues/cues.h"
#include "engine/show/cues/stacks.h"
#include "engine/showfile/playback_status.h"
#include "engine/showfile/records/cue_record.h"
#include "engine/showfile/records/curve_record.h"
#include "engine/showfile/records/fx_record.h"
#include "engine/showfile/records/globals_record.h"
#include "engine/showfile/records/grid_record.h"
#include "engine/showfile/records/group_record.h"
#include "engine/showfile/records/head_record.h"
#include "engine/showfile/records/item_record.h"
#include "engine/showfile/records/macro_records.h"
#include "engine/showfile/records/marker_records.h"
#include "engine/showfile/records/palette_record.h"
#include "engine/showfile/records/rdm_record.h"
#include "engine/showfile/records/settings_record.h"
#include "engine/showfile/records/setup_record.h"
#include "engine/showfile/records/stack_record.h"
#include "engine/showfile/records/user_records.h"
#include "engine/showfile/records/view_records.h"
#include "engine/showfile/show_file.h"

// Runs as the first row and puts nothing into the file, so its argument has no name. When no user
// is current it selects one through host_select_user(0, 0), before the rows that write settings
// and views; a user who is already current stays.
static int select_any_user(FILE *)
{
    return host_current_user() ? 1 : host_select_user(0, 0);
}

// One writer and the stage that it belongs to. The order of the rows is the order in the file, and
// the stage is only a filter on it.
struct SaveRow {
    SaveStage stage;
    // A plain function pointer: a lambda in the table may capture nothing, and what a writer needs
    // besides the file is a constant in its row. write_rows ignores the result.
    int (*write)(FILE *file);
};

// clang-format off
static const SaveRow save_list[] = {
    {SAVE_SETTINGS, select_any_user},
    {SAVE_SETTINGS, show_write_settings},
    {SAVE_SETTINGS, show_write_views},
    {SAVE_SETTINGS, [](FILE *file) { return show_write_key_macros(file, 1); }},
    {SAVE_PATCH,    show_write_uuid},
    {SAVE_PATCH,    show_write_curves},
    {SAVE_PATCH,    pers_write_all},
    {SAVE_PATCH,    show_write_all_heads},
    {SAVE_PATCH,    items_write_all},
    {SAVE_PATCH,    [](FILE *file) { return show_write_globals_all(file, 0); }},
    {SAVE_PALETTES, show_write_intensity_palettes},
    {SAVE_PALETTES, show_write_position_palettes},
    {SAVE_PALETTES, show_write_colour_palettes},
    {SAVE_PALETTES, show_write_beam_palettes},
    {SAVE_GROUPS,   show_write_groups},
    {SAVE_GROUPS,   show_write_waves},
    {SAVE_CUES,     [](FILE *file) { return show_write_cues_from(file, 1, CUE_MAX + 1); }},
    {SAVE_STACKS,   show_write_all_fx},
    {SAVE_STACKS,   [](FILE *file) { return show_write_cue_stacks_from(file, 1, STACK_MAX + 1); }},
    {SAVE_STACKS,   show_write_texts},
    {SAVE_STACKS,   show_write_pages},
    {SAVE_STACKS,   show_write_playback_maps},
    {SAVE_STACKS,   show_write_grids},
    {SAVE_STACKS,   show_write_exec_grids},
    {SAVE_STACKS,   show_write_automs},
    {SAVE_STATUS,   [](FILE *file) { return playback_status_write(file, "", 0); }},
    {SAVE_STACKS,   show_write_users},
    {SAVE_STACKS,   show_write_all_user_settings},
    {SAVE_STACKS,   show_write_rdm_devices_if_any},
    {SAVE_STACKS,   show_write_scene_zones},
    {SAVE_STACKS,   show_write_metadata_all},
    {SAVE_STACKS,   show_write_marker_sets},
};
// clang-format on

static void write_rows(FILE *file, const char *name, bool all, SaveStage stage)
{
    // Cleared on each call, for a single stage as well as for a whole show, so that a value left
    // by an earlier writer doesn't carry over into these rows.
    rf_scrambled_out = false;
    // The header and the set-up need the name of the show, which a row can't pass on. They stand
    // before the table's first row, and later stages must not write them again.
    if (all || stage == SAVE_SETTINGS) {
        show_write_header(file, name);
        setup_write(file, name);
    }
    for (const SaveRow &row : save_list)
        if (all || row.stage == stage)
            row.write(file);
}

// Writes one stage on each call. The caller goes through the stages in the order of SaveStage,
// from SAVE_SETTINGS, to get the header first. The status then comes last, while show_write_all
// puts it before the users, where its row stands.
void show_write_stage(FILE *file, SaveStage stage, const char *name)
{
    write_rows(file, name, false, stage);
}

int show_write_all(FILE *file, const char *name)
{
    // The stage has no effect here, since `all` lets every row through.
    write_rows(file, name, true, SAVE_SETTINGS);
    // The result is 1 whatever the writers return. Whether the bytes reached the disk shows only
    // when the caller closes the file.
    return 1;
}
