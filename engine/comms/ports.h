#pragma once
// The sockets of the links and of the file transfer. No function here blocks; a descriptor of 0 means that
// there is none.

#include <cstdint>

int comms_open_port(int type, int port); // on every address; a SOCK_STREAM listens
int comms_accept(int listener, uint32_t *caller_ip);
int comms_start_call(int fd, uint32_t ip, int port); // 0 connected, 1 still connecting, -1 failed
