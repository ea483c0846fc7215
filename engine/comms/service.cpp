// Opens, keeps and closes the links to other consoles.

#include <cstring>

#include <netinet/in.h>

#include "engine/comms/comms.h"
#include "engine/comms/links.h"
#include "engine/comms/messages.h"
#include "engine/dmxnet/artnet/artnet_messages.h"
#include "engine/dmxnet/scramble.h"
#include "engine/dmxnet/sockets.h"
#include "engine/foundation/wire/wire.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/time/engine_tick.h"

namespace
{

constexpr int ANNOUNCE_VISUALISER = 0x20;
constexpr double CONNECT_TICKS = 166.6665;

int listener;
int datagrams;
bool closed;
double next_run;

sockaddr_in socket_address(uint32_t ip, int port)
{
    sockaddr_in address = {};
    address.sin_family = AF_INET;
    address.sin_port = htons(uint16_t(port));
    address.sin_addr.s_addr = ip;
    return address;
}

void open_socket(int *fd, int type, int port)
{
    if (*fd > 0)
        return;
    *fd = sock_open(AF_INET, type, 0);
    if (*fd > 0) {
        sock_set_reuseaddr(*fd);
        sock_set_nonblocking(*fd);
        const sockaddr_in own = socket_address(htonl(INADDR_ANY), port);
        if (!bind(*fd, reinterpret_cast<const sockaddr *>(&own), sizeof own) &&
            (type != SOCK_STREAM || !listen(*fd, COMMS_LINKS)))
            return;
    }
    sock_close(fd); // the next run tries again
}

int free_link()
{
    for (int link = 0; link < COMMS_LINKS; ++link)
        if (!comms_links[link].socket)
            return link;
    return -1;
}

void accept_callers()
{
    for (;;) {
        sockaddr_in caller = {};
        socklen_t size = sizeof caller;
        int fd = accept4(listener, reinterpret_cast<sockaddr *>(&caller), &size, SOCK_CLOEXEC);
        if (fd <= 0)
            return;
        const int link = free_link();
        if (link < 0 || comms_link_to(caller.sin_addr.s_addr) >= 0)
            sock_close(&fd);
        else
            comms_link_opened(link, fd, caller.sin_addr.s_addr);
    }
}

// ---- The console to follow -------------------------------------------------------------------------------

uint32_t console_to_follow()
{
    if (master_active)
        return 0;
    return show_data_sync_ip ? show_data_sync_ip
           : comms_target_ip ? comms_target_ip
                             : comms_find_console_ip();
}

void start_connecting(uint32_t ip)
{
    const int link = free_link();
    if (link < 0)
        return;
    int fd = sock_open(AF_INET, SOCK_STREAM, 0);
    if (fd <= 0)
        return;
    const sockaddr_in peer = socket_address(ip, COMMS_TCP_PORT);
    const int state = sock_connect_timeout(fd, reinterpret_cast<const sockaddr *>(&peer), sizeof peer, 0);
    if (state < 0) {
        sock_close(&fd);
    } else if (!state) {
        comms_link_opened(link, fd, ip);
    } else {
        comms_links[link] = {};
        comms_links[link].socket = fd;
        comms_links[link].connecting = true;
        comms_links[link].peer_ip = ip;
        comms_links[link].heard = engine_tick;
    }
}

// Looks after the connection under way. False when there is none to this address.
bool still_connecting(uint32_t ip)
{
    bool found = false;
    for (int link = 0; link < COMMS_LINKS; ++link) {
        const CommsLink &row = comms_links[link];
        if (!row.connecting)
            continue;
        const int state = row.peer_ip == ip ? sock_connect_wait(row.socket, 0) : -1;
        if (!state)
            comms_link_opened(link, row.socket, ip);
        else if (state < 0 || double(row.heard) + CONNECT_TICKS < double(engine_tick))
            comms_link_close(link);
        found |= row.socket != 0;
    }
    return found;
}

void follow_console()
{
    const uint32_t ip = console_to_follow();
    const bool connecting = still_connecting(ip);
    if (!ip)
        return;
    if (comms_link_to(ip) < 0) {
        if (!connecting)
            start_connecting(ip);
    }
    if (comms_link_to(ip) >= 0 && show_data_sync_ip != ip) {
        show_data_sync_ip = ip;
        comms_state_flags = (comms_state_flags & ~COMMS_STATE_SYNCED) | COMMS_STATE_RESYNC;
    }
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

} // namespace

void comms_init()
{
    comms_close_all();
    closed = false;
    next_run = 0;
}

void kes_comms_udp()
{
    for (;;) {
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

void comms_service()
{
    if (double(engine_tick) < next_run)
        return;
    next_run = double(engine_tick) + TICKS_PER_SECOND;
    if (net_sync_stopped)
        comms_drop_all();
    if (net_sync_stopped || closed)
        return;
    open_socket(&listener, SOCK_STREAM, COMMS_TCP_PORT);
    open_socket(&datagrams, SOCK_DGRAM, COMMS_UDP_PORT);
    comms_announce(ANNOUNCE_VISUALISER);
    comms_drop_silent_consoles(CONSOLE_LOST_TICKS);
    if (datagrams > 0)
        kes_comms_udp();
    if (listener > 0)
        accept_callers();
    follow_console();
    kes_comms_rx();
    look_after_links();
}

void comms_drop_all()
{
    for (int link = 0; link < COMMS_LINKS; ++link)
        if (comms_links[link].socket)
            comms_link_close(link);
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

int comms_has_non_master_link()
{
    for (int link = 0; link < COMMS_LINKS; ++link)
        if (comms_link_is_open(link) && !(comms_links[link].peer_flags & COMMS_PEER_VISUALISER))
            return 1;
    return 0;
}
