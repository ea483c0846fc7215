#pragma once
// What the engine asks of the operating system about interfaces, versions and hardware.

#include <cstdint>

// For firewall rules, by the place in net_iface_table. Valid until the thread's next call.
const char *net_iface_os_pattern(int index);
// 0 the lighting network, 1 the control net, 2 the wireless interface.
const char *net_os_iface_name(int which);

bool readMacAddress(char (&text)[33]); // of the lighting network's interface
void net_sync_primary_mask();          // takes the mask that the system has for the primary address
int net_port_link_text(char *buffer);  // at least 5 characters

const char *sys_os_version_text(bool long_form);
uint32_t sys_os_version(); // a byte for each number of the kernel's release

constexpr int SYS_NO_READING = -1000;
struct SysReadings {
    int values[5];
};
const SysReadings &sys_hw_readings(); // a PC has none

// False when it can't be measured.
bool sys_disk_space(uint64_t *free, uint64_t *total);
