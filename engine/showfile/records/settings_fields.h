// What the 'Y' record holds, in its order.
#pragma once

#include "engine/foundation/time/time_units.h"
#include "engine/foundation/vocabulary/format_versions.h"
#include "engine/patch/special_heads.h"
#include "engine/show/cues/stacks.h"
#include "engine/show/edits/links.h"
#include "engine/show/edits/sync.h"
#include "engine/show/edits/undo.h"
#include "engine/show/programmer/users.h"
#include "engine/show/settings/options.h"
#include "engine/show/settings/setup.h"
#include "engine/showfile/records/scene_fields.h"
#include "engine/showfile/records/settings_lists.h"
#include "engine/showfile/show_reset.h"

// Has to run before settings_step_fields, which copies the multi-step defaults read here when a
// file has only one set.
template <typename Fields> void settings_first_fields(Fields &fields)
{
    // The chosen group holds for all fields that follow, until the next call of in().
    fields.in(SETTINGS_ALWAYS);
    fields.hex(option_activate);
    // Holds a place in the record that no setting uses. Without it every later field would shift.
    fields.unused(4);
    fields.words(option_programming, option_modifications, option_playback_follows_touch);
    fields.unused(4);
    fields.hex(show_settings.display_1);
    fields.hex(item_move_flag, 4);
    fields.words(option_auto_backup, option_scroll_bars, console_lock_state, option_grand_master,
                 option_sub_master);
    fields.line_end();
    fields.words(option_confirmation_requests, default_fx_fades[0], default_fx_fades[1], default_fx_value);
    fields.words(multi_step_defaults.step, multi_step_defaults.options);
    fields.line_end();

    constexpr uint16_t wide = 2;
    // In files older than the dark colour only 1 and 3 keep their meaning; a 0, for example,
    // becomes 2.
    if (!fields.since(FV_KESTO_DARK_COLOUR) && option_scroll_bars != 1 && option_scroll_bars != 3)
        option_scroll_bars = wide;
    // The field was read above to keep the position, but older files have no usable value in it.
    if (!fields.since(FV_KESTO_PERSON_FN_DATA))
        default_fx_value = 0;
}

// The wings value stands in the middle of these fields, while the data of the wings comes near the
// end of the record. It is therefore handed back for settings_wing_fields.
template <typename Fields> void settings_panel_fields(Fields &fields, uint16_t &wings)
{
    uint16_t(&panel)[7] = show_settings.panel;
    fields.in(SETTINGS_PANEL);
    fields.words(panel[0], option_audio_volume, panel[1]);
    // The calibration level is written for its place in the record but not taken over on reading.
    fields.unused(4, calibration_level);
    fields.words(panel[2], panel[3], panel[4], panel[5], panel[6], option_audio_mute);
    // These corrections apply only when the panel's group is taken. Otherwise they would change
    // present settings that the record should leave alone.
    if (Fields::reading && fields.taking()) {
        // A volume above the range is cut, so 140 becomes 100.
        option_audio_volume = std::min<uint16_t>(option_audio_volume, 100);
        panel[5] = panel[5] == 3 ? 0 : panel[5];
        panel[6] = 0;
    }
    // Back to the common group, as the wings value is needed even when the panel's settings are
    // skipped.
    fields.in(SETTINGS_ALWAYS);
    fields.hex(wings);
    fields.line_end();
}

template <typename Fields> void settings_step_fields(Fields &fields)
{
    if (fields.since(FV_KESTO_OPTIONS)) {
        fields.words(single_step_defaults.step, single_step_defaults.options);
    } else {
        // Older files have one set of step defaults for both kinds of stack. Multi-step values
        // come from settings_first_fields.
        single_step_defaults.step = multi_step_defaults.step;
        single_step_defaults.options = multi_step_defaults.options;
    }
    // Files from before this option get it switched on in both sets, including the one that may
    // just have been copied.
    if (!fields.since(FV_KESTO_HTP_FADER)) {
        multi_step_defaults.options |= STACK_HTP_FADER;
        single_step_defaults.options |= STACK_HTP_FADER;
    }
    // Only the single-step set loses the option. It comes after the copy, which could bring the
    // option back.
    if (!fields.since(FV_KESTO_RELEASE))
        single_step_defaults.options &= ~STACK_RELEASE_OPTION;
    fields.line_end();
    // These three values are in the set-up and skipped here.
    if (!fields.from(35))
        option_ltp_activate_level = option_fader_hysteresis = option_start_mode = 0;
    fields.unused(4, option_ltp_activate_level);
    fields.unused(4, option_fader_hysteresis);
    fields.unused(4, option_start_mode);
    // Each from() opens the fields that exist since that version. The numbers rise through the
    // record, so a new field belongs behind the older ones and never between them.
    fields.from(37);
    fields.words(option_swap_pan_tilt, option_swap_encoders);
    fields.from(39);
    fields.words(option_standard_logging, option_test_mode);
    fields.line_end();
    fields.from(42);
    fields.words(option_prog_tracking, option_keypad_auto_enter, option_keypad_intensity_selects);
    fields.line_end();
}

template <typename Fields> void settings_chase_fields(Fields &fields)
{
    // Before this version there is no chase timing in the record, and the present default stays.
    if (!fields.from(59))
        return;
    ChaseTiming &chase = default_chase_timing;
    if (fields.since(FV_KESTO_CHASE_MTICKS)) {
        fields.hex(chase.period);
        // The period above is the value that counts. This copy in show units is written behind it
        // and skipped on reading.
        fields.unused(4, units_of_ms(chase.period));
    } else {
        // Older files hold the period as a fraction and a whole number, fraction first. They are
        // joined in sixteenths: a whole of 3 and a fraction of 5 give 53. The remainder keeps a
        // fraction above 15 from running into the whole.
        uint16_t fraction = 0, whole = 0;
        fields.words(fraction, whole);
        chase.period = uint32_t(scale_16_period_permille(whole * 16u + fraction % 16u));
    }
    chase_time_fields(fields, chase);
    // Has to wait until all times of the chase have been read.
    if constexpr (Fields::reading)
        cue_times_summarise(chase.times);
}

// Older records have a fade and a delay for all.
inline void spread_default_times(uint16_t fade, uint16_t delay)
{
    // One mark for each default time, in the order of default_times. With a fade of 20 and a delay
    // of 5, places 0, 2 to 6, 12 and 13 get 20, and places 1, 7 to 11, 14 and 15 get 5.
    constexpr bool is_fade[] = {true,  false, true,  true,  true, true, true,  false,
                                false, false, false, false, true, true, false, false};
    for (size_t i = 0; i < std::size(is_fade); ++i)
        default_times[i] = is_fade[i] ? fade : delay;
}

template <typename Fields> void settings_select_fields(Fields &fields)
{
    fields.from(61);
    fields.hex(option_unused_to_defaults);
    fields.unused(4);
    fields.from(63);
    fields.words(option_remove_stacks_with_playbacks, option_keypad_selects);
    fields.from(64);
    fields.hex(option_prog_overrides_htp);
    fields.line_end();

    // The first of three steps for the default times. Version 68 has one fade and one delay for
    // all, version 87 has the first twelve in settings_crossfade_fields, and version 143 has the
    // last four in settings_cue_fields. Each step refines the one before, so their order matters.
    uint16_t fade = default_times[0], delay = default_times[1];
    const bool has_times = fields.from(68);
    fields.words(option_include_selects, option_highlight_mode, fade, delay);
    // Only for files that have the two times. Otherwise the present sixteen would be flattened to
    // the first two.
    if (Fields::reading && has_times)
        spread_default_times(fade, delay);
    fields.line_end();

    fields.from(71);
    fields.words(option_remove_cues_with_stacks, option_select_multiple_groups);
    fields.unused(4);
    fields.from(72);
    fields.hex(option_stomp);
    fields.from(74);
    fields.hex(option_use_first_free);
    fields.hex_or(option_undo_mode, 1);
    // For these files the undo mode is 2, whatever the field above held.
    if (!fields.since(FV_KESTO_UNDO_DEFAULTS_ON))
        option_undo_mode = 2;
    fields.line_end();
}

template <typename Fields> void settings_crossfade_fields(Fields &fields)
{
    // The remaining four of the sixteen times come much later in the record.
    constexpr int first_times = 12;
    if (fields.from(87)) {
        for (int i = 0; i < first_times; ++i)
            fields.hex(default_times[i]);
        if constexpr (Fields::reading) {
            // Until settings_cue_fields reads values of their own, places 12 and 13 follow the
            // first time and places 14 and 15 the second.
            default_times[12] = default_times[13] = default_times[0];
            default_times[14] = default_times[15] = default_times[1];
        }
        fields.line_end();
        fields.hex(option_backup_archive);
    }
    fields.from(91);
    fields.hex(option_playbacks_on_start, 8);
    fields.words(show_settings.options_12[0], show_settings.options_12[1], option_big_text_mode);
    fields.line_end();
    fields.from(98);
    fields.words(show_settings.crossfade[0], show_settings.crossfade[1], option_crossfade_master,
                 option_split_crossfade);
    // Written for its place, and skipped on reading.
    fields.unused(4, option_run_in_execute);
}

// The takeover settings. Newer files have them in the set-up, and their values here are skipped.
template <typename Fields> void settings_takeover_fields(Fields &fields)
{
    // The text is written from the set-up, but reading fills only this copy, so a show doesn't
    // change the console's text.
    char text[16];
    memcpy(text, console_setup.execute_text, sizeof text);
    fields.text(text);
    // True only for reading, so that the values still go out when a show is saved.
    const bool in_setup = Fields::reading && fields.since(FV_KESTO_HOT_TAKEOVER_CONSOLE);
    // Without a group the fields are passed over and the present values stay.
    fields.in(in_setup ? NO_GROUP : SETTINGS_ALWAYS);
    fields.hex(option_playback_sync_type);
    fields.from(101);
    fields.hex(option_takeover_fade_type);
    fields.hex_unless_kept(option_takeover_detect_time, 166);
    fields.hex_unless_kept(option_takeover_fade_time, 99);
    // A detect time below 67 is replaced: 40 becomes 166, while 67 stays. This looks at the value
    // in force, whether or not it came from the record.
    if (Fields::reading && option_takeover_detect_time < 67)
        option_takeover_detect_time = 166;
    // Without this the fields of the later functions would be skipped too when the takeover
    // settings are in the set-up.
    fields.in(SETTINGS_ALWAYS);
    fields.line_end();
}

template <typename Fields> void settings_keypad_fields(Fields &fields)
{
    fields.from(103);
    // The step defaults are spread over the record: step and options come early, these words here,
    // and more_options in settings_playback_fields.
    fields.words(multi_step_defaults.extra_options, single_step_defaults.extra_options);
    fields.line_end();
    fields.from(105);
    fields.words(option_crossfade_playback, option_keypad_always_selects);
    fields.from(106);
    fields.hex(option_macros);
    fields.from(108);
    fields.words(option_copy_unlinked, option_soft_buttons_mode);
    fields.line_end();
    fields.from(110);
    fields.words(option_mouse_pan_tilt, show_settings.display_16);
    fields.from(115);
    fields.words(option_column_sizing, option_record_to_palettes, option_show_record_options,
                 option_encoder_mode, fan_option_flags);
    fields.line_end();
    fields.from(117);
    fields.words(playback_mode, option_s_go_pauses);
    fields.from(119);
    fields.words(option_merge_overrides_times, option_update_clears_programmer);
    fields.from(120);
    fields.hex(option_prog_overrides_fx);
    // Has to follow the option it depends on. It runs on every read, even for a file too old to
    // have that option.
    if constexpr (Fields::reading)
        prog_apply_overrides_fx();
    fields.from(121);
    fields.unused(4);
    fields.line_end();
}

template <typename Fields> void settings_cue_fields(Fields &fields)
{
    fields.from(123);
    fields.hex_unless_kept(option_derive_from_previous_cue, 1);
    fields.hex(option_hide_cue_ids);
    fields.from(125);
    fields.words(show_settings.cues[0], show_settings.cues[1]);
    fields.line_end();
    fields.from(127);
    // The second argument depends on the file: 1 before FV_KESTO_IGNORE_FX and 0 from then on.
    fields.hex_unless_kept(option_htp_fx_add_subtract, !fields.since(FV_KESTO_IGNORE_FX));
    fields.hex(option_auto_rows);
    fields.from(128);
    fields.hex(option_go_reasserts);
    fields.from(129);
    fields.hex(option_theatre_patch);
    fields.from(130);
    fields.hex(time_display_mode);
    fields.from(131);
    fields.hex(level_entry_mode);
    fields.line_end();
    fields.from(134);
    fields.words(option_next_used_page, option_expand_palettes, option_unpatch_moved_aside);
    fields.from(135);
    fields.hex_or(undo_step_counter, 1);
    fields.from(136);
    fields.hex_or(patch_change_count, 1);
    fields.from(137);
    fields.hex(option_fader_zero_reasserts);
    fields.line_end();
    fields.from(138);
    fields.hex(show_grid_mode);
    fields.from(139);
    fields.hex(option_tap_to_time);
    fields.line_end();
    // The last four default times. They replace the copies that settings_crossfade_fields made
    // from the first two.
    if (fields.from(143))
        for (int i = 12; i < 16; ++i)
            fields.hex(default_times[i]);
    fields.line_end();
}

// A display value of old shows. It is taken only when the present value is 0.
template <typename Fields> void old_display_field(Fields &fields, uint16_t &value)
{
    // The group is chosen anew for this one field. Either way the field is passed, so the position
    // in the record stays right.
    fields.in(!fields.since(FV_KESTO_NUM_BOXS_PER_MONITOR) && !value ? SETTINGS_ALWAYS : NO_GROUP);
    // Starts with the present value, so that writing puts out what is in force.
    uint16_t stored = value;
    fields.hex(stored);
    value = fields.taking() ? stored : value;
    // Ends the special choice, or the caller's next fields could be skipped.
    fields.in(SETTINGS_ALWAYS);
}

template <typename Fields> void settings_display_fields(Fields &fields)
{
    fields.from(144);
    fields.hex(option_visualiser);
    fields.from(146);
    fields.words(show_settings.display_23[0], show_settings.display_23[1]);
    fields.from(147);
    fields.hex(show_settings.display_word_23);
    fields.from(148);
    fields.hex(option_crossfade_button);
    fields.from(149);
    fields.hex(option_playback_go_exec_grid);
    fields.from(150);
    fields.hex(option_copy_heads);
    fields.from(151);
    fields.hex(head_colour_mode);
    fields.from(152);
    old_display_field(fields, show_settings.old_display_23);
    fields.line_end();

    fields.from(153);
    fields.hex(setup_vis_settings.focus_base_type);
    fields.hex_else(setup_vis_settings.focus_base_palette, 1);
    fields.from(155);
    fields.hex(option_intensity_wheel);
    fields.from(156);
    fields.hex(option_hide_vdims);
    fields.from(157);
    old_display_field(fields, show_settings.old_display_24);
    fields.from(158);
    // The setting goes through a 16-bit local for the record. When writing, the line below merely
    // puts the same value back.
    uint16_t add_virtual_dimmers = auto_vdim;
    fields.hex(add_virtual_dimmers);
    auto_vdim = add_virtual_dimmers;
    fields.from(159);
    fields.hex(option_playback_colour_tags);
    fields.line_end();
}

// The mark times. The second one isn't read but follows the panel's settings.
template <typename Fields>
void settings_mark_fields(Fields &fields, uint16_t (&times)[2], uint16_t panel_time)
{
    const bool has_times = fields.from(167);
    if (has_times)
        fields.hex(times[0]);
    fields.unused(4, times[1]);
    // With a panel time of 30, a file from version 167 on gives its own first time and 30 for the
    // second. An older file gives 30 for both, or leaves both alone when present values are to be
    // kept.
    if constexpr (Fields::reading) {
        if (!has_times && !fields.keep)
            times[0] = panel_time;
        if (has_times || !fields.keep)
            times[1] = panel_time;
    }
}

template <typename Fields> void settings_playback_fields(Fields &fields)
{
    fields.from(161);
    fields.hex_unless_kept(multi_step_defaults.more_options, 3840);
    fields.hex_unless_kept(single_step_defaults.more_options, 3840);
    fields.from(162);
    fields.hex(option_playback_holdover, 8);
    fields.from(163);
    fields.hex(option_dbo_function);
    fields.from(164);
    fields.hex(show_settings.playback_25);
    fields.from(165);
    fields.hex_unless_kept(option_mark_time, 99);
    // The panel's time was read in settings_panel_fields, which therefore has to run earlier.
    settings_mark_fields(fields, show_settings.mark_times, show_settings.panel[4]);
    fields.line_end();
    fields.from(168);
    fields.hex(option_int_master_ltp);
    fields.from(169);
    fields.hex(option_motors_release_to_zero);
    fields.from(170);
    fields.hex(option_fader_mode);
    fields.from(172);
    fields.words(show_settings.fader[0], show_settings.fader[1]);
    fields.from(173);
    fields.hex(option_group_cues);
    fields.from(174);
    fields.hex_or(option_update_default, 1);
    fields.from(175);
    fields.hex_else(option_beat_tracker_range, 200);
    fields.from(176);
    fields.hex(option_wing_crossfade_master);
    fields.from(177);
    fields.hex(option_automs);
    fields.from(178);
    fields.hex(show_settings.fader[2]);
    fields.line_end();
}

template <typename Fields> void settings_palette_fields(Fields &fields)
{
    constexpr int no_speed_master = 0xFFFF;
    constexpr int all_palettes = 15;
    fields.from(179);
    fields.hex(show_settings.keypad[0]);
    fields.from(180);
    fields.hex(option_cursor_down_on_enter);
    fields.from(181);
    fields.hex(show_settings.keypad[1]);
    fields.from(182);
    fields.hex(option_tap_function, 4);
    fields.from(183);
    // Files without this field get no speed master, which is not the same as the master with
    // number 0.
    fields.hex_else(option_prog_speed_master, no_speed_master);
    fields.line_end();
    fields.from(188);
    fields.hex_else(show_settings.palette[0], 0);
    fields.hex_else(show_settings.palette_word, 0);
    fields.hex_else(auto_palette_mode, 0);
    fields.hex_else(show_settings.palette[1], 0);
    fields.hex_else(show_settings.palette[2], 0);
    fields.from(189);
    // What older files get depends on option_group_cues: 15 if it is on, 0 if not. That option is
    // read in settings_playback_fields, so this function must come after it.
    fields.hex_else(option_default_palettes, option_group_cues ? all_palettes : 0);
    fields.from(190);
    fields.hex(option_playback_legends);
    fields.from(191);
    fields.hex(option_fx_palettes);
    fields.from(192);
    fields.hex(option_boxes_wide);
    fields.from(193);
    fields.hex(option_encoder_sensitivity);
    fields.from(194);
    fields.hex_else(show_settings.display_28, 1);
    fields.line_end();
    fields.from(195);
    fields.hex_else(show_settings.timecode, 0);
    fields.from(197);
    fields.hex_else(timecode_options, 0);
    fields.number(timecode_offset);
    fields.from(199);
    fields.text(show_splash_image);
    // These two texts belong to the current version. If settings_version is raised for a new
    // field, they need the present number in its place, or files of today would count as having no
    // such texts.
    fields.from(settings_version);
    fields.text(option_ndi_groups);
    fields.text(option_ndi_search_ips);
    fields.line_end();
}

template <typename Fields> void settings_fields(Fields &fields)
{
    // The value that is written. When reading, settings_panel_fields replaces it with the record's
    // own.
    uint16_t wings = SETUP_WINGS_MAX;
    // The calls follow the order of the record and can't be exchanged. Several also use what an
    // earlier one has read, such as the step defaults, the panel's time and the group cues option.
    settings_first_fields(fields);
    settings_panel_fields(fields, wings);
    settings_step_fields(fields);
    settings_chase_fields(fields);
    settings_select_fields(fields);
    settings_crossfade_fields(fields);
    settings_takeover_fields(fields);
    settings_keypad_fields(fields);
    settings_cue_fields(fields);
    settings_display_fields(fields);
    settings_playback_fields(fields);
    settings_palette_fields(fields);
    // Lifts the version limit of the last fields, since what follows doesn't depend on it.
    fields.from(0);
    if constexpr (Fields::reading)
        fields.skip(fields.version - 202); // skips the fields of later consoles
    // Uses the wings value from near the start of the record, and comes after the skip because
    // later consoles put their new fields before the wings.
    settings_wing_fields(fields, wings);
    // Selects the common group again for the lists below, whichever one the wing fields used.
    fields.in(SETTINGS_ALWAYS);
    if (fields.since(FV_KESTO_CUE_STACK_FAVOURITE))
        favourite_list_fields(fields);
    fields.line_end();
    // Pages and images are whole sections at the end of the record. An older file simply stops
    // before them, so they are left out here as a whole.
    if (fields.since(137))
        settings_page_fields(fields);
    if (fields.since(146))
        settings_image_fields(fields);
}
