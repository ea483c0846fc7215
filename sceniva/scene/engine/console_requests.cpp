/*
 * Passes picture and targeting requests on to room 0, announces finished pictures to the links,
 * and reports how far the link to a console has come. The three link states are asked from the
 * comms layer at each call, so nothing is cached here. Being synced includes being followed.
 */
#include "sceniva/scene/engine/console_requests.h"

#include <QMutexLocker>

#include "engine/comms/comms.h"
#include "engine/comms/links.h"
#include "engine/comms/show_identity.h"
#include "engine/foundation/host/host.h"
#include "sceniva/scene/engine/settings.h"
#include "sceniva/scene/room/room.h"

int vis_snapshot_request(uint32_t icon_id, uint32_t options)
{
    // Declared before the lock, so that it outlives the unlocking at the return.
    const auto room = vis_room(0);
    const QMutexLocker lock(&room->mutex);
    room->requestSnapShot(icon_id, options);
    host_log_debug("Snapshot req %x", icon_id);
    return 1;
}

int vis_snapshot_ack(uint32_t icon_id)
{
    comms_send_file_changed_all(icon_id);
    host_log_debug("Got snapshot ack %x", icon_id);
    return 1;
}

void vis_target_object(uint32_t item_id)
{
    vis_room(0)->targetObject(item_id);
}

void vis_stop_following()
{
    vis_settings()->setSource(
        Vis::SOURCE_OUTPUT); // nobody sends anything else now. Consoles hear of it first
    // Raised before the links close, so that they are never gone with the flag still clear.
    net_sync_stopped = 1;
    comms_close_all();
}

bool vis_console_linked()
{
    return comms_has_non_master_link() != 0;
}

bool vis_console_followed()
{
    return comms_followed_link() >= 0;
}

bool vis_console_synced()
{
    const int link = comms_followed_link();
    // The link number is tested first, as a negative one means that no console is followed and
    // can't be asked about its show.
    return link >= 0 && comms_state_flags & COMMS_STATE_SYNCED && comms_link_has_same_show(link);
}
