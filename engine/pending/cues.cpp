// The harmless least of cues and playbacks that aren't built yet.

#include "engine/cues/fx.h"
#include "engine/cues/stacks.h"

PlaybackRun playback_run[PLAYBACK_COUNT];

uint32_t cue_icon_new(const Scene *)
{
    return 0;
}

void cue_times_summarise(uint16_t *) {}

void cue_update_times(Scene *) {}

void fxi_prepare_checked(WaveInst *, int) {}

void stack_update_flags(CueStack *) {}

void stack_step_offsets(CueStack *) {}

int pb_unassign_checked(int, int, int)
{
    return 0;
}
