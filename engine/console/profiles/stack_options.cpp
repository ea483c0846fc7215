#include "engine/console/profiles/stack_options.h"

#include <algorithm>

#include "engine/show/heads/heads.h"

Scene *stack_step_cue(const StackStep &step)
{
    return step.cue <= CUE_MAX ? cue_table[step.cue] : nullptr;
}

bool stack_has_step_with(const CueStack *stack, uint32_t settings)
{
    return std::ranges::any_of(stack_steps(stack),
                               [=](const StackStep &step) { return step.settings & settings; });
}

bool cue_has_own_times(const Scene *cue)
{
    return std::ranges::any_of(std::span(cue->times, cue->time_count),
                               [](const ChannelTime &time) { return time.flags & CHANNEL_TIME_OWN; });
}

int cue_has_intensity(int id)
{
    const Scene *cue = cue_table[id];
    return cue &&
           std::ranges::any_of(std::span(cue->channels, cue->channel_count), [](const ChannelEntry &entry) {
               const HeadRecord *record = head_patched_record(entry.channel);
               return record && (record->attribute == 0 || record->attribute == 1);
           });
}

int cue_has_intensity_checked(int id)
{
    return id >= 0 && id < CUE_MAX && cue_has_intensity(id);
}

int stack_has_intensity_cue(const CueStack *stack)
{
    return std::ranges::any_of(stack_steps(stack), cue_has_intensity_checked, &StackStep::cue);
}

int stack_has_fx_cue(const CueStack *stack)
{
    return std::ranges::any_of(stack_steps(stack), [](const StackStep &step) {
        return step.cue < CUE_MAX && cue_table[step.cue] && cue_table[step.cue]->fx;
    });
}

int stack_chase_speed_on(const CueStack *stack)
{
    return (stack->speed_master && stack->speed_master != UINT16_MAX) ||
           stack->extra_options & STACK_EXTRA_CHASE_SPEED;
}

void stack_set_chase_speed(CueStack *stack, int on)
{
    constexpr int first_outside_source = 8;
    const bool by_option = on && stack->audio_channel < first_outside_source;
    stack->speed_master = on && !by_option;
    stack->extra_options = with_flags(stack->extra_options, STACK_EXTRA_CHASE_SPEED, by_option);
}

int stack_set_ifcb_fader_options(CueStack *stack, int on_exec_grid)
{
    const uint32_t options = stack->options, extra = stack->extra_options;
    const bool ifcb = !stack_has_intensity_cue(stack);
    stack->extra_options = with_flags(extra, STACK_EXTRA_ON_EXEC_GRID, on_exec_grid) | STACK_EXTRA_IFCB;
    stack->options = with_flags(with_flags(options, STACK_OPTION_FADER_IFCB, ifcb), STACK_OPTION_FADER_FX,
                                ifcb && stack_has_fx_cue(stack));
    stack->flags |= CHANGE_SETTINGS;
    return stack->options != options || stack->extra_options != extra;
}

void stack_cut_to(CueStack *stack, int steps)
{
    while (stack->step_count > steps && stack_delete_step(stack, stack->step_count - 1, 1)) {
    }
}
