// Stores, clears and plays the snapshots in a device.
#include "engine/dmxnet/devices/tnet_snapshots.h"

#include <algorithm>

#include "engine/dmxnet/devices/status_text.h"
#include "engine/dmxnet/devices/tnet.h"
#include "engine/dmxnet/devices/tnet_config.h"

namespace
{

enum StoreField {
    STORE_NUMBER = 2,
    STORE_VALUE = 4,
    STORE_PORT_COUNT = 8,
    STORE_PORTS = 10,
    STORE_NAME = 26,
    STORE_SIZE = 42
};
constexpr uint8_t STORE_THIS_PORT = 0x1;

bool has_snapshot(const TolvNetDevice *device, int number, int lowest)
{
    if (!device || !device->port_count)
        net_set_status("Device has no ports");
    else if (number < lowest || number > tnet_snapshot_count(device))
        net_set_status("Invalid Scene ID");
    else
        return true;
    return false;
}

int send_store(const TolvNetDevice *device, int number, uint8_t (&frame)[STORE_SIZE])
{
    put_le16(frame + STORE_NUMBER, number);
    put_le16(frame + STORE_PORT_COUNT, device->port_count);
    tnet_send_to(device, OPCODE_STORE_SNAPSHOT, frame, STORE_SIZE);
    tnet_request_snapshots_info(device);
    return 1;
}

} // namespace

int tnet_store_snapshot(const TolvNetDevice *device, int number, const char *name, uint32_t value)
{
    if (!has_snapshot(device, number, 1))
        return 0;
    uint8_t frame[STORE_SIZE] = {};
    put_le32(frame + STORE_VALUE, value);
    for (int k = 0; k < std::min<int>(device->port_count, STORE_NAME - STORE_PORTS); ++k)
        if (tnet_port_is_output(device->ports[k]))
            frame[STORE_PORTS + k] = STORE_THIS_PORT;
    tnet_write_text(frame + STORE_NAME, STORE_SIZE - STORE_NAME, name ? name : "");
    return send_store(device, number, frame);
}

int tnet_clear_snapshot(const TolvNetDevice *device, int number)
{
    uint8_t frame[STORE_SIZE] = {};
    return has_snapshot(device, number, 1) && send_store(device, number, frame);
}

int tnet_activate_snapshot(const TolvNetDevice *device, int number)
{
    if (!has_snapshot(device, number, 0))
        return 0;
    uint8_t frame[4] = {};
    put_le16(frame + 2, number);
    tnet_send_to(device, OPCODE_ACTIVATE_SNAPSHOT, frame, sizeof frame);
    return 1;
}
