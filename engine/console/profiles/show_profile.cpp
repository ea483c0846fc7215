/*
 * Rewrites a whole show to fit the simplified consoles and collects lines that tell the user what
 * has changed. SetShowSettings runs the steps in a fixed order: options and defaults, users,
 * macros and grids, the patch, then stacks, cues, automations and palettes, and near the end the
 * playback mode, zones and protocols. Later steps build on earlier ones: convert_stacks needs the
 * stack ids that prepare_exec_grid finds. Most settings go through ProfileReport::set, so one that
 * already fits leaves no line.
 */
#include "engine/console/profiles/show_profile.h"

#include <algorithm>
#include <cstring>
#include <set>

#include "engine/comms/comms.h"
#include "engine/comms/sync/sending.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/text/text.h"
#include "engine/foundation/vocabulary/playback.h"
#include "engine/palettes/grids/grid_editing.h"
#include "engine/show/palettes/grids.h"
#include "engine/show/palettes/group_programming.h"
#include "engine/palettes/palette_editing.h"
#include "engine/show/palettes/palettes.h"
#include "engine/patch/patching.h"
#include "engine/patch/special_heads.h"
#include "engine/show/heads/personality.h"
#include "engine/show/programmer/macros.h"
#include "engine/show/programmer/users.h"
#include "engine/show/settings/universes.h"
#include "engine/show/settings/options.h"
#include "engine/console/profiles/automations.h"
#include "engine/console/profiles/mode_profiles.h"
#include "engine/console/profiles/setup_profile.h"
#include "engine/console/profiles/stack_options.h"
#include "engine/console/profiles/stack_profile.h"

namespace
{

constexpr uint32_t PROFILE_MULTI_STEP_OPTIONS = 0x2000801F;

// The options that the playback mode changes again at the end.
uint32_t options_of_mode()
{
    return playback_mode_kind() == PLAYBACK_MODE_THEATRE ? STACK_OPTION_THEATRE | STACK_OPTIONS_LIVE : 0;
}

// ---- Options ----

void set_first_options(ProfileReport &report)
{
    report.set(option_activate, 2, "Setting 'Activate chans/head' to IFCB");
    report.set(option_remote_control, 1, "Enabling remote control");
    report.set(option_remote_access, 1, "Enabling remote access");
    report.set(option_theatre_patch, 0, "Setting 'Keypad syntax - Theatre Patch' to 'no'");
    report.set(option_visualiser, VISUALISER_AUTO_INSERT, "Setting 'Auto insert into Vis'");
    report.set(auto_vdim, true, "Enabling 'auto patch vdims'");
    report.set(option_unused_to_defaults, 1, "Setting 'Unused chans return to defaults' to 'Yes, all heads'");
    report.set(option_confirmation_requests, 1, "Setting 'Confirmation requests' to 'No Confirm'");
    report.set(option_undo_mode, 2, "Setting 'Undo mode' to 'Undo programmer and actions'");
}

void set_stack_defaults(ProfileReport &report)
{
    constexpr uint32_t single_step_options = 0x2000A01F, step_settings = 0x5200;
    constexpr uint32_t halt = STACK_STEP_SETTINGS_HALT, timing = STACK_STEP_SETTINGS_USE_CHASE | halt;
    StackDefaults &multi = multi_step_defaults, &single = single_step_defaults;
    // The XOR leaves the bits that differ, and the mode's own bits are then masked out. In theatre
    // mode a difference in those alone is written without a line, because apply_playback_mode
    // chooses them again.
    if ((std::exchange(multi.options, PROFILE_MULTI_STEP_OPTIONS) ^ PROFILE_MULTI_STEP_OPTIONS) &
        ~options_of_mode())
        report.add("Setting default multi-step stack options");
    report.set(multi.extra_options, STACK_EXTRA_NO_TIMECODE,
               "Setting extra default multi-step stack options");
    report.set(single.options, single_step_options, "Setting default single step stack options");
    report.set(single.extra_options, STACK_EXTRA_NO_TIMECODE,
               "Setting extra default single step stack options");
    // The chase and halt bits are taken from the present value and all others come from the
    // profile. The branches below then make halt the opposite of chase.
    report.set(multi.step, step_settings | (multi.step & timing), "Setting default multi-step cue options");
    report.set(single.step, step_settings | halt, "Setting default single step cue options");
    if (multi.step & STACK_STEP_SETTINGS_USE_CHASE)
        report.set(multi.step, multi.step & ~halt, "Creating chases by default, 'wait for go' is disabled.");
    else
        report.set(multi.step, multi.step | halt,
                   "Creating cue stacks by default, 'wait for go' is enabled.");
}

void set_further_options(ProfileReport &report)
{
    // Both 0 and 1 are accepted; a higher value goes to 0.
    if (option_prog_overrides_htp > 1)
        report.set(option_prog_overrides_htp, 0, "Setting 'Programmer overrides HTP' to 'No'.");
    report.set(option_select_multiple_groups, 1,
               "Setting 'Select Multiple Groups' to 'Select multiple in one go'");
    report.set(option_remove_cues_with_stacks, 1, "Setting 'Delete Cues when delete Cue Stacks' to 'yes'");
    report.set(option_remove_stacks_with_playbacks, 1,
               "Setting 'Delete Cue Stacks on remove Playbacks' to 'yes'");
    report.set(option_use_first_free, 1, "Setting 'Use first free Cues, Stacks, Palettes' to 'yes'");
    report.set(option_copy_unlinked, 1, "Setting 'Copy mode' to 'Unlinked'");
    report.set(option_derive_from_previous_cue, 1, "Setting 'Derive settings from previous Cue' to 'yes'");
    report.set(option_expand_palettes, 2, "Setting 'Expand Palettes to same head type' to 'Cols and Beams'");
    report.set(auto_palette_mode, 26, "Setting 'Select auto palettes' to 'Groups, Positions and Colours'");
    report.set(option_htp_fx_add_subtract, 1, "Setting 'Intensity (HTP) FX can add,subtract' to 'yes'");
    report.set(option_tracker_rx, 0, "Setting 'Remote tracking protocol' to 'None'");
    report.set(option_hide_vdims, 1, "Setting 'Hide vdims' to 'yes'");
    report.set(option_crossfade_button, 1, "Setting 'Crossfade button function' to 'Go/back'");
    report.set(vis_source, 0, "Setting visualiser source to 'Output'");
    report.set(option_playback_follows_touch, 0, "Setting 'Current playback follows last touched' to 'No'");
}

void set_window_options(ProfileReport &report)
{
    if (option_start_mode != 4)
        report.set(option_start_mode, 1, "Setting 'start mode' to None");
    report.set(option_icon_size, 5, "Setting 'Icon Size' to 'No Snapshot'");
}

void set_protocol_options(ProfileReport &report)
{
    constexpr uint32_t offered_rdm_options = 0x127;
    // A value other than full send and receive becomes 0, so the protocol ends up either fully on
    // or off.
    if (!remote_control_on())
        report.set(option_remote_protocol, 0, "Turning off Ethernet Remote Control");
    if (!osc_on())
        report.set(option_osc_mode, 0, "Turning off Open Sound Control");
    // 0x4C is masked to 0x4, which is reported, and the normalising then adds the on bit without a
    // line of its own, giving 0x5.
    report.set(rdm_options, rdm_options & offered_rdm_options, "Disabling extra RDM options.");
    rdm_options_normalise();
}

// ---- Users ----

struct ProfileUser {
    const char *name;
    uint32_t flags;
};
constexpr ProfileUser profile_users[] = {
    {"", 0}, {"Operator", USER_NO_RECORD}, {"Programmer", USER_PROGRAMMER}, {"Admin", USER_ADMINISTRATOR}};
constexpr int PROFILE_ADMIN = 3;

bool has_profile_users()
{
    // These bits may differ from the profile without a reset, so setting a password or automatic
    // login doesn't cost the user list.
    constexpr uint32_t own_choice = USER_HAS_PASSWORD | USER_AUTO_LOGIN | 0x100;
    for (int user = 1; user <= PROFILE_ADMIN; ++user)
        if (strcmp(user_table[user].name, profile_users[user].name) ||
            (user_table[user].flags & ~own_choice) != profile_users[user].flags)
            return false;
    return true;
}

void set_users(ProfileReport &report)
{
    constexpr int last_user = 9;
    if (has_profile_users()) {
        user_select_default();
    } else {
        current_user = 0; // nobody's rights stand in the way
        report.add("Resetting users list");
        for (int user = 0; user <= PROFILE_ADMIN; ++user)
            user_set(user, profile_users[user].name, "", profile_users[user].flags);
        for (int user = PROFILE_ADMIN + 1; user <= last_user; ++user)
            user_delete(user);
    }
    // Users 1 to 3 may stay current. Any other, such as the 0 set for the reset, gives way to the
    // administrator.
    if (current_user < 1 || current_user > PROFILE_ADMIN)
        user_select(PROFILE_ADMIN);
}

// ---- Objects ----

void remove_synced(SyncKind kind, uint32_t id)
{
    const SyncKindInfo *info = sync_kind_info(kind);
    // Marked before the removal, while the id still stands for an object.
    sync_mark(kind, id);
    info->remove(id);
}

void remove_key_macros(ProfileReport &report)
{
    for (uint32_t id = 0; id <= KEY_MACRO_MAX; ++id) {
        if (!key_macro_table[id])
            continue;
        remove_synced(SYNC_KIND_KEY_MACRO, id);
        report.add("Removing macro %1.", id);
    }
}

void prepare_grid(ProfileReport &report)
{
    // The table entry is read afresh in each test, so the later ones don't depend on the resize
    // having worked. A missing grid, or one of 5 by 6, is made 10 by 6.
    if (!grid_table[1] || grid_table[1]->width < 6 || grid_table[1]->height < 2)
        grid_resize(1, 10, 6);
    if (grid_table[1] && !grid_table[1]->positions)
        grid_set_area(1, 0, 0, 1, 1);
    if (Grid *grid = grid_table[1])
        report.set(grid->flags, grid->flags & ~GRID_OF_GROUPS, "Removing grid option 'use groups'.");
}

// Brings execute grid 1 to a size that the simplified consoles offer, through the host: only the host can
// make or resize it. Gives the ids of the cue stacks on its buttons.
std::set<uint32_t> prepare_exec_grid(ProfileReport &report)
{
    constexpr uint16_t stack_button = 2;
    // A reference to the table entry, not a copy of the pointer, so it shows what the host has put
    // there after a notice.
    ExecGrid *const &grid = exec_grid_table[1];
    if (!grid)
        host_device_notice(1, 8, 6);
    if (!grid)
        return {};
    // Columns have a lower and an upper limit, rows just an upper one: 12 by 3 becomes 10 by 3,
    // and 4 by 12 becomes 6 by 10.
    const int columns = std::clamp<int>(grid->columns, 6, 10), rows = std::min<int>(grid->rows, 10);
    if (columns != grid->columns || rows != grid->rows) {
        host_device_notice(1, columns, rows);
        report.add("Setting execute grid 1 size to %1x%2.", columns, rows);
    }
    std::set<uint32_t> stacks;
    // The size is that of the grid after the notice, and the test covers the case that none is
    // left. Items count stacks from 0 while the ids start at 1, so index 4 gives id 5.
    for (int cell = 0; grid && cell < grid->columns * grid->rows; ++cell)
        if (const ExecGridItem *item = grid->items[cell]; item && item->kind == stack_button)
            stacks.insert(item->index + 1);
    return stacks;
}

void remove_heads_from(int universe, ProfileReport &report)
{
    // The list is complete before the first head is unpatched, so the loop doesn't walk the
    // patched channels while they change.
    for (int head : heads_from_universe(universe)) {
        if (!head_patched_record(head)) // this part has gone with its head
            continue;
        // Channels count from 1: with 512 slots, channel 513 is shown as 2-1. The line comes
        // before the unpatching, while the head's number can still be read.
        report.add("Removing fixture %1 patched at %2-%3", head_table[head].head_number,
                   (head - 1) / UNIVERSE_SLOTS + 1, (head - 1) % UNIVERSE_SLOTS + 1);
        if (head_vdim_channel(head))
            patch_remove_vdims(head);
        patch_unpatch_head(head, 1);
    }
    patch_rebuild_if_changed();
}

void expand_group_elements(ProfileReport &report)
{
    for (int group = 1; group <= GROUP_MAX; ++group)
        if (group_expand_elements(group))
            report.add("Changing group elements to separate head elements in Group %1", group);
}

void shorten_button_stacks(ProfileReport &report)
{
    constexpr int first_button = 11, last_button = 50;
    // Stacks on playbacks 11 to 50 keep just their first step. Empty playbacks and stacks of one
    // step are passed over without a line.
    for (int playback = first_button; playback <= last_button; ++playback) {
        CueStack *stack = pb_stack(playback);
        if (!stack || stack->step_count < 2)
            continue;
        report.add("Removing extra steps from stack %1 on playback %2", stack->id, playback);
        stack_cut_to(stack, 1);
    }
}

// Overwrites the default options that the playback mode has chosen, so apply_playback_mode has to
// run at some point after it.
void convert_stacks(bool ifcb_faders, const std::set<uint32_t> &on_exec_grid, ProfileReport &report)
{
    multi_step_defaults.options = PROFILE_MULTI_STEP_OPTIONS; // as before any playback mode
    for (CueStack *stack : stack_table)
        if (stack)
            stack_apply_profile(stack, {ifcb_faders, on_exec_grid.count(stack->id) != 0}, report);
}

void expand_group_cues(ProfileReport &report)
{
    // The address of the table entry is passed, so the expansion is able to put another cue in its
    // place.
    for (int id = 0; id <= CUE_MAX; ++id)
        if (cue_table[id] && cue_table[id]->groups && gcue_expand_in_place(&cue_table[id]))
            report.add("Converting Group Cue to Heads Cue.  Scene:%1", id);
}

// The message for an automation that has to go, null when it may stay.
const char *reason_to_remove(Automation &automation)
{
    constexpr uint16_t time_of_day = 1;
    static constexpr uint16_t other_triggers[] = {2, 3, 5, 8, 9, 12, 16};
    if (!autom_type_supported(automation))
        return "Removing automation schedule item %1 - %2, invalid trigger.";
    // The time and date tests further down apply to time of day alone. Of the other triggers, the
    // listed ones stay and the rest go as unknown.
    if (autom_trigger(automation) != time_of_day)
        return std::ranges::count(other_triggers, autom_trigger(automation))
                   ? nullptr
                   : "Removing unknown automation type. %1 %2";
    // A relative time is accepted without this check.
    if (!autom_time_fields(automation).relative && !autom_time_fields_checked(automation).valid)
        return "Removing automation schedule item %1 %2, invalid time.";
    // A valid date or a choice of weekdays may stand alone; an item with both has to go.
    if (autom_parse_date(automation).isValid() && autom_weekday_bits(automation))
        return "Removing automation schedule item %1 %2, can not set date and day.";
    return nullptr;
}

void remove_automations(ProfileReport &report)
{
    option_automs = 0;
    for (Automation *next = automation_list; next;) {
        // The next item is fetched before this one can be removed, because its next pointer can't
        // be relied on afterwards.
        Automation *automation = std::exchange(next, next->next);
        if (const char *reason = reason_to_remove(*automation)) {
            // Built while the id and the text still exist. The text is escaped because the report
            // is rich text, where an angle bracket would be taken for markup.
            report.add(reason, automation->id, QString::fromUtf8(automation->text).toHtmlEscaped());
            host_autom_freed(automation);
            remove_synced(SYNC_KIND_AUTOMATION, automation->id);
        }
    }
}

void convert_palettes(ProfileReport &report)
{
    constexpr uint16_t mode_flags = 0xF000, tracker_flags = 0x7E, dmx_in = 0x80;
    for (Palette *palette : pal_all()) {
        const int index = palette->id & PALETTE_INDEX_MASK;
        // Kept so that several changes to one palette cause a single sync. Take position flags of
        // 0x1086: the mode bits go without a line and leave 0x86, the tracker mask leaves 0x80,
        // and the DMX In mask leaves 0.
        const uint16_t before = palette->flags;
        if (pal_type(palette->id) == PALETTE_POSITION) {
            palette->flags &= ~mode_flags;
            palette->mode = 0; // show files store the mode in the bits of mode_flags
            report.set(palette->flags, palette->flags & ~tracker_flags,
                       "Removing tracker options from position palette %1.", index);
        }
        if (pal_type(palette->id) != PALETTE_INTENSITY)
            report.set(palette->flags, palette->flags & ~dmx_in, "Removing DMX In option from palette %1.",
                       index);
        if (palette->flags != before)
            sync_palette_changed(palette);
    }
    // Palette 0 of these types is made only where it is missing; an existing one isn't replaced.
    for (int type : {PALETTE_POSITION, PALETTE_COLOUR, PALETTE_BEAM})
        if (!pal_by_id(type))
            profile_default_palette(type);
}

void apply_playback_mode()
{
    if (playback_mode_kind() == PLAYBACK_MODE_FILM) {
        // The lines that profile_film returns aren't added to the report.
        profile_film();
        return;
    }
    show_settings.keypad[1] = 0;
    // A kind other than film and theatre ends as standard, which sets playback_mode to 0.
    playback_mode_kind() == PLAYBACK_MODE_THEATRE ? profile_theatre() : profile_standard();
}

// ---- Scene zones ----

void convert_zone(int number, ProfileReport &report)
{
    constexpr int offered_zones = 10;
    constexpr uint32_t zone_option = 0x2, zone_offered = 0x4;
    SceneZone &zone = scene_zones[number];
    // The count is raised only when some value wasn't 0, so a zone that is already clear doesn't
    // look changed.
    if (std::ranges::any_of(zone.values, std::identity())) {
        std::ranges::fill(zone.values, 0);
        ++zone.change_count;
        report.add("Resetting Quiram zone data for zone %1", number);
    }
    // The button number advances as an argument of the call, so it moves on for unchanged levels
    // too and keeps in step with the list, counting from 0.
    for (int button = 0; uint16_t & user_level : zone.list)
        report.set(user_level, 0, "Resetting Quiram Zone %1 button %2 user level", number, button++);

    // Zones 1 to 10 are offered; zone 0 and those above 10 get their options cleared.
    const bool offered = number >= 1 && number <= offered_zones;
    uint32_t &options = zone.value_a;
    // The OR runs before the comparison, so a zone that lacks just this bit gets it silently: 0
    // becomes 2 without a line. 0x5 becomes 0x7, which differs from 2, so it is set to 2 and
    // reported.
    if (offered)
        report.set(options |= zone_option, zone_option, "Resetting Quiram Zone %1 options.", number);
    else
        report.set(options, 0, "Resetting Quiram Zone %1 options to disabled", number);
    zone.flags = with_flags(zone.flags, zone_offered, offered);
}

void convert_zones(ProfileReport &report)
{
    constexpr uint32_t executes = 1, offered_options = 0xF;
    static constexpr uint32_t offered_actions[] = {QUIRAM_ACTION_FILM, executes, 2, 4};
    // An action outside the list falls back to executes, and the rack button bit is added to the
    // other option.
    if (!std::ranges::count(offered_actions, option_quiram_action)) {
        report.add("Setting Quiram mode to Executes and enabling Rack buttons");
        option_quiram_action = executes;
        option_quiram_morlune |= QUIRAM_RACK_BUTTONS;
    }
    // Bits above the lowest four go: 0x31 becomes 0x1.
    report.set(option_quiram_morlune, option_quiram_morlune & offered_options,
               "Disabling unsupported Quiram options.");
    for (int number = 0; number <= SCENE_ZONES; ++number)
        convert_zone(number, report);
}

} // namespace

QStringList SetShowSettings(int first_removed_universe, int level)
{
    constexpr int level_with_users = 3, level_with_ifcb_faders = 4;
    ProfileReport report;
    set_first_options(report);
    set_stack_defaults(report);
    set_further_options(report);
    // Below level 3 the user list isn't touched and user 0 is selected. The cast gives both
    // branches the type void.
    level >= level_with_users ? set_users(report) : void(user_select(0));
    remove_key_macros(report);
    prepare_grid(report);
    // Gathered once and used by both runs of convert_stacks.
    const std::set<uint32_t> on_exec_grid = prepare_exec_grid(report);
    set_window_options(report);
    remove_heads_from(first_removed_universe, report);
    expand_group_elements(report);
    shorten_button_stacks(report);
    if (speed_masters_reset_unused())
        report.add("Resetting unused Speed Masters");
    convert_stacks(level >= level_with_ifcb_faders, on_exec_grid, report);
    expand_group_cues(report);
    remove_automations(report);
    convert_palettes(report);
    // Runs here because it may make or shorten stacks that the second conversion must see, and
    // again after that conversion, which overwrites the default options.
    apply_playback_mode();
    // Expanded cues, and the stacks that the mode has made or shortened, are new to the profile.
    convert_stacks(level >= level_with_ifcb_faders, on_exec_grid, report);
    apply_playback_mode();
    convert_zones(report);
    set_protocol_options(report);
    sync_end_edit();
    return report.lines;
}

std::vector<int> heads_from_universe(int universe)
{
    std::vector<int> heads;
    // Indexes count from 1, so with 512 slots universe 1 begins at 513, and the universes above it
    // are included. The 64-bit operands avoid a mixed-sign comparison and an overflow of the
    // product. Parts with an offset are left out, so a head stands in the list once.
    for (const HeadRecord *record = patched_channels; record; record = record->next_patched)
        if (int64_t(record->index) > int64_t(universe) * UNIVERSE_SLOTS && !record->head_offset &&
            !(record->chan_type & (CHAN_UNPATCHED | CHAN_EXTRA_CHAN)))
            heads.push_back(int(record->index));
    return heads;
}

int speed_masters_reset_unused()
{
    constexpr uint32_t half_level = 0x2, second_flags = 0x8003, second_word = 0x1000000;
    constexpr int speed_master_globals = 16;
    SpeedMaster &second = speed_masters[1];
    bool changed = std::exchange(second.word, second_word) != second_word;
    for (SpeedMaster &master : speed_masters) {
        // The second master gets fixed flags whatever it had. The others lose one bit: 0x7 becomes
        // 0x5.
        const uint32_t flags = &master == &second ? second_flags : master.flags & ~half_level;
        changed |= std::exchange(master.flags, flags) != flags;
    }
    // Sent on each call, even when nothing has changed.
    host_show_kind_changed(speed_master_globals);
    sync_globals_changed(speed_master_globals);
    return changed;
}

int profile_default_palette(int type)
{
    const char *name = type == PALETTE_POSITION ? "Home"
                       : type == PALETTE_COLOUR ? "White"
                       : type == PALETTE_BEAM   ? "Open"
                                                : nullptr;
    // A type without a name here, such as intensity, gets no palette and the answer is 0, as it is
    // when none can be allocated.
    Palette *palette = name ? alloc_palette(0) : nullptr;
    if (!palette)
        return 0;
    palette->id = uint16_t(PALETTE_REF | type);
    qstr_to_cbuf(QCoreApplication::translate("briskofunctions", name), palette->name, sizeof palette->name);
    Palette *&slot = *pal_slot_by_id(type);
    if (slot) // followers go by the count
        palette->change_count = slot->change_count;
    // The new palette is in the table before the old one is freed, so the slot doesn't point at
    // freed memory.
    free_palette(std::exchange(slot, palette));
    sync_palette_changed(palette);
    pal_propagate_change(type, 0, 0);
    host_show_changed();
    return 1;
}

void profile_palette_reset(int id)
{
    // A palette with an index has its attributes removed. Index 0 stands for the type's default
    // palette, which is replaced as a whole; a type without a default, such as intensity, stays as
    // it is.
    if (id & PALETTE_INDEX_MASK)
        pal_remove_attrs(id, ALL_ATTRIBUTES);
    else
        profile_default_palette(pal_type(id));
}
