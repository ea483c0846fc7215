#pragma once
// The other end of one of this engine's comms links, without a network.

#include <arpa/inet.h>
#include <sys/socket.h>
#include <unistd.h>
#include <vector>

#include "engine/comms/links.h"
#include "engine/comms/message_fields.h"
#include "engine/comms/messages.h"

class LinkPeer
{
public:
    // It has said hello. `flags` are CommsPeerFlag.
    LinkPeer(int link, const char *ip, uint16_t flags = 0) : link(link), ip(inet_addr(ip))
    {
        int ends[2];
        socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends);
        own_end = ends[1];
        comms_link_opened(link, ends[0], this->ip);
        comms_links[link].peer_flags = flags;
        comms_links[link].peer_version = COMMS_VERSION;
        comms_links[link].is_new = false;
        take();
    }
    ~LinkPeer()
    {
        close(own_end);
        comms_link_close(link);
    }
    LinkPeer(const LinkPeer &) = delete;

    // As much as the socket takes; the rest comes first in the next call.
    void offer(const std::vector<uint8_t> &bytes)
    {
        if (unsent.empty())
            unsent = bytes;
        const ssize_t sent = ::send(own_end, unsent.data(), unsent.size(), MSG_DONTWAIT | MSG_NOSIGNAL);
        unsent.erase(unsent.begin(), unsent.begin() + std::max<ssize_t>(sent, 0));
    }
    bool offeredAll() const { return unsent.empty(); }

    // The engine handles it at once.
    void tell(CommsDraft draft)
    {
        const CommsMessage message = draft.message();
        offer({message.bytes, message.bytes + message.length});
        kes_comms_rx();
    }

    // What the engine has sent since the last call. Valid until the next one.
    std::vector<CommsMessage> take()
    {
        received.clear();
        uint8_t part[0x10000];
        for (ssize_t length;
             comms_send_unsent(link), (length = recv(own_end, part, sizeof part, MSG_DONTWAIT)) > 0;)
            received.insert(received.end(), part, part + length);
        std::vector<CommsMessage> messages;
        for (size_t at = 0; at < received.size(); at += size_t(messages.back().length))
            messages.push_back({received.data() + at, comms_message_length(received.data() + at)});
        return messages;
    }

    const int link;
    const uint32_t ip;

private:
    int own_end;
    std::vector<uint8_t> unsent, received;
};

// A record as the master sends it.
inline CommsDraft sync_data_message(uint32_t id, uint32_t change_count, std::string_view records,
                                    int flags = 2)
{
    return CommsDraft(COMMS_SYNC_DATA, COMMS_SYNC_OVERHEAD + int(records.size()))
        .u16(10, flags)
        .u32(16, change_count)
        .u32(24, id)
        .raw(COMMS_SYNC_RECORDS_AT, records);
}
