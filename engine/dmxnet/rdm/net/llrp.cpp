/*
 * Finds RDM devices over LLRP multicast and carries RDM packets to and from them. llrp_poll keeps
 * the socket in step with the network settings and then reads what has come. A probe makes targets
 * answer; an accepted answer puts the device into the device table and its CID into llrp_targets,
 * and a second after the probe the devices are asked for their details. llrp_send_rdm looks the
 * CID up by UID, so a device has to have answered a probe before it can be reached that way.
 */
#include "engine/dmxnet/rdm/net/llrp.h"

#include <algorithm>
#include <arpa/inet.h>
#include <optional>
#include <utility>

#include "engine/dmxnet/port_sockets.h"
#include "engine/dmxnet/rdm/controller/replies.h"
#include "engine/dmxnet/rdm/device_table.h"
#include "engine/dmxnet/rdm/options.h"
#include "engine/dmxnet/rdm/procedures/scheduler.h"
#include "engine/dmxnet/rdm/protocol/packet.h"
#include "engine/dmxnet/sockets.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/show/settings/interfaces.h"
#include "engine/show/settings/universes.h"

std::vector<LlrpTarget> llrp_targets;
int llrp_socket;

namespace
{
constexpr int LLRP_PORT = 5569;
constexpr uint32_t LLRP_REQUEST_GROUP = 0xEFFFFA85; // 239.255.250.133
constexpr uint32_t LLRP_REPLY_GROUP = 0xEFFFFA86;
constexpr AcnCid LLRP_BROADCAST_CID = {0xFB, 0xAD, 0x82, 0x2C, 0xBD, 0x0C, 0x4D, 0x4C,
                                       0xBD, 0xC8, 0x7E, 0xAB, 0xEB, 0xC8, 0x5A, 0xFF};
constexpr uint32_t LLRP_PREAMBLE_SIZES = 0x00100000; // 16 bytes before the root PDU, none behind it
constexpr uint32_t ROOT_LLRP = 0x0A;
enum LlrpVector : uint32_t { LLRP_PROBE_REQUEST = 1, LLRP_PROBE_REPLY = 2, LLRP_RDM_COMMAND = 3 };
constexpr uint8_t LLRP_PROBE_DATA = 0x01;
// 16 bytes of preamble, a root PDU header of 3, its vector of 4 and the sender's CID of 16 put the
// LLRP PDU at 39 and its vector at 42. That vector, the destination CID and a transaction number
// of 4 bytes lead to 66.
constexpr int LLRP_AT_VECTOR = 42;
constexpr int LLRP_AT_DATA_PDU = 66;
constexpr int LLRP_DATAGRAM_MAX = 1400;

NetSettings llrp_settings; // the network settings that the socket was opened with
uint64_t llrp_open_tick;
std::optional<uint64_t> llrp_probe_tick;
uint32_t llrp_transaction;
bool targets_reported; // a device has answered a probe in this pass

uint32_t primary_address()
{
    return net_iface_table[NET_IFACE_PRIMARY].address;
}

bool set_up_llrp_socket(int fd)
{
    constexpr int HOPS = 8;
    sock_set_reuseaddr(fd);
    const in_addr primary = {primary_address()};
    if (!sock_bind(fd, net_host_flags & NET_HOST_STRICT ? primary.s_addr : INADDR_ANY, LLRP_PORT)) {
        host_log_debug("LLRP socket closed.");
        return false;
    }
    sock_set_nonblocking(fd);
    sock_set_buffers(fd);
    sock_set_multicast_ttl(fd, HOPS);
    if (setsockopt(fd, IPPROTO_IP, IP_MULTICAST_IF, &primary, sizeof primary)) {
        host_log_debug("LLRP socket failed to open.");
        return false;
    }
    return port_socket_join(fd, htonl(LLRP_REQUEST_GROUP), primary.s_addr) &&
           port_socket_join(fd, htonl(LLRP_REPLY_GROUP), primary.s_addr);
}

void open_llrp_socket()
{
    // Noted before the attempt, so that a failed one is also followed by the full wait in
    // llrp_open.
    llrp_open_tick = engine_tick;
    // A probe cut short by the closing would otherwise keep llrp_probe_start from sending a new
    // one until it ran out.
    llrp_probe_tick.reset();
    llrp_socket = std::max(sock_open(AF_INET, SOCK_DGRAM, 0), 0);
    if (llrp_socket && set_up_llrp_socket(llrp_socket))
        host_log_debug("LLRP socket opened ok.");
    else
        sock_close(&llrp_socket);
}

const LlrpTarget *find_target(uint64_t uid)
{
    const auto found = std::ranges::find(llrp_targets, uid, &LlrpTarget::uid);
    return found == llrp_targets.end() ? nullptr : &*found;
}

void take_probe_reply(uint64_t uid, const AcnCid &cid, uint32_t source)
{
    const bool known = find_target(uid);
    // A new target that doesn't fit in llrp_targets isn't entered as a device either, since
    // llrp_send_rdm couldn't reach it without its CID.
    if ((!known && llrp_targets.size() >= LLRP_TARGETS_MAX) ||
        !rdm_add_device(RDM_ROUTE_LLRP, 0, 0, uid, source, 0, 0, 0))
        return;
    if (!known)
        llrp_targets.push_back({uid, cid});
    targets_reported = true;
}

bool is_llrp(AcnBytes datagram)
{
    // The size is checked first, and being above 69 it leaves at least one byte behind the data
    // PDU's header; llrp_receive_datagram reads data[0] on the strength of that.
    return datagram.size() > LLRP_AT_DATA_PDU + ACN_PDU_HEADER &&
           get_be32(&datagram[0]) == LLRP_PREAMBLE_SIZES &&
           std::ranges::equal(datagram.subspan(4, sizeof ACN_PACKET_ID), ACN_PACKET_ID) &&
           get_be32(&datagram[ACN_AT_ROOT_VECTOR]) == ROOT_LLRP &&
           datagram[LLRP_AT_DATA_PDU] == ACN_PDU_FLAGS;
}
} // namespace

int llrp_open(int force)
{
    constexpr double RETRY_TICKS = 20 * TICKS_PER_SECOND;
    const NetSettings now = {primary_address(), net_iface_table[NET_IFACE_PRIMARY].mask, net_host_flags};
    const bool changed = std::exchange(llrp_settings, now) != now || force;
    if (!llrp_enabled()) {
        if (llrp_socket)
            llrp_clear_targets();
        sock_close(&llrp_socket);
        llrp_settings = {}; // the socket then opens as soon as LLRP is switched on
        return 1;
    }
    if (changed)
        sock_close(&llrp_socket);
    // Changed settings open the socket at once; otherwise a missing one is tried again 20 seconds
    // after the last attempt.
    if (!llrp_socket && now.ip && (changed || double(engine_tick - llrp_open_tick) >= RETRY_TICKS))
        open_llrp_socket();
    return llrp_socket != 0;
}

void llrp_poll(int force)
{
    llrp_open(force);
    llrp_receive();
}

void llrp_receive_datagram(AcnBytes datagram, uint32_t source)
{
    // Multicasts can come back to their sender, so those from the console's own addresses are
    // dropped.
    if (source == htonl(INADDR_LOOPBACK) || source == primary_address() || !is_llrp(datagram))
        return;
    const uint32_t vector = get_be32(&datagram[LLRP_AT_VECTOR]);
    const AcnBytes data = datagram.subspan(LLRP_AT_DATA_PDU + ACN_PDU_HEADER);
    if (vector == LLRP_PROBE_REPLY && data[0] == LLRP_PROBE_DATA && data.size() > RDM_UID_SIZE) {
        take_probe_reply(rdm_uid_from_bytes(&data[1]), acn_read_cid(&datagram[ACN_AT_SENDER]), source);
    } else if (vector == LLRP_RDM_COMMAND && data[0] == RDM_START_CODE) {
        // The PDU's length includes its 3-byte header: 29 announces a packet of 26 bytes. The
        // minimum keeps a too large number from reaching past the datagram.
        const int announced = get_be16(&datagram[LLRP_AT_DATA_PDU + 1]) - ACN_PDU_HEADER;
        rdm_receive(RDM_ROUTE_LLRP, 0, 0, data.data(), std::min(announced, int(data.size())));
    }
}

int llrp_receive()
{
    if (!llrp_socket)
        return 0;
    const auto take = [](const uint8_t *datagram, int length, uint32_t source, uint8_t *) {
        llrp_receive_datagram({datagram, size_t(length)}, source);
    };
    port_socket_read(llrp_socket, LLRP_DATAGRAM_MAX, take, nullptr);
    if (std::exchange(targets_reported, false))
        rdm_sort_devices();
    if (llrp_probe_tick && double(engine_tick - *llrp_probe_tick) > TICKS_PER_SECOND) {
        llrp_probe_tick.reset();
        if (!llrp_targets.empty())
            rdm_start_get_info(RDM_ALL_UNIVERSES);
    }
    return 1;
}

void llrp_clear_targets()
{
    llrp_targets.clear();
}

int llrp_probe_start()
{
    if (!llrp_socket || llrp_probe_tick)
        return 0;
    llrp_probe_tick = engine_tick;
    // The range covers every UID and names no known ones, so targets found earlier answer too and
    // have their address renewed.
    llrp_send_probe(0, RDM_BROADCAST, {});
    return 1;
}

int llrp_send(AcnBytes pdu, uint32_t vector, const AcnCid &destination)
{
    if (!llrp_socket)
        return 0;
    AcnWriter llrp, datagram;
    llrp.number(vector, 4).data(destination).number(llrp_transaction++, 4).data(pdu);
    datagram.number(LLRP_PREAMBLE_SIZES, 4).data(ACN_PACKET_ID).data(acn_root_pdu(ROOT_LLRP, llrp.pdu()));
    // RDM for one device is multicast as well; the CID in the PDU tells whom it is for.
    return std::max(sock_sendto(llrp_socket, htonl(LLRP_REQUEST_GROUP), LLRP_PORT, datagram.bytes.data(),
                                int(datagram.bytes.size())),
                    0);
}

int llrp_send_probe(uint64_t lower, uint64_t upper, std::span<const uint64_t> known)
{
    constexpr size_t KNOWN_MAX = 200;
    constexpr int NO_FILTER = 0;
    // 200 UIDs of 6 bytes, 15 bytes before them and 69 of headers make 1284 bytes, which stays
    // within LLRP_DATAGRAM_MAX.
    if (known.size() > KNOWN_MAX)
        return 0;
    AcnWriter probe;
    probe.number(LLRP_PROBE_DATA, 1)
        .number(lower, RDM_UID_SIZE)
        .number(upper, RDM_UID_SIZE)
        .number(NO_FILTER, 2);
    for (uint64_t uid : known)
        probe.number(uid, RDM_UID_SIZE);
    return llrp_send(probe.pdu(), LLRP_PROBE_REQUEST, LLRP_BROADCAST_CID);
}

int llrp_send_rdm_to(const uint8_t *packet, int length, const AcnCid &target)
{
    // The packet's start code serves as the vector byte of the data PDU, which is what
    // llrp_receive_datagram looks for on the way in.
    return llrp_send(AcnWriter().data({packet, size_t(length)}).pdu(), LLRP_RDM_COMMAND, target);
}

int llrp_send_rdm(const uint8_t *packet, int length, uint64_t uid)
{
    const LlrpTarget *target = find_target(uid);
    return target ? llrp_send_rdm_to(packet, length, target->cid) : 0;
}
