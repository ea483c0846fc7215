#pragma once
// Which of this machine's addresses a program uses. All are in network byte order; 0 = none.

#include <QString>
#include <cstdint>
#include <vector>

struct LocalAddress {
    uint32_t ip;
    uint32_t mask;
    QString port;
    bool connected; // the port has a cable, or a wireless network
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
