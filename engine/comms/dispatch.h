#pragma once
// The parts of a program's comms_dispatch: a table of the messages that it acts on.

#include <cstdint>
#include <span>

#include "engine/comms/message_fields.h"

// Who may send a message. Mere links prove nothing: anybody on the network can open one.
enum class CommsSender {
    anyone,
    followed, // the console at show_data_sync_ip
    follower, // a slave or visualiser of this master
};

struct CommsHandler {
    uint16_t type;
    int least_length;
    CommsSender sender;
    int (*handle)(int link, const CommsMessage &message);
};

// Greets, routes, or calls the handler of the message's type. Only `router` gets routed messages passed on to
// other links. 0 for a message that was ignored.
int comms_dispatch_by(std::span<const CommsHandler> handlers, CommsSender router, int link, bool *answered,
                      const CommsMessage &message);
