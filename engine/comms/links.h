#pragma once
// The TCP links to other consoles, 0 to 9. comms_service opens, reads and closes them.

#include <cstddef>
#include <cstdint>
#include <set>
#include <utility>
#include <vector>

struct CommsMessage;

constexpr int COMMS_LINKS = 10;
constexpr int COMMS_BUFFER_SIZE = 1 << 20; // messages are shorter than this

// While more unsent bytes than this wait for a peer, nothing is read from it, so that it can't make answers
// pile up.
constexpr size_t COMMS_UNSENT_PAUSE = 2 << 20;
// A link with more unsent bytes than this is closed. The records of 400 full universes are a third of it.
constexpr size_t COMMS_UNSENT_MOST = 48 << 20;

enum CommsPeerFlag : uint16_t {
    COMMS_PEER_NO_MEDIA_SERVERS = 0x0010,
    COMMS_PEER_SLAVE = 0x0080,
    COMMS_PEER_VISUALISER = 0x0200,
    COMMS_PEER_OBSERVER = 0x2000,
    COMMS_PEER_MASTER = 0x4000,
    // The peer follows a master's show.
    COMMS_PEER_FOLLOWS = COMMS_PEER_SLAVE | COMMS_PEER_VISUALISER | COMMS_PEER_OBSERVER,
};

struct CommsLink {
    int socket; // 0 = free
    bool connecting;
    bool is_new; // until its peer has said hello
    uint32_t peer_ip;
    uint16_t peer_flags; // CommsPeerFlag
    uint8_t peer_version;
    uint32_t peer_show; // the peer's show_identity, 0 = not told
    bool received_any;
    bool show_taken;  // the follower at one of its ends has loaded the master's show
    bool overflowed;  // too many bytes are unsent: the link is closed at the next chance
    int receipts_due; // hellos that the peer hasn't answered: comms_peer_handled_all
    std::set<std::pair<int, uint32_t>>
        refused;                   // kind and id of the peer's refused edits, until it knows of them
    uint64_t heard;                // the tick of the last hello, status or sync data
    std::vector<uint8_t> message;  // the message that comms_start_message has begun
    std::vector<uint8_t> unsent;   // bytes for the socket; the first ones may have gone out already
    size_t unsent_from;            // the place in `unsent` of the first byte that the socket hasn't taken yet
    std::vector<uint8_t> received; // bytes that aren't handled yet
};

extern CommsLink comms_links[COMMS_LINKS];
extern int comms_current_link; // the link whose message is being handled, else -1
// The routed message that holds the one being handled, else null.
extern const CommsMessage *comms_routed_message;

bool comms_link_is_open(int link);    // connected
bool comms_link_is_greeted(int link); // open, and the peer has said hello
bool comms_link_follows(int link);    // the peer wants a master's changes
int comms_link_to(uint32_t ip);       // the open link to this address, else -1
int comms_followed_link();            // the link to show_data_sync_ip, else -1
// True when the peer has answered all hellos. It answers them in their turn, so it has handled all that was
// sent before the last one.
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
// Dispatches the whole messages that have arrived. Each link gets its share of a few milliseconds; the rest
// waits for the next call.
void kes_comms_rx();
void kes_comms_udp(); // reads the announcements that have arrived

// Handles the messages that all programs handle alike, hello and link status. 0 for other messages.
int comms_greet(int link, bool *answered, const uint8_t *message, int length);
