/*
 * Takes part in TCNet while the option "Timecode decode" selects it. tcnet_poll drives the rest:
 * it opens the two sockets when needed, broadcasts a status at intervals, notes the nodes heard on
 * the broadcast socket, empties the data socket and drops silent nodes. The node table, the
 * sockets and the tick of the last status are shared by all these steps and have no lock here.
 */
#include "engine/console/remote/tcnet.h"

#include <algorithm>
#include <cstring>

#include <QTime>

#include "engine/comms/comms.h"
#include "engine/dmxnet/sockets.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/foundation/wire/wire.h"
#include "engine/show/settings/interfaces.h"
#include "engine/show/settings/options.h"

TcNetNode tcnet_nodes[TCNET_NODES];

namespace
{

constexpr uint16_t DECODE_TCNET = 6;
constexpr int TCNET_BROADCAST_PORT = 60000, TCNET_DATA_PORT = 60002;
constexpr int TCNET_DATAGRAM_MAX = 2048, TCNET_READS_PER_POLL = 200;
constexpr double TCNET_STATUS_TICKS = 33.3333, TCNET_SILENT_TICKS = 166.6665;

enum TcNetField {
    TC_NODE_ID = 0,
    TC_VALUE = 2,
    TC_MILLISECONDS = 4,
    TC_KIND = 6,
    TC_NAMES = 8,
    TC_NODE_COUNT = 24,
    TC_SIZE = 25
};
constexpr uint16_t TC_GATEWAY_ID = 0x6666, TC_KIND_STATUS = 0x0202;
constexpr int TC_NAME_SIZE = 8;

int tcnet_broadcast_socket;
int tcnet_data_socket;
uint64_t tcnet_status_tick;

void close_tcnet()
{
    sock_close(&tcnet_broadcast_socket);
    sock_close(&tcnet_data_socket);
}

// Reads until the socket has nothing more, at most 200 datagrams a call. Without `take` they are
// thrown away, which is how tcnet_drain keeps the data socket from filling up.
void read_tcnet(int fd, void (*take)(const uint8_t *datagram, int length, uint32_t source))
{
    uint8_t datagram[TCNET_DATAGRAM_MAX];
    uint32_t source;
    for (int i = 0; i < TCNET_READS_PER_POLL; ++i) {
        const int length = sock_recvfrom(fd, datagram, sizeof datagram, &source);
        if (length < 0)
            return;
        if (take)
            take(datagram, length, source);
    }
}

} // namespace

int tcnet_open()
{
    close_tcnet();
    tcnet_broadcast_socket = sock_open_broadcasting(INADDR_ANY, TCNET_BROADCAST_PORT);
    if (!tcnet_broadcast_socket)
        return 0;
    host_log_debug("TCNet broadcast socket opened");
    tcnet_data_socket = sock_open_broadcasting(INADDR_ANY, TCNET_DATA_PORT);
    if (!tcnet_data_socket)
        return 0;
    host_log_debug("TCNet socket opened");
    return 1;
}

int tcnet_ensure_open()
{
    // The data socket is opened last, so it alone shows that both are open. If only the broadcast
    // socket opened, the next attempt closes it and starts again.
    if (tcnet_data_socket)
        return 1;
    std::ranges::fill(tcnet_nodes, TcNetNode{});
    return option_ip && tcnet_open();
}

void tcnet_send_status()
{
    uint8_t status[TC_SIZE];
    put_le16(status + TC_NODE_ID, TC_GATEWAY_ID);
    put_le16(status + TC_VALUE, 1);
    put_le16(status + TC_MILLISECONDS, QTime::currentTime().msec());
    put_le16(status + TC_KIND, TC_KIND_STATUS);
    memcpy(status + TC_NAMES, "GW-Tolva", TC_NAME_SIZE);
    memcpy(status + TC_NAMES + TC_NAME_SIZE, "GW-VEROD", TC_NAME_SIZE);
    // The projection counts the nodes whose address isn't 0, which are the slots in use. The two
    // names before it fill bytes 8 to 23, so this is byte 24, the last one.
    status[TC_NODE_COUNT] = uint8_t(std::ranges::count_if(tcnet_nodes, &TcNetNode::ip));
    if (tcnet_broadcast_socket)
        sock_sendto(tcnet_broadcast_socket, INADDR_BROADCAST, TCNET_BROADCAST_PORT, status, sizeof status);
    // Set even when there was no socket to send on, so the next status waits the full interval
    // either way.
    tcnet_status_tick = engine_tick;
}

void tcnet_send_status_unless_inhibited()
{
    if (!net_tx_inhibit)
        tcnet_send_status();
}

void tcnet_note_node(const uint8_t *datagram, int length, uint32_t source)
{
    // A shorter datagram is padded with zeros. One under 8 bytes can't pass the test of the kind,
    // since both bytes of that field have to be nonzero.
    uint8_t status[TC_SIZE] = {};
    std::copy_n(datagram, std::min<int>(length, TC_SIZE), status);
    // The console hears its own broadcasts, too.
    if (get_le16(status + TC_KIND) != TC_KIND_STATUS || net_is_iface_address(source))
        return;
    // A known address keeps its slot, a new one takes the first free slot, and when all 20 are
    // taken it is ignored.
    TcNetNode *node = std::ranges::find(tcnet_nodes, source, &TcNetNode::ip);
    if (node == std::end(tcnet_nodes))
        node = std::ranges::find(tcnet_nodes, 0u, &TcNetNode::ip);
    if (node == std::end(tcnet_nodes))
        return;
    *node = {engine_tick, source, get_le16(status + TC_VALUE), {}};
    // Each name has 9 bytes and was just zeroed, so copying 8 leaves the terminator in place.
    for (int i = 0; i < 2; ++i)
        memcpy(node->names[i], status + TC_NAMES + i * TC_NAME_SIZE, TC_NAME_SIZE);
}

void tcnet_receive_nodes()
{
    read_tcnet(tcnet_broadcast_socket, tcnet_note_node);
}

void tcnet_drain()
{
    read_tcnet(tcnet_data_socket, nullptr);
}

void tcnet_poll()
{
    if (option_timecode_decode != DECODE_TCNET)
        return close_tcnet();
    // While sending is inhibited the sockets stay open, but nothing is read and no node expires.
    if (net_tx_inhibit || !tcnet_ensure_open())
        return;
    // Ticks are whole numbers, so a status goes out once 34 have passed, and a node below is
    // dropped after 167.
    if (double(engine_tick - tcnet_status_tick) > TCNET_STATUS_TICKS)
        tcnet_send_status();
    // Reading comes before the check for silence, so a node whose status was still waiting in the
    // socket isn't dropped.
    tcnet_receive_nodes();
    tcnet_drain();
    for (TcNetNode &node : tcnet_nodes)
        if (double(engine_tick - node.last_seen) > TCNET_SILENT_TICKS)
            node = {};
}
