#pragma once
// What the programs of this machine that read one port tell one another: which universes each listens to.
// From that, every one of them works out the same deal of the packets that are sent to this machine alone.
//
// They send it through the port itself, from each program to every socket. So it reaches just those that
// share the packets, and a socket learns its place in the kernel's row.

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "engine/dmxnet/port_dealing.h"

constexpr int PORT_SOCKETS_MAX = 81; // of a program: the groups of 400 universes on four network ports

struct UniverseRun {
    uint16_t first, last;
    bool operator==(const UniverseRun &) const = default;
};

struct PortProgram {
    uint64_t inode = 0;                // inode of the program's first socket
    uint64_t opened = 0;               // when that socket was opened, by port_clock
    bool watches = false;              // leaves the levels to programs that need them
    std::vector<uint16_t> places = {}; // places of its sockets in the kernel's row
    std::vector<UniverseRun> universes = {};
    uint64_t heard = 0; // engine tick

    bool listens_to(int universe) const;
    bool answers() const; // false while the program is stopped
};

uint64_t port_clock(); // nanoseconds since the machine started, which goes on while a program is stopped

// The universes of this program that listen to a protocol.
std::vector<UniverseRun> port_universes(const PortKind &kind);

// `strangers` are the places of programs that tell nothing. They get what nobody else here listens to.
PortDeal port_share_out(std::span<const PortProgram *const> programs, const std::vector<uint16_t> &strangers);

// The programs send one another notes: introductions, and copies of packets. A note begins with a header,
// which names the place of the socket that is to get the note.
enum class PortNote : uint8_t { here, leaving, copy };
constexpr int PORT_NOTE_KIND_AT = 6;
constexpr int PORT_NOTE_HEADER = 8;
std::vector<uint8_t> port_introduce(const PortProgram &program, PortNote kind);
std::optional<PortProgram> port_read_introduction(std::span<const uint8_t> note);
