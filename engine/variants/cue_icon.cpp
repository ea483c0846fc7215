// A new cue's picture is one that a visualiser takes of the stage: a linked one, else an outside one.
#include "engine/comms/links.h"
#include "engine/comms/messages.h"
#include "engine/comms/snapshots.h"
#include "engine/cues/cues.h"
#include "engine/foundation/wire/wire.h"
#include "engine/personality/icons/icons.h"

static bool ask(int link, uint32_t icon)
{
    uint8_t *message = comms_start_message(link, COMMS_SNAPSHOT);
    put_le32(message + 12, icon);
    put_le16(message + 16, 0);
    return comms_send(link, 18);
}

uint32_t cue_icon_new(const Scene *)
{
    uint32_t icon = 0;
    for (int link = 0; link < COMMS_LINKS && snapshots_wanted(); ++link) {
        if (!comms_link_is_open(link) || !(comms_links[link].peer_flags & COMMS_PEER_VISUALISER))
            continue;
        if (!icon)
            icon = icon_alloc_user_id();
        if (icon)
            ask(link, icon);
    }
    return icon ? icon : citp_new_snapshot();
}
