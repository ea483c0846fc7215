// The harmless least of cues and playbacks that aren't built yet.

#include "engine/cues/stacks.h"

PlaybackRun playback_run[PLAYBACK_COUNT];

uint32_t cue_icon_new(const Scene *)
{
    return 0;
}
