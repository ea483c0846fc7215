#pragma once
// One UDP port, read through as many sockets as its traffic needs.
//
// The engine empties its sockets once a pass, every 40 ms. 400 universes send some 800 packets in that time,
// but Linux buffers only about 200 kB a socket, which is as few as 100 packets, and lets a socket join 20
// multicast groups. So a port has a socket for every 40 universes or every 20 groups, and the kernel deals
// the packets out among them by universe.
//
// What is sent to this machine alone reaches one socket of all programs that read the port. They agree on who
// gets which universe (port_programs.h), and who gets a packet that others need hands them a copy. So each
// has all that it would get by broadcast.

#include <cstdint>
#include <vector>

#include "engine/dmxnet/port_programs.h"

constexpr int GROUPS_PER_SOCKET = 20;

struct PortSockets {
    int fds[PORT_SOCKETS_MAX]; // the first one also sends
    int count;                 // 0 = closed
    PortKind kind = {};
    uint32_t ip = 0;                      // the address that the sockets are bound to
    PortProgram own = {};                 // this program, as the others know it
    std::vector<PortProgram> others = {}; // programs that have introduced themselves
    std::vector<uint64_t> nearby = {};    // inodes of all other programs' sockets
    int sharers = 0;                      // sockets, from the first, that share the broadcasts
    int filtered = 0;                     // sockets that have a filter: each costs the kernel time
    bool changed = false;                 // something that the others haven't been told yet
    PortDeal dealt = {};                  // as this program has dealt the packets out last
    // True once this program's own note has come back to it: no stranger has replaced `dealt` since.
    bool still_dealt = false;
    unsigned universe_changes = 0; // universe_index_changes() when `own` was last updated
    uint64_t next_look = 0;        // engine tick
    uint64_t agreed = 0;           // when the others last heard of this program, by port_clock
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

// The number of sockets that this number of universes or groups needs.
int port_sockets_for_universes(int universes);
int port_sockets_for_groups(int groups);

// Opens sockets and binds them to `ip` (network byte order, 0 = any), or to 127.0.0.1 where that fails and
// loopback is allowed.
bool port_sockets_open(PortSockets *set, const PortKind &kind, int count, uint32_t ip);
void port_sockets_add(PortSockets *set, int count); // opens more, up to `count` in all
void port_sockets_close(PortSockets *set);

// Broadcasts come to every socket, and so do groups that all have joined. This leaves each packet to one of
// the first `sharers`. Where every socket has joined groups of its own, those aren't dealt out again.
enum class Groups { common, own };
void port_sockets_share(PortSockets *set, Groups groups = Groups::common, int sharers = PORT_SOCKETS_MAX);

// Keeps groups away that only other programs have joined: Linux would bring them here, too, by whichever
// network port.
void port_sockets_hear_only_joined(const PortSockets &set);

// Joins a group on the interface with address `iface`.
bool port_socket_join(int fd, uint32_t group, uint32_t iface);

// "2.0.0.1", for the log.
const char *port_socket_address(int fd);

// Hands on every datagram that waits, cut at `max_length`, with its sender's address.
using DatagramHandler = void (*)(const uint8_t *packet, int length, uint32_t source, uint8_t *buffer);
constexpr int DATAGRAM_MAX = 5000;
void port_sockets_read(PortSockets *set, int max_length, DatagramHandler handler, uint8_t *buffer);
// The network port, by the system's number, that brought the datagram which a handler has in hand. 0 = none:
// it comes from this machine.
int port_datagram_adapter();
// Reads a socket that belongs to no set.
void port_socket_read(int fd, int max_length, DatagramHandler handler, uint8_t *buffer);
