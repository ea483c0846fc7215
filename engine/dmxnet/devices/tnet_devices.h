// The TolvNet devices that the console knows: heard on the network, or set up before they were there.
#pragma once

#include <cstdint>

#include "engine/dmxnet/devices/net_port.h"

constexpr int TNET_DEVICES = 128;
constexpr int TNET_MOST_PORTS = 10;
constexpr int TNET_SNAPSHOTS = 10;
constexpr int TNET_USER_CONFIGS = 10;
constexpr int TNET_NODE_BLOCK_SIZE = 94;
constexpr int TNET_NO_UNIVERSE = 0xFFFF;

enum TolvNetDeviceFlag : uint32_t {
    TD_USED = 0x1,
    TD_TOLVNET_MODE = 0x2,
    TD_PENDING = 0x4, // set up at the console
    TD_ONLINE = 0x8,
    TD_DEVICE_OWNED = 0x10, // the device keeps its own set-up
};

enum TolvNetModeWord : uint32_t {
    TM_CONSOLE_BITS = 0x3, // set by the console
    TM_CONSOLE_ON = 0x2,
    TM_STATE = 0xC, // reported by the device
    TM_STATE_WANTS_SYNC = 0x8,
    TM_DEVICE_OWNED = 1 << 17,
    TM_NO_ECHO_CHECK = 1 << 24,
};

struct TolvNetDevice {
    uint16_t id; // also the last octet of its multicast group
    uint16_t port_count;
    NetPort *ports; // null or TNET_MOST_PORTS, since a boot loader reports none for a while
    uint32_t flags; // TolvNetDeviceFlag
    uint16_t port_mode;
    uint16_t status_word;
    uint32_t firmware_state;
    uint32_t ip;
    uint32_t mask;
    uint8_t mac[6];
    uint8_t other_mode; // not 0: the device reports that it isn't in TolvNet mode
    uint8_t reported_id;
    uint32_t counter;
    uint32_t mode_word; // TolvNetModeWord
    uint16_t product;
    uint64_t last_seen;
    uint16_t snapshot_cues[TNET_SNAPSHOTS]; // while its snapshots are retrieved
    char name[50];
    uint8_t node_block[TNET_NODE_BLOCK_SIZE];
    char snapshot_names[TNET_SNAPSHOTS][16];
    uint8_t snapshot_present[TNET_SNAPSHOTS];
    uint64_t acknowledged; // the tick when the device last proved that it hears this console
    uint64_t flag_seen;
    uint64_t first_seen;
    uint32_t repeat_count; // status frames in a row with the same counter
    uint8_t user_configs[TNET_USER_CONFIGS][16];
    // Set when the device was just sent its set-up: its next status frame is compared with the record instead
    // of being taken over.
    bool echo_awaited;
    uint8_t echo_retries;
};

// Sorting moves the records, so no pointer into the table outlives a poll.
extern TolvNetDevice tnet_device_table[TNET_DEVICES];

// Two signs of something wrong on the network. Once set, each stays set until the program ends.
extern bool tnet_address_anomaly;   // a device gave a false address, or its counter stood still
extern bool tnet_running_flag_lost; // an output node hasn't reported its running flag for five minutes

extern uint64_t tnet_ageing_tick; // tick of the last ageing pass

void tnet_port_defaults(TolvNetDevice *device); // the class of each port, by the product

// ---- Changes of the table ----

TolvNetDevice *tnet_take_free_record();      // cleared; null when the table is full
bool tnet_make_ports(TolvNetDevice *device); // as many as the product has; known ports keep their settings
void tnet_age_devices();
void tnet_restart_ages(); // no device ages out while it is being set up
void tnet_sort_devices();
int tnet_remove_device(TolvNetDevice *device);

// ---- Queries ----

TolvNetDevice *tnet_device_at_address(uint32_t ip);
TolvNetDevice *tnet_device_with_mac(const uint8_t *mac);
int tnet_snapshot_count(const TolvNetDevice *device);

NetPort *tnet_port_at(int device, int port);
bool tnet_port_is_output(const NetPort &port);
bool tnet_port_is_set_up(const NetPort &port);       // at the console, or as its device reported
int tnet_port_universe(const NetPort *port);         // the console's universe, from 0, or TNET_NO_UNIVERSE
int tnet_port_console_universe(const NetPort *port); // the same, but the port may be null

TolvNetDevice *tnet_first_online();
TolvNetDevice *tnet_find_online_product(int code);
int tnet_first_online_product();
int tnet_online_count();
bool tnet_any_pending();
bool tnet_any_mode_state2();
bool tnet_duplicate_id(const TolvNetDevice *device);
int tnet_next_free_id();

bool tnet_node_acknowledged();
bool tnet_node_present();
bool tnet_output_node_online();
