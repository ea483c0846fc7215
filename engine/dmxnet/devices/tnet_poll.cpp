// The tick of TolvNet, and where each received frame goes.
#include "engine/dmxnet/devices/tnet.h"

#include <algorithm>

#include "engine/dmxnet/devices/tnet_config.h"
#include "engine/dmxnet/devices/tnet_firmware.h"
#include "engine/dmxnet/devices/tnet_internal.h"
#include "engine/dmxnet/sockets.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/show/settings/options.h"

namespace
{

// Just under 100, so that a tick difference of 99 stays below the threshold and one of 100 passes
// the `>` test.
constexpr double AGEING_TICKS = 99.9999;
constexpr int POLLS_PER_SYNC = 100;
constexpr int SYNC_VALUE = 1000;
// Enough for a full table to answer at once. A flood mustn't hold the tick.
constexpr int DATAGRAMS_PER_POLL = 4 * TNET_DEVICES;

void log_exception(const TolvNetFrame &frame)
{
    const uint8_t *mac = frame.payload;
    host_log_debug("Exception found %08X %08X from %02X:%02X:%02X:%02X:%02X:%02X",
                   get_le32(frame.payload + 6), get_le32(frame.payload + 10), mac[0], mac[1], mac[2], mac[3],
                   mac[4], mac[5]);
}

// To accept another opcode, add a row. A frame whose opcode has no row here is dropped without
// notice.
constexpr struct {
    OPCODE opcode;
    void (*handle)(const TolvNetFrame &frame);
} frame_handlers[] = {
    {OPCODE_DEVICE_INFO, tnet_on_device_info},
    {OPCODE_USER_CONFIGS, tnet_on_user_configs},
    {OPCODE_SNAPSHOTS_INFO, tnet_on_snapshots_info},
    {OPCODE_RETRIEVE_SNAPSHOT, tnet_on_snapshot_retrieved},
    {OPCODE_SNAPSHOT_ACK, tnet_on_snapshot_ack},
    {OPCODE_FIRMWARE_INFO, tnet_on_firmware_info},
    {OPCODE_PROGRAM_FIRMWARE_REPLY, tnet_on_firmware_read_back},
    {OPCODE_CATCH_EXCEPTION, log_exception},
};

} // namespace

void tnet_receive_datagram(const uint8_t *datagram, int length, uint32_t source)
{
    if (net_is_own_address(source, NET_TOLVNET))
        return;
    // tnet_open_frame gets a writable copy, so the caller's const bytes stay as they were. The
    // length is cut first to keep the copy within the buffer.
    uint8_t buffer[TNET_DATAGRAM_MAX];
    length = std::min(length, TNET_DATAGRAM_MAX);
    std::copy_n(datagram, length, buffer);
    TolvNetFrame frame;
    if (!tnet_open_frame(buffer, length, source, &frame))
        return;
    for (const auto &handler : frame_handlers)
        if (handler.opcode == frame.opcode)
            handler.handle(frame);
}

int tnet_receive(int socket)
{
    uint8_t datagram[TNET_DATAGRAM_MAX];
    uint32_t source;
    // A socket of 0 isn't open and reads nothing. The limit counts per call, so each socket has
    // its own allowance, and what is left over waits for the next poll.
    for (int i = 0; socket && i < DATAGRAMS_PER_POLL; ++i) {
        const int length = sock_recvfrom(socket, datagram, sizeof datagram, &source);
        if (length < 0)
            break;
        tnet_receive_datagram(datagram, length, source);
    }
    return 1;
}

int tnet_poll()
{
    if (!option_wings)
        return 0;
    tnet_open_sockets(false);
    const std::vector<NetAddress> ifaces = net_iface_list(NET_TOLVNET);
    // Without an interface the tick ends here, so ageing, firmware steps and snapshot timeouts
    // stand still too.
    if (ifaces.empty())
        return 0;
    // The sockets are indexed by the interface's own index, not by its position in this list.
    for (const NetAddress &iface : ifaces)
        tnet_receive(tnet_sockets[iface.index]);
    tnet_receive(tnet_group_socket);

    if (double(engine_tick - tnet_ageing_tick) > AGEING_TICKS) {
        tnet_age_devices();
        tnet_ageing_tick = engine_tick;
    }
    tnet_firmware_step(nullptr);
    static int pending_polls;
    // The count advances only on polls with something pending and keeps its value in between; the
    // hundredth such poll syncs and starts again from 0.
    if (tnet_any_pending() && ++pending_polls == POLLS_PER_SYNC) {
        pending_polls = 0;
        tnet_sync_if_needed(SYNC_VALUE);
    }
    // This comes after the sockets are read, so that an answer already queued ends its wait before
    // the request can be judged overdue.
    tnet_check_snapshot_timeouts();
    return 1;
}
