/*
 * Switches the console between ways of playback by writing a whole group of global options, the
 * defaults of new cue stacks and the default times. A mode is a row of a constant table; its index
 * also decides what the table has no column for, as index 0 is the live chase mode. The settings
 * are all written before the host, the programmer and the sync code are told. Tracking and default
 * times can also be set alone, without a change of mode.
 */
#include "engine/showfile/playback_modes.h"

#include <algorithm>
#include <iterator>

#include "engine/foundation/host/host.h"
#include "engine/show/edits/sync.h"
#include "engine/show/programmer/programmer.h"
#include "engine/show/settings/options.h"
#include "engine/showfile/show_reset.h"

namespace
{

// Bits of the words that new cue stacks and their steps start with.
constexpr uint32_t STACK_LIVE = 0xF;
constexpr uint32_t STACK_TRACKING = 0x200000;
constexpr uint32_t STEP_THEATRE = 0x6000;
// Two bits, 0x1000 and 0x200, that are set and cleared together.
constexpr uint32_t STEP_NOT_TRACKING = 0x1200;

// Rows are found by position, so their order is the numbering that callers use. The rows at 3 and
// 4 differ only in their report.
struct Mode {
    const char *report;
    bool theatre;
    bool programs_palettes; // records whole programmers, and shows the options of recording
    bool overrides_fx;      // also sets the fan options
    uint16_t encoder_mode;
    bool theatre_patch;
    bool fx_add_subtract;
    bool tracking; // of the programmer
};

// clang-format off
constexpr Mode modes[] = {
    //                                    theatre  palettes  FX     enc.  patch  add    track
    {"Live (Chase) mode set.",            false,   false,    false, 0,    false, false, false},
    {"Theatre non tracking mode set.",    true,    false,    false, 2,    true,  true,  false},
    {"Theatre tracking mode set.",        true,    false,    false, 2,    true,  true,  true},
    {"Ardova II mode set.",               true,    true,     true,  25,   false, false, true},
    {"Film mode set.",                    true,    true,     true,  25,   false, false, true},
    {"Live (Cue Stack) mode set.",        false,   true,     false, 25,   false, true,  true},
};
// clang-format on

void set_common_options()
{
    option_highlight_mode = 1;
    option_cursor_down_on_enter = 0;
    option_keypad_selects = 1;
    option_prog_overrides_htp = 1;
    option_keypad_intensity_selects = 1;
    option_include_selects = 1;
    option_keypad_auto_enter = 0;
}

void set_options(const Mode &mode, bool live_chase)
{
    // These three follow the live chase mode alone and not a column: the live mode with cue stacks
    // gets them like the theatre modes.
    option_unused_to_defaults = !live_chase;
    option_select_multiple_groups = !live_chase;
    option_copy_unlinked = !live_chase;
    option_prog_tracking = mode.tracking;
    option_prog_overrides_fx = mode.overrides_fx;
    option_record_to_palettes = mode.programs_palettes;
    option_show_record_options = mode.programs_palettes;
    option_encoder_mode = mode.encoder_mode;
    // The bool becomes 0 or 1, so any other fan flags are lost here.
    fan_option_flags = mode.overrides_fx;
    option_keypad_always_selects = mode.programs_palettes;
    option_theatre_patch = mode.theatre_patch;
    option_htp_fx_add_subtract = mode.fx_add_subtract;
}

// Changes the low four bits and the tracking bit of the options and keeps the others. The step
// word is replaced whole, except in mode 0.
void set_stack_defaults(int mode, bool theatre)
{
    uint32_t &single = single_step_defaults.options;
    uint32_t &multi = multi_step_defaults.options;
    uint32_t &step = multi_step_defaults.step;
    if (theatre)
        single &= ~STACK_LIVE;
    else
        single |= STACK_LIVE;

    if (mode == 0) {
        // Only these bits of the step word change: after a theatre mode without tracking, 0x7200
        // loses 0x2000 and gains 0x5300, which gives 0x5300.
        constexpr uint32_t chase_set = 0x5300, chase_cleared = 0x2000;
        multi = (multi & ~STACK_TRACKING) | STACK_LIVE;
        step = (step & ~chase_cleared) | chase_set;
        return;
    }
    multi &= ~STACK_LIVE;
    if (!theatre) {
        constexpr uint32_t live_stack = 0xC;
        multi |= live_stack;
    }
    const bool tracks = modes[mode].tracking;
    multi = tracks ? multi | STACK_TRACKING : multi & ~STACK_TRACKING;
    // 0x6000 with tracking, 0x7200 without.
    step = tracks ? STEP_THEATRE : STEP_THEATRE | STEP_NOT_TRACKING;
}

// Fades of 3 s and no delays.
void set_default_times()
{
    constexpr uint16_t fade = 99;
    // Places of the fades in default_times: the one for all, the five by class, and FX in and out.
    // The delays between them stay 0.
    constexpr int fades[] = {0, 2, 3, 4, 5, 6, 12, 13};
    std::fill(std::begin(default_times), std::end(default_times), 0);
    for (int i : fades)
        default_times[i] = fade;
}

} // namespace

int show_set_playback_mode(int mode)
{
    if (mode < 0 || mode >= int(std::size(modes)))
        return 0;
    set_common_options();
    set_options(modes[mode], mode == 0);
    set_stack_defaults(mode, modes[mode].theatre);
    if (mode == 0)
        std::fill(std::begin(default_times), std::end(default_times), 0);
    else
        show_default_times_reset();
    // Stored one higher than the argument, so 1 to 6.
    playback_mode = uint16_t(mode + 1);

    host_show_settings_changed(1);
    host_info_message("%s", modes[mode].report);
    prog_apply_overrides_fx();
    sync_settings_changed();
    return 1;
}

// Moves the programmer and the defaults of multi-step stacks together. The defaults of single-step
// stacks and playback_mode stay as they are.
void show_set_programmer_tracking(int on)
{
    option_prog_tracking = on != 0;
    if (on) {
        multi_step_defaults.options |= STACK_TRACKING;
        multi_step_defaults.step &= ~STEP_NOT_TRACKING;
    } else {
        multi_step_defaults.options &= ~STACK_TRACKING;
        multi_step_defaults.step |= STEP_NOT_TRACKING;
    }
}

void show_default_times_reset()
{
    set_default_times();
    prog_reset_default_times();
}
