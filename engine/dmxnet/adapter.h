#pragma once
// The network adapter with the console's address. Protocols join their multicast groups on it.

#include <string>

// The system's number for the adapter; 0 = no adapter has the console's address. An adapter that was
// unplugged comes back with another number, and has joined nothing. An adapter that only got another address
// keeps its number.
int net_adapter_find();
// The adapter's number as it was within the last second: cheap enough for every pass.
int net_adapter();

// Why levels can't arrive, for the user. Empty while there is an adapter. Any thread may ask.
std::string net_adapter_trouble();
// Empties net_adapter_trouble while no levels are wanted. The next net_adapter_find notes trouble again.
void net_adapter_forget_trouble();

// False when the system refuses. Groups are in network byte order.
bool net_adapter_join(int fd, unsigned group, int adapter);
void net_adapter_leave(int fd, unsigned group, int adapter);
bool net_adapter_send_by(int fd, int adapter); // for packets to groups
