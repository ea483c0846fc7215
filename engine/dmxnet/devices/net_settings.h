#pragma once
// Checks and repairs the settings of the console's three networks: lighting, control and wireless. Addresses
// are in network byte order.

#include <cstdint>

class QByteArray;

// What a console has built in. A PC has none of it.
struct NetHardware {
    bool wireless;
    bool wireless_5ghz;
    bool control_net;
};
NetHardware net_hardware();

// A network that can't stay as it is set is switched off, and net_status_text says why.
void checkNetworkSettings(const NetHardware &hardware);
void net_settings_changed(); // after a change of the set-up, and after a show is loaded
int net_check_settings_ok();
void net_settings_apply_os(); // does nothing: neither program changes the operating system's settings

// Checks the settings, then opens the network services anew.
void net_apply_settings(bool restart_comms);

void net_fix_mask(uint32_t address, uint32_t *mask, uint32_t last_address);
void net_control_route_update(const NetHardware &hardware);

// The addresses that the access point hands out: as "first,last", or as settings of its DHCP server.
QByteArray net_dhcp_pool_text(uint32_t address, uint32_t mask, bool as_settings);
