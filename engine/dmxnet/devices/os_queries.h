#pragma once
// What the engine asks of the operating system about interfaces, versions and hardware.

#include <cstdint>

// Names an interface of net_iface_table as a pattern for firewall rules. The text is valid until the thread's
// next call.
const char *net_iface_os_pattern(int index);
// 0 the lighting network, 1 the control net, 2 the wireless interface.
const char *net_os_iface_name(int which);

bool readMacAddress(char (&text)[33]); // address of the lighting network's interface
void net_sync_primary_mask();          // takes the mask that the system has for the primary address
int net_port_link_text(char *buffer);  // at least 5 characters

const char *sys_os_version_text(bool long_form);
uint32_t sys_os_version(); // a byte for each number of the kernel's release

constexpr int SYS_NO_READING = -1000;
struct SysReadings {
    int values[5];
};
const SysReadings &sys_hw_readings(); // a PC has none

// False when the disk space can't be measured.
bool sys_disk_space(uint64_t *free, uint64_t *total);
