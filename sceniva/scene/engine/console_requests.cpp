#include "sceniva/scene/engine/console_requests.h"

#include <QMutexLocker>

#include "engine/comms/comms.h"
#include "engine/foundation/host/host.h"
#include "sceniva/scene/room/room.h"

int vis_snapshot_request(uint32_t icon_id, uint32_t options)
{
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

bool vis_console_state_bit2()
{
    return comms_state_flags & COMMS_STATE_SYNCED;
}

bool vis_console_linked()
{
    return comms_has_non_master_link() != 0;
}
