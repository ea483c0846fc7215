#pragma once
// The TCP links to other consoles, 0 to 9. comms_service opens, reads and closes them.

#include <cstddef>
#include <cstdint>
#include <set>
#include <utility>
#include <vector>

struct CommsMessage;

constexpr int COMMS_LINKS = 10;
constexpr int COMMS_BUFFER_SIZE = 1 << 20; // a message is shorter

// While so much waits for a peer, nothing more is read from it: it can't make answers pile up.
constexpr size_t COMMS_UNSENT_PAUSE = 2 << 20;
// Beyond this the link is closed. The records of 400 full universes are a third of it.
constexpr size_t COMMS_UNSENT_MOST = 48 << 20;

enum CommsPeerFlag : uint16_t {
    COMMS_PEER_NO_MEDIA_SERVERS = 0x0010,
    COMMS_PEER_SLAVE = 0x0080,
    COMMS_PEER_VISUALISER = 0x0200,
    COMMS_PEER_OBSERVER = 0x2000,
    COMMS_PEER_MASTER = 0x4000,
    COMMS_PEER_FOLLOWS = COMMS_PEER_SLAVE | COMMS_PEER_VISUALISER | COMMS_PEER_OBSERVER, // a master's show
};

struct CommsLink {
    int socket; // 0 = free
    bool connecting;
    bool is_new; // until its peer has said hello
    uint32_t peer_ip;
    uint16_t peer_flags; // CommsPeerFlag
    uint8_t peer_version;
    uint32_t peer_show; // its show_identity, 0 = not told
    bool received_any;
    bool show_taken;  // the follower at one of its ends has loaded the master's show
    bool overflowed;  // it is closed at the next chance
    int receipts_due; // hellos that the peer hasn't answered: comms_peer_handled_all
    std::set<std::pair<int, uint32_t>>
        refused;                   // by kind and id: its edits of these that it doesn't know of yet
    uint64_t heard;                // the tick of the last hello, status or sync data
    std::vector<uint8_t> message;  // to be sent: comms_start_message
    std::vector<uint8_t> unsent;   // what the socket didn't take yet ...
    size_t unsent_from;            // ... from here on
    std::vector<uint8_t> received; // what isn't handled yet
};

extern CommsLink comms_links[COMMS_LINKS];
extern int comms_current_link;                   // whose message is being handled, else -1
extern const CommsMessage *comms_routed_message; // the one that it came in, else null

bool comms_link_is_open(int link);    // connected
bool comms_link_is_greeted(int link); // and its peer has said hello
bool comms_link_follows(int link);    // its peer wants a master's changes
int comms_link_to(uint32_t ip);       // an open one, else -1
int comms_followed_link();            // to show_data_sync_ip, else -1
// A hello is answered in its turn, so its answer is the receipt for all that was sent before it.
bool comms_peer_handled_all(int link);

// Gives room for a message of COMMS_BUFFER_SIZE bytes, whose fields begin at COMMS_HEADER_SIZE.
uint8_t *comms_start_message(int link, int type);
int comms_send(int link, int length); // the message started last; `length` counts its header. 0 = not sent
int comms_send_hello(int link, int flags);
int comms_send_link_status(int link);
int comms_send_media_servers(int link);
size_t comms_unsent_size(int link);

void comms_link_opened(int link, int socket, uint32_t ip);
void comms_link_close(int link);
void comms_send_unsent(int link);
// Gives the whole messages that have come to comms_dispatch. Each link gets its share of a few milliseconds;
// the rest waits for the next call.
void kes_comms_rx();
void kes_comms_udp(); // the announcements that have come

// What comms_dispatch does in all programs: hello and link status. 0 for other messages.
int comms_greet(int link, bool *answered, const uint8_t *message, int length);
