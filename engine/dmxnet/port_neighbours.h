#pragma once
// Sockets that other programs of this user have bound to one port and address. Linux deals packets for this
// machine alone out among all that are bound alike.

#include <cstdint>
#include <span>
#include <vector>

// Their inodes, in order of size. `family` is AF_INET, or AF_INET6 for sockets that take IPv4 too.
std::vector<uint64_t> port_neighbours(int family, uint32_t ip, int port, std::span<const int> own);
