// A new cue's picture is one that an outside visualiser takes of the stage.
#include "engine/comms/snapshots.h"
#include "engine/foundation/host/variants.h"
#include "engine/show/cues/cues.h"

uint32_t cue_icon_new(const Scene *)
{
    return citp_new_snapshot();
}
