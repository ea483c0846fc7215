// The harmless least of cue calls that aren't built yet.

#include "engine/cues/cues.h"

uint32_t cue_icon_new(const Scene *)
{
    return 0;
}
