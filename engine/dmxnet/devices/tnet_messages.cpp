// The small messages that a console sends to TolvNet devices.
#include <cstring>

#include "engine/dmxnet/devices/tnet.h"
#include "engine/dmxnet/devices/tnet_config.h"
#include "engine/dmxnet/devices/tnet_firmware.h"
#include "engine/dmxnet/devices/tnet_internal.h"
#include "engine/dmxnet/devices/tnet_products.h"
#include "engine/foundation/host/host.h"
#include "engine/show/settings/options.h"

namespace
{

constexpr uint32_t TAKE_ADDRESS = 0x1;
constexpr uint8_t NODE_COMMAND_ALL = 0x8;

// A detection frame ends with a session identifier, its second form with a MAC address.
struct Detection {
    static constexpr int TAIL = 12;
    uint8_t bytes[TAIL + TNET_SESSION_SIZE] = {};

    Detection(uint32_t ip, uint32_t mask, uint32_t flags)
    {
        put_le32(bytes, ip);
        put_le32(bytes + 4, mask);
        put_le32(bytes + 8, flags);
    }
};

void send_list(const TolvNetDevice *device, OPCODE opcode, int first, int count, const void *entry,
               size_t size)
{
    uint8_t list[LIST_ENTRIES + sizeof(TolvNetUserConfig)] = {};
    put_le16(list + LIST_FIRST, first);
    put_le16(list + LIST_COUNT, count);
    if (entry)
        memcpy(list + LIST_ENTRIES, entry, size);
    tnet_send_to(device, opcode, list, LIST_ENTRIES + int(size));
}

} // namespace

int tnet_send_to(const TolvNetDevice *device, int opcode, const void *payload, int length)
{
    return tnet_send(payload, length, OPCODE(opcode), device->id, device->ip);
}

void tnet_announce()
{
    if (tnet_firmware_needs_silence())
        return;
    Detection frame(option_ip, option_subnet_mask, 0);
    memcpy(frame.bytes + frame.TAIL, tnet_session_id, TNET_SESSION_SIZE);
    tnet_send(frame.bytes, sizeof frame.bytes, OPCODE_DEVICE_DETECT, 0, 0);
}

int tnet_poll_device(const TolvNetDevice *device)
{
    if (tnet_firmware_needs_silence())
        return 0;
    const Detection frame(option_ip, option_subnet_mask, 0);
    tnet_send_to(device, OPCODE_DEVICE_DETECT, frame.bytes, sizeof frame.bytes);
    return 1;
}

int tnet_set_device_address(const TolvNetDevice *device, uint32_t old_address)
{
    if (tnet_firmware_busy())
        return 0;
    Detection frame(device->ip, device->mask, TAKE_ADDRESS);
    if (tnet_device_is_store_or_node(device)) {
        memcpy(frame.bytes + frame.TAIL, device->mac, sizeof device->mac);
        tnet_send(frame.bytes, frame.TAIL + sizeof device->mac, OPCODE_DEVICE_DETECT2, device->id, 0);
    } else if (old_address) { // with 0, every device of the group would take the new address
        tnet_send(frame.bytes, sizeof frame.bytes, OPCODE_DEVICE_DETECT, device->id, old_address);
    } else {
        return 0;
    }
    return 1;
}

int tnet_send_sync(int value)
{
    constexpr uint8_t no_value = 1, has_value = 2;
    uint8_t frame[5] = {0, value > 0 ? has_value : no_value};
    put_le16(frame + 3, value > 0 ? value : 0);
    return tnet_send(frame, sizeof frame, OPCODE_SYNC, 0, 0) > 0;
}

int tnet_sync_if_needed(int value)
{
    return tnet_any_mode_state2() && !tnet_firmware_busy() && tnet_send_sync(value);
}

int tnet_set_device_id(uint32_t address, int id)
{
    if (tnet_firmware_busy())
        return 0;
    uint8_t frame[4];
    put_le32(frame, uint32_t(id));
    tnet_send(frame, sizeof frame, OPCODE_SET_DEVICE_ID, id, address);
    host_log_debug("TolvNet Setting ID %i", id);
    return 1;
}

void tnet_send_lorvex_info(const TolvNetDevice *device)
{
    tnet_send_to(device, OPCODE_SET_LORVEX_INFO, device->node_block, TNET_NODE_BLOCK_SIZE);
    host_log_debug("TX Lorvex info");
}

void tnet_send_lorvex_info_all()
{
    for (TolvNetDevice &device : tnet_device_table) {
        if (!tnet_device_is_store_or_node(&device))
            continue;
        device.node_block[NODE_COMMAND] |= NODE_COMMAND_ALL;
        tnet_send_lorvex_info(&device);
        device.node_block[NODE_COMMAND] &= ~NODE_COMMAND_ALL;
    }
}

void tnet_throw_exception(const TolvNetDevice *device, uint32_t value)
{
    uint8_t frame[4];
    put_le32(frame, value);
    tnet_send_to(device, OPCODE_THROW_EXCEPTION, frame, sizeof frame);
}

void tnet_request_snapshots_info(const TolvNetDevice *device)
{
    send_list(device, OPCODE_GET_SNAPSHOTS_INFO, 1, TNET_SNAPSHOTS, nullptr, 0);
}

void tnet_send_snapshots_info(const TolvNetDevice *device, int number, const TolvNetSnapshotInfo &entry)
{
    send_list(device, OPCODE_SNAPSHOTS_INFO, number, 1, &entry, sizeof entry);
}

void tnet_request_user_configs(const TolvNetDevice *device)
{
    send_list(device, OPCODE_USER_CONFIGS, 1, TNET_USER_CONFIGS, nullptr, sizeof(TolvNetUserConfig));
}

void tnet_send_user_config(const TolvNetDevice *device, int number, const TolvNetUserConfig &entry)
{
    send_list(device, OPCODE_USER_CONFIGS, number, 1, &entry, sizeof entry);
}
