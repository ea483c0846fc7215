#pragma once
// The TCP links to other consoles, 0 to 9. comms_service opens, reads and closes them.

#include <cstdint>
#include <vector>

constexpr int COMMS_LINKS = 10;
constexpr int COMMS_BUFFER_SIZE = 1 << 20; // a message is shorter

enum CommsPeerFlag : uint16_t {
    COMMS_PEER_NO_MEDIA_SERVERS = 0x0010,
    COMMS_PEER_SLAVE = 0x0080,
    COMMS_PEER_VISUALISER = 0x0200,
    COMMS_PEER_MASTER = 0x4000,
};

struct CommsLink {
    int socket; // 0 = free
    bool connecting;
    bool is_new; // until its peer has said hello
    uint32_t peer_ip;
    uint16_t peer_flags; // CommsPeerFlag
    uint8_t peer_version;
    bool received_any;
    bool show_taken;               // its saved show was loaded
    uint64_t heard;                // the tick of the last hello, status or sync data
    std::vector<uint8_t> message;  // to be sent: comms_start_message
    std::vector<uint8_t> unsent;   // what the socket didn't take yet
    std::vector<uint8_t> received; // the begin of a message
};

extern CommsLink comms_links[COMMS_LINKS];
extern int comms_current_link; // whose message is being handled, else -1

bool comms_link_is_open(int link); // connected
int comms_link_to(uint32_t ip);    // an open one, else -1

// Gives room for a message of COMMS_BUFFER_SIZE bytes, whose fields begin at COMMS_HEADER_SIZE.
uint8_t *comms_start_message(int link, int type);
int comms_send(int link, int length); // the message started last; `length` counts its header. 0 = not sent
int comms_send_hello(int link, int flags);
int comms_send_link_status(int link);
int comms_send_media_servers(int link);

void comms_link_opened(int link, int socket, uint32_t ip);
void comms_link_close(int link);
void comms_send_unsent(int link);
// Reads what has come from all links, and gives each whole message to comms_dispatch.
void kes_comms_rx();

// Each program acts on the messages that concern it. `answered` is common to all messages of one reading.
int comms_dispatch(int link, bool *answered, const uint8_t *message, int length);
// What both programs do: hello and link status. 0 for other messages.
int comms_greet(int link, bool *answered, const uint8_t *message, int length);
