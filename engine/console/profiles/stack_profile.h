#pragma once
// Takes from a cue stack, its steps and their cues what the simplified consoles don't offer.

#include "engine/console/profiles/profile_report.h"

struct CueStack;
struct WaveInst;

struct StackProfile {
    bool ifcb_faders;
    bool on_exec_grid;
};
void stack_apply_profile(CueStack *stack, const StackProfile &profile, ProfileReport &report);

enum FxProfileChange { FX_PROFILE_SPEED_MASTER = 0x1, FX_PROFILE_SEGMENTS = 0x2, FX_PROFILE_OFFSET = 0x4 };
int fxi_profile_reset(WaveInst *instance); // gives FxProfileChange
