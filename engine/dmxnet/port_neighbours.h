#pragma once
// Sockets that other programs of this user have bound to one port and address. Linux deals packets for this
// machine alone out among all that are bound alike.

#include <cstdint>
#include <span>
#include <vector>

// The inodes of the sockets that other programs of this user have bound to `ip` and `port`, in ascending
// order. `own` are this program's sockets, which are left out.
std::vector<uint64_t> port_neighbours(uint32_t ip, int port, std::span<const int> own);
uint64_t port_inode(int fd);
