#pragma once
// What follows a change of the network settings, and what the operating system calls the interfaces.

void net_settings_changed();
void net_settings_apply_os();

// 0 the lighting network, 1 the control net, 2 the wireless interface.
const char *net_os_iface_name(int which);
