#pragma once
// Which of this machine's addresses a program uses, and by which ports it hears levels. Addresses are in
// network byte order; 0 = none.

#include <QString>
#include <cstdint>
#include <vector>

struct LocalAddress {
    uint32_t ip;
    uint32_t mask;
    QString port;
    bool connected;  // the port has a cable, or a wireless network
    int adapter = 0; // the port's number in the system
};

struct PortWishes {
    QString chosen; // the port of the user's choice; empty = none
    uint32_t chosen_ip;
    uint32_t to_console; // this machine's address on the way to the followed console
    QString usual;       // the port by which levels or the console came last
    uint32_t now;
    bool now_may_return; // `now` has gone, but was there a moment ago
};

// The address to use from now on, or null when the one in use stays.
const LocalAddress *choose_address(const std::vector<LocalAddress> &there, const PortWishes &wishes);

struct LevelsHeard {
    bool port_chosen;    // the user has chosen the port in use
    bool by_port_in_use; // levels of any universe come by it
    int64_t silence;     // ticks since levels of this universe came by any port
    bool everywhere;     // until now the universe is heard by every port
};

// Whether a universe is heard by every port from now on, not only by the one in use.
bool listens_everywhere(const LevelsHeard &levels);
