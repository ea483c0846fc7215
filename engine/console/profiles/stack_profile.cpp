#include "engine/console/profiles/stack_profile.h"

#include <algorithm>

#include "engine/console/profiles/mode_profiles.h"
#include "engine/console/profiles/stack_options.h"
#include "engine/foundation/tables/block.h"
#include "engine/foundation/time/time_units.h"
#include "engine/foundation/vocabulary/playback.h"
#include "engine/show/heads/heads.h"
#include "engine/show/settings/settings.h"

namespace
{

constexpr uint32_t STEP_CHASE = STACK_STEP_SETTINGS_USE_CHASE, STEP_HALT = STACK_STEP_SETTINGS_HALT,
                   STEP_FOLLOW = STACK_STEP_SETTINGS_FOLLOW, STEP_TIMECODE = STACK_STEP_SETTINGS_TIMECODE;

constexpr uint32_t keeping(uint32_t kept, uint32_t word, uint32_t others)
{
    return (word & kept) | (others & ~kept);
}

// The three fades that are left of all the times of a cue.
struct PlainFades {
    uint16_t in, out, ltp;
    bool complex = false; // the cue has times of single channels or of FX, too
};

void take_channel_fades(PlainFades &fades, const Scene &cue)
{
    for (uint32_t i = 0; i < std::min(cue.time_count, cue.channel_count); ++i) {
        if (!(cue.times[i].flags & CHANNEL_TIME_OWN))
            continue;
        fades.complex = true;
        if (const HeadRecord *record = head_patched_record(cue.channels[i].channel)) {
            uint16_t &intensity = cue.channels[i].value ? fades.in : fades.out;
            uint16_t &fade = record->chan_type & CHAN_CLASS_MASK ? fades.ltp : intensity;
            fade = std::max(fade, cue.times[i].fade);
        }
    }
}

PlainFades plain_fades(const Scene &cue)
{
    constexpr uint16_t no_fade_in = 0x10, no_fade_out = 0x20;
    const uint16_t *words = cue.time_words;
    PlainFades fades = {words[TIME_FADE_HTP_IN], words[TIME_FADE_HTP_OUT],
                        *std::max_element(words + TIME_FADE_COLOUR, words + TIME_FADE_FX_OUT + 1)};
    take_channel_fades(fades, cue);
    for (const WaveInst *fx = cue.fx; fx; fx = fx->next) {
        const auto longest = uint16_t(std::max(fx->settings & no_fade_in ? 0 : fx->fade_in,
                                               fx->settings & no_fade_out ? 0 : fx->fade_out));
        fades.complex |= longest > fades.ltp;
        fades.ltp = std::max(fades.ltp, longest);
    }
    return fades;
}

bool set_time_words(Scene &cue, TimeWord first, TimeWord last, uint16_t time)
{
    bool changed = false;
    for (int word = first; word <= last; ++word)
        changed |= std::exchange(cue.time_words[word], time) != time;
    return changed;
}

QString two_decimals(float value)
{
    return QString::number(double(value), 'f', 2);
}

class StackConversion
{
public:
    StackConversion(CueStack &stack, ProfileReport &report)
        : stack(stack), report(report), label(QString::number(stack.id)), multi_step(stack.step_count > 1),
          defaults(multi_step ? multi_step_defaults : single_step_defaults),
          timecode(stack_has_step_with(&stack, STEP_TIMECODE)),
          chase(!timecode && stack_has_step_with(&stack, STEP_CHASE))
    {
        if (stack.name[0])
            label += ":<i>" + QString::fromUtf8(stack.name).toHtmlEscaped() + "</i>";
    }

    void reset_options(const StackProfile &profile)
    {
        constexpr uint32_t faders = STACK_OPTION_FADER_IFCB | STACK_OPTION_FADER_FX;
        const uint32_t kept = multi_step ? faders | STACK_OPTION_MANUAL | STACK_OPTIONS_FADER : faders;
        const uint32_t of_mode = mode_options_of(&stack);
        set(stack.options, keeping(kept | of_mode, stack.options, defaults.options),
            "Setting stack %1 options to default.");

        const uint32_t kept_extra = STACK_EXTRA_NO_TIMECODE | STACK_EXTRA_CHASE_SPEED |
                                    STACK_EXTRA_ON_EXEC_GRID | (profile.ifcb_faders ? STACK_EXTRA_IFCB : 0);
        set(stack.extra_options, keeping(kept_extra, stack.extra_options, defaults.extra_options),
            "Setting stack %1 extra options to default.");
        set(stack.more_options, defaults.more_options, "Setting stack %1 more extra options to default.");
        if (multi_step)
            report.set(
                stack.extra_options, with_flags(stack.extra_options, STACK_EXTRA_NO_TIMECODE, !timecode),
                "Setting stack %1 timecode to %2", label, ProfileReport::translated(timecode ? "Yes" : "No"));

        const bool manual = stack.options & STACK_OPTION_MANUAL && multi_step && !timecode &&
                            !(stack.steps[0].settings & STEP_CHASE);
        stack.options = with_flags(with_flags(stack.options, STACK_OPTION_MANUAL, manual),
                                   STACK_OPTIONS_FADER & ~of_mode, !manual);
    }

    void reset_controls()
    {
        set(stack.group, 0, "Setting stack %1 group to 0.");
        set(stack.control_type, 0, "Setting stack %1 control type to This Playback.");
        set(stack.control_parameters[0], 0, "Setting stack %1 control parameter 1 to 0.");
        set(stack.control_parameters[1], 0, "Setting stack %1 control parameter 2 to 0.");
        set(stack.audio_file[0], 0, "Removing audio file from stack %1");
        set(stack.audio_start, 0, "Setting stack %1 audio start timecode to 0.");
        set(stack.audio_level, 0, "Setting stack %1 audio level to 0.");
        set(stack.word33, 0, "Setting stack %1 audio parameter 1 to 0.");
        set(stack.word34, 0, "Setting stack %1 audio parameter 2 to 0.");
        set(stack.timecode_offset, 0, "Setting stack %1 timecode offset to 0.");
        set(stack.loop_in, 0, "Setting stack %1 timecode loop in 0.");
        set(stack.loop_out, 0, "Setting stack %1 timecode loop out to 0.");
    }

    void reset_levels()
    {
        constexpr uint16_t full = 256;
        auto &[htp, fx_size, fx_speed, rate, ltp, time] = stack.encoder_levels;
        set(stack.encoder_mode, 0, "Setting stack %1 encoder mode to normal.");
        set(htp, full, "Setting stack %1 HTP encoder to full.");
        set(ltp, 0, "Setting stack %1 LTP encoder to 0.");
        set(fx_size, full, "Setting stack %1 Fx size encoder to full.");
        set(fx_speed, full, "Setting stack %1 Fx speed encoder to full.");
        set(rate, full, "Setting stack %1 rate encoder to full.");
        set(time, 0, "Setting stack %1 time encoder to 0.");
        set(stack.rate, full, "Setting stack %1 rate to full.");
        set(stack.fx_rate, full, "Setting stack %1 Fx rate to full.");
        stack_set_chase_speed(&stack, chase && stack_chase_speed_on(&stack));
        for (int slot = 0; uint16_t & macro : stack.macros)
            report.set(macro, 0, "Removing stack %1 macro %2.", label, slot++);
    }

    void reset_step(StackStep &step)
    {
        step_label = two_decimals(step.number);
        reset_settings(step.settings);
        free_text(std::exchange(step.texts[0], nullptr));
        Scene *cue = stack_step_cue(step);
        if (!cue) {
            step.cue = 0;
            return;
        }
        const int lines = report.lines.size();
        if (!chase)
            reset_times(*cue);
        for (WaveInst *fx = cue->fx; fx; fx = fx->next)
            reset_fx(fx);
        if (report.lines.size() == lines)
            return;
        cue_update_times(cue);
        cue_announce(cue);
    }

private:
    template <typename Field> void set(Field &field, std::type_identity_t<Field> target, const char *text)
    {
        report.set(field, target, text, label);
    }

    void reset_settings(uint32_t &settings)
    {
        const auto change = [&](uint32_t target, const char *text) {
            report.set(settings, target, text, label, step_label);
        };
        change(keeping(STEP_CHASE | STEP_HALT | STEP_FOLLOW | STEP_TIMECODE, settings, defaults.step),
               "Setting stack %1 step <i>%2</i> settings to default.");
        if (chase)
            change(settings | STEP_CHASE, "Setting stack %1 step <i>%2</i> to chase timing.");
        if (settings & STEP_CHASE)
            change(settings & ~STEP_HALT, "Removing 'Wait for Go' from chase %1 step <i>%2</i>.");
        if (settings & STEP_HALT)
            change(settings | STEP_FOLLOW, "Setting 'Follow last cue' on stack %1 step <i>%2</i>.");
        if (timecode && !(settings & STEP_TIMECODE))
            change(settings | STEP_FOLLOW,
                   "Setting 'Follow last cue' on stack %1 step <i>%2</i> as it does not have timecode.");
    }

    void reset_times(Scene &cue)
    {
        const PlainFades fades = plain_fades(cue);
        if (fades.complex) {
            cue_strip_times(&cue);
            report.add("Removing complex fade times from stack %1 step <i>%2</i>.", label, step_label);
        }
        const auto fade = [&](TimeWord first, TimeWord last, uint16_t time, const char *text) {
            if (set_time_words(cue, first, last, time))
                report.add(text, two_decimals(time_units_to_seconds(time)), label, step_label);
        };
        fade(TIME_FADE_HTP_IN, TIME_FADE_HTP_IN, fades.in,
             "Setting fade in time to %1 on stack %2 step <i>%3</i>.");
        fade(TIME_FADE_HTP_OUT, TIME_FADE_HTP_OUT, fades.out,
             "Setting fade out time to %1 on stack %2 step <i>%3</i>.");
        fade(TIME_FADE_COLOUR, TIME_FADE_FX_OUT, fades.ltp,
             "Setting LTP fade to %1s on stack %2 step <i>%3</i>.");
        if (set_time_words(cue, TIME_DELAY_HTP_IN, TIME_DELAY_FX_OUT, 0))
            report.add("Setting delay time to 0 on stack %2 step <i>%3</i>.", label, step_label);
    }

    void reset_fx(WaveInst *fx)
    {
        const int changes = fxi_profile_reset(fx);
        if (changes & FX_PROFILE_SPEED_MASTER)
            report.add("Setting speed master to SP1 on effect in stack %1, step %2", label, step_label);
        if (changes & FX_PROFILE_SEGMENTS)
            report.add("Removing segments from effect in stack %1, step %2", label, step_label);
        if (changes & FX_PROFILE_OFFSET)
            report.add("Setting initial offset to 0 in effect in stack %1, step %2", label, step_label);
    }

    CueStack &stack;
    ProfileReport &report;
    QString label;
    QString step_label;
    const bool multi_step;
    const StackDefaults &defaults;
    const bool timecode;
    const bool chase; // some step uses chase timing, and none time code
};

} // namespace

void stack_apply_profile(CueStack *stack, const StackProfile &profile, ProfileReport &report)
{
    const int lines = report.lines.size();
    StackConversion conversion(*stack, report);
    conversion.reset_options(profile);
    conversion.reset_controls();
    conversion.reset_levels();
    for (StackStep &step : stack_steps(stack))
        conversion.reset_step(step);
    if (profile.ifcb_faders && stack_set_ifcb_fader_options(stack, profile.on_exec_grid))
        report.add("Setting IFCB fader options of stack %1", stack->id);
    stack_update_flags(stack);
    stack->flags |= CHANGE_SETTINGS;
    if (report.lines.size() != lines)
        stack_announce(stack);
}

int fxi_profile_reset(WaveInst *instance)
{
    constexpr uint16_t parts_marked = 0x2, first_master = 0, second_master = 1;
    constexpr uint32_t double_speed = 0x80, speed_settings = double_speed | 0x1;
    constexpr uint32_t first_master_modes = 0xF << 16, double_speed_modes = 0xF00 << 16; // in `type`
    int changes = 0;
    instance->settings |= parts_marked;
    if (instance->speed_master != first_master && instance->settings2 & double_speed)
        instance->type &= ~double_speed_modes;
    if (instance->speed_master != second_master) {
        if (std::exchange(instance->speed_master, first_master) != first_master)
            changes |= FX_PROFILE_SPEED_MASTER;
        instance->settings2 &= ~speed_settings;
        instance->type &= ~first_master_modes;
    }
    if (std::exchange(instance->segments, 0))
        changes |= FX_PROFILE_SEGMENTS;
    if (std::exchange(instance->offset, 0))
        changes |= FX_PROFILE_OFFSET;
    return changes;
}
