/*
 * Edits cue stacks and keeps the values derived from their steps in line. Adding or deleting a
 * step builds a new step array in rearrange_steps, so pointers to steps do not survive such a
 * call. Edits that affect triggers or timing end in steps_changed, which derives the flags and
 * start offsets again before it announces the stack. Functions that take an id check it against
 * stack_table, while those that take a stack pointer mostly expect a valid one.
 */
#include "engine/show/cues/stacks.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <iterator>
#include <utility>

#include "engine/foundation/time/time_units.h"
#include "engine/foundation/time/timecode.h"
#include "engine/foundation/vocabulary/playback.h"
#include "engine/show/edits/sync.h"
#include "engine/show/programmer/command_line.h"
#include "engine/show/settings/options.h"

void stack_announce(CueStack *stack)
{
    stack->flags |= CHANGE_MADE;
    sync_cue_stack_changed(stack);
}

// ---- Values derived from the steps ----

void stack_update_flags(CueStack *stack)
{
    constexpr struct {
        uint32_t setting;
        uint32_t flag;
    } triggers[] = {
        {STACK_STEP_SETTINGS_SCHEDULED, CHANGE_SCHEDULED},
        {STACK_STEP_SETTINGS_REMOTE, CHANGE_REMOTE},
        {STACK_STEP_SETTINGS_TIMECODE, CHANGE_TIMECODE},
    };
    if (!stack)
        return;
    // The settings of all steps are joined, so one step with a trigger is enough to set the
    // stack's flag. A stack without steps loses all three flags, and its other flags are kept.
    uint32_t settings = 0;
    for (int i = 0; i < stack->step_count; ++i)
        settings |= stack->steps[i].settings;
    for (const auto &trigger : triggers)
        stack->flags =
            settings & trigger.setting ? stack->flags | trigger.flag : stack->flags & ~trigger.flag;
}

void stack_step_offsets(CueStack *stack)
{
    uint32_t offset = 0;
    for (int i = 0; i < stack->step_count; ++i) {
        StackStep &step = stack->steps[i];
        // A step starts when the waits of all steps before it are over. With a period of 500 ms, a
        // chase step, a step waiting 2000 ms and a third step start at 0, 500 and 2500.
        step.start_offset = offset;
        // The chase period is already in ms, while the step's own wait is in show units.
        offset += step.settings & STACK_STEP_SETTINGS_USE_CHASE ? stack->chase.period
                                                                : uint32_t(time_units_to_ms(step.chase_time));
    }
}

// For changes to the chase timing, whose period also moves the start offsets. It does not announce
// the stack.
void stack_times_update(CueStack *stack)
{
    cue_times_summarise(stack->chase.times);
    stack_step_offsets(stack);
}

namespace
{

void steps_changed(CueStack *stack)
{
    stack_update_flags(stack);
    stack_step_offsets(stack);
    stack->flags |= CHANGE_STEPS;
    stack_announce(stack);
}

// Replaces the steps by `count` others; `place` gives the new place of each old one, -1 = it goes. Links move
// along with the steps they name.
template <typename Place> bool rearrange_steps(CueStack *stack, int count, Place place)
{
    // With a count of 0 the null array is the wanted result. A failed allocation returns before
    // the old steps are touched.
    StackStep *steps = count ? alloc_stack_steps(uint32_t(count)) : nullptr;
    if (count && !steps)
        return false;
    for (int i = 0; i < stack->step_count; ++i) {
        StackStep &old = stack->steps[i];
        const int to = place(i);
        if (to < 0)
            continue;
        // The whole step is copied, including its serial, so a moved step keeps its identity.
        // Places that nothing is copied to keep the fresh step from the allocation.
        steps[to] = old;
        // Without this the texts would be freed with the old array below. A step that goes keeps
        // its texts there, so they are freed with it.
        std::fill(std::begin(old.texts), std::end(old.texts), nullptr); // the copy owns the texts now
        steps[to].index = uint32_t(to);
        // When a step is inserted at 1, a link to 2 becomes 3. A link to a deleted step gets -1
        // and is clamped to the first step; one past the end goes to the last.
        for (uint16_t &link : steps[to].links)
            link = uint16_t(std::clamp(place(link), 0, count - 1));
    }
    free_step_array_if(stack->steps, stack->step_count);
    stack->steps = steps;
    stack->step_count = uint16_t(count);
    return true;
}

void set_options(CueStack &stack, const StackDefaults &defaults)
{
    stack.options = defaults.options;
    stack.extra_options = defaults.extra_options;
    stack.more_options = defaults.more_options;
}

// A stack of one step has its own defaults. If they are unchanged when it grows, it gets the usual ones.
void outgrow_single_step(CueStack &stack, StackStep &step)
{
    const StackDefaults &single = single_step_defaults;
    const StackDefaults &multi = multi_step_defaults;
    const std::pair<uint32_t *, std::pair<uint32_t, uint32_t>> words[] = {
        {&stack.options, {single.options, multi.options}},
        {&stack.extra_options, {single.extra_options, multi.extra_options}},
        {&stack.more_options, {single.more_options, multi.more_options}},
        {&step.settings, {single.step, multi.step}},
    };
    // Each word is compared on its own, so one changed setting stays while the untouched ones
    // switch over.
    for (const auto &[word, defaults] : words)
        if (*word == defaults.first)
            *word = defaults.second;
}

float next_number(const CueStack &stack)
{
    // Goes by the last step, not the highest number: after 2.5 comes 3, after 3 comes 4, and an
    // empty stack starts at 1.
    return stack.step_count ? std::floor(stack.steps[stack.step_count - 1].number) + 1 : 1;
}

int insert_step(CueStack *stack, int cue_id, int position, float number)
{
    // The count before the insertion, which the tests below still need after step_count has grown.
    const int count = stack->step_count;
    position = std::clamp(position, 0, count);
    if (!rearrange_steps(stack, count + 1, [position](int old) { return old < position ? old : old + 1; }))
        return 0;
    // The former single step now lies at 1 if the new one went in front of it, otherwise at 0.
    if (count == 1)
        outgrow_single_step(*stack, stack->steps[position ? 0 : 1]);

    // Taken only now, because rearrange_steps has replaced the array.
    StackStep &step = stack->steps[position];
    step.cue = uint16_t(cue_id);
    step.number = number;
    step.settings = count == 0 ? single_step_defaults.step : multi_step_defaults.step;
    if (step.settings & STACK_STEP_SETTINGS_TIMECODE)
        step.timecode =
            uint32_t(timecode_arith_if_given(current_timecode.value, stack->timecode_offset, '-', 1));
    steps_changed(stack);
    return 1;
}

CueStack *stack_of(int id)
{
    return id >= 1 && id <= STACK_MAX ? stack_table[id] : nullptr;
}

} // namespace

// ---- Editing ----

int stack_create(int id)
{
    // An id in use is refused, so an existing stack is never overwritten.
    CueStack *stack = id >= 1 && id <= STACK_MAX && !stack_table[id] ? alloc_stack(id) : nullptr;
    if (!stack)
        return 0;
    // The first step gets the matching defaults in insert_step; outgrow_single_step later compares
    // with both.
    set_options(*stack, single_step_defaults);
    stack_table[id] = stack;
    stack_announce(stack);
    return 1;
}

int stack_insert_step(CueStack *stack, int cue_id, int position)
{
    return insert_step(stack, cue_id, position, next_number(*stack));
}

int stack_add_cue(int stack_id, int cue_id, int replace)
{
    if (!stack_of(stack_id) && !stack_create(stack_id))
        return 0;
    CueStack *stack = stack_table[stack_id];
    const float number = cmd_is_number() ? strtof(cmd_line, nullptr) : next_number(*stack);

    int place = 0;
    // Numbers are compared as whole hundredths, so that float rounding does not matter: 2.004 and
    // 2 both give 200.
    const auto hundredths = [](float value) { return std::lround(value * 100); };
    // Without a match, place ends up as the step count and the new step is appended.
    while (place < stack->step_count && hundredths(stack->steps[place].number) != hundredths(number))
        ++place;
    if (place < stack->step_count) {
        if (!replace) {
            cmd_report("Cue id already exists", 1);
            return 0;
        }
        // Only the cue is exchanged; the step keeps its name, settings, texts and links.
        stack->steps[place].cue = uint16_t(cue_id);
        steps_changed(stack);
    } else if (!insert_step(stack, cue_id, place, number)) {
        return 0;
    }
    stack->current_step = uint16_t(place);
    return 1;
}

int stack_delete_step(CueStack *stack, int position, int)
{
    const int count = stack->step_count;
    if (position < 0 || position >= count)
        return 0;
    // Deleting step 1 of four maps the old places 0, 1, 2, 3 to 0, -1, 1, 2.
    const auto place = [position](int old) {
        if (old == position)
            return -1;
        return old < position ? old : old - 1;
    };
    if (!rearrange_steps(stack, count - 1, place))
        return 0;
    // step_count is already the new one. With four steps and current step 3, deleting step 1 or
    // step 3 gives 2. Deleting the current step elsewhere leaves the index, which then names the
    // following step. An emptied stack ends at 0.
    if (stack->current_step > position || stack->current_step >= stack->step_count)
        stack->current_step = uint16_t(std::max(stack->current_step - 1, 0));
    steps_changed(stack);
    return 1;
}

void stack_set_chase(CueStack *stack, int on, int step_time)
{
    constexpr uint32_t chase = STACK_STEP_SETTINGS_USE_CHASE;
    constexpr uint32_t halt = STACK_STEP_SETTINGS_HALT;
    for (int i = 0; i < stack->step_count; ++i) {
        uint32_t &settings = stack->steps[i].settings;
        // Chase and halt exclude each other: setting one clears the other in each step.
        settings = on ? (settings | chase) & ~halt : (settings | halt) & ~chase;
    }
    // A step time of 0 or less keeps the period. A new one must be set before steps_changed, which
    // computes the offsets from it.
    if (on && step_time > 0)
        stack->chase.period = uint32_t(time_units_to_ms(uint32_t(step_time)));
    steps_changed(stack);
}

void stack_set_remove_unused(CueStack *stack, int on)
{
    constexpr uint32_t remove =
        STACK_STEP_SETTINGS_REMOVE_UNUSED_WAVES | STACK_STEP_SETTINGS_REMOVE_UNUSED_CHANS;
    for (int i = 0; i < stack->step_count; ++i) {
        uint32_t &settings = stack->steps[i].settings;
        settings = on ? settings | remove : settings & ~remove;
    }
    // Neither the trigger flags nor the offsets depend on these settings, so announcing is enough.
    stack_announce(stack);
}

int stack_drop(int id)
{
    CueStack *stack = stack_of(id);
    if (!stack)
        return 0;
    // Playbacks must let go of the stack, and the table entry must be cleared, before the memory
    // is freed; otherwise they would keep a dangling pointer.
    pb_forget_stack(stack);
    stack_table[id] = nullptr;
    free_stack(stack);
    return 1;
}
