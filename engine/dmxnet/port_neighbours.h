#pragma once
// Sockets that other programs of this user have bound to one port and address. Linux deals packets for this
// machine alone out among all that are bound alike.

#include <cstdint>
#include <span>
#include <vector>

// The inodes of these sockets, in ascending order.
std::vector<uint64_t> port_neighbours(uint32_t ip, int port, std::span<const int> own);
uint64_t port_inode(int fd);
