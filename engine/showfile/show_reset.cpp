#include "engine/showfile/show_reset.h"

#include <algorithm>
#include <cstdio>
#include <cstring>

#include "engine/foundation/host/host.h"
#include "engine/foundation/tables/bitmap.h"
#include "engine/personality/match/fixture_match.h"
#include "engine/show/cues/cues.h"
#include "engine/show/cues/fx.h"
#include "engine/show/cues/markers.h"
#include "engine/show/cues/stacks.h"
#include "engine/show/edits/free_ids.h"
#include "engine/show/edits/links.h"
#include "engine/show/edits/names.h"
#include "engine/show/edits/undo.h"
#include "engine/show/heads/heads.h"
#include "engine/show/heads/personality.h"
#include "engine/show/palettes/grids.h"
#include "engine/show/palettes/groups.h"
#include "engine/show/palettes/palettes.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/programmer/macros.h"
#include "engine/show/programmer/output.h"
#include "engine/show/programmer/programmer.h"
#include "engine/show/programmer/selection.h"
#include "engine/show/programmer/users.h"
#include "engine/show/settings/console_hardware.h"
#include "engine/show/settings/options.h"
#include "engine/show/settings/setup.h"
#include "engine/show/settings/views.h"
#include "engine/showfile/records/globals_record.h"
#include "engine/showfile/show_file.h"

namespace
{

template <typename T, size_t size> void empty(T (&table)[size])
{
    std::fill(std::begin(table), std::end(table), T());
}

void reset_objects()
{
    empty(cue_table);
    empty(stack_table);
    empty(fx_table);
    for (auto &table : palette_tables)
        empty(table);
    for (auto &table : palette_cue_refs)
        empty(table);
    empty(group_table);
    empty(grid_table);
    empty(bitmap_table);
    empty(text_table);
    empty(group_scales);
    empty(view_table);
    empty(key_macro_table);
    empty(exec_grid_table);
    empty(marker_set_table);
    empty(page_table);
    empty(scene_zones);
    empty(text_change_counts);
    empty(stack_favourites);
    personalities = nullptr;
    wave_list = nullptr;
    automation_list = nullptr;
}

void reset_heads()
{
    lamps_forget_notes();
    constexpr int full_scale = 256;
    for (int i = 0; i < channel_count; ++i) {
        HeadRecord &record = head_table[i];
        record = {};
        record.index = uint32_t(i);
        record.level_scale = full_scale;
        record.level_scale_b = full_scale;
        record.level_scale_c = full_scale;
    }
    patched_channels = nullptr;
    prog_channels = nullptr;
    prog_channels_last = nullptr;
    prog_channel_count = 0;
    output_reset();
    selected_heads = nullptr;
    last_selected_head = nullptr;
    head_type_filter = 0;

    channel_order_count = 0;
    head_start_count = 0;
    std::fill_n(head_number_index, HEAD_NUMBER_SLOTS, 0);
    std::fill_n(head_number_order_map, HEAD_NUMBER_SLOTS, 0);
    std::fill_n(universe_in_use, universe_count, 0);
}

} // namespace

void show_tables_reset()
{
    reset_objects();
    reset_heads();
    free_ids_reset();
    pb_reset_runtime();
    pb_clear_pages();
    empty(user_table);
    empty(speed_masters);

    show_settings_reset();
    host_user_settings_loaded();
    engine_runtime_reset();
    host_universes_changed();
    prog_stack->current_step = 0;
    prog_apply_overrides_fx();
    engine_refresh_flags |= REFRESH_ITEMS;
    headmap_cache_clear();
    show_identity_renew();
}

void show_settings_reset()
{
    show_settings_defaults();
    snprintf(stick_path, sizeof stick_path, "/stick");
    memcpy(default_show_path, show_folder_name, sizeof default_show_path);
    show_backup_name();
}

void engine_runtime_reset()
{
    sel_order_clear();
    sel_clear_subselection();
    sub_selection = {};
    first_selected_group = 0;
    undo_step_flags = 0;
    undo_step_kind = undo_step_number = 0;
    last_action_text[0] = 0;
    load_progress_text[0] = 0;
    console_setup.panel_words[1] = hw_panel_variant_a() ? 255 : 15;
}

void prog_apply_overrides_fx()
{
    constexpr uint32_t scene_overrides_fx = 0x1;
    constexpr uint32_t stack_overrides_fx = 0x800;
    if (option_prog_overrides_fx) {
        prog_scene->options |= scene_overrides_fx;
        prog_stack->options |= stack_overrides_fx;
    } else {
        prog_scene->options &= ~scene_overrides_fx;
        prog_stack->options &= ~stack_overrides_fx;
    }
    host_playback_stack_changed(OUTPUT_PROGRAMMER, prog_stack, 0);
}
