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
    uint32_t to_console; // by which the console is reached that is followed
    QString usual;       // the port by which levels or the console came last
    uint32_t now;
    bool now_may_return; // it was there a moment ago
};

// Null when the one in use stays.
const LocalAddress *choose_address(const std::vector<LocalAddress> &there, const PortWishes &wishes);

struct LevelsHeard {
    bool port_chosen;    // by the user
    bool by_port_in_use; // levels of any universe come by it, from its own network
    int64_t silence;     // of this universe, whatever the port; engine ticks
    bool everywhere;     // this universe is heard by every port until now
};

// Whether a universe is heard by every port from now on, not only by the one in use.
bool listens_everywhere(const LevelsHeard &levels);
