// The harmless least of cues and playbacks that aren't built yet.

#include "engine/cues/stacks.h"

PlaybackRun playback_run[PLAYBACK_COUNT];
