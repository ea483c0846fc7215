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

static bool read_personality(FILE *file)
{
    PersonReadOptions options;
    options.check_id = true;
    const Personality *personality = pers_read(file, options);
    return personality && (personality->channel_count || personality->multi_patch);
}

struct RecordKind {
    const char *kind;
    bool whole; // the token is exactly this; else any token that begins so
    bool (*read)(FILE *file);
};

// clang-format off
static const RecordKind record_kinds[] = {
    {"Y",  false, [](FILE *file) { return show_read_settings(file, 0, 0, 0) != 0; }},
    {"Z",  false, [](FILE *file) { return show_read_view(file, 1) != 0; }},
    {"K",  false, [](FILE *file) { return show_read_key_macro(file, 0, 1) != 0; }},
    {"E1", false, [](FILE *file) { return show_read_uuid(file) != 0; }},
    {"U",  false, [](FILE *file) { return show_read_curve(file, 1) != nullptr; }},
    {"P",  false, read_personality},
    {"L",  false, [](FILE *file) { return show_read_head(file, 0, 0) != 0; }},
    {"H",  false, [](FILE *file) { return show_read_item(file, 0) != 0; }},
    {"j",  false, [](FILE *file) { return show_read_globals(file, 0, 0) != 0; }},
    {"F",  false, [](FILE *file) { return show_read_palette_checked(file, 0) != 0; }},
    {"f",  false, [](FILE *file) { return show_read_palette_merge(file, 0) != 0; }},
    {"G",  false, [](FILE *file) { return show_read_group(file, 0) != nullptr; }},
    {"g",  true,  [](FILE *file) { return show_read_group(file, 0) != nullptr; }},
    {"W",  false, [](FILE *file) { return show_read_wave(file, 1, nullptr, 0, 0) != nullptr; }},
    {"S",  false, [](FILE *file) { return show_read_cue(file, 0, nullptr, 0) != nullptr; }},
    {"s",  false, [](FILE *file) { return show_read_cue_reduced(file, 0) != nullptr; }},
    {"X",  false, [](FILE *file) { return show_read_fx(file, nullptr, 0) != 0; }},
    {"C",  false, [](FILE *file) { return show_read_cue_stack_checked(file, 0) != 0; }},
    {"A",  false, [](FILE *file) { return show_read_text(file) != 0; }},
    {"B",  false, [](FILE *file) { return show_read_page(file, 0) != 0; }},
    {"Q",  false, [](FILE *file) { return show_read_playback_maps(file) != 0; }},
    {"R",  false, [](FILE *file) { return show_read_grid(file, 1, 0) != 0; }},
    {"M",  false, [](FILE *file) { return show_read_exec_grid(file, 0) != 0; }},
    {"N",  false, [](FILE *file) { return show_read_exec_grid_items(file) != 0; }},
    {"D",  false, [](FILE *file) { return show_read_autom(file, 1, 0) != 0; }},
    {"u",  false, [](FILE *file) { return show_read_users(file, 0) != 0; }},
    {"y",  false, [](FILE *file) { return show_read_user_settings(file, 1) != 0; }},
    {"r",  false, [](FILE *file) { return show_read_rdm_devices(file, 1, 0) != 0; }},
    {"z",  false, [](FILE *file) { return show_read_scene_zone(file, 0) != 0; }},
    {"k",  false, [](FILE *file) { return show_read_marker_set(file, 0) != nullptr; }},
};
// clang-format on

bool show_read_record(FILE *file, const char *kind)
{
    for (const RecordKind &row : record_kinds)
        if (row.whole ? !strcmp(kind, row.kind) : !strncmp(kind, row.kind, strlen(row.kind)))
            return row.read(file);
    return true;
}
