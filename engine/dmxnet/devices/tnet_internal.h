#pragma once
// What the sources of TolvNet ask of one another.

#include "engine/dmxnet/devices/tnet_wire.h"
#include "engine/show/settings/interfaces.h"

extern int tnet_sockets[NET_IFACE_COUNT];
extern int tnet_group_socket;

// Sends a device its settings again, after it has reported other ones from `address`, which may be an address
// that it should have left. Unlike tnet_send_device_config, this doesn't keep devices from ageing, since a
// device may report other settings for ever.
void tnet_repeat_config(const TolvNetDevice *device, uint32_t address);

void tnet_on_device_info(const TolvNetFrame &frame);
void tnet_on_user_configs(const TolvNetFrame &frame);
void tnet_on_snapshots_info(const TolvNetFrame &frame);
void tnet_on_snapshot_ack(const TolvNetFrame &frame);
void tnet_on_snapshot_retrieved(const TolvNetFrame &frame);
void tnet_on_firmware_info(const TolvNetFrame &frame);
void tnet_on_firmware_read_back(const TolvNetFrame &frame);

void tnet_check_snapshot_timeouts();

// Lists of snapshot names and user configs: the first entry's number, from 1, the count, then the entries.
enum TolvNetListField { LIST_FIRST = 2, LIST_COUNT = 4, LIST_ENTRIES = 6 };

constexpr int TNET_FLASH_SIZE = 58 * 4096; // flash of the paged products; a longer image can't be sent
// True while a product is upgraded that can't take a detection frame meanwhile.
bool tnet_firmware_needs_silence();
