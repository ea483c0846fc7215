/*
 * Sends a record of a show to the function that reads it, chosen by the token that the record
 * begins with. A constant table pairs tokens with readers and fixes the arguments for this way of
 * loading, such as whether an existing object is replaced. The readers return counts, pointers or
 * flags, and the table turns them all into one bool. A token that no row knows counts as success,
 * so false comes only from a reader that was called.
 */
#include "engine/showfile/record_kinds.h"

#include <cstring>

#include "engine/personality/library/library.h"
#include "engine/showfile/records/cue_record.h"
#include "engine/showfile/records/cue_reduced_record.h"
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

// The id check is switched on for this path. A personality that was read still fails when it has
// neither channels nor a multi-patch, as a head could do nothing with it.
static bool read_personality(FILE *file)
{
    PersonReadOptions options;
    options.check_id = true;
    const Personality *personality = pers_read(file, options);
    return personality && (personality->channel_count || personality->multi_patch);
}

// A stage item whose record is too old for the program doesn't make the show damaged.
static bool read_item(FILE *file)
{
    // For a version that is too old, show_read_item isn't called at all and the record counts as
    // read.
    return show_file_version < item_record_oldest_version || show_read_item(file, /*overwrite=*/0);
}

// `whole` has a default, so a row names it only when it needs an exact match. The readers are
// plain function pointers: a lambda in the table can't capture anything, and all it needs must
// come from the stream, from globals or from constants in the row.
struct RecordKind {
    const char *kind;
    bool (*read)(FILE *file);
    bool whole = false; // true: the token must be exactly this; false: any token that begins so
};

// Case matters: "S" is a cue and "s" a reduced one. No kind here is the beginning of another, so
// at most one row fits a token and the order of the rows has no effect. A new kind that begins
// like an existing one, say "E12" beside "E1", would have to stand before it or never be reached.
// Most rows pass replace as 0; views, curves and user settings pass 1.
static const RecordKind record_kinds[] = {
    {"Y", [](FILE *file) { return show_read_settings(file, /*keep=*/0, /*value=*/0, /*no_images=*/0) != 0; }},
    {"Z", [](FILE *file) { return show_read_view(file, /*replace=*/1) != 0; }},
    {"K", [](FILE *file) { return show_read_key_macro(file, /*replace=*/0, /*all=*/1) != 0; }},
    {"E1", [](FILE *file) { return show_read_uuid(file) != 0; }},
    {"U", [](FILE *file) { return show_read_curve(file, /*replace=*/1) != nullptr; }},
    {"P", read_personality},
    {"L", [](FILE *file) { return show_read_head(file, /*replace=*/0, /*update_only=*/0) != 0; }},
    {"H", read_item},
    {"j", [](FILE *file) { return show_read_globals(file, /*replace=*/0, /*keep_locked=*/0) != 0; }},
    {"F", [](FILE *file) { return show_read_palette_checked(file, /*replace=*/0) != 0; }},
    {"f", [](FILE *file) { return show_read_palette_merge(file, /*replace=*/0) != 0; }},
    {"G", [](FILE *file) { return show_read_group(file, /*replace=*/0) != nullptr; }},
    {"g", [](FILE *file) { return show_read_group(file, /*replace=*/0) != nullptr; }, /*whole=*/true},
    {"W",
     [](FILE *file) {
         return show_read_wave(file, /*keep_ids=*/1, /*stored_id=*/nullptr, /*replace=*/0, /*notify=*/0) !=
                nullptr;
     }},
    {"S",
     [](FILE *file) {
         // A cue with a record of its own, so it isn't embedded and there is no list of waves to
         // hand over.
         return show_read_cue(file, /*embedded=*/0, /*waves=*/nullptr, /*replace=*/0) != nullptr;
     }},
    {"s", [](FILE *file) { return show_read_cue_reduced(file, /*replace=*/0) != nullptr; }},
    {"X", [](FILE *file) { return show_read_fx(file, /*waves=*/nullptr, /*replace=*/0) != 0; }},
    {"C", [](FILE *file) { return show_read_cue_stack_checked(file, /*replace=*/0) != 0; }},
    {"A", [](FILE *file) { return show_read_text(file) != 0; }},
    {"B", [](FILE *file) { return show_read_page(file, /*notify=*/0) != 0; }},
    {"Q", [](FILE *file) { return show_read_playback_maps(file) != 0; }},
    {"R", [](FILE *file) { return show_read_grid(file, /*keep_ids=*/1, /*replace=*/0) != 0; }},
    {"M", [](FILE *file) { return show_read_exec_grid(file, /*replace=*/0) != 0; }},
    {"N", [](FILE *file) { return show_read_exec_grid_items(file) != 0; }},
    {"D", [](FILE *file) { return show_read_autom(file, /*by_number=*/1, /*replace=*/0) != 0; }},
    {"u", [](FILE *file) { return show_read_users(file, /*mode=*/0) != 0; }},
    {"y", [](FILE *file) { return show_read_user_settings(file, /*replace=*/1) != 0; }},
    {"r", [](FILE *file) { return show_read_rdm_devices(file, /*load=*/1, /*apply=*/0) != 0; }},
    {"z", [](FILE *file) { return show_read_scene_zone(file, /*replace=*/0) != 0; }},
    {"k", [](FILE *file) { return show_read_marker_set(file, /*replace=*/0) != nullptr; }},
};

bool show_read_record(FILE *file, const char *kind)
{
    // The first row that fits decides. "Gx" reaches the "G" row by its beginning, while "gx" fits
    // none because the "g" row wants the whole token.
    for (const RecordKind &row : record_kinds)
        if (row.whole ? !strcmp(kind, row.kind) : !strncmp(kind, row.kind, strlen(row.kind)))
            return row.read(file);
    // An unknown or empty token ends here, and its record is left unread without an error.
    return true;
}
