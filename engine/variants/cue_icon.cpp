// A new cue's picture is one that a visualiser takes of the stage: a linked one, else an outside one.
#include "engine/comms/links.h"
#include "engine/comms/exchange/handlers.h"
#include "engine/comms/snapshots.h"
#include "engine/foundation/host/variants.h"
#include "engine/show/cues/cues.h"
#include "engine/personality/icons/icons.h"

uint32_t cue_icon_new(const Scene *)
{
    uint32_t icon = 0;
    for (int link = 0; link < COMMS_LINKS && snapshots_wanted(); ++link) {
        if (!comms_link_is_open(link) || !(comms_links[link].peer_flags & COMMS_PEER_VISUALISER))
            continue;
        if (!icon)
            icon = icon_alloc_user_id();
        if (icon)
            comms_send_snapshot_request(link, icon, 0);
    }
    return icon ? icon : citp_new_snapshot();
}
