#pragma once
// A TCP or UDP link to any equipment, as the options "Custom TCPIP ..." say. What arrives goes to the host.

int custom_comms_open(); // anew; 1 when it is open or connecting
int custom_comms_poll();
int custom_comms_send(const void *data, int length); // the bytes sent
