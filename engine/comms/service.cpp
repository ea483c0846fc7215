// Opens, keeps and closes the links to other consoles.

#include <cerrno>
#include <cstring>

#include <netinet/in.h>

#include "engine/comms/comms.h"
#include "engine/comms/exchange/handlers.h"
#include "engine/comms/home.h"
#include "engine/comms/links.h"
#include "engine/comms/ports.h"
#include "engine/comms/sync/sending.h"
#include "engine/show/cues/cues.h"
#include "engine/comms/messages.h"
#include "engine/dmxnet/artnet/artnet_messages.h"
#include "engine/dmxnet/scramble.h"
#include "engine/dmxnet/sockets.h"
#include "engine/foundation/wire/wire.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/show/settings/console_hardware.h"

uint16_t net_sync_stopped;
uint16_t net_tx_inhibit;

namespace
{

constexpr int ANNOUNCE_VISUALISER = 0x20;
constexpr double SEARCH_TICKS = 66.6666; // every console that is on has been heard after this time
constexpr int DATAGRAMS_A_RUN = 256;     // the socket drops the rest of a flood

int listener;
int datagrams;
bool closed;
double next_run;
double next_stand_in;

int free_link()
{
    for (int link = 0; link < COMMS_LINKS; ++link)
        if (!comms_links[link].socket)
            return link;
    return -1;
}

void accept_callers()
{
    for (int call = 0; call < COMMS_LINKS; ++call) {
        uint32_t ip;
        int fd = comms_accept(listener, &ip);
        if (!fd)
            return;
        const int link = free_link();
        if (link < 0 || comms_link_to(ip) >= 0)
            sock_close(&fd);
        else
            comms_link_opened(link, fd, ip);
    }
}

// ---- The console to follow -------------------------------------------------------------------------------

void start_connecting(uint32_t ip)
{
    const int link = free_link();
    if (link < 0)
        return;
    int fd = sock_open(AF_INET, SOCK_STREAM, 0);
    if (fd <= 0)
        return;
    const int state = comms_start_call(fd, ip, COMMS_TCP_PORT);
    comms_note_call(ip, false);
    if (state < 0) {
        sock_close(&fd);
    } else {
        comms_links[link] = {};
        comms_links[link].socket = fd;
        comms_links[link].connecting = true;
        comms_links[link].peer_ip = ip;
        comms_links[link].heard = engine_tick;
    }
}

// 0 when the peer has said hello, 1 = wait, -1 = failed. A mere connection isn't enough: the system accepts
// calls for a hung program, too.
int answer_to_call(int fd)
{
    const int state = sock_connect_wait(fd, 0);
    if (state)
        return state;
    char first;
    const ssize_t length = recv(fd, &first, 1, MSG_PEEK | MSG_DONTWAIT);
    if (length > 0)
        return 0;
    return length < 0 && errno == EAGAIN ? 1 : -1;
}

// Looks after the call to `ip` that is under way, and ends calls to other addresses. False when no call to
// `ip` is left.
bool still_connecting(uint32_t ip)
{
    bool found = false;
    for (int link = 0; link < COMMS_LINKS; ++link) {
        const CommsLink &row = comms_links[link];
        if (!row.connecting)
            continue;
        const int state = row.peer_ip == ip ? answer_to_call(row.socket) : -1;
        if (!state)
            comms_link_opened(link, row.socket, ip);
        else if (state < 0 || double(row.heard) + CONSOLE_CALL_TICKS < double(engine_tick))
            comms_link_close(link);
        found |= row.socket != 0;
    }
    return found;
}

void follow_console(bool may_call)
{
    const uint32_t ip = comms_console_to_follow();
    if (ip == comms_home() || ip == show_data_sync_ip)
        next_stand_in = double(engine_tick) + SEARCH_TICKS;
    else
        may_call &= double(engine_tick) >= next_stand_in;
    if (!still_connecting(ip) && may_call && ip && comms_link_to(ip) < 0)
        start_connecting(ip);
    const int link = ip ? comms_link_to(ip) : -1;
    if (link < 0 ||
        (show_data_sync_ip == ip && comms_state_flags & (COMMS_STATE_SYNCED | COMMS_STATE_RESYNC)))
        return;
    const int before = comms_followed_link();
    if (before >= 0 && before != link)
        comms_link_close(before);
    show_data_sync_ip = ip;
    comms_note_followed(ip);
    comms_request_resync();
}

void look_after_links()
{
    for (int link = 0; link < COMMS_LINKS; ++link) {
        if (!comms_link_is_open(link))
            continue;
        if (double(comms_links[link].heard) + CONSOLE_LOST_TICKS < double(engine_tick)) {
            comms_link_close(link);
            host_comms_link_dropped();
        } else {
            comms_send_link_status(link);
        }
    }
}

void look_for_peers()
{
    if (!listener) // a port that can't be opened is tried again in the next run
        listener = comms_open_port(SOCK_STREAM, COMMS_TCP_PORT);
    if (!datagrams)
        datagrams = comms_open_port(SOCK_DGRAM, COMMS_UDP_PORT);
    comms_announce(ANNOUNCE_VISUALISER);
    comms_drop_silent_consoles(CONSOLE_LOST_TICKS);
    if (datagrams > 0)
        kes_comms_udp();
}

} // namespace

void comms_init()
{
    comms_close_all();
    closed = false;
    next_run = 0;
}

void kes_comms_udp()
{
    for (int datagram = 0; datagram < DATAGRAMS_A_RUN; ++datagram) {
        uint8_t message[1500];
        const ssize_t length = recv(datagrams, message, sizeof message, MSG_DONTWAIT);
        if (length < 0)
            return;
        net_unscramble_words(message, int(length));
        constexpr int announcement = COMMS_HEADER_SIZE + ARTNET_CONSOLE_ANNOUNCE_SIZE;
        if (length >= announcement && comms_message_length(message) == length &&
            get_le16(message + 8) == COMMS_ANNOUNCE)
            comms_on_console_announce(message + COMMS_HEADER_SIZE);
    }
}

// The links are read in every tick, so that a drag is answered at once. The rest is done about once a second.
void comms_service()
{
    if (net_sync_stopped)
        comms_drop_all();
    sync_end_edit(); // local edits go out before records of other consoles can overwrite them
    if (net_sync_stopped || closed)
        return;
    const bool full_run = double(engine_tick) >= next_run;
    if (full_run) {
        next_run = double(engine_tick) + TICKS_PER_SECOND;
        look_for_peers();
    }
    if (listener > 0)
        accept_callers();
    follow_console(full_run);
    kes_comms_rx();
    if (full_run)
        look_after_links();
    sync_end_edit();
    if (full_run && (master_active || is_slave))
        comms_send_changed_programmer();
}

void comms_drop_all()
{
    for (int link = 0; link < COMMS_LINKS; ++link)
        if (comms_links[link].socket)
            comms_link_close(link);
    for (ConsoleInfo &console : console_info)
        // A silent console is called again: the network port or the user's choice may be new.
        console.called = 0;
}

void comms_close_all()
{
    comms_drop_all();
    sock_close(&listener);
    sock_close(&datagrams);
    closed = true;
}

void comms_reopen()
{
    closed = false;
}
