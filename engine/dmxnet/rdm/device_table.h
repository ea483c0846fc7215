// The RDM devices that were found, by whichever way they are reached.
//
// A UID holds the maker in bits 32 to 47 and the device below; 0 is none. Places in the table change when it
// is sorted or a device goes: keep UIDs, not indexes or pointers.
#pragma once

#include <cstdint>

constexpr int RDM_INTERFACES = 5;

struct RdmDevice {
    uint64_t uid;
    uint32_t flags;   // bits 0 to 3 the route, RDM_RESPONDING and others
    int interface_id; // of a direct port
    int universe;     // the console's, from 0
    int net_universe; // its address outside
    uint32_t node_ip;
    uint64_t gateway; // of a device behind RDMnet
    uint16_t endpoint;
    uint16_t model_id;
    uint16_t product_category;
    uint32_t software_version;
    uint16_t footprint;
    uint8_t personality; // from 1
    uint8_t personality_count;
    uint16_t start_address; // 0xFFFF = none
    uint16_t order;         // along the cable, 0 = unknown
    uint64_t last_seen;     // engine tick
    uint8_t sensor_count;
    uint8_t curve;
    uint8_t curve_count;
    uint8_t frequency;
    uint8_t frequency_count;
    char manufacturer_label[40];
    char model_description[40];
    char personality_description[40];
    char device_label[33];
    char software_label[33];
    uint8_t node_port;
    uint8_t param_value[20];
    uint8_t param_value_valid;
    uint32_t iface_id[RDM_INTERFACES];
    uint8_t iface_dhcp[RDM_INTERFACES];
    uint8_t iface_netmask[RDM_INTERFACES];
    uint32_t iface_address[RDM_INTERFACES];
    uint32_t transfer_flags;
};

extern RdmDevice *rdm_device_table;
extern int rdm_device_count;

RdmDevice *rdm_find_device(uint64_t uid);
void rdm_clear_table();
void rdm_reset_head_links(); // finds anew which device drives which head

// Requests to a device. With `readdress` the reply patches its head anew.
int rdm_set_personality(RdmDevice *device, int personality, int readdress);
int rdm_set_dmx_address(RdmDevice *device, int address);
