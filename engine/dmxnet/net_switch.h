#pragma once
// The console's built-in network switch, and the state of its ports as the user reads it.

void net_switch_detect();

// `buffer` holds at least 32 characters.
void net_port_name(char *buffer, int port);
bool net_port_status_text(char *buffer, int port); // whether the link is up
