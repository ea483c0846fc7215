#pragma once
// One UDP port, read through as many sockets as its traffic needs.
//
// The engine empties its sockets once a pass, every 40 ms. 400 universes send some 800 packets in that time,
// but Linux buffers only about 200 kB a socket, which is as few as 100 packets, and lets a socket join 20
// multicast groups. So a port has a socket for every 40 universes or every 20 groups, and the kernel deals
// the packets out among them by universe.

#include <cstdint>
#include <vector>

constexpr int PORT_SOCKETS_MAX = 41;
constexpr int GROUPS_PER_SOCKET = 20;

struct PortKind {
    int port;
    bool share_port; // other programs may ask for SO_REUSEPORT
    // Where packets hold their universe. Those without one go to the first socket.
    int mark_offset; // of two bytes that tell a DMX packet,
    uint16_t mark;   // high byte first
    int offset;      // of the two bytes that differ between universes
};

// What is sent to this machine alone reaches one program: the last one that has opened the port.
enum class Levels {
    wanted,
    unwanted, // are left to the others, but for them the rest is taken
    watched,  // are left to the others with all the rest, and taken while there is none
};

struct PortSockets {
    int fds[PORT_SOCKETS_MAX]; // the first one also sends
    int count;                 // 0 = closed
    PortKind kind = {};
    Levels levels = Levels::wanted;
    uint32_t ip = 0;                   // that they are bound to
    std::vector<uint64_t> before = {}; // sockets of other programs (inodes) that were there first
    std::vector<uint64_t> nearby = {}; // those that are there now
    uint64_t next_look = 0;            // engine tick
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

// Binds them to `ip` (network byte order, 0 = any), or to 127.0.0.1 where that fails and loopback is allowed.
bool port_sockets_open(PortSockets *set, const PortKind &kind, int count, uint32_t ip,
                       Levels levels = Levels::wanted);
void port_sockets_close(PortSockets *set);

// Looks once a second whether other programs have left the port, and takes over what they got. True when the
// sockets must be opened again for that.
bool port_sockets_displaced(PortSockets *set);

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
