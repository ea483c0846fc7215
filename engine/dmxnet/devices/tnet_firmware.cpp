// The steps of a firmware upgrade: restart into the boot loader, query, program, verify, restart.
#include "engine/dmxnet/devices/tnet_firmware.h"

#include <algorithm>
#include <array>
#include <chrono>
#include <cstring>
#include <thread>
#include <vector>

#include "engine/dmxnet/devices/status_text.h"
#include "engine/dmxnet/devices/tnet.h"
#include "engine/dmxnet/devices/tnet_internal.h"
#include "engine/dmxnet/devices/tnet_products.h"
#include "engine/dmxnet/devices/tnet_progress.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/show/settings/options.h"

namespace
{

enum UpgradeState {
    UPGRADE_IDLE = 0,
    UPGRADE_BOOT = 1,
    UPGRADE_QUERY = 5,
    UPGRADE_QUERY_SENT = 10,
    UPGRADE_QUERY_ANSWERED = 11,
    UPGRADE_PROGRAM = 15,
    UPGRADE_CHUNK_SENT = 16,
    UPGRADE_VERIFY = 17,
    UPGRADE_VERIFY_SENT = 20,
    UPGRADE_VERIFY_ANSWERED = 21,
};

enum UpgradeCommand : uint32_t {
    COMMAND_QUERY = 1,
    COMMAND_BOOT_LOADER = 2,
    COMMAND_RUN_FIRMWARE = 3,
    COMMAND_PROGRAM = 4
};

constexpr int CHUNK_SIZE = 512;
constexpr int FLASH_PAGE_SIZE = 4096, FIRST_FLASH_PAGE = 66, FLASH_PAGES = TNET_FLASH_SIZE / FLASH_PAGE_SIZE;
constexpr uint32_t FLASH_ADDRESS = 0x1D000000;
constexpr double WAKE_TICKS = 166.6665, REPLY_TICKS = 66.6666;
constexpr double RETURN_TICKS = 2000; // a device gets a minute to start its new firmware
constexpr int UPGRADE_RETRIES = 3;
constexpr int FIRST_DELAY_MS = 10, DELAY_STEP_MS = 5, LONGEST_DELAY_MS = 40;
// A device's firmware state from its restart until it reports.
constexpr uint32_t NOT_REPORTED = 1;

struct {
    UpgradeState state;
    uint16_t product;
    uint32_t ip;
    uint8_t mac[6];
    int done; // chunks or pages
    int retries;
    int delay_ms; // between the chunks of a page
    double wake_tick;
    double reply_deadline; // 0 = none
    uint32_t check_result;
} upgrade;

// Upgraded devices that have to report their new firmware. The next upgrade needn't wait for them.
struct RestartedDevice {
    std::array<uint8_t, 6> mac;
    uint16_t product;
    uint32_t expected_state;
    uint64_t restart_tick;
};
std::vector<RestartedDevice> restarted;

// The handler may change the table and, once this upgrade isn't busy any more, start the next.
void tell_progress(float progress, const char *text)
{
    tnet_report_progress(upgrade.mac, progress, text, true);
}

void fail_upgrade(const char *status, TolvNetFailure failure)
{
    net_set_status("%s", status);
    upgrade.state = UPGRADE_IDLE;
    tnet_report_failure(upgrade.mac, failure);
}

bool may_retry_upgrade()
{
    return upgrade.retries++ < UPGRADE_RETRIES;
}

void send_command(OPCODE opcode, UpgradeCommand command)
{
    uint8_t payload[4];
    put_le32(payload, command);
    tnet_send(payload, sizeof payload, opcode, 0, upgrade.ip);
}

// The address and the chunk of the image at `offset`, as they are sent and read back. Zeros fill the last
// one.
std::array<uint8_t, 4 + CHUNK_SIZE> chunk_frame(uint32_t address, size_t offset)
{
    std::array<uint8_t, 4 + CHUNK_SIZE> frame = {};
    put_le32(frame.data(), address);
    const auto image = tnet_firmware_image();
    if (offset < image.size())
        std::copy_n(&image[offset], std::min<size_t>(CHUNK_SIZE, image.size() - offset), &frame[4]);
    return frame;
}

void send_chunk(uint32_t address, size_t offset)
{
    const auto frame = chunk_frame(address, offset);
    tnet_send(frame.data(), int(frame.size()), OPCODE_PROGRAM_FIRMWARE, 0, upgrade.ip);
}

void restart_into_boot_loader()
{
    send_command(OPCODE_DEVICE_RESTART, COMMAND_BOOT_LOADER);
    upgrade.state = UPGRADE_QUERY;
    upgrade.wake_tick = double(engine_tick) + WAKE_TICKS;
    net_set_status("Forcing device to restart in boot mode, please wait");
    tell_progress(0, "Restarting device in boot mode.");
}

void query_device()
{
    net_set_status("Querying device status. Waiting for reply");
    host_log_debug("Querying device status");
    upgrade.state = UPGRADE_QUERY_SENT;
    send_command(OPCODE_PREPARE_FIRMWARE, COMMAND_QUERY);
    upgrade.wake_tick = double(engine_tick) + WAKE_TICKS;
    tell_progress(0, "Querying device status");
}

void query_unanswered()
{
    if (may_retry_upgrade())
        upgrade.state = UPGRADE_QUERY;
    else
        fail_upgrade("The device could not be found on the network domain", TNET_NO_REPLY);
}

void tell_sending(double percent)
{
    tell_progress(float(percent * 0.9 / 100 + 0.05), "Sending firmware");
}

void all_sent()
{
    host_log_debug("Testing uploaded firmware");
    upgrade.state = UPGRADE_VERIFY;
    upgrade.reply_deadline = 0;
}

// Devices with flash pages confirm nothing, and need a pause after each chunk.
void program_page()
{
    const double percent = upgrade.done * 100.0 / FLASH_PAGES;
    net_set_status("Programming %3.0f%%", percent);
    tell_sending(percent);
    const int page = FIRST_FLASH_PAGE + upgrade.done;
    for (int at = 0; at < FLASH_PAGE_SIZE; at += CHUNK_SIZE) {
        send_chunk(FLASH_ADDRESS + uint32_t(page * FLASH_PAGE_SIZE + at),
                   size_t(upgrade.done * FLASH_PAGE_SIZE + at));
        std::this_thread::sleep_for(std::chrono::milliseconds(upgrade.delay_ms));
    }
    host_log_debug("Programming %d", page);
    if (++upgrade.done == FLASH_PAGES)
        all_sent();
}

void program_chunk()
{
    const size_t offset = size_t(upgrade.done) * CHUNK_SIZE, length = tnet_firmware_image().size();
    const double percent = std::min(100.0 * double(offset) / double(length), 100.0);
    net_set_status("Sending firmware %3.0f%%", percent);
    tell_sending(percent);
    if (offset >= length)
        return all_sent();
    send_chunk(uint32_t(offset), offset);
    upgrade.state = UPGRADE_CHUNK_SENT;
    upgrade.reply_deadline = double(engine_tick) + REPLY_TICKS;
}

void program_device()
{
    const uint32_t traits = tnet_product(upgrade.product).traits;
    if (traits & TP_PAGED)
        program_page();
    else if (traits & TP_CHUNKED)
        program_chunk();
    else
        fail_upgrade("Device doesn't have firmware upgrade support", TNET_OTHER_PRODUCT);
}

void ask_for_check()
{
    send_command(OPCODE_PREPARE_FIRMWARE, COMMAND_QUERY);
    upgrade.state = UPGRADE_VERIFY_SENT;
    host_log_debug("Sending device query");
    upgrade.reply_deadline = double(engine_tick) + REPLY_TICKS;
    tell_progress(0.97f, "Verifying device");
}

void start_again_slower()
{
    net_set_status("Upgrade failed. Retrying");
    upgrade.delay_ms += DELAY_STEP_MS;
    host_log_debug("CRC failed. Returned %08X", upgrade.check_result);
    upgrade.state = UPGRADE_QUERY;
    if (upgrade.delay_ms > LONGEST_DELAY_MS)
        fail_upgrade("Upgrade failed. Please try disabling DMX outputs and try again", TNET_CHECK_FAILED);
    else
        tell_progress(0.05f, "Upgrade failed, trying again.");
}

void restart_device()
{
    const bool programs_itself = upgrade.product == TNET_NODE_8;
    const char *text = programs_itself ? "Programming device" : "Restarting device";
    net_set_status("%s. Please wait.", text);
    host_log_debug("%s", text);
    send_command(OPCODE_DEVICE_RESTART, programs_itself ? COMMAND_PROGRAM : COMMAND_RUN_FIRMWARE);
    restarted.push_back({{}, upgrade.product, tnet_firmware_header().state, engine_tick});
    std::ranges::copy(upgrade.mac, restarted.back().mac.begin());
    for (TolvNetDevice &device : tnet_device_table)
        if (!memcmp(device.mac, upgrade.mac, sizeof upgrade.mac))
            device.firmware_state = NOT_REPORTED;
    upgrade.state = UPGRADE_IDLE;
    if (!programs_itself)
        tell_progress(1, text);
}

enum class Restart { AWAITED, GOOD, WITHOUT_SUPPORT, BAD };

Restart judge_restart(const RestartedDevice &restart)
{
    const auto waited = double(engine_tick - restart.restart_tick);
    for (TolvNetDevice &device : tnet_device_table) {
        if (!(device.flags & TD_USED) || memcmp(device.mac, restart.mac.data(), restart.mac.size()))
            continue;
        if (device.product == TNET_STORE_BOOT || device.product == TNET_NODE_BOOT)
            continue; // the boot loader hasn't started the new firmware yet
        if (device.firmware_state == restart.expected_state || restart.product == TNET_NODE_8)
            return Restart::GOOD;
        if (waited < WAKE_TICKS) // the device may have reported this state before it restarted
            device.firmware_state = NOT_REPORTED;
        if (device.firmware_state != NOT_REPORTED)
            return device.firmware_state ? Restart::BAD : Restart::WITHOUT_SUPPORT;
    }
    return waited > RETURN_TICKS ? Restart::BAD : Restart::AWAITED;
}

void end_restart(const RestartedDevice &restart, Restart result)
{
    const char *text = result == Restart::GOOD              ? "Device restarted successfully"
                       : result == Restart::WITHOUT_SUPPORT ? "Device doesn't have firmware upgrade support"
                                                            : "Device didn't load new firmware.";
    net_set_status("%s", text);
    host_log_debug("%s", text);
    if (result == Restart::GOOD)
        tnet_report_progress(restart.mac.data(), TNET_DONE, "", true);
    else
        tnet_report_failure(restart.mac.data(), TNET_NO_REPLY);
}

// Reports one device in each step, since the host's handler may add to this list.
void check_restarted_devices()
{
    for (size_t i = 0; i < restarted.size(); ++i) {
        const RestartedDevice restart = restarted[i];
        const Restart result = judge_restart(restart);
        if (result == Restart::AWAITED)
            continue;
        restarted.erase(restarted.begin() + long(i));
        return end_restart(restart, result);
    }
}

void advance_upgrade()
{
    const bool awake = double(engine_tick) >= upgrade.wake_tick;
    switch (upgrade.state) {
    case UPGRADE_BOOT:
        return restart_into_boot_loader();
    case UPGRADE_QUERY:
        return awake ? query_device() : void();
    case UPGRADE_QUERY_SENT:
        return awake ? query_unanswered() : void();
    case UPGRADE_QUERY_ANSWERED:
        upgrade.retries = upgrade.done = 0;
        upgrade.state = UPGRADE_PROGRAM;
        [[fallthrough]];
    case UPGRADE_PROGRAM:
        return program_device();
    case UPGRADE_VERIFY:
        return ask_for_check();
    case UPGRADE_VERIFY_ANSWERED:
        upgrade.reply_deadline = 0;
        return upgrade.check_result ? start_again_slower() : restart_device();
    default: // waiting for an answer
        return;
    }
}

void check_reply_deadline()
{
    if (!tnet_firmware_busy() || !upgrade.reply_deadline || double(engine_tick) <= upgrade.reply_deadline)
        return;
    upgrade.reply_deadline = 0;
    if (upgrade.retries >= UPGRADE_RETRIES)
        return fail_upgrade("Device no reply to Prog message", TNET_NO_REPLY);
    host_log_debug("firmware upgrade retry %d", upgrade.retries++);
    upgrade.state = upgrade.state == UPGRADE_CHUNK_SENT ? UPGRADE_PROGRAM : UPGRADE_VERIFY;
}

bool begin_upgrade(const TolvNetDevice &device)
{
    upgrade = {UPGRADE_QUERY, device.product, device.ip, {}, 0, 0, FIRST_DELAY_MS, 0, 0, 0};
    memcpy(upgrade.mac, device.mac, sizeof upgrade.mac);
    if (tnet_device_is_store_or_node(&device)) {
        upgrade.product = tnet_is_store_family(device.product, false) ? TNET_STORE_BOOT : TNET_NODE_BOOT;
        upgrade.state = UPGRADE_BOOT;
    }
    const TolvNetFirmwareHeader &header = tnet_firmware_header();
    if (tnet_firmware_image().empty() || header.product != upgrade.product) {
        fail_upgrade("The loaded firmware is for a different product", TNET_OTHER_PRODUCT);
        return false;
    }
    if (uint8_t(device.ip) != uint8_t(option_ip)) {
        fail_upgrade("Unable to upgrade. Device on different IP address range.", TNET_OTHER_RANGE);
        return false;
    }
    std::erase_if(restarted, [&device](const RestartedDevice &other) {
        return std::ranges::equal(other.mac, device.mac);
    });
    host_log_debug("Updating firmware on %08X from %04X to %04X", device.ip, device.status_word,
                   header.version);
    return true;
}

} // namespace

int tnet_firmware_step(const TolvNetDevice *device)
{
    if (device && (tnet_firmware_busy() || !begin_upgrade(*device)))
        return 0;
    if (upgrade.state == UPGRADE_IDLE && restarted.empty()) {
        tnet_firmware_wipe();
        return 0;
    }
    if (!device)
        check_restarted_devices();
    advance_upgrade();
    check_reply_deadline();
    return 1;
}

bool tnet_firmware_busy()
{
    return upgrade.state != UPGRADE_IDLE;
}

bool tnet_firmware_needs_silence()
{
    return tnet_firmware_busy() && !tnet_is_store_or_node(upgrade.product, true);
}

void tnet_on_firmware_info(const TolvNetFrame &frame)
{
    // A frame without its check result would pass for a good one.
    if (frame.source != upgrade.ip || frame.length < 4)
        return;
    host_log_debug("Received firmware info");
    if (upgrade.state == UPGRADE_QUERY_SENT) {
        upgrade.state = UPGRADE_QUERY_ANSWERED;
    } else if (upgrade.state == UPGRADE_VERIFY_SENT) {
        upgrade.check_result = get_le32(frame.payload);
        upgrade.state = UPGRADE_VERIFY_ANSWERED;
    }
}

void tnet_on_firmware_read_back(const TolvNetFrame &frame)
{
    if (frame.source != upgrade.ip || upgrade.state != UPGRADE_CHUNK_SENT)
        return;
    const size_t offset = size_t(upgrade.done) * CHUNK_SIZE;
    const auto expected = chunk_frame(uint32_t(offset), offset);
    // A late or repeated answer to another chunk is ignored: sending this chunk again would only bring the
    // next such answer.
    if (get_le32(frame.payload) != offset)
        return;
    upgrade.state = UPGRADE_PROGRAM;
    if (frame.length >= int(expected.size()) && !memcmp(frame.payload, expected.data(), expected.size())) {
        ++upgrade.done;
        upgrade.retries = 0;
    } else if (may_retry_upgrade()) {
        host_log_debug("Upgrade - retrying page %d", upgrade.done);
    } else {
        fail_upgrade("Upgrade failed - data does not match.", TNET_CHECK_FAILED);
    }
}
