#pragma once
// The network adapter with the console's address. Protocols join their multicast groups on it.

#include <string>

// The system's number for it, 0 = there is none. An adapter that was out comes back with another number, and
// has joined nothing. One that only got another address is still the same.
int net_adapter_find();
// The same, as it was within the last second: cheap enough for every pass.
int net_adapter();

// Why levels can't arrive, for the user. Empty while there is an adapter. Any thread may ask.
std::string net_adapter_trouble();
void net_adapter_forget_trouble(); // no groups are wanted; who still wants some finds it again

// False when the system refuses. Groups are in network byte order.
bool net_adapter_join(int fd, unsigned group, int adapter);
void net_adapter_leave(int fd, unsigned group, int adapter);
bool net_adapter_send_by(int fd, int adapter); // what goes to groups
