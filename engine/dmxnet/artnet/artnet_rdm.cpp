/*
 * Carries RDM messages and tables of devices (ToD) between Art-Net nodes and the RDM code, in both
 * directions. Outgoing calls refuse while RDM is off or sending is inhibited; incoming packets are
 * checked for length and then routed by port address. ToD blocks add devices one by one, up to a
 * limit per pass, and artnet_finish_tod_data has to run after the last packet to sort them and
 * start asking for their details. tod_pending ties a flush to the ToDs that follow, so that
 * artnet_tod_pending_expire can tell when the nodes are done or have taken too long.
 */
#include "engine/dmxnet/artnet/artnet_rdm.h"

#include <algorithm>
#include <cstring>
#include <unordered_map>
#include <utility>

#include "engine/dmxnet/artnet/artnet_nodes.h"
#include "engine/dmxnet/artnet/artnet_packet.h"
#include "engine/dmxnet/port_sockets.h"
#include "engine/dmxnet/rdm/options.h"
#include "engine/dmxnet/rdm/protocol/packet.h"
#include "engine/dmxnet/rdm/rdm.h"
#include "engine/dmxnet/universe_index.h"
#include "engine/foundation/host/host.h"
#include "engine/foundation/time/engine_tick.h"
#include "engine/show/edits/links.h"
#include "engine/show/settings/options.h"

namespace
{
constexpr int TOD_HEADER = 28;
constexpr int RDM_HEADER = 24;

// Byte offsets from the start of the packet. One byte can mean different things by packet:
// AT_COMMAND holds the flush command in a ToD control, but the kind of answer in ToD data.
enum PacketAt {
    AT_RDM_VERSION = 12,
    AT_NODE_PORT = 13,
    AT_NET = 21,
    AT_COMMAND = 22,
    AT_ADDRESS = 23,       // the low byte of the port address
    AT_ADDRESS_COUNT = 23, // in a ToD request, the number of low bytes that follow
    AT_TOD_TOTAL = 24,
    AT_TOD_BLOCK = 26,
    AT_TOD_COUNT = 27,
};

// Has to stay within 255, because AT_TOD_COUNT is a single byte.
constexpr int UIDS_PER_BLOCK = 200;
constexpr int REQUEST_ADDRESSES = 32;
constexpr uint8_t RDM_VERSION = 1;
constexpr uint8_t COMMAND_FLUSH = 1;
constexpr uint8_t FULL_TOD = 0;
// Four times FIVE_SECONDS of artnet_receive.cpp, so 20 seconds.
constexpr double TOD_WAIT_TICKS = 666.666;

// Nodes that were told to search again, and how many ToDs each still owes.
std::unordered_map<uint32_t, int> tod_pending;
// One tick for all nodes: a new flush of any node restarts the wait for the others, too.
uint64_t tod_pending_tick;

// The most UIDs that one pass over the sockets takes from ToDs. A large rig answers with far fewer; more than
// that is a flood, which must leave the tick to the levels.
constexpr int TOD_UIDS_A_PASS = 2000;
int tod_uids_of_pass;
int tod_universe = -1; // the universe of this pass's ToDs; -1 = no ToD came

void put_port_address(uint8_t *packet, int address)
{
    // Port addresses have 15 bits, so the net keeps 7: 0x123 becomes net 1 and low byte 0x23.
    packet[AT_NET] = uint8_t(address >> 8 & 0x7F);
    packet[AT_ADDRESS] = uint8_t(address);
}

int port_address_of(const uint8_t *packet)
{
    return packet[AT_NET] << 8 | packet[AT_ADDRESS];
}

bool rdm_off()
{
    return option_artnet_type & ARTNET_NO_RDM || net_tx_inhibit;
}

uint32_t node_ip(int node)
{
    return artnet_get_node(node, nullptr, nullptr);
}

bool wanted_port(int node, int port, int universe)
{
    // ARTNET_ALL_UNIVERSES matches every port without looking up its universe.
    return universe == ARTNET_ALL_UNIVERSES || artnet_port_universe(node, port) == universe;
}

bool is_responder(int universe)
{
    return (universe_subnets[universe] & US_MODE) == US_MODE_RDM_RESPONDER;
}

int send_tod_block(uint32_t ip, int port_address, const uint64_t *uids, int total, int block)
{
    const int first = block * UIDS_PER_BLOCK;
    // The last block takes what is left: of 450 UIDs, block 2 starts at 400 and holds 50. With a
    // total of 0 the block is empty.
    const int count = std::min(total - first, UIDS_PER_BLOCK);
    uint8_t packet[TOD_HEADER + UIDS_PER_BLOCK * RDM_UID_SIZE + 1];
    artnet_start_packet(packet, ARTNET_TOD_DATA);
    packet[AT_RDM_VERSION] = RDM_VERSION;
    put_port_address(packet, port_address);
    // The total of the whole table, not of this block, so the receiver knows whether more blocks
    // follow.
    put_be16(packet + AT_TOD_TOTAL, total);
    packet[AT_TOD_BLOCK] = uint8_t(block);
    packet[AT_TOD_COUNT] = uint8_t(count);
    for (int i = 0; i < count; ++i)
        rdm_uid_to_bytes(uids[first + i], packet + TOD_HEADER + i * RDM_UID_SIZE);
    // Sends just the part of the buffer that this block fills, plus one byte after the last UID.
    return artnet_sendto(ip, packet, TOD_HEADER + count * RDM_UID_SIZE + 1);
}

// Tells which of our own devices answer on a port address.
void answer_tod(uint32_t source, int port_address)
{
    // The chain walked by universe_first_in and universe_next_in comes from this index, so it has
    // to be current first.
    universe_index_refresh();
    int u = universe_first_in(port_address);
    while (u >= 0 && !(is_responder(u) && universe_flags[u] & UF_ARTNET_IN))
        u = universe_next_in(u);
    if (u < 0)
        return;
    uint64_t uids[RDM_RESPONDER_MAX];
    // The clamp turns a negative count into 0 and keeps the sender from reading past `uids`. A
    // count of 0 still sends an empty ToD, so whoever asked gets an answer.
    const int count = std::clamp(rdmresp_list_uids(u, uids), 0, RDM_RESPONDER_MAX);
    artnet_send_tod_data_checked(source, port_address, uids, count);
}

// The universe that sends on a node's port, an enabled one first. -1 = none.
int universe_of_port(int port_address)
{
    int found = -1;
    for (int u = 0; u < universes_in_use(); ++u) {
        const int address = universe_out_address(u);
        const uint32_t flags = universe_flags[u];
        // sACN counts universes from 1 and Art-Net from 0, so a universe that sends sACN with out
        // address 4 matches port address 5.
        if (!(flags & UF_ARTNET_OUT && address == port_address) &&
            !(flags & UF_SACN_OUT && address + 1 == port_address))
            continue;
        if (flags & UF_ENABLED)
            return u;
        // Remembers the first disabled match, in case no enabled one follows.
        found = found < 0 ? u : found;
    }
    return found;
}

void note_tod_arrived(uint32_t source)
{
    auto node = tod_pending.find(source);
    // Counts down only for nodes that were flushed. A node that owes 4 ToDs is dropped from the
    // map at the fourth.
    if (node != tod_pending.end() && --node->second <= 0)
        tod_pending.erase(node);
}
} // namespace

int artnet_send_rdm(uint32_t ip, int port_address, const uint8_t *frame, int length)
{
    if (rdm_off() || length < 1 || length > RDM_PACKET_MAX)
        return 0;
    uint8_t packet[RDM_HEADER + RDM_PACKET_MAX];
    artnet_start_packet(packet, ARTNET_RDM);
    packet[AT_RDM_VERSION] = RDM_VERSION;
    put_port_address(packet, port_address);
    // Art-Net carries RDM without the start code, so the first byte of the frame is left out: a
    // frame of 26 bytes makes a packet of 24 + 25 = 49. artnet_receive_rdm puts the byte back.
    memcpy(packet + RDM_HEADER, frame + 1, size_t(length - 1));
    return artnet_sendto(ip, packet, RDM_HEADER + length - 1);
}

int artnet_send_tod_request(int node, int universe)
{
    if (rdm_off() || !artnet_node_entry(node))
        return 0;
    uint8_t packet[RDM_HEADER + REQUEST_ADDRESSES];
    artnet_start_packet(packet, ARTNET_TOD_REQUEST);
    for (int port = 0; port < std::min(artnet_node_port_count(node), REQUEST_ADDRESSES); ++port) {
        if (!wanted_port(node, port, universe))
            continue;
        const int address = artnet_node_port_address(node, port);
        packet[AT_NET] = uint8_t(address >> 8 & 0x7F);
        // The count byte doubles as the index of the next free place, so it must be 0 when the
        // loop begins.
        packet[RDM_HEADER + packet[AT_ADDRESS_COUNT]++] = uint8_t(address);
    }
    // The length is fixed, however few addresses were filled in; the count tells the receiver
    // where they end.
    return artnet_sendto(node_ip(node), packet, sizeof packet);
}

int artnet_send_tod_control(uint32_t ip, int port_address)
{
    if (rdm_off())
        return 0;
    uint8_t packet[RDM_HEADER];
    artnet_start_packet(packet, ARTNET_TOD_CONTROL);
    packet[AT_RDM_VERSION] = RDM_VERSION;
    put_port_address(packet, port_address);
    packet[AT_COMMAND] = COMMAND_FLUSH;
    return artnet_sendto(ip, packet, sizeof packet);
}

int artnet_flush_tod(int node, int universe)
{
    const int ports = artnet_node_port_count(node);
    if (rdm_off() || ports < 1)
        return 0;
    // Replaces what the node still owed instead of adding to it, so a repeated flush starts the
    // count afresh.
    tod_pending[node_ip(node)] = ports;
    tod_pending_tick = engine_tick;
    int result = 0;
    for (int port = 0; port < ports; ++port)
        if (wanted_port(node, port, universe))
            result = artnet_send_tod_control(node_ip(node), artnet_node_port_address(node, port));
    return result;
}

int artnet_send_tod_data(uint32_t ip, int port_address, const uint64_t *uids, int count)
{
    if (rdm_off())
        return 0;
    int result = 0;
    int block = 0;
    // Runs at least once, so an empty table still goes out as one block. 400 UIDs make two blocks,
    // 401 make three.
    do
        result = send_tod_block(ip, port_address, uids, count, block);
    while (++block * UIDS_PER_BLOCK < count);
    return result;
}

int artnet_send_tod_data_checked(uint32_t ip, int port_address, const uint64_t *uids, int count)
{
    return net_tx_inhibit ? 0 : artnet_send_tod_data(ip, port_address, uids, count);
}

int artnet_tod_pending_expire()
{
    // Nodes that never answered are given up together, so one silent node can't hold up the caller
    // for ever.
    if (!tod_pending.empty() && double(engine_tick - tod_pending_tick) > TOD_WAIT_TICKS)
        tod_pending.clear();
    return tod_pending.empty();
}

void artnet_receive_tod_request(const uint8_t *packet, int length, uint32_t source)
{
    if (length <= RDM_HEADER || !rdmresp_has_devices())
        return;
    // Trusts neither number alone: a packet of 30 bytes that claims 32 addresses yields 6.
    const int count = std::min<int>(packet[AT_ADDRESS_COUNT], length - RDM_HEADER);
    for (int i = 0; i < count; ++i)
        answer_tod(source, packet[AT_NET] << 8 | packet[RDM_HEADER + i]);
}

void artnet_receive_tod_control(const uint8_t *packet, int length, uint32_t source)
{
    // The command byte isn't read: every control is answered with the current list of own devices.
    if (length >= RDM_HEADER && rdmresp_has_devices())
        answer_tod(source, port_address_of(packet));
}

void artnet_receive_tod_data(const uint8_t *packet, int length, uint32_t source)
{
    // Tests the option alone, not rdm_off(), so ToDs are still taken in while sending is
    // inhibited.
    if (length < TOD_HEADER || option_artnet_type & ARTNET_NO_RDM)
        return;
    if (packet[AT_COMMAND] == FULL_TOD)
        note_tod_arrived(source);

    const int address = port_address_of(packet);
    const int universe = universe_of_port(address);
    // An unknown universe is passed on as 0 below; this flag is what tells it from the real
    // universe 0.
    const uint32_t route =
        RDM_ROUTE_ARTNET | RDM_RESPONDING | (universe < 0 ? 0u : uint32_t(RDM_UNIVERSE_KNOWN));
    const int node_port = packet[AT_NODE_PORT];
    const int count = std::min<int>(packet[AT_TOD_COUNT], (length - TOD_HEADER) / RDM_UID_SIZE);
    // A block that would pass the limit is dropped whole: after 1900 UIDs a block of 200 is
    // refused, but a later one of 100 still fits.
    if (tod_uids_of_pass + count > TOD_UIDS_A_PASS) {
        host_log_debug("RDM Art-Net too many devices at once, dropped %i of art %d", count, address);
        return;
    }
    tod_uids_of_pass += count;
    for (int i = 0; i < count; ++i) {
        const uint64_t uid = rdm_uid_from_bytes(packet + TOD_HEADER + i * RDM_UID_SIZE);
        if (!rdm_option(RDM_OPTION_CONTINUOUS))
            host_log_debug("RDM Art-Net found device uni %d art %d uid %llx port %i", std::max(universe, 0),
                           address, static_cast<unsigned long long>(uid), node_port);
        rdm_add_device(route, std::max(universe, 0), address, uid, source, node_port, 0, 0);
    }
    const int asked = universe < 0 ? ARTNET_ALL_UNIVERSES : universe;
    // Joins the ToDs of a pass into one request for details: universes 3 and 3 stay 3, while 3 and
    // 5 become ARTNET_ALL_UNIVERSES, which then stays until the pass ends.
    tod_universe = tod_universe < 0 || tod_universe == asked ? asked : ARTNET_ALL_UNIVERSES;
}

void artnet_finish_tod_data()
{
    tod_uids_of_pass = 0;
    // Taking the value and clearing it in one step makes a second call without new ToDs do
    // nothing.
    const int universe = std::exchange(tod_universe, -1);
    if (universe < 0)
        return;
    rdm_sort_devices();
    // Starts only when no other RDM procedure is running; the devices are in the list either way.
    if (!rdm_proc_state_get())
        rdm_start_get_info(universe);
}

void artnet_receive_rdm(const uint8_t *packet, int length, uint32_t source)
{
    if (length <= RDM_HEADER || option_artnet_type & ARTNET_NO_RDM)
        return;
    uint8_t frame[DATAGRAM_MAX];
    // Counts the start code, and is capped so that it and the data fit into `frame`: a packet of
    // 50 bytes gives 26 + 1 = 27.
    const int frame_length = std::min(length - RDM_HEADER, DATAGRAM_MAX - 1) + 1;
    frame[0] = RDM_START_CODE;
    memcpy(frame + 1, packet + RDM_HEADER, size_t(frame_length - 1));

    const int address = port_address_of(packet);
    universe_index_refresh();
    // The first enabled universe on this address that is a responder or sends Art-Net takes the
    // frame. A responder answers it as a request; otherwise it goes to the RDM code as a reply.
    for (int u = universe_first_out(address); u >= 0; u = universe_next_out(u)) {
        if (!(universe_flags[u] & UF_ENABLED))
            continue;
        if (is_responder(u)) {
            rdmresp_queue_request(frame, frame_length, source);
            return;
        }
        if (universe_flags[u] & UF_ARTNET_OUT) {
            rdm_receive(RDM_ROUTE_ARTNET | RDM_UNIVERSE_KNOWN, u, address, frame, frame_length);
            return;
        }
    }
    // No universe claimed the address, so 0 is only a filler here and RDM_UNIVERSE_KNOWN is left
    // out.
    rdm_receive(RDM_ROUTE_ARTNET, 0, address, frame, frame_length);
}
