#pragma once
// Plain sockets, polled from the engine's pass. A descriptor of 0 means "not open".

#include <cstdint>

#include <netinet/in.h>
#include <sys/socket.h>

int sock_open(int family, int type, int protocol);
void sock_close(int *fd); // sets `*fd` to 0
void sock_set_nonblocking(int fd);
void sock_set_blocking(int fd);
void sock_set_broadcast(int fd);
void sock_set_reuseaddr(int fd);
void sock_set_reuse(int fd); // address and port
void sock_set_multicast_ttl(int fd, int ttl);
void sock_set_buffers(int fd);
void sock_log_error(const char *text);

// Addresses are in network byte order, ports are plain numbers.
sockaddr_in sock_address(uint32_t ip, int port);
bool sock_bind(int fd, uint32_t ip, int port);

enum class SockSharing { ADDRESS, ADDRESS_AND_PORT };
// Makes a socket of `type` (SOCK_DGRAM or SOCK_STREAM) that never blocks, and binds it. 0 when that fails.
int sock_open_bound(int type, uint32_t ip, int port, SockSharing sharing = SockSharing::ADDRESS);
int sock_open_broadcasting(uint32_t ip, int port); // for datagrams, with the right to broadcast

// The length of the next datagram, cut to `size`. -1 when none waits, or the socket isn't open.
int sock_recvfrom(int fd, void *data, int size, uint32_t *source);

// Sends a datagram to an address in network byte order. Gives what sendto gives.
int sock_sendto(int fd, uint32_t ip, int port, const void *data, int length, int flags = 0);

// 0 connected, 1 still connecting, -1 failed.
int sock_connect_timeout(int fd, const sockaddr *address, socklen_t length, int milliseconds);
int sock_connect_wait(int fd, int seconds);

// A host name or dotted text as an IPv4 address in network byte order, 0 on failure.
uint32_t net_resolve(const char *host);
