#pragma once
// Cue stacks as the simplified consoles know them: the bits of their option words, and questions about them.

#include <cstdint>
#include <span>

#include "engine/show/cues/stacks.h"

// In CueStack::options.
constexpr uint32_t STACK_OPTIONS_LIVE = 0xA;        // outside the theatre mode
constexpr uint32_t STACK_OPTION_THEATRE = 0x100000; // in the theatre mode
constexpr uint32_t STACK_OPTIONS_FADER = 0xC;
constexpr uint32_t STACK_OPTION_MANUAL = 0x40000; // never together with STACK_OPTIONS_FADER
constexpr uint32_t STACK_OPTION_FADER_IFCB = 0x20;
constexpr uint32_t STACK_OPTION_FADER_FX = 0x10000;

// In CueStack::extra_options.
constexpr uint32_t STACK_EXTRA_ON_EXEC_GRID = 0x2;
constexpr uint32_t STACK_EXTRA_CHASE_SPEED = 0x10;
constexpr uint32_t STACK_EXTRA_IFCB = 0x200;
constexpr uint32_t STACK_EXTRA_NO_TIMECODE = 0x2000;

constexpr int STACK_RELEASE_WORD = 1; // of ChaseTiming::words

constexpr uint32_t with_flags(uint32_t word, uint32_t flags, bool on)
{
    return on ? word | flags : word & ~flags;
}

inline std::span<StackStep> stack_steps(const CueStack *stack)
{
    return {stack->steps, stack->step_count};
}

Scene *stack_step_cue(const StackStep &step); // null when it has none
bool stack_has_step_with(const CueStack *stack, uint32_t settings);
bool cue_has_own_times(const Scene *cue); // of single channels

void stack_cut_to(CueStack *stack, int steps); // deletes the steps behind the first `steps`

int cue_has_intensity(int id); // the id must be one of the table
int cue_has_intensity_checked(int id);
int stack_has_intensity_cue(const CueStack *stack);
int stack_has_fx_cue(const CueStack *stack);

int stack_chase_speed_on(const CueStack *stack);
void stack_set_chase_speed(CueStack *stack, int on);
// The fader of a stack without intensities takes over the other attributes. 1 when that changed an option.
int stack_set_ifcb_fader_options(CueStack *stack, int on_exec_grid);
