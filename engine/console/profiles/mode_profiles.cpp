/*
 * Moves the show into theatre, standard or film mode by rewriting the options of cue stacks, the
 * default times, the crossfade setting and the defaults of new stacks. The mode functions store
 * playback_mode before anything that reads it, because default_options_follow_chase depends on it
 * later in the same call. Film goes further than the others: it cuts the stacks down and returns
 * the lines of its report. For a recording, default_options_for_playback saves step settings and
 * times before altering them, and default_options_restore puts them back.
 */
#include "engine/console/profiles/mode_profiles.h"

#include <algorithm>

#include "engine/console/profiles/profile_report.h"
#include "engine/console/profiles/stack_options.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/text/text.h"
#include "engine/foundation/vocabulary/playback.h"
#include "engine/palettes/colour/head_states.h"
#include "engine/show/edits/free_ids.h"
#include "engine/show/programmer/macros.h"
#include "engine/show/programmer/programmer.h"
#include "engine/show/settings/options.h"
#include "engine/show/settings/views.h"
#include "engine/showfile/playback_modes.h"

namespace
{

constexpr int MAIN_PLAYBACKS = 10;
constexpr int THEATRE_PLAYBACK = 0;

// The two groups of flags are opposites: theatre on means live off, and the other way round. The
// remaining bits pass through.
uint32_t options_for_mode(uint32_t options, bool theatre)
{
    return with_flags(with_flags(options, STACK_OPTION_THEATRE, theatre), STACK_OPTIONS_LIVE, !theatre);
}

void announce_settings(CueStack *stack)
{
    stack->flags |= CHANGE_SETTINGS;
    stack_announce(stack);
}

void convert_main_playbacks(bool theatre)
{
    for (int playback = 0; playback < MAIN_PLAYBACKS; ++playback) {
        CueStack *stack = pb_stack(playback);
        // mode_options_of gives 0 for a stack with fewer than two steps, or whose first step uses
        // the chase, so such a stack keeps its options when the mode changes.
        if (!stack || !mode_options_of(stack))
            continue;
        const uint32_t options = options_for_mode(stack->options, theatre);
        if (std::exchange(stack->options, options) != options)
            announce_settings(stack);
    }
}

void set_crossfade(uint16_t split, uint16_t playback)
{
    option_split_crossfade = split;
    option_crossfade_playback = playback;
    for (int page : {0, 1})
        host_page_changed(page, 0, 1);
}

void clear_default_times()
{
    std::ranges::fill(default_times, 0);
    prog_reset_default_times();
}

void set_automations_active(int on)
{
    for (const Automation *automation = automation_list; automation; automation = automation->next)
        host_autom_set_active(int(automation->id), on);
}

// Needs playback_mode in its final state, as the options of new stacks are derived from it. Film
// mode doesn't come through here: it turns the automations off instead.
void finish_mode()
{
    default_options_follow_chase();
    set_automations_active(1);
    if (colour_functions() != COLOUR_FUNCTIONS_HEAD_STATES)
        head_states_reset_colour_space();
    host_show_changed();
}

int theatre_page()
{
    return wing_pages[pb_wing_of(THEATRE_PLAYBACK)];
}

// Null when all ids are taken.
CueStack *make_theatre_stack()
{
    const int id = cue_stack_next_free_id(1);
    if (!stack_create(id))
        return nullptr;
    profile_name_theatre_stack(stack_table[id]);
    stack_announce(stack_table[id]);
    pb_assign_stack(theatre_page(), THEATRE_PLAYBACK, id);
    return stack_table[id];
}

void end_chasing(CueStack *stack)
{
    if (!stack_has_step_with(stack, STACK_STEP_SETTINGS_USE_CHASE))
        return;
    for (StackStep &step : stack_steps(stack)) {
        if (!(step.settings & STACK_STEP_SETTINGS_USE_CHASE))
            continue;
        step.settings &= ~STACK_STEP_SETTINGS_USE_CHASE;
        // A step without the mark flag has to halt once the chase no longer drives it. A marked
        // step loses the chase flag and gains nothing.
        if (!(step.settings & STACK_STEP_SETTINGS_MARK))
            step.settings |= STACK_STEP_SETTINGS_HALT;
    }
    announce_settings(stack);
}

bool is_timed(const Scene *cue)
{
    return cue && (cue_has_times(cue) || cue_has_own_times(cue));
}

// Needs at least one step, since steps[0] is read; profile_film skips empty stacks for this
// reason. The cut comes first, so the settings and the cue that are reset belong to the step that
// stays.
void reduce_to_one_look(CueStack *stack, ProfileReport &report)
{
    const int lines = report.lines.size();
    if (stack->step_count > 1)
        report.add("Removing extra steps from stack %1", stack->id);
    stack_cut_to(stack, 1);
    report.set(stack->steps[0].settings, single_step_defaults.step, "Setting stack %1 settings to default.",
               stack->id);
    if (Scene *cue = stack_step_cue(stack->steps[0]); is_timed(cue)) {
        cue_times_clear(cue);
        cue_strip_times(cue);
        cue_update_times(cue);
        cue_announce(cue);
        report.add("Removing fade and delay times from stack %1", stack->id);
    }
    report.set(stack->chase.words[STACK_RELEASE_WORD], 0, "Setting release time to 0 on stack %1", stack->id);
    // Each change above adds a line, so a longer report means a changed stack, and one
    // announcement covers all the changes.
    if (report.lines.size() != lines)
        announce_settings(stack);
}

} // namespace

int colour_functions()
{
    // Bits above the low four are ignored: 0x12 gives 2, the head states.
    return colour_function_mode & 0xF;
}

// ---- Modes ----

void profile_clear_modes()
{
    set_crossfade(0, 0);
    clear_default_times();
    convert_main_playbacks(false);
}

void profile_theatre()
{
    constexpr uint16_t theatre_crossfade = 4;
    playback_mode = PLAYBACK_MODE_THEATRE;
    show_default_times_reset();
    set_crossfade(theatre_crossfade, 1);
    // The chase has to end before the conversion below: while the first step uses it,
    // mode_options_of gives 0 and the stack would miss its theatre options. When no stack can be
    // made, the mode is entered all the same.
    if (CueStack *stack = pb_stack(THEATRE_PLAYBACK) ? pb_stack(THEATRE_PLAYBACK) : make_theatre_stack())
        end_chasing(stack);
    convert_main_playbacks(true);
    finish_mode();
}

void profile_standard()
{
    playback_mode = 0;
    profile_clear_modes();
    finish_mode();
}

QStringList profile_film()
{
    ProfileReport report;
    playback_mode = PLAYBACK_MODE_FILM;
    profile_clear_modes();
    default_options_follow_chase();
    for (CueStack *stack : stack_table)
        if (stack && stack->step_count)
            reduce_to_one_look(stack, report);
    set_automations_active(0);
    const ExecGrid *grid = exec_grid_table[1];
    // The host hears of the grid only when a button on it has a type.
    if (grid && std::any_of(grid->items, grid->items + grid->columns * grid->rows,
                            [](const ExecGridItem *item) { return item && item->type; }))
        host_device_notice(1, grid->columns, grid->rows);
    option_quiram_action = QUIRAM_ACTION_FILM;
    option_quiram_morlune = QUIRAM_RACK_BUTTONS;
    host_show_changed();
    host_cue_stacks_changed();
    return report.lines;
}

int show_has_programming()
{
    // Looks for what reduce_to_one_look takes out: extra steps, a release time, and times on the
    // first cue. The step count is tested before steps[0] is read.
    for (const CueStack *stack : stack_table)
        if (stack && (stack->step_count > 1 || stack->chase.words[STACK_RELEASE_WORD] ||
                      (stack->step_count && is_timed(stack_step_cue(stack->steps[0])))))
            return 1;
    return option_quiram_action != QUIRAM_ACTION_FILM || option_quiram_morlune != QUIRAM_RACK_BUTTONS;
}

// ---- Playbacks ----

uint32_t mode_options_of(const CueStack *stack)
{
    // The count is tested first because an empty stack has no steps[0]. The stack itself mustn't
    // be null.
    if (stack->step_count < 2 || stack->steps[0].settings & STACK_STEP_SETTINGS_USE_CHASE)
        return 0;
    for (int playback = 0; playback < MAIN_PLAYBACKS; ++playback)
        if (pb_stack(playback) == stack)
            return STACK_OPTION_THEATRE | STACK_OPTIONS_LIVE;
    return 0;
}

void profile_name_theatre_stack(CueStack *stack)
{
    qstr_to_cbuf(ProfileReport::translated("Theatre Stack"), stack->name, sizeof stack->name);
}

void profile_clear_playback(int playback)
{
    CueStack *stack = pb_stack(playback);
    if (playback_mode != PLAYBACK_MODE_THEATRE || playback != THEATRE_PLAYBACK) {
        host_page_changed(playback, 0, 1);
        host_cue_stack_reset(stack);
    } else if (stack) {
        stack_cut_to(stack, 0);
        profile_name_theatre_stack(stack);
        stack->current_step = 0;
        host_page_playbacks_changed(theatre_page(), &page_table[theatre_page()]);
        announce_settings(stack);
    }
}

// ---- Defaults of new stacks ----

void default_options_follow_chase()
{
    // Chase and halt exclude each other in the default step. The theatre options need theatre mode
    // and no chase: with the chase flag set in theatre mode, halt goes off and the live options
    // come on.
    const bool chase = multi_step_defaults.step & STACK_STEP_SETTINGS_USE_CHASE;
    multi_step_defaults.step = with_flags(multi_step_defaults.step, STACK_STEP_SETTINGS_HALT, !chase);
    multi_step_defaults.options = options_for_mode(multi_step_defaults.options,
                                                   !chase && playback_mode_kind() == PLAYBACK_MODE_THEATRE);
}

void default_options_chase()
{
    multi_step_defaults.step |= STACK_STEP_SETTINGS_USE_CHASE;
    default_options_follow_chase();
}

void default_options_cue_stack()
{
    multi_step_defaults.step &= ~STACK_STEP_SETTINGS_USE_CHASE;
    default_options_follow_chase();
}

void default_options_for_playback(SavedDefaults &saved, int playback, int recording)
{
    constexpr int last_chase_playback = 2;
    // Saved before the branches below overwrite the step settings and the times; a later save
    // would keep the altered values.
    saved = {multi_step_defaults.step, single_step_defaults.step, {}};
    std::ranges::copy(default_times, saved.times);
    // No playback or an empty one gets cue stack defaults, and so does playback 0 when recording
    // or in theatre mode. Recording onto a filled playback 1 or 2 gives chase defaults. A filled
    // playback 5 keeps the present ones.
    if (playback < 0 || !pb_stack(playback) ||
        (playback == THEATRE_PLAYBACK && (recording || playback_mode == PLAYBACK_MODE_THEATRE)))
        default_options_cue_stack();
    else if (recording && playback <= last_chase_playback)
        default_options_chase();

    if (playback == THEATRE_PLAYBACK && playback_mode == PLAYBACK_MODE_THEATRE)
        show_default_times_reset();
    else if (playback >= MAIN_PLAYBACKS)
        clear_default_times();
}

void default_options_restore(const SavedDefaults &saved)
{
    multi_step_defaults.step = saved.multi_step;
    single_step_defaults.step = saved.single_step;
    std::ranges::copy(saved.times, default_times);
}
