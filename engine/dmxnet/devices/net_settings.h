#pragma once
// What follows a change of the network settings, and what the operating system calls the interfaces.

#include <cstdint>

void net_settings_changed();
void net_settings_apply_os();

// 0 the lighting network, 1 the control net, 2 the wireless interface.
const char *net_os_iface_name(int which);

// False when it can't be measured.
bool sys_disk_space(uint64_t *free, uint64_t *total);
