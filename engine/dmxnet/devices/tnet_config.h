#pragma once
// Setting TolvNet devices up. Most of it sends nothing while a firmware upgrade runs.

#include "engine/dmxnet/devices/tnet_devices.h"

enum TolvNetPortMode {
    TNET_KEEP_PROTOCOLS = 0,
    TNET_SACN_OUT = 1,
    TNET_ARTNET_OUT = 2,
    TNET_SACN_IN = 3,
    TNET_ARTNET_IN = 4,
    TNET_ARTNET_SPLIT = 5, // all outputs on one universe
    TNET_SACN_SPLIT = 6,
    TNET_MATCH_CONSOLE = 7, // outputs of the console's universes
};
// A bit of `start`: the other bits are the first universe. Without this bit, `start` is the number of devices
// of the same size whose universes come before.
constexpr int TNET_START_ABSOLUTE = 0x8000;

// TNET_MATCH_CONSOLE puts out `ports_per_block` universes again and again; 0 = each port gets its own.
int tnet_configure_ports(TolvNetDevice *device, int start, int mode, int ports_per_block);
// Makes the record of a device that isn't on the network yet.
int tnet_add_device(int id, int mode, int product);

int tnet_send_device_config(TolvNetDevice *device);
int tnet_send_port_config(TolvNetDevice *device, int port);
int tnet_resend_config(TolvNetDevice *device); // only in TolvNet mode, and while no upgrade runs
bool tnet_set_mode_bits(
    bool on); // sets or clears TM_CONSOLE_ON in all online devices; false = none is online

// Change tnet_edit_copy between tnet_begin_edit and tnet_apply_edit. Its ip is 0 while no edit is open.
extern TolvNetDevice tnet_edit_copy;
int tnet_begin_edit(const TolvNetDevice *device);
int tnet_apply_edit(TolvNetDevice *device);

// ---- Small messages ----

void tnet_announce();
int tnet_poll_device(const TolvNetDevice *device);
int tnet_send_sync(int value);
int tnet_sync_if_needed(int value);
int tnet_set_device_id(uint32_t address, int id);
int tnet_set_device_address(const TolvNetDevice *device, uint32_t old_address);
void tnet_send_lorvex_info(const TolvNetDevice *device); // sends the device's node block
void tnet_send_lorvex_info_all();
void tnet_throw_exception(const TolvNetDevice *device, uint32_t value);

// Entries of lists, as they are sent. Their numbers count from 1.
constexpr uint8_t TNET_SNAPSHOT_PRESENT = 0x1;
struct TolvNetSnapshotInfo {
    uint8_t flags;
    char name[16];
};
struct TolvNetUserConfig {
    uint8_t header[4];
    uint8_t data[16];
};
void tnet_request_snapshots_info(const TolvNetDevice *device);
void tnet_send_snapshots_info(const TolvNetDevice *device, int number, const TolvNetSnapshotInfo &entry);
void tnet_request_user_configs(const TolvNetDevice *device);
void tnet_send_user_config(const TolvNetDevice *device, int number, const TolvNetUserConfig &entry);

// Sends a frame to the device's own address.
int tnet_send_to(const TolvNetDevice *device, int opcode, const void *payload, int length);
