/*
 * Keeps the listening socket and the fixed set of client places of the CITP server.
 * msex_accept_client() opens the listener when there is none and puts one new connection into a
 * free place. A socket of 0 marks both a free place and a listener that isn't open. The sending
 * functions close a client as soon as its connection fails, which frees the place for another.
 */
#include "media/src/msex/clients.h"

#include "engine/dmxnet/sockets.h"
#include "engine/foundation/host/host.h"

#include <algorithm>
#include <arpa/inet.h>
#include <netinet/in.h>
#include <netinet/tcp.h>

std::array<MsexClient, MSEX_CLIENTS> msex_clients;

namespace
{

constexpr int FIRST_PORT = 4820;
constexpr int LAST_PORT = 4829;

int listener;
int port = FIRST_PORT;

// Tries the ports from 4820 to 4829 and keeps the first free one in "port", which the
// announcements pass on. After ten failures the loop leaves 4830 there, so it is set back.
bool bind_listener()
{
    for (port = FIRST_PORT; port <= LAST_PORT; ++port) {
        if (sock_bind(listener, INADDR_ANY, port))
            return true;
        host_log_debug("CITP server: cannot bind to port %d, trying %d...", port, port + 1);
    }
    host_log_debug("CITP server: could not start");
    port = FIRST_PORT;
    return false;
}

// Ends the connection of a client that has lost its power or cable, which gives no sign. Otherwise such
// clients keep their places for a quarter of an hour.
void end_when_unheard(int fd)
{
    // The time runs while sent data stays unacknowledged, so it takes regular sending to notice a
    // lost client.
    constexpr unsigned milliseconds = 20000;
    setsockopt(fd, IPPROTO_TCP, TCP_USER_TIMEOUT, &milliseconds, sizeof milliseconds);
}

void open_listener()
{
    constexpr int backlog = 4;
    // A failed open gives a negative number, which becomes 0, the mark for no listener.
    listener = std::max(sock_open(AF_INET, SOCK_STREAM, 0), 0);
    if (!listener)
        return;
    sock_set_reuseaddr(listener); // otherwise the last run's connections keep the port for a minute
    // Without the non-blocking mode, accept4 would hold up the thread until somebody connects. If
    // binding or listening fails, a later call of msex_accept_client can try again.
    if (bind_listener() && !listen(listener, backlog))
        sock_set_nonblocking(listener);
    else
        sock_close(&listener);
}

} // namespace

int msex_listening_port()
{
    return port;
}

void msex_accept_client()
{
    if (!listener)
        open_listener();
    const auto is_free = [](const MsexClient &client) { return !client.link.socket; };
    // With all ten places taken, new connections wait in the system's queue until a client leaves.
    const auto client = std::find_if(msex_clients.begin(), msex_clients.end(), is_free);
    if (!listener || client == msex_clients.end())
        return;

    sockaddr_in peer = {};
    socklen_t length = sizeof peer;
    int fd = accept4(listener, reinterpret_cast<sockaddr *>(&peer), &length, SOCK_CLOEXEC | SOCK_NONBLOCK);
    // Also the usual case that nobody is waiting.
    if (fd <= 0)
        return;
    if (peer.sin_addr.s_addr == htonl(INADDR_LOOPBACK)) {
        host_log_debug("Rejected loopback IP for comms");
        sock_close(&fd);
        return;
    }
    const uint32_t ip = ntohl(peer.sin_addr.s_addr);
    host_log_debug("MSEX Server : Accepted connection from %i.%i.%i.%i", ip >> 24, ip >> 16 & 255,
                   ip >> 8 & 255, ip & 255);
    end_when_unheard(fd);
    *client = {};
    // The id is the index of the place, so a later client can get the same one.
    client->link.id = int(client - msex_clients.begin());
    client->link.socket = fd;
}

void msex_close_client(MsexClient *client)
{
    msex_close(&client->link);
    // Without this, hasThumbnails() would stay true for a client that has gone.
    client->thumbnails.elements.clear();
}

void msex_send_to(MsexClient *client, MsexPacket *packet)
{
    if (client->link.socket && !msex_send(&client->link, packet))
        msex_close_client(client);
}

void msex_send_waiting(MsexClient *client)
{
    if (client->link.socket && !msex_send_rest(&client->link))
        msex_close_client(client);
}
