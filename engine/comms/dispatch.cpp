/*
 * Decides what happens to a message that has arrived. A plain message is first offered to
 * comms_greet, then matched with the program's handler table, where its length, its sender and the
 * sender's show are tested before the handler runs. A routed message is an envelope around another
 * one: it is either unwrapped here and treated like a plain message, or passed on whole to the
 * link of its destination.
 */
#include "engine/comms/dispatch.h"

#include <algorithm>

#include "engine/comms/comms.h"
#include "engine/comms/links.h"
#include "engine/comms/messages.h"
#include "engine/comms/show_identity.h"
#include "engine/comms/sync/applying.h"
#include "engine/show/settings/interfaces.h"

namespace
{

bool is_sender(CommsSender sender, int link)
{
    switch (sender) {
    case CommsSender::followed:
        return link == comms_followed_link();
    case CommsSender::follower:
        return master_active && comms_link_follows(link);
    default:
        return true;
    }
}

// True for messages that use lists derived from the patch. Records that came before such a message have to
// get into these lists first.
bool needs_whole_patch(int type)
{
    return type == COMMS_HEAD_SELECT || type == COMMS_SELECTION || type == COMMS_HEAD_LIST ||
           type == COMMS_PROGRAMMER || type == COMMS_SAVE_SHOW || type == COMMS_REMOTE_COMMAND;
}

// True for messages that name show objects by their ids, or concern the whole show. They are dropped when the
// sender has another show.
bool is_about_show(int type)
{
    return needs_whole_patch(type) || type == COMMS_SYNC_DATA || type == COMMS_SYNC_REMOVE ||
           type == COMMS_CHANGE_COUNTS || type == COMMS_ITEM_MOVE || type == COMMS_UNDO_STEP;
}

int dispatch_plain(std::span<const CommsHandler> handlers, int link, bool *answered,
                   const CommsMessage &message)
{
    if (comms_greet(link, answered, message.bytes, message.length))
        return 1;
    const auto handler = std::ranges::find(handlers, message.type(), &CommsHandler::type);
    // The length test comes first among the conditions, as handlers read their fixed fields
    // without testing the length again.
    if (handler == handlers.end() || !message.holds(handler->least_length) ||
        !is_sender(handler->sender, link) ||
        (is_about_show(message.type()) && !comms_link_has_same_show(link)))
        return 0;
    if (needs_whole_patch(message.type()))
        sync_settle();
    return handler->handle(link, message);
}

} // namespace

int comms_dispatch_by(std::span<const CommsHandler> handlers, CommsSender router, int link, bool *answered,
                      const CommsMessage &message)
{
    if (message.type() != COMMS_ROUTED)
        return dispatch_plain(handlers, link, answered, message);

    if (!message.holds(COMMS_ROUTED_AT + COMMS_HEADER_SIZE))
        return 0;
    const uint8_t *inner = message.bytes + COMMS_ROUTED_AT;
    const CommsMessage wrapped = {inner, comms_message_length(inner)};
    // The inner length comes from the sender, so it has to cover a header and fit into the
    // envelope. An envelope within an envelope is refused, so unwrapping happens once at most.
    if (wrapped.length < COMMS_HEADER_SIZE || !message.holds(COMMS_ROUTED_AT + wrapped.length) ||
        wrapped.type() == COMMS_ROUTED)
        return 0;
    const uint32_t destination = message.u32(16);
    if (destination != net_iface_table[NET_IFACE_PRIMARY].address) {
        const int next = comms_link_to(destination);
        // The envelope is sent on unchanged, and never back over the link that it came from.
        return next != link && is_sender(router, link) && CommsDraft(message).send(next);
    }
    // Handlers can reach the envelope through this pointer during the call only, as the message
    // belongs to the caller. The sender test still judges the link that delivered the envelope.
    comms_routed_message = &message;
    const int result = dispatch_plain(handlers, link, answered, wrapped);
    comms_routed_message = nullptr;
    return result;
}
