#pragma once
// Which socket gets a packet that was sent to this machine alone.
//
// Linux hands such a packet to one of all the sockets that are bound alike, whichever program they belong to.
// It keeps them in a row, and a small program that any of them may attach says the place in that row.

#include <cstdint>
#include <vector>

// How a port's packets tell their universe.
struct PortKind {
    int port;
    int mark_offset; // where a DMX packet has its mark of two bytes
    uint16_t mark;   // high byte first
    int offset;      // where the two bytes with the universe are
    bool low_byte_first = false;
    int shift = 0;              // number of lower bits that don't belong to the universe
    int first_universe = 0;     // the number of port address 0
    uint32_t in_flag = 0;       // the flag of universes that listen to the protocol
    bool holds_several = false; // a packet may hold several universes, and names the first
};

int port_packet_universe(const PortKind &kind, const uint8_t *packet, int length); // -1 = holds no levels

// A packet that begins with this mark names its place itself, in the next two bytes.
constexpr uint32_t PORT_PLACE_MARK = 0x546F5072;
constexpr int PORT_PLACE_AT = 4;

struct PortDeal {
    std::vector<std::vector<uint16_t>> readers; // the places of each program's sockets, never none
    struct Run {
        int first; // universe, up to the next run's
        int reader;
        bool operator==(const Run &) const = default;
    };
    std::vector<Run> runs; // the first one begins at 0
    int rest;              // the reader of packets without levels
    bool operator==(const PortDeal &) const = default;
};

// Attaches the deal to a socket. It takes effect for all sockets that are bound like this one.
bool port_deal(int fd, const PortKind &kind, const PortDeal &deal);
