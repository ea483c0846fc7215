// Takes what a TolvNet device reports about itself into its record.
#include <algorithm>
#include <cstring>
#include <tuple>

#include "engine/dmxnet/devices/tnet.h"
#include "engine/dmxnet/devices/tnet_config.h"
#include "engine/dmxnet/devices/tnet_internal.h"
#include "engine/dmxnet/devices/tnet_products.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/foundation/vocabulary/windows.h"
#include "engine/show/settings/options.h"

namespace
{

enum InfoField {
    INFO_ADDRESS = 0,
    INFO_MASK = 4,
    INFO_MAC = 8,
    INFO_STATUS = 14,
    INFO_FIRMWARE = 16,
    INFO_COUNTER = 20,
    INFO_PRODUCT = 24,
    INFO_OTHER_MODE = 26,
    INFO_ID = 27,
    INFO_NAME = 28,
    INFO_MODE_WORD = 68,
    INFO_PORTS = 72,
};

constexpr uint32_t MOST_REPEATS = 20;
constexpr double RUNNING_FLAG_TICKS = 9999.99;
constexpr uint8_t NODE_RUNNING = 0x80;
constexpr uint8_t OWNED_BY_A_CONSOLE = 2;
constexpr int ECHO_RETRIES = 3;

// How a status frame differs from the record.
struct Differences {
    bool from_pending = false; // the device differs from what was set at the console
    bool echo = false;         // the device differs from what it was just sent
};

// True for a record that was made for this id, and whose device isn't there.
bool awaits_device(const TolvNetDevice &device, int id)
{
    constexpr uint32_t flags = TD_USED | TD_TOLVNET_MODE | TD_DEVICE_OWNED | TD_ONLINE;
    return device.id == id && (device.flags & flags) == (TD_USED | TD_TOLVNET_MODE);
}

TolvNetDevice *record_for(const uint8_t *info)
{
    const bool other_mode = info[INFO_OTHER_MODE];
    for (TolvNetDevice &device : tnet_device_table)
        if (device.flags & TD_USED && !memcmp(device.mac, info + INFO_MAC, sizeof device.mac) &&
            !(device.flags & TD_PENDING && other_mode))
            return &device;
    for (TolvNetDevice &device : tnet_device_table)
        if (!other_mode && awaits_device(device, info[INFO_ID]))
            return &device;

    TolvNetDevice *device = tnet_take_free_record();
    if (device)
        device->first_seen = engine_tick;
    return device;
}

void watch_counter(TolvNetDevice &device, uint32_t counter)
{
    device.repeat_count = counter == device.counter ? device.repeat_count + 1 : 0;
    if (device.repeat_count > MOST_REPEATS)
        tnet_address_anomaly = true;
}

void watch_running_flag(TolvNetDevice &device)
{
    if (!(tnet_product(device.product).traits & TP_OUTPUT_NODE))
        return;
    if (device.node_block[NODE_STATE] & NODE_RUNNING)
        device.flag_seen = engine_tick;
    if (double(engine_tick - std::max(device.first_seen, device.flag_seen)) > RUNNING_FLAG_TICKS)
        tnet_running_flag_lost = true;
}

void set_device_flag(TolvNetDevice &device, uint32_t flag, bool on)
{
    device.flags = on ? device.flags | flag : device.flags & ~flag;
}

void take_identity(TolvNetDevice &device, const uint8_t *info)
{
    memcpy(device.mac, info + INFO_MAC, sizeof device.mac);
    device.status_word = get_le16(info + INFO_STATUS);
    device.firmware_state = get_le32(info + INFO_FIRMWARE);
    device.counter = get_le32(info + INFO_COUNTER);
    device.other_mode = info[INFO_OTHER_MODE];
    device.reported_id = info[INFO_ID];
    device.product = get_le16(info + INFO_PRODUCT);
    set_device_flag(device, TD_DEVICE_OWNED, get_le32(info + INFO_MODE_WORD) & TM_DEVICE_OWNED);
}

void take_settings(TolvNetDevice &device, const uint8_t *info, Differences &differences)
{
    const uint32_t ip = get_le32(info + INFO_ADDRESS), mask = get_le32(info + INFO_MASK);
    const uint32_t mode_word = get_le32(info + INFO_MODE_WORD);
    char name[TNET_NAME_FIELD];
    tnet_read_text(name, sizeof name, info + INFO_NAME);
    // TNET_NODE_4_1 is the only product that is told its address again. A device that was set up before it
    // came has no address yet, and takes its own.
    if (device.flags & TD_PENDING && device.product == TNET_NODE_4_1 && device.ip) {
        differences.from_pending = ip != device.ip || mask != device.mask ||
                                   (mode_word ^ device.mode_word) & (TM_CONSOLE_BITS | TM_STATE) ||
                                   strncmp(name, device.name, sizeof name - 1);
        return;
    }
    device.ip = ip;
    device.mask = mask;
    device.mode_word = mode_word;
    strcpy(device.name, name);
}

bool same_routing(const NetPort &a, const NetPort &b)
{
    return a.direction == b.direction && a.protocol == b.protocol && a.universe == b.universe &&
           !strcmp(a.name, b.name);
}

bool same_timing(const NetPort &a, const NetPort &b)
{
    return std::tie(a.param_a, a.param_b, a.param_c, a.param_e) ==
           std::tie(b.param_a, b.param_b, b.param_c, b.param_e);
}

// Only the first port's timing counts.
bool is_as_pending(const NetPort &port, const NetPort &reported, bool is_first)
{
    return same_routing(port, reported) &&
           (port.direction != NET_PORT_OUTPUT ||
            (port.number == reported.number && port.param_d == reported.param_d &&
             (!is_first || same_timing(port, reported))));
}

bool is_echo(const NetPort &port, const NetPort &reported)
{
    return same_routing(port, reported) && same_timing(port, reported) && port.param_d == reported.param_d &&
           port.device_byte == reported.device_byte;
}

void take_ports(TolvNetDevice &device, const TolvNetFrame &frame, Differences &differences)
{
    const bool had_ports = device.ports;
    tnet_make_ports(&device);
    if (!had_ports)
        device.echo_awaited = false;

    const int arrived = (frame.length - INFO_PORTS) / TNET_PORT_RECORD_SIZE;
    for (int k = 0; k < std::min<int>(device.port_count, arrived); ++k) {
        NetPort &port = device.ports[k];
        NetPort reported = tnet_read_port(frame.payload + INFO_PORTS + k * TNET_PORT_RECORD_SIZE);
        port.live1 = reported.live1;
        port.live2 = reported.live2;
        if (device.flags & TD_PENDING && tnet_port_is_set_up(port)) {
            differences.from_pending |= !is_as_pending(port, reported, k == 0);
            if (port.direction == NET_PORT_INPUT)
                port.param_d = reported.param_d;
        } else if (device.echo_awaited && !(device.flags & TD_PENDING)) {
            differences.echo |= !is_echo(port, reported);
        } else {
            reported.port_class = port.port_class;
            port = reported;
        }
    }
}

void take_check_value(TolvNetDevice &device, const uint8_t *value)
{
    if (get_le16(value) == tnet_check_value(tnet_session_id))
        device.acknowledged = engine_tick;
}

bool same_node_settings(const uint8_t *a, const uint8_t *b)
{
    constexpr struct {
        int from, size;
    } settings[] = {{4, 2}, {10, 24}, {38, 4}};
    return std::ranges::all_of(
        settings, [=](auto run) { return !memcmp(a + run.from, b + run.from, size_t(run.size)); });
}

void take_node_block(TolvNetDevice &device, const TolvNetFrame &frame, Differences &differences)
{
    const int at = INFO_PORTS + tnet_port_count(device.product) * TNET_PORT_RECORD_SIZE;
    if (frame.length < at + TNET_NODE_BLOCK_SIZE)
        return put_le16(device.node_block + NODE_SNAPSHOT_COUNT, TNET_SNAPSHOTS);
    const uint8_t *block = frame.payload + at;
    if (device.echo_awaited) {
        differences.echo |= !same_node_settings(block, device.node_block);
    } else {
        const uint32_t owner = get_le32(block + NODE_OWNER_ADDRESS);
        if (block[NODE_OWNER_KIND] != OWNED_BY_A_CONSOLE || owner == option_ip)
            memcpy(device.node_block, block, TNET_NODE_BLOCK_SIZE);
        tnet_request_snapshots_info(&device);
        tnet_request_user_configs(&device);
    }
    take_check_value(device, block + NODE_CHECK_VALUE);
}

// Older products say in their mode word how many records of each size stand before the check value.
void take_trailer(TolvNetDevice &device, const TolvNetFrame &frame)
{
    constexpr int large_block = 32, small_block = 4, gap = 23;
    const auto count = [word = get_le32(frame.payload + INFO_MODE_WORD)](int bit) {
        return int((word >> bit) % 16);
    };
    const int at = INFO_PORTS + count(4) * TNET_PORT_RECORD_SIZE + count(8) * large_block +
                   count(12) * small_block + gap;
    if (frame.length >= at + 2)
        take_check_value(device, frame.payload + at);
}

void mark_heard(TolvNetDevice &device)
{
    device.flags |= TD_USED | TD_ONLINE;
    device.last_seen = engine_tick;
    if (device.product != TNET_NODE_4_1 || device.mode_word & TM_DEVICE_OWNED)
        device.flags |= TD_DEVICE_OWNED;
    set_device_flag(device, TD_TOLVNET_MODE, !device.other_mode || tnet_device_is_store_or_node(&device));
    if (device.flags & TD_TOLVNET_MODE)
        device.id = device.reported_id;
}

void answer_differences(TolvNetDevice &device, uint32_t address, const Differences &differences)
{
    if (device.product == TNET_NODE_4_1 && differences.from_pending)
        tnet_repeat_config(&device, address);
    if (differences.echo && device.echo_retries < ECHO_RETRIES) {
        ++device.echo_retries;
        tnet_restart_ages();
        tnet_resend_config(&device);
    } else {
        device.echo_awaited = false;
        device.echo_retries = 0;
    }
}

// Calls `take` with the place, from 0, and the bytes of each entry that arrived whole.
template <typename Take>
void for_list_entries(const TolvNetFrame &frame, int entry_size, int places, Take take)
{
    const int first = get_le16(frame.payload + LIST_FIRST);
    const int count =
        std::min<int>(get_le16(frame.payload + LIST_COUNT), (frame.length - LIST_ENTRIES) / entry_size);
    for (int i = 0; first && i < count && first + i <= places; ++i)
        take(first + i - 1, frame.payload + LIST_ENTRIES + i * entry_size);
}

} // namespace

void tnet_on_device_info(const TolvNetFrame &frame)
{
    const uint8_t *info = frame.payload;
    if (frame.length < INFO_PORTS)
        return;
    if (get_le32(info + INFO_ADDRESS) != frame.source)
        tnet_address_anomaly = true;
    TolvNetDevice *device = record_for(info);
    if (!device)
        return;
    watch_counter(*device, get_le32(info + INFO_COUNTER));
    watch_running_flag(*device);
    take_identity(*device, info);

    Differences differences;
    take_settings(*device, info, differences);
    take_ports(*device, frame, differences);
    if (tnet_has_node_block(device))
        take_node_block(*device, frame, differences);
    else
        take_trailer(*device, frame);
    mark_heard(*device);
    answer_differences(*device, frame.source, differences);

    tnet_sort_devices();
    if (host_window_open(HMENU_NET))
        host_refresh_window(HMENU_NET);
}

void tnet_on_user_configs(const TolvNetFrame &frame)
{
    TolvNetDevice *device = tnet_device_at_address(frame.source);
    if (!device)
        return;
    for_list_entries(frame, sizeof(TolvNetUserConfig), TNET_USER_CONFIGS,
                     [device](int place, const uint8_t *entry) {
                         memcpy(device->user_configs[place], entry + offsetof(TolvNetUserConfig, data),
                                sizeof(TolvNetUserConfig::data));
                     });
}

void tnet_on_snapshots_info(const TolvNetFrame &frame)
{
    TolvNetDevice *device = tnet_device_at_address(frame.source);
    if (!device)
        return;
    for_list_entries(frame, sizeof(TolvNetSnapshotInfo), TNET_SNAPSHOTS,
                     [device](int place, const uint8_t *entry) {
                         device->snapshot_present[place] = entry[0];
                         auto &name = device->snapshot_names[place];
                         tnet_read_text(name, entry[0] & TNET_SNAPSHOT_PRESENT ? sizeof name : 1, entry + 1);
                     });
}
