#pragma once
// One UDP port, read through as many sockets as its traffic needs.
//
// The engine empties its sockets once a pass, every 40 ms. 400 universes send some 800 packets in that time,
// but Linux buffers only about 200 kB a socket, which is as few as 100 packets, and lets a socket join 20
// multicast groups. So a port has a socket for every 40 universes or every 20 groups, and the kernel deals
// the packets out among them by universe.

#include <cstdint>

constexpr int PORT_SOCKETS_MAX = 41;
constexpr int GROUPS_PER_SOCKET = 20;

struct PortSockets {
    int fds[PORT_SOCKETS_MAX]; // the first one also sends
    int count;                 // 0 = closed
    int others = 0;            // of other programs, when these were opened
};

struct PortKind {
    int port;
    bool share_port; // other programs may ask for SO_REUSEPORT
    // Where packets hold their universe. Those without one go to the first socket.
    int mark_offset; // of two bytes that tell a DMX packet,
    uint16_t mark;   // high byte first
    int offset;      // of the two bytes that differ between universes
};

// The settings that a protocol's sockets were opened with. A change means to open them again.
struct NetSettings {
    uint32_t ip;
    uint32_t mask;
    uint16_t host_flags;
    unsigned choice = 0; // of the network by the user
    bool operator==(const NetSettings &) const = default;
};
NetSettings net_settings_in_use();
void net_settings_renew(); // the user chose a network, perhaps the same: everything is opened again

// How many sockets so many universes or groups need.
int port_sockets_for_universes(int universes);
int port_sockets_for_groups(int groups);

// What is sent to this machine alone reaches one program: the last one that has opened the port. One that
// wants no levels leaves those to the others, and takes the rest.
enum class Levels { wanted, unwanted };

// Binds them to `ip` (network byte order, 0 = any), or to 127.0.0.1 where that fails and loopback is allowed.
bool port_sockets_open(PortSockets *set, const PortKind &kind, int count, uint32_t ip,
                       Levels levels = Levels::wanted);
void port_sockets_close(PortSockets *set);

// Broadcasts come to every socket, and so do groups that all have joined. This leaves each packet to one of
// them. Where every socket has joined groups of its own, those aren't dealt out again.
enum class Groups { common, own };
void port_sockets_share(const PortSockets &set, const PortKind &kind, Groups groups = Groups::common);

// Joins on the interface with address `iface`.
bool port_socket_join(int fd, uint32_t group, uint32_t iface);

// "2.0.0.1", for the log.
const char *port_socket_address(int fd);

// Hands on every datagram that waits, cut at `max_length`, with its sender's address.
using DatagramHandler = void (*)(const uint8_t *packet, int length, uint32_t source, uint8_t *buffer);
constexpr int DATAGRAM_MAX = 5000;
void port_sockets_read(const PortSockets &set, int max_length, DatagramHandler handler, uint8_t *buffer);
