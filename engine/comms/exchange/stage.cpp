// What consoles and visualisers tell one another of the stage and the views of it.

#include <cmath>

#include "engine/comms/comms.h"
#include "engine/comms/exchange/handlers.h"
#include "engine/comms/links.h"
#include "engine/comms/messages.h"
#include "engine/foundation/host/variants.h"
#include "engine/show/items/items.h"

uint32_t vis_view_flags;
uint32_t vis_projection;
uint16_t vis_source;

static bool moves_are_unasked; // moves were sent, and no hello has been sent after them yet

int comms_send_item_move_all(uint32_t item, int turn, int with_children, int second_flag, float x, float y,
                             float z)
{
    const int flags = (turn ? ITEM_MOVE_TURN : 0) | (with_children ? ITEM_MOVE_CHILDREN : 0) |
                      (second_flag ? ITEM_MOVE_SECOND : 0);
    moves_are_unasked = true;
    return CommsDraft(COMMS_ITEM_MOVE)
        .u16(10, flags)
        .u32(12, item)
        .real(16, x)
        .real(20, y)
        .real(24, z)
        .send_to_others();
}

void comms_ask_about_moves()
{
    const int link = comms_followed_link();
    if (moves_are_unasked && link >= 0 && comms_peer_handled_all(link))
        // The console answers this hello when it has handled the moves.
        moves_are_unasked = !comms_send_hello(link, 0);
}

bool comms_moves_are_answered()
{
    const int link = comms_followed_link();
    return !moves_are_unasked && link >= 0 && comms_peer_handled_all(link);
}

int comms_on_item_move(int, const CommsMessage &message)
{
    // Steps are in metres or degrees. Without a limit a few of them could add up to infinity. NaN fails the
    // test too.
    constexpr float longest_step = 1e6f;
    for (int at : {16, 20, 24})
        if (!(std::fabs(message.real(at)) <= longest_step))
            return 0;
    StageItem *item = item_find(message.u32(12));
    return item &&
           item_move_from_remote(item, message.u16(10), message.real(16), message.real(20), message.real(24));
}

int comms_send_type44_all(uint32_t active, uint16_t flags, float x, float y, float z, float y_rotation,
                          float z_rotation, float length)
{
    CommsDraft draft(COMMS_FOCUS_LINE);
    draft.u16(10, flags).u32(12, active);
    for (float value : {x, y, z, y_rotation, z_rotation, length})
        draft.real(draft.length(), value);
    return draft.send_to_others();
}

static CommsDraft view_state_draft()
{
    return CommsDraft(COMMS_VIEW_STATE)
        .u32(12, vis_projection)
        .u16(40, uint16_t(vis_view_flags))
        .u16(42, vis_source);
}

int comms_send_view_state_to(int link)
{
    return view_state_draft().send(link);
}

int comms_send_view_state()
{
    return view_state_draft().send_to_others();
}

int comms_send_snapshot_request(int link, uint32_t icon_id, int options)
{
    return CommsDraft(COMMS_SNAPSHOT).u32(12, icon_id).u16(16, options).send(link);
}

int comms_send_file_changed_all(uint32_t icon_id)
{
    return CommsDraft(COMMS_FILE_CHANGED).u32(12, icon_id).send_to_others();
}
